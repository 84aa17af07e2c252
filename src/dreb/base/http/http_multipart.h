// A "multipart/form-data" body (RFC 7578) of texts and files. Its length is known before it is
// sent, and files are sent block by block. No program here sends such a body.
//
//   each part   "--" boundary CRLF, its header lines with CRLF each, CRLF, its body, CRLF
//   the end     "--" boundary "--" CRLF
//
// Without parts the body is empty. A call returns -1 if it can't read a file's length. An object
// belongs to one thread at a time.
#pragma once

#include <cstdint>
#include <string_view>

#include "dreb/base/heap.h"
#include "dreb/base/http/http_progress.h"
#include "dreb/base/http/http_transaction.h"

namespace oru {

class OruHttpMultiPart {
 public:
  enum BodyType { kText, kFile };

  OruHttpMultiPart() { setBoundary(""); }

  // An empty text means the default boundary.
  void setBoundary(std::string_view boundary);
  // `progress` counts the bytes of files that were sent. It is called on the thread that sends
  // them.
  void setProgress(OruHttpProgress* progress) { progress_ = progress; }

  // Appends a part. `body` is its text, or the path of its file. Pass the header lines without
  // CRLF.
  void pushBack(BodyType type, std::string_view body, const orulist<orustring>& headers);
  void pushBackFormDataString(std::string_view name, std::string_view value);
  // `content_type` may be empty.
  void pushBackFormDataFile(std::string_view name, const orustring& path,
                            std::string_view content_type);

  void getContentType(orustring& type) const;
  int32_t getContentLength(uint64_t& length) const;

  // Sets the request's "Content-Type". Call it before sendRequest.
  int32_t setRequestHeader(OruHttpTransaction& transaction) const;
  // Sends the body. The request must have been created with this body's length. After a failure,
  // the request can't be used any more.
  int32_t sendRequest(OruHttpTransaction& transaction) const;

 private:
  struct Part {
    BodyType type;
    orustring body;
    orustring header;  // including the empty line at its end
  };

  // Calls `text` with each piece of text in the body and `file` with each file's path, in order,
  // until one of these calls fails.
  int32_t forEachPiece(auto text, auto file) const;
  int32_t sendFile(OruHttpTransaction& transaction, const char* path) const;

  orulist<Part> parts_;
  orustring boundary_;
  OruHttpProgress* progress_ = nullptr;
};

}  // namespace oru
