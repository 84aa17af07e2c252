// A "multipart/form-data" body (RFC 7578) of texts and files. Its length is known beforehand, and
// files are sent block by block.
//
//   each part   "--" boundary CRLF, its header lines with CRLF each, CRLF, its body, CRLF
//   the end     "--" boundary "--" CRLF
//
// Without parts the body is empty. A file that can't be measured gives -1. One thread at a time.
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

  // An empty one is replaced by the default.
  void setBoundary(std::string_view boundary);
  // Is told of the bytes of files, on the sending thread.
  void setProgress(OruHttpProgress* progress) { progress_ = progress; }

  // `body` is the text, or the file's path. Header lines have no ends.
  void pushBack(BodyType type, std::string_view body, const orulist<orustring>& headers);
  void pushBackFormDataString(std::string_view name, std::string_view value);
  // `content_type` may be empty.
  void pushBackFormDataFile(std::string_view name, const orustring& path,
                            std::string_view content_type);

  void getContentType(orustring& type) const;
  int32_t getContentLength(uint64_t& length) const;

  // Both on a request that has this body's length. After a failure the request is of no more use.
  int32_t setRequestHeader(OruHttpTransaction& transaction) const;
  int32_t sendRequest(OruHttpTransaction& transaction) const;

 private:
  struct Part {
    BodyType type;
    orustring body;
    orustring header;  // with its empty line
  };

  // Gives the pieces of the body to `text` and `file`, in order, until one fails.
  int32_t ForEachPiece(auto text, auto file) const;
  int32_t SendFile(OruHttpTransaction& transaction, const char* path) const;

  orulist<Part> parts_;
  orustring boundary_;
  OruHttpProgress* progress_ = nullptr;
};

}  // namespace oru
