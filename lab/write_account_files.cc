// write_account_files HOME KEY ACCOUNT_ID ONLINE_ID M_ACCOUNT_ID REFRESH_TOKEN: signs in the user
// whose home folder is HOME, as the main system would. KEY is the account_file_key of device.conf.

#include <exception>
#include <iostream>

#include "base/hex.h"
#include "lab/account_files.h"

int main(int argc, char** argv) {
  uint8_t key[16];
  if (argc != 7 || !base::FromHex(argv[2], key)) {
    std::cerr
        << "Usage: write_account_files HOME KEY ACCOUNT_ID ONLINE_ID M_ACCOUNT_ID REFRESH_TOKEN\n";
    return 2;
  }
  try {
    lab::WriteAccountFiles(argv[1], {std::stoull(argv[3], nullptr, 0), argv[4], argv[5], argv[6]},
                           key);
    return 0;
  } catch (const std::exception& error) {
    std::cerr << "No account files in " << argv[1] << ": " << error.what() << "\n";
    return 1;
  }
}
