#include "system/regmgr/regmgr.h"

#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <span>
#include <vector>

#include "base/text.h"
#include "platform/errors.h"
#include "platform/file.h"
#include "platform/log.h"
#include "platform/try_again.h"
#include "system/regmgr/settings_file.h"

namespace {

using settings_file::BytesOf;
using settings_file::Header;
using settings_file::kDataAreaSize;
using settings_file::kMaxRecords;
using settings_file::Record;

constexpr char kPath[] = "/user/settings/system.ryx";
constexpr char kRevision[] = "settings 1";

constexpr bool EachSettingHasAnIdOfItsOwn() {
  std::vector<uint32_t> ids;
  for (const Setting& setting : kSettings) ids.push_back(setting.id);
  for (const SlotSetting& setting : kSlotSettings) {
    ids.insert(ids.end(), setting.ids.begin(), setting.ids.end());
  }
  std::ranges::sort(ids);
  return std::ranges::adjacent_find(ids) == ids.end();
}
static_assert(EachSettingHasAnIdOfItsOwn(), "two settings of settings.h have the same id");

enum class State { kNotStarted, kLoading, kFailed, kLoaded };

// The settings. Only kroRegMgrModuleStart changes these variables.
State g_state = State::kNotStarted;
int32_t g_load_error;
bool g_plain;
Header g_header;  // record_count is the number of records in g_regKey
Record g_regKey[kMaxRecords];
uint8_t g_regBin[kDataAreaSize];  // texts and binary values with their digests, no longer scrambled

void regMgrAnaScr(std::span<uint8_t> unit) {
  if (!g_plain) settings_file::Scramble(unit);
}

size_t regMgrRyxDataSize(size_t value_size) {
  return settings_file::StoredSize(value_size, g_plain);
}

// Returns 0 if `stored` is the digest of `data`. Also returns 0 if the file is plain, because its
// digests aren't used.
int32_t regMgrCheckHashForRYX(std::span<const uint8_t> data, std::span<const uint8_t> stored) {
  if (g_plain) return 0;
  if (data.empty() || stored.empty() || stored.size() > sizeof(uint64_t)) {
    platform::Log("**(51): No hash size... (0x%08x)\n", KRO_REGMGR_ERROR_NULL);
    return KRO_REGMGR_ERROR_NULL;
  }
  const uint64_t digest = settings_file::Digest(data);
  return memcmp(&digest, stored.data(), stored.size());
}

// Returns whether a header or a record matches the digest in it.
template <typename Unit>
bool IsIntact(const Unit& unit) {
  Unit covered = unit;
  covered.digest = 0;
  auto stored = unit.digest;
  return regMgrCheckHashForRYX(BytesOf(covered), BytesOf(stored)) == 0;
}

// Nothing works without the settings, and the process reads them only when it starts. A call that
// fails is therefore tried again.
int32_t TryRepeatedly(const auto& call) {
  return platform::TryAgain(call, [](int32_t result) { return result < 0; });
}

int32_t ReadWhole(int file, std::span<uint8_t> bytes) {
  const int32_t size = TryRepeatedly([&] { return read(file, bytes.data(), bytes.size()); });
  if (size >= 0 && static_cast<size_t>(size) == bytes.size()) return 0;
  platform::Log("**(70): %s read error... (%08x)\n", kPath, size);
  return KRO_REGMGR_ERROR_SHORT_READ;
}

int32_t LoadHeader(int file) {
  if (int32_t result = ReadWhole(file, BytesOf(g_header)); result != 0) return result;
  const uint32_t first_word = g_header.version;
  platform::Log("**(77): RYX database Check Scramble.(%08x)\n", first_word);
  if (first_word == 0) {
    platform::Log("**(79): %s read error... (%08x)\n", kPath, KRO_REGMGR_ERROR_NO_HEADER);
    return KRO_REGMGR_ERROR_NO_HEADER;
  }
  g_plain = settings_file::IsPlain(first_word);
  if (g_plain) platform::Log("**(83): RYX database Not Scramble\n");
  regMgrAnaScr(BytesOf(g_header));
  platform::Log("**(85): RYX HEAD version: %08x\n", g_header.version);
  platform::Log("**(86): RYX HEAD KeyCnt:  %8d (%d)\n", static_cast<int>(g_header.record_count),
                static_cast<int>(kMaxRecords));
  platform::Log("**(88): RYX HEAD BinCnt:  %8d (%d)\n", static_cast<int>(g_header.data_size),
                static_cast<int>(kDataAreaSize));
  platform::Log("**(90): RYX HEAD hash:    %08x\n", g_header.digest);
  if (IsIntact(g_header)) return 0;
  platform::Log("**(92): %s hash error... (%08x)\n", kPath, KRO_REGMGR_ERROR_HEADER_DIGEST);
  return KRO_REGMGR_ERROR_HEADER_DIGEST;
}

int32_t LoadRecords(int file) {
  const size_t stored_count = g_header.record_count;
  if (stored_count > kMaxRecords) {
    platform::Log("**(99): %s read error... (%zd) -> (%zd)\n", kPath, stored_count, kMaxRecords);
    g_header.record_count = kMaxRecords;
  }
  for (Record& record : std::span(g_regKey).first(g_header.record_count)) {
    if (int32_t result = ReadWhole(file, BytesOf(record)); result != 0) return result;
    regMgrAnaScr(BytesOf(record));
    if (!IsIntact(record)) {
      platform::Log("**(106): %s hash error... (%08x)\n", kPath, KRO_REGMGR_ERROR_RECORD_DIGEST);
      return KRO_REGMGR_ERROR_RECORD_DIGEST;
    }
  }
  const int64_t surplus = stored_count - g_header.record_count;
  if (surplus == 0) return 0;
  const int64_t position =
      platform::ResultOf(lseek(file, surplus * int64_t{sizeof(Record)}, SEEK_CUR));
  if (position < 0) {
    platform::Log("**(115): %s seek error... (%08x)\n", kPath, static_cast<int>(-position));
    return KRO_REGMGR_ERROR_FILE;
  }
  return 0;
}

// Reads the texts and the binary values. If one no longer fits into the data area, its setting and
// all that follow are left out.
int32_t LoadValues(int file) {
  for (uint32_t no = 0; no < g_header.record_count; ++no) {
    const Record& record = g_regKey[no];
    if (record.type != SettingType::kText && record.type != SettingType::kBinary) continue;
    const size_t size = regMgrRyxDataSize(record.size);
    if (uint64_t{record.value} + size >= kDataAreaSize) {
      platform::Log("**(128): %s read error... [%zd/%zd] (%d) -> (%d)\n", kPath,
                    size_t{g_header.data_size}, kDataAreaSize,
                    static_cast<int>(g_header.record_count), static_cast<int>(no));
      g_header.record_count = no;
      return 0;
    }
    const std::span<uint8_t> value = std::span(g_regBin).subspan(record.value, size);
    if (int32_t result = ReadWhole(file, value); result != 0) return result;
    regMgrAnaScr(value);
  }
  return 0;
}

int32_t Load() {
  const int32_t file =
      TryRepeatedly([] { return platform::Open(kPath, platform::kReadOnlyFile, 0); });
  if (file < 0) {
    platform::Log("**(143): %s open error... (%08x)\n", kPath, -file);
    return KRO_REGMGR_ERROR_FILE;
  }
  int32_t result = LoadHeader(file);
  if (result == 0) result = LoadRecords(file);
  if (result == 0) result = LoadValues(file);
  if (int closed = close(file); closed != 0) {
    platform::Log("**(150): %s close error... (%08x)\n", kPath, closed);
  }
  return result;
}

int32_t regMgrComApiPrologue() {
  if (g_state == State::kNotStarted) return KRO_REGMGR_ERROR_NOT_STARTED;
  if (g_state == State::kFailed) return g_load_error | KRO_REGMGR_ERROR_LOAD_FAILED;
  return 0;
}

int32_t regMgrCheckAddr(const void* address) {
  return address == nullptr ? KRO_REGMGR_ERROR_NULL : 0;
}

int32_t regMgrGetNo(uint32_t id) {
  const std::span records = std::span(g_regKey).first(g_header.record_count);
  const auto found = std::ranges::find(records, id, &Record::id);
  return found == records.end() ? KRO_REGMGR_ERROR_NOT_FOUND
                                : static_cast<int32_t>(found - records.begin());
}

bool SizeFits(const Record& record, size_t size) {
  constexpr size_t kBinaryLimit = 2048;
  switch (record.type) {
    case SettingType::kInteger:
      return size == sizeof(int32_t);
    case SettingType::kText:
      return size >= record.size;
    case SettingType::kBinary:
      return size != 0 && size < kBinaryLimit && size == record.size;
  }
  return false;
}

// Returns the number of the record for a setting. Returns a code if there is no such setting, if it
// has another type, or if a buffer of `size` bytes doesn't fit it.
int32_t regMgrCheckAttr(uint32_t id, SettingType type, size_t size) {
  const int32_t no = regMgrGetNo(id);
  if (no < 0) {
    platform::Log("**(189): Invalied regId %10u -> %08x\n", id, no);
    return no;
  }
  const Record& record = g_regKey[no];
  if (!IsIntact(record)) {
    platform::Log("**(194): Invalied hash %10u %08x -> %08x\n", id, record.digest,
                  KRO_REGMGR_ERROR_RECORD_DIGEST);
    return KRO_REGMGR_ERROR_RECORD_DIGEST;
  }
  if (record.type != type) {
    platform::Log("**(199): Invalied type %10u %d -> %08x\n", id, static_cast<int>(type),
                  KRO_REGMGR_ERROR_TYPE);
    return KRO_REGMGR_ERROR_TYPE;
  }
  if (!SizeFits(record, size)) {
    platform::Log("**(204): Invalied size %10u %zd -> %08x\n", id, size, KRO_REGMGR_ERROR_SIZE);
    return KRO_REGMGR_ERROR_SIZE;
  }
  return no;
}

// Does what all queries have in common: checks that the settings are loaded, checks the arguments,
// and returns the number of the setting's record or a code.
int32_t FindRecord(uint32_t id, SettingType type, const void* buffer, size_t size) {
  if (int32_t result = regMgrComApiPrologue(); result != 0) return result;
  if (int32_t result = regMgrCheckAddr(buffer); result != 0) {
    platform::Log("**(214): Invalied param %10u -> %08x\n", id, result);
    return result;
  }
  return regMgrCheckAttr(id, type, size);
}

// Finds the bytes of a text or a binary value and checks them against their digest.
int32_t FindValue(const Record& record, std::span<const uint8_t>* value) {
  std::span<const uint8_t> stored =
      std::span(g_regBin).subspan(record.value, regMgrRyxDataSize(record.size));
  std::span<const uint8_t> digest;
  if (!g_plain && !stored.empty()) {
    digest = stored.first(sizeof(settings_file::DataDigest));
    stored = stored.subspan(digest.size());
  }
  *value = stored.first(record.size);
  return regMgrCheckHashForRYX(*value, digest) == 0 ? 0 : KRO_REGMGR_ERROR_DATA_DIGEST;
}

}  // namespace

