// The cache of credentials: the user names and passwords that a context has used, with the places
// where they apply.
//
// When a request answers a challenge, it adds an entry for its credentials and holds it until the
// next response shows whether the server has accepted them. Once they have been accepted, later
// requests send them without being asked. An entry is never deleted while a request holds it.
//
// Any thread may call any function. They throw std::bad_alloc if there is no memory. Results are in
// http/http_error.h.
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

// The place that credentials are for. A proxy has the scheme "http" and no path.
struct AuthPlace {
  std::string_view scheme;
  std::string_view host;
  uint16_t port = 0;
  std::string_view path;
};

struct AuthMarks {
  enum Status {
    kUnregistered,  // added by a request, and not accepted yet
    kRegistered,    // imported
    kQualified,     // accepted by the server or the proxy
  };

  Status status = kUnregistered;
  bool save = false;  // exports include the entry
};

class AuthCache {
  struct Entry;
  using Entries = std::pmr::list<Entry>;

 public:
  // Holds one entry, or none. Only one thread at a time may use a Hold, and the cache must outlive
  // it.
  class Hold {
   public:
    Hold() = default;
    Hold(Hold&& other) noexcept;
    Hold& operator=(Hold&& other) noexcept;
    ~Hold() { Release(); }

    explicit operator bool() const { return cache_ != nullptr; }

    // Writes the value of the header line that sends the entry's credentials (createAuthValue).
    // There must be an entry.
    int32_t CreateValue(const RequestHead& request, std::pmr::string& out) const;

    // Lets go of the entry, if there is one, because its credentials were accepted. From then on,
    // requests send them without being asked.
    void Qualify() { End(Outcome::kWorked); }

    // Lets go of the entry, if there is one, because its credentials were refused. It is deleted
    // unless another request holds it.
    void Discard() { End(Outcome::kFailed); }

    // Lets go of the entry, if there is one, and leaves its status unchanged.
    void Release() { End(Outcome::kUnknown); }

   private:
    friend class AuthCache;
    friend class AuthEntryFields;
    enum class Outcome { kWorked, kFailed, kUnknown };

    Hold(AuthCache& cache, Entries::iterator entry) : cache_(&cache), entry_(entry) {}
    void End(Outcome outcome);

    AuthCache* cache_ = nullptr;
    Entries::iterator entry_;
  };

  explicit AuthCache(std::pmr::memory_resource* memory) : memory_(memory), entries_(memory) {}

  // Adds an entry for the folder of `place` and everything below it, and returns a hold on the
  // entry. If `save` is set, exports include the entry.
  //
  // Adds nothing if the name or the password is longer than 255 characters, or if the cache is
  // full. A full cache deletes an entry instead, so that there is room the next time: the most
  // recently used one that nobody holds.
  Hold Add(const AuthPlace& place, const Challenge& challenge, const Credentials& credentials,
           bool save);

  // Finds the accepted credentials for a place, so that a request can send them without being
  // asked. `proxy` says whether the place is a proxy.
  Hold GetPreemptive(const AuthPlace& place, bool proxy);

  // Finds the credentials that answer `challenge`, accepted or not. `challenge` replaces the
  // entry's old challenge.
  Hold GetPrompted(const AuthPlace& place, const Challenge& challenge);

  // Deletes the entries that nobody holds.
  void Flush();

  // Sets how many entries there may be. If that is less than 1, nothing is stored. If there already
  // are more, each Add deletes one.
  void SetEntryMax(int32_t entry_max);
  int32_t entry_max() const;

  // Writes the entries that are marked with `save`, in the format of auth_export.cc, and sets
  // `size` to the number of bytes. If `buffer` is null, only `size` is set.
  int32_t Export(std::span<uint8_t> buffer, size_t& size) const;

  // Adds the entries of an export. Until a server has accepted their credentials, requests send
  // them only in answer to a challenge. If the data is damaged, the entries before the damage stay.
  int32_t Import(std::span<const uint8_t> data);

 private:
  friend class AuthEntryFields;
  using RealmDigest = std::array<uint8_t, 16>;

  struct Entry {
    Entry(const AuthPlace& place, const Challenge& first_challenge, const Credentials& credentials,
          std::pmr::memory_resource* memory);

    // Returns whether the credentials are for this place. `proxy` says whether the place is a
    // proxy.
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

  // Returns whether the credentials are short enough for an entry.
  static bool Keeps(const Credentials& credentials);
  static RealmDigest DigestOfRealm(const Challenge& challenge);
  // Finds the entry with the longest folder among those that cover `place` and that `fits` accepts.
  Entries::iterator searchAuthCache(const AuthPlace& place, bool proxy, const auto& fits)
      REQUIRES(mutex_);
  // Moves the entry to the front, and returns a hold on it. For `entries_.end()`, the hold is
  // empty.
  Hold Use(Entries::iterator entry) REQUIRES(mutex_);
  // Returns whether the cache may have that many more entries.
  bool HasRoom(int64_t entries) const REQUIRES(mutex_);
  void Write(base::ByteWriter& out) const REQUIRES(mutex_);

  std::pmr::memory_resource* const memory_;
  mutable base::Mutex mutex_;
  Entries entries_ GUARDED_BY(mutex_);  // the one used last comes first
  int32_t entry_max_ GUARDED_BY(mutex_) = 4;
};

}  // namespace http
