#include "abstract_storage/twitter/twitter_storage.h"

#include "platform/log.h"

namespace AbstractStorage {

int32_t TwitterContent::StartUpload() {
  api_.SetAuthParam(attributes_.Text("oauth10_consumer_key"),
                    attributes_.Text("oauth10_consumer_secret"), attributes_.Text("oauth10_token"),
                    attributes_.Text("oauth10_token_secret"));
  // This takes the memory for the value that is set below. A failure there would come too late,
  // because a status without a file is already posted when Start returns.
  attributes_.Set("content_length", 0);
  const int32_t result = api_.Start(attributes_.Text("description"), attributes_.Text("filename"),
                                    attributes_.Number("filesize"));
  if (result < 0) {
    platform::Log("***** Open:83 Start Fail[%d]\n", result);
    return result;
  }
  attributes_.Set("content_length", api_.content_length());
  return 0;
}

int32_t TwitterContent::FinishUpload() {
  HttpResponse response;
  const int32_t result = api_.Finish(response);
  if (response.status != kHttpOk) {
    platform::Log("Close:122 Finish Fail[%d][%d]\n-----> [\n%s\n]\n", result, response.status,
                  response.body.c_str());
    return kRequestFailed;
  }
  kro::Json::Value post;
  const int32_t unread = ParseJson(response.body, post);
  // A complete answer that doesn't even begin like JSON is a page, for example from a gateway while
  // the service is being repaired. Nothing was published then.
  if (unread < 0 && result >= 0 && !response.body.starts_with('{')) return unread;
  attributes_.Set("create_time", post["created_at"].getString());
  attributes_.Set("countent_url", post["entities"]["media"][0u]["media_url"].getString());
  SetUploaded(post["id_str"].getString());
  return 0;
}

int32_t TwitterContent::DescribeUploaded(const Metadata*, Metadata& output) {
  set_meta(output, "description", attributes_.Text("description"));
  set_meta(output, "create_time", attributes_.Text("create_time"));
  set_meta(output, "content_url", attributes_.Text("countent_url"));
  return 0;
}

}  // namespace AbstractStorage