int32_t kroRegMgrModuleStart() {
  g_state = State::kLoading;
  g_plain = false;
  g_header = {};
  std::ranges::fill(g_regKey, Record{});
  std::ranges::fill(g_regBin, 0);
  platform::Log("**(241): RYX %s\n", kRevision);
  platform::Log("**(242): RYX database file = %s\n", kPath);
  g_load_error = Load();
  g_state = g_load_error == 0 ? State::kLoaded : State::kFailed;
  if (g_state == State::kFailed) {
    platform::Log("[settings] %s is missing or damaged: without it most services fail\n", kPath);
  }
  return 0;
}

int32_t kroRegMgrGetInt(uint32_t id, int32_t* value) {
  const int32_t no = FindRecord(id, SettingType::kInteger, value, sizeof *value);
  // FindRecord has already printed a line. For integers, and only for them, the system prints a
  // second one.
  if (no == KRO_REGMGR_ERROR_NOT_FOUND)
    platform::Log("**(251): Invalied regId %10u -> %08x\n", id, no);
  if (no < 0) return no;
  *value = static_cast<int32_t>(g_regKey[no].value);
  return 0;
}

std::optional<int32_t> IntegerSetting(uint32_t id) {
  int32_t value;
  return kroRegMgrGetInt(id, &value) == 0 ? std::optional(value) : std::nullopt;
}

