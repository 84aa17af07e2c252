// Requests to the online service on behalf of a user:
//
//   YnHttpTrans request(&client, user);
//   Init(client.GetTemplate(), ...); SetRequestAccessToken; SendRequest; GetResultCode;
//   RecvResponse
#pragma once

#include <cstdint>

#include "yn/ynext/http/http_template.h"
#include "yn/ynext/http/http_trans.h"
#include "yn_manager/bearer/access_token.h"
#include "yn_manager/bearer/ids.h"

namespace kro::yn {

// What all requests of one service share. It has to outlive them.
class YnHttpClient : public Object {
 public:
  explicit YnHttpClient(const KroYnAllocatorEx* allocator) : allocator_(allocator) {}

  int32_t Init(int32_t http_context);
  int32_t Destroy();

  const KroYnAllocatorEx* GetAllocator() const { return allocator_; }
  const HttpTemplate& GetTemplate() const { return template_; }

 private:
  const KroYnAllocatorEx* const allocator_;
  HttpTemplate template_;
};

class YnHttpTrans : public HttpTrans {
 public:
  YnHttpTrans(const YnHttpClient* client, const YnOnlineId& user)
      : HttpTrans(client->GetAllocator()), user_(user) {}

  // Sets the header line "Authorization". It waits while the account manager fetches a token.
  int32_t SetRequestAccessToken(Handle* handle);
  // Writes "Bearer " and the token, and fills the rest of `text` with zeros. If that doesn't fit,
  // the result is KRO_YN_EXT_ERROR_BUFFER_TOO_SMALL.
  static int32_t BuildAuthorizationHeader(const YnAccessToken& token, char* text, uint32_t size);

  // Does what the function of HttpTrans does. If the service has refused the token, this reports it
  // (DropTokenIfRefused).
  int32_t GetResponseStatusCode(Handle* handle, int32_t* status);
  // Returns 0 for a status of 200 to 299; the caller then reads the body. For any other status it
  // returns the refusal's code (yn/ynext/json/server_error.h), and reads at most 4095 bytes of the
  // body to find it.
  int32_t GetResultCode(Handle* handle);

 private:
  const YnOnlineId user_;
  YnAccessToken token_;
};

}  // namespace kro::yn
