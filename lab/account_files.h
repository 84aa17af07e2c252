// Makes "account.dat" and "token.dat", which the main system leaves in the home folder of a user
// who has signed in. Their layout: src/yn_manager/data/user_data_store.h. It is spelt out again
// here, byte by byte, so that the reader is not its own judge.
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

// The records. Everybody is British, speaks English and was born on 5 July 1990.
std::string AccountRecord(const Account& account);
std::string TokenRecord(const Account& account);

// A record as a file: with its digest under `key`.
std::string Seal(const std::string& record, std::span<const uint8_t> key);

// Both files, into HOME/yn/. Throws std::exception.
void WriteAccountFiles(const std::filesystem::path& home, const Account& account,
                       std::span<const uint8_t> key);

}  // namespace lab
