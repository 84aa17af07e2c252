// The format of an exported jar. Nothing in this process exports one. Numbers are little-endian,
// texts have no NUL.
//
//   4 bytes    the length of the body
//   16 bytes   the MD5 digest of the body
//   the body   records: a tag (1 byte), a length (2 bytes), and that many bytes
//
// A cookie is a series of records in the order of Tag; a missing text has no record. The format has
// no place for "secure", so that is lost.
#include <algorithm>
#include <array>
#include <new>

#include "base/byte_reader.h"
#include "base/byte_writer.h"
#include "base/bytes.h"
#include "http/cookie/cookie_jar.h"
#include "http/http_error.h"
#include "system/digest/md5.h"

namespace http {
namespace {

using Digest = std::array<uint8_t, 16>;
constexpr size_t kHeaderSize = sizeof(uint32_t) + sizeof(Digest);

enum Tag : uint8_t {
  kExpiry = 1,     // 8 bytes
  kFirstText = 2,  // the tags 2 to 8 are the texts of kTaggedTexts
  kPortCount = 9,  // 4 bytes
  kEnd = 0xff,
};
constexpr std::array kTaggedTexts = {&Cookie::domain, &Cookie::name,        &Cookie::value,
                                     &Cookie::path,   &Cookie::first_extra, &Cookie::second_extra,
                                     &Cookie::ports};

Digest DigestOf(std::span<const uint8_t> body) {
  Digest digest{};
  kroMd5Digest(body.data(), static_cast<uint32_t>(body.size()), digest.data());
  return digest;
}

void StartRecord(size_t tag, size_t length, base::ByteWriter& out) {
  out.Little<uint8_t>(static_cast<uint8_t>(tag));
  out.Little<uint16_t>(static_cast<uint16_t>(length));
}

void WriteCookie(const Cookie& cookie, base::ByteWriter& out) {
  StartRecord(kExpiry, sizeof(uint64_t), out);
  out.Little<uint64_t>(cookie.expiry);
  for (size_t i = 0; i < kTaggedTexts.size(); i++) {
    const OptionalText& text = cookie.*kTaggedTexts[i];
    if (!text) continue;
    StartRecord(kFirstText + i, text->size(), out);
    out.Text(*text);
  }
  if (cookie.ports) {
    StartRecord(kPortCount, sizeof(uint32_t), out);
    out.Little<uint32_t>(static_cast<uint32_t>(cookie.ports->size() / sizeof(uint16_t)));
  }
  StartRecord(kEnd, 0, out);
}

bool FitsRecords(const Cookie& cookie) {
  return std::ranges::all_of(
      kTaggedTexts, [&](auto text) { return (cookie.*text).value_or("").size() <= UINT16_MAX; });
}

// Reads the next cookie. Returns nothing at the end of the body, and where it is damaged.
std::optional<Cookie> ReadCookie(base::ByteReader& body) {
  Cookie cookie;
  cookie.path = "";
  for (;;) {
    const size_t tag = body.Little<uint8_t>();
    const auto content = body.Block(body.Little<uint16_t>());
    if (!body.ok()) return std::nullopt;
    if (tag == kEnd) return cookie;
    if (tag == kExpiry) {
      if (content.size() != sizeof(uint64_t)) return std::nullopt;
      cookie.expiry = base::ByteReader(content).Little<uint64_t>();
    } else if (tag == kPortCount) {
      // The count itself is ignored: the length of the ports says the same.
      if (content.size() != sizeof(uint32_t)) return std::nullopt;
    } else if (tag >= kFirstText && tag < kPortCount) {
      cookie.*kTaggedTexts[tag - kFirstText] = base::AsText(content);
    }
  }
}

}  // namespace

int32_t CookieJar::Export(std::span<uint8_t> buffer, size_t& size) const {
  const bool writes = buffer.data() != nullptr;
  if (writes && buffer.size() < kHeaderSize) return kBufferTooSmall;
  base::ByteWriter body =
      writes ? base::ByteWriter(buffer.subspan(kHeaderSize)) : base::ByteWriter();

  base::Lock lock(mutex_);
  const KroRtcTick now = CurrentTick();
  for (const Domain& domain : domains_) {
    for (const StoredCookie& cookie : domain.cookies) {
      if (cookie->expiry <= now || !FitsRecords(*cookie)) continue;
      base::ByteWriter measure;
      WriteCookie(*cookie, measure);
      if (writes && kHeaderSize + body.size() + measure.size() > buffer.size()) break;
      WriteCookie(*cookie, body);
    }
  }
  size = kHeaderSize + body.size();
  if (writes) {
    base::ByteWriter header(buffer);
    header.Little<uint32_t>(static_cast<uint32_t>(body.size()));
    header.Block(DigestOf(body.written()));
  }
  return 0;
}

void CookieJar::Import(std::span<const uint8_t> data) try {
  Flush();
  base::ByteReader reader(data);
  const uint32_t length = reader.Little<uint32_t>();
  const auto digest = reader.Block(sizeof(Digest));
  const auto bytes = reader.Block(length);
  if (!reader.ok() || !std::ranges::equal(digest, DigestOf(bytes))) return;

  const KroRtcTick now = CurrentTick();
  base::ByteReader body(bytes);
  while (const auto cookie = ReadCookie(body)) {
    if (cookie->domain && (cookie->name || cookie->value) && cookie->expiry > now) Insert(*cookie);
  }
} catch (const std::bad_alloc&) {
  // What was read so far stays.
}

}  // namespace http
