#include "lab/account_files.h"

#include <fstream>
#include <string_view>

#include "base/hex.h"
#include "system/digest/hmac.h"

namespace lab {
namespace {

void PutText(std::string& record, size_t offset, std::string_view text, size_t limit) {
  text.copy(&record[offset], limit);
}

void PutNumber(std::string& record, size_t offset, uint64_t number) {
  for (; number != 0; number >>= 8) record[offset++] = static_cast<char>(number);
}

// Writes a file that only its owner can read, because one of the two files holds a token.
void Write(const std::filesystem::path& path, const std::string& bytes) {
  std::ofstream file;
  file.exceptions(std::ios::failbit | std::ios::badbit);
  file.open(path, std::ios::binary);
  using std::filesystem::perms;
  std::filesystem::permissions(path, perms::owner_read | perms::owner_write);
  file << bytes << std::flush;
}

}  // namespace

std::string AccountRecord(const Account& account) {
  std::string record(184, '\0');
  PutNumber(record, 0, 1);
  PutNumber(record, 8, account.id);
  PutText(record, 16, account.m_account_id, 64);
  PutText(record, 81, account.online_id, 16);
  PutText(record, 101, "abgb", 4);
  PutText(record, 105, "kx9", 4);
  PutNumber(record, 109, 1);
  PutText(record, 117, "gb", 2);
  PutNumber(record, 122, 1990);
  PutNumber(record, 124, 7);
  PutNumber(record, 125, 5);
  PutNumber(record, 126, account.sub_account);
  PutText(record, 128, "en", 5);
  return record;
}

std::string TokenRecord(const Account& account) {
  std::string record(328, '\0');
  PutNumber(record, 0, 1);
  PutText(record, 8, account.environment, 16);
  PutText(record, 32, account.refresh_token, 255);
  return record;
}

std::string Seal(const std::string& record, std::span<const uint8_t> key) {
  uint8_t digest[16];
  kroHmacMd5Digest(key.data(), key.size(), record.data(), record.size(), digest);
  return record + std::string(8, '\0') + base::ToHex(digest, base::HexCase::kUpper);
}

void WriteAccountFiles(const std::filesystem::path& home, const Account& account,
                       std::span<const uint8_t> key) {
  std::filesystem::create_directories(home / "yn");
  Write(home / "yn/account.dat", Seal(AccountRecord(account), key));
  Write(home / "yn/token.dat", Seal(TokenRecord(account), key));
}

}  // namespace lab
