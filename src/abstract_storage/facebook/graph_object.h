// What the service tells of a user, an album, a photo or a video. Throws for lack of memory.
#pragma once

#include <cstdint>
#include <string_view>

#include "abstract_storage/web/attributes.h"
#include "abstract_storage/web/http_transaction.h"

namespace AbstractStorage {

// Asks with the "access_token" of `attributes`. kRequestFailed for any status but 200.
int32_t AskForObject(const Attributes& attributes, std::string_view object, HttpResponse& response);

// The object that the last segment of `path` names. Also gives the JSON parser's codes.
int32_t LookUpObject(const Attributes& attributes, std::string_view path, kro::Json::Value& object);

// A field of metadata, and where in an object it stands. What the object lacks is empty or 0.
struct GraphProperty {
  enum Kind { kText, kNumber, kFlag };

  void Report(const kro::Json::Value& object, Metadata& output) const;

  std::string_view key;
  std::string_view member;  // "from/id" is "id" in "from"
  Kind kind = kText;
};

}  // namespace AbstractStorage
