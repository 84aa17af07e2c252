#include "http/auth/auth_entry_fields.h"

namespace http {

bool AuthEntryFields::stale() const {
  base::Lock lock(hold_.cache_->mutex_);
  return hold_.entry_->challenge->stale;
}

AuthMarks AuthEntryFields::marks() const {
  base::Lock lock(hold_.cache_->mutex_);
  return hold_.entry_->marks;
}

void AuthEntryFields::SetMarks(AuthMarks marks) {
  base::Lock lock(hold_.cache_->mutex_);
  hold_.entry_->marks = marks;
}

void AuthEntryFields::CopyCredentials(std::pmr::string& username,
                                      std::pmr::string& password) const {
  base::Lock lock(hold_.cache_->mutex_);
  username = hold_.entry_->username;
  password = hold_.entry_->password;
}

bool AuthEntryFields::SetCredentials(const Credentials& credentials) {
  if (!AuthCache::Keeps(credentials)) return false;
  std::pmr::string username(credentials.username, hold_.cache_->memory_);
  std::pmr::string password(credentials.password, hold_.cache_->memory_);
  base::Lock lock(hold_.cache_->mutex_);
  hold_.entry_->username.swap(username);
  hold_.entry_->password.swap(password);
  return true;
}

}  // namespace http
