// Reads what a GET of an "http://" or "https://" URL gives, from any offset.
//
// Bytes that follow each other come from one request; any other offset makes a new one with
// "Range". They are the right bytes also when the server ignores the range, or gives only a part
// of it: then the rest is asked for. After a failure, readOffset or seek resumes, and `read`
// repeats the failure. Besides the HTTP library's codes: kBadArgument for another scheme,
// kNoNetwork after a minute without an address, kCanceled, and kBadHttpStatus for an answer that
// doesn't hold the offset.
#pragma once

#include <cstdint>

#include "dreb/base/heap.h"
#include "dreb/base/http/http_transaction.h"
#include "dreb/base/reader.h"

namespace oru {

class OruHttpReader : public OruAbstractReader {
 public:
  explicit OruHttpReader(const OruCancel* cancel);
  OruHttpReader(const OruHttpClient& client, const OruCancel* cancel);

  using OruReader::open;
  using OruReader::read;
  using OruReader::readOffset;

  int32_t open(const char* url, int64_t offset) override;
  int32_t close() override;
  // Only from the start.
  int32_t seek(int64_t offset, int32_t whence, int64_t* position) override;
  // Fills the buffer unless the source ends first.
  int32_t read(void* buffer, uint64_t size, uint64_t* count) override;
  int32_t readOffset(void* buffer, uint64_t size, int64_t offset, uint64_t* count) override;
  // Never while the length is unknown: then a read of no bytes tells the end.
  bool isEof() const override { return length_ >= 0 && position_ == length_; }
  // kLengthUnknown for a response that doesn't tell.
  int32_t getLength(uint64_t& length) const override;
  // There is only one speed.
  int32_t SetFullSpeed() override { return 0; }
  int32_t SetDefaultSpeed() override { return 0; }

  // The URL of the last `open`, also of one that has failed.
  virtual int32_t reopen(int64_t offset);

  // Of the last response, accepted or not.
  int32_t getFilename(orustring& name) const { return transaction_.getFileName(name); }
  int32_t getMimetype(orustring& type) const { return transaction_.getMimeType(type); }
  int32_t getRealm(orustring& realm) const { return transaction_.getRealm(realm); }
  int32_t getResponseHeader(const char* name, orustring& value) const {
    return transaction_.getResponseHeader(name, value);
  }
  // -1 when unknown.
  int64_t getContentLength() const { return length_; }

 private:
  // Where in the source a response's body begins, and how long the source is.
  struct Range {
    int64_t first;
    int64_t total = -1;
  };

  int32_t Request(int64_t offset);
  int32_t Accept(int64_t offset);
  int32_t FindRange(Range* range) const;
  int32_t Skip(int64_t count);
  int32_t Fail(int32_t error);

  OruHttpTransaction transaction_;
  orustring url_;
  int64_t position_ = -1;  // in the whole source; -1 when there is no response to read
  int32_t failure_;        // why not
  int64_t length_ = -1;
  int64_t opened_at_ = 0;
  bool more_to_ask_ = false;  // the response may end before the source does
};

}  // namespace oru
