// Asks the service about a user, an album, a photo or a video. If there is no memory, the functions
// throw an exception, which OrNoMemory catches (memory.h).
#pragma once

#include <cstdint>
#include <string_view>

#include "abstract_storage/web/attributes.h"
#include "abstract_storage/web/http_transaction.h"

namespace AbstractStorage {

// Asks for an object, and sends the "access_token" of `attributes` with the request. Returns
// kRequestFailed if the request fails, or its status is not 200.
int32_t AskForObject(const Attributes& attributes, std::string_view object, HttpResponse& response);

// Asks for the object that the last segment of `path` names, and reads the answer. Returns
// kRequestFailed or the JSON parser's codes.
int32_t LookUpObject(const Attributes& attributes, std::string_view path, kro::Json::Value& object);

// Connects a field of metadata with the member of an object that it comes from.
struct GraphProperty {
  enum Kind { kText, kNumber, kFlag };

  // Copies the member to the field. If the object lacks it, the field becomes empty or 0.
  void Report(const kro::Json::Value& object, Metadata& output) const;

  std::string_view key;
  std::string_view member;  // "from/id" is "id" in "from"
  Kind kind = kText;
};

}  // namespace AbstractStorage
