#include "abstract_storage/facebook/graph_object.h"

#include "abstract_storage/facebook/facebook_api.h"
#include "base/text.h"

namespace AbstractStorage {

int32_t AskForObject(const Attributes& attributes, std::string_view object,
                     HttpResponse& response) {
  const int32_t result =
      FacebookAPI().GetObjectProperties(attributes.Text("access_token"), object, response);
  return result < 0 || response.status == kHttpOk ? result : kRequestFailed;
}

int32_t LookUpObject(const Attributes& attributes, std::string_view path,
                     kro::Json::Value& object) {
  HttpResponse response;
  const int32_t result = AskForObject(attributes, Item::GetName(path), response);
  return result < 0 ? result : ParseJson(response.body, object);
}

void GraphProperty::Report(const kro::Json::Value& object, Metadata& output) const {
  const kro::Json::Value* value = &object;
  for (std::string_view rest = member; !rest.empty();) {
    value = &value->getValue(base::TakeUntil(&rest, '/'));
  }
  if (kind == kText) {
    Item::set_meta(output, key, value->getString());
  } else {
    Item::set_meta(output, key, kind == kFlag ? value->getBoolean() : value->getUInteger());
  }
}

}  // namespace AbstractStorage
