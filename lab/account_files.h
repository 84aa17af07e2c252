// Makes the files "account.dat" and "token.dat", which the main system leaves in the home folder of
// a user who has signed in. src/yn_manager/data/user_data_store.h describes them. The bytes are put
// together here without that folder's code, so tests notice if the process misreads the files.
#pragma once

#include <cstdint>
#include <filesystem>
#include <span>
#include <string>

namespace lab {

struct Account {
  uint64_t id = 0;
  std::string online_id;
  std::string m_account_id;
  std::string refresh_token;
  std::string environment = "yn";
  bool sub_account = false;
};

// Returns the record in "account.dat". In this record, everybody is British, speaks English and was
// born on 5 July 1990.
std::string AccountRecord(const Account& account);
// Returns the record in "token.dat".
std::string TokenRecord(const Account& account);

// Returns the file for a record: the record and its digest, which needs the `key`.
std::string Seal(const std::string& record, std::span<const uint8_t> key);

// Writes the two files into the folder "yn" of `home`. Throws std::exception if that fails.
void WriteAccountFiles(const std::filesystem::path& home, const Account& account,
                       std::span<const uint8_t> key);

}  // namespace lab
