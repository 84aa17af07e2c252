// Reads and changes the fields of an entry in the cache of credentials. Nothing in this process
// does that: a request only sends an entry, and for that AuthCache::Hold::CreateValue is enough.
#pragma once

#include <memory_resource>
#include <string>

#include "http/auth/auth_cache.h"

namespace http {

// Any thread may call any function. If one holder of an entry changes it, the other holders see the
// change.
class AuthEntryFields {
 public:
  // `hold` must have an entry, and keep it for as long as this object is used.
  explicit AuthEntryFields(const AuthCache::Hold& hold) : hold_(hold) {}

  // Returns whether the entry's last challenge was stale (Challenge::stale).
  bool stale() const;

  AuthMarks marks() const;
  void SetMarks(AuthMarks marks);

  void CopyCredentials(std::pmr::string& username, std::pmr::string& password) const;

  // Returns false and changes nothing if the name or the password is longer than 255 characters.
  bool SetCredentials(const Credentials& credentials);

 private:
  const AuthCache::Hold& hold_;
};

}  // namespace http