int32_t kroRegMgrGetStr(uint32_t id, char* buffer, uint32_t size) {
  const int32_t no = FindRecord(id, SettingType::kText, buffer, size);
  if (no < 0) return no;
  std::span<const uint8_t> value;
  if (int32_t result = FindValue(g_regKey[no], &value); result != 0) return result;
  const std::span text(reinterpret_cast<const char*>(value.data()), value.size());
  base::CopyPadded({buffer, size}, base::FieldText(text));
  return 0;
}

int32_t kroRegMgrGetBin(uint32_t id, void* buffer, uint32_t size) {
  const int32_t no = FindRecord(id, SettingType::kBinary, buffer, size);
  if (no < 0) return no;
  std::span<const uint8_t> value;
  if (int32_t result = FindValue(g_regKey[no], &value); result != 0) return result;
  memcpy(buffer, value.data(), value.size());
  return 0;
}

int32_t kroRegMgrGetVersion() {
  const int32_t result = regMgrComApiPrologue();
  return result != 0 ? result : static_cast<int32_t>(g_header.version);
}

int32_t kroRegMgrCheckError(int32_t result) {
  return regMgrComApiPrologue() != 0 || result != 0 ? 3 : 0;
}

int32_t kroRegMgrSetInt(uint32_t, int32_t) { return KRO_REGMGR_ERROR_READ_ONLY; }
int32_t kroRegMgrSetStr(uint32_t, const char*, uint32_t) { return KRO_REGMGR_ERROR_READ_ONLY; }
int32_t kroRegMgrSetBin(uint32_t, const void*, uint32_t) { return KRO_REGMGR_ERROR_READ_ONLY; }
int32_t kroRegMgrGetIntInitVal(uint32_t, int32_t*) { return KRO_REGMGR_ERROR_READ_ONLY; }
int32_t kroRegMgrGetStrInitVal(uint32_t, char*, uint32_t) { return KRO_REGMGR_ERROR_READ_ONLY; }
int32_t kroRegMgrGetBinInitVal(uint32_t, void*, uint32_t) { return KRO_REGMGR_ERROR_READ_ONLY; }
int32_t kroRegMgrSetInitLevel(uint32_t, int32_t) { return KRO_REGMGR_ERROR_READ_ONLY; }
int32_t kroRegMgrResetVal(uint32_t) { return KRO_REGMGR_ERROR_READ_ONLY; }
