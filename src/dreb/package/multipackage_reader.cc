#include "dreb/package/multipackage_reader.h"

#include <algorithm>
#include <cstdio>

#include "base/hex.h"
#include "common_lib/json/parser.h"
#include "dreb/base/json_ut.h"
#include "dreb/package/package_error.h"

namespace oru {

int32_t OruMultipackageReader::SetHfsManifest(std::string_view manifest) {
  pieces_.clear();
  in_step_ = false;
  if (manifest.size() > OruHeap::getSize()) return kNoMemory;
  kro::Json::Value document;
  const int32_t result = kro::Json::Parser::parse(document, manifest.data(), manifest.size());
  if (result < 0) return result;
  if (OruJsonUT::ToUInteger32(document["numberOfSplitFiles"]) == 0) return kBadArgument;
  digest_ = std::string_view(document["packageDigest"].getString());

  oruvector<Piece> pieces;
  uint64_t end = 0;
  for (const kro::Json::Value& piece : document["pieces"].getArray()) {
    const uint64_t start = OruJsonUT::ToUInteger64(piece["fileOffset"]);
    const uint64_t size = OruJsonUT::ToUInteger64(piece["fileSize"]);
    if (start != end || size > INT64_MAX - start) return kBadData;
    end += size;
    pieces.push_back({orustring(std::string_view(piece["url"].getString())), start, end});
  }
  pieces_.swap(pieces);
  current_ = pieces_.size();
  return 0;
}

int32_t OruMultipackageReader::VerifyPkgDigest(const uint8_t (&digest)[32]) const {
  if (digest_.empty()) return 0;
  uint8_t announced[sizeof digest];
  if (digest_.size() != 2 * sizeof announced) return kBadDigestLength;
  if (!base::FromHex(digest_, announced)) return kBadDigestCharacter;
  return std::ranges::equal(announced, digest) ? 0 : kDigestDiffers;
}

int32_t OruMultipackageReader::close() {
  in_step_ = false;
  return base_.close();
}

int32_t OruMultipackageReader::seek(int64_t offset, int32_t whence, int64_t* position) {
  if (whence != SEEK_SET || offset < 0) return kNotSupported;
  const int32_t result = seekSet(offset);
  if (result == 0 && position != nullptr) *position = static_cast<int64_t>(position_);
  return result;
}

int32_t OruMultipackageReader::seekSet(uint64_t offset) {
  if (pieces_.empty()) return kBadData;
  const auto piece = std::ranges::upper_bound(pieces_, offset, {}, &Piece::end);
  current_ = piece - pieces_.begin();
  position_ = std::min(offset, pieces_.back().end);
  if (isEof()) return close();
  in_step_ = false;
  const int32_t result = base_.open((piece->url + query_).c_str(), offset - piece->start);
  in_step_ = result >= 0;
  return std::min(result, 0);
}

int32_t OruMultipackageReader::read(void* buffer, uint64_t size, uint64_t* count) {
  if (buffer == nullptr || size == 0) return kBadArgument;
  if (isEof()) return kSourceEndedEarly;
  uint64_t total = 0;
  while (total < size && !isEof()) {
    // Never more: a file may be longer than its piece.
    const uint64_t part = std::min(size - total, pieces_[current_].end - position_);
    const int32_t result = ReadInPiece(static_cast<uint8_t*>(buffer) + total, part);
    if (result < 0) return result;
    total += part;
  }
  if (count != nullptr) *count = total;
  return 0;
}

int32_t OruMultipackageReader::ReadInPiece(uint8_t* buffer, uint64_t size) {
  uint64_t count = 0;
  const int32_t result = base_.read(buffer, size, &count);
  if (result < 0 || count < size) {
    in_step_ = false;
    return result < 0 ? result : kSourceEndedEarly;
  }
  position_ += size;
  return position_ == pieces_[current_].end ? seekSet(position_) : 0;
}

int32_t OruMultipackageReader::readOffset(void* buffer, uint64_t size, int64_t offset,
                                          uint64_t* count) {
  const bool follows = in_step_ && static_cast<uint64_t>(offset) == position_;
  const int32_t result = follows ? 0 : seek(offset, SEEK_SET, nullptr);
  return result < 0 ? result : read(buffer, size, count);
}

int32_t OruMultipackageReader::getLength(uint64_t& length) const {
  length = pieces_.empty() ? 0 : pieces_.back().end;
  return 0;
}

}  // namespace oru
