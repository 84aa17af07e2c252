// The credentials that a context has used, with the places where they apply.
//
// An entry is made on trial, and its request holds it until the next response tells whether it
// works. Only entries that have worked are sent unasked. A held entry is never deleted.
//
// Safe on every thread. Throws std::bad_alloc when memory ends. Results: http/http_error.h.
#pragma once

#include <array>
#include <cstdint>
#include <list>
#include <memory_resource>
#include <span>
#include <string>
#include <string_view>

#include "base/byte_writer.h"
#include "base/mutex.h"
#include "http/auth/auth_value.h"
#include "http/auth/challenge.h"

namespace http {

// What is asked for. A proxy has the scheme "http" and no path.
struct AuthPlace {
  std::string_view scheme;
  std::string_view host;
  uint16_t port = 0;
  std::string_view path;
};

struct AuthMarks {
  enum Status { kUnregistered, kRegistered, kQualified };  // new, imported, proven

  Status status = kUnregistered;
  bool save = false;  // it is exported
};

class AuthCache {
  struct Entry;
  using Entries = std::pmr::list<Entry>;

 public:
  // Holds one entry, or none. It ends before the cache does, and one thread at a time uses it.
  class Hold {
   public:
    Hold() = default;
    Hold(Hold&& other) noexcept;
    Hold& operator=(Hold&& other) noexcept;
    ~Hold() { Release(); }

    explicit operator bool() const { return cache_ != nullptr; }

    // These need an entry. The first is createAuthValue with its challenge and its credentials.
    int32_t CreateValue(const RequestHead& request, std::pmr::string& out) const;
    bool stale() const;
    AuthMarks marks() const;
    void SetMarks(AuthMarks marks);
    void CopyCredentials(std::pmr::string& username, std::pmr::string& password) const;
    // False, and nothing changes, for credentials above 255 characters.
    bool SetCredentials(const Credentials& credentials);

    // These let go of the entry, if there is one. It has worked:
    void Qualify() { End(Outcome::kWorked); }
    // It has failed, and is deleted unless somebody else holds it:
    void Discard() { End(Outcome::kFailed); }
    // Nothing was learnt:
    void Release() { End(Outcome::kUnknown); }

   private:
    friend class AuthCache;
    enum class Outcome { kWorked, kFailed, kUnknown };

    Hold(AuthCache& cache, Entries::iterator entry) : cache_(&cache), entry_(entry) {}
    void End(Outcome outcome);

    AuthCache* cache_ = nullptr;
    Entries::iterator entry_;
  };

  explicit AuthCache(std::pmr::memory_resource* memory) : memory_(memory), entries_(memory) {}

  // A new entry for the folder of `place` and all below it; `save` is for Export. None for
  // credentials above 255 characters. None either when the cache is full: it then loses the entry
  // that was used last and is not held.
  Hold Add(const AuthPlace& place, const Challenge& challenge, const Credentials& credentials,
           bool save);

  // The entry to send unasked to a server, or to a proxy.
  Hold GetPreemptive(const AuthPlace& place, bool proxy);
  // The entry that answers `challenge`, which it keeps in place of its old one.
  Hold GetPrompted(const AuthPlace& place, const Challenge& challenge);

  // Deletes the entries that nobody holds.
  void Flush();

  // Any number is taken; below 1 nothing is stored. Entries beyond it go one by one, with each Add.
  void SetEntryMax(int32_t entry_max);
  int32_t entry_max() const;

  // The entries to be saved, in the format of auth_export.cc. Without a buffer only `size` is told.
  int32_t Export(std::span<uint8_t> buffer, size_t& size) const;
  // Adds the entries of an export, on trial. Those before a failure stay.
  int32_t Import(std::span<const uint8_t> data);

 private:
  using RealmDigest = std::array<uint8_t, 16>;

  struct Entry {
    Entry(const AuthPlace& place, const Challenge& first_challenge, const Credentials& credentials,
          std::pmr::memory_resource* memory);

    bool Covers(const AuthPlace& place, bool proxy) const;

    std::pmr::string scheme;
    std::pmr::string host;
    uint16_t port;
    std::pmr::string folder;
    StoredChallenge challenge;
    RealmDigest realm_digest;
    std::pmr::string username;
    std::pmr::string password;
    int32_t holders = 0;
    AuthMarks marks;
  };

  static bool Keeps(const Credentials& credentials);
  static RealmDigest DigestOfRealm(const Challenge& challenge);
  // The entry for the deepest folder among those that cover `place` and that `fits` accepts.
  Entries::iterator searchAuthCache(const AuthPlace& place, bool proxy, const auto& fits)
      REQUIRES(mutex_);
  Hold Use(Entries::iterator entry) REQUIRES(mutex_);
  bool HasRoom(int64_t entries) const REQUIRES(mutex_);
  void Write(base::ByteWriter& out) const REQUIRES(mutex_);

  std::pmr::memory_resource* const memory_;
  mutable base::Mutex mutex_;
  Entries entries_ GUARDED_BY(mutex_);  // the one used last comes first
  int32_t entry_max_ GUARDED_BY(mutex_) = 4;
};

}  // namespace http
