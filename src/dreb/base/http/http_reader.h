// Reads what a GET of an "http://" or "https://" URL gives, from any offset.
//
// Bytes that follow each other come from one request; any other offset makes a new one with
// "Range". They are the right bytes also when the server ignores the range, or gives only a part of
// it: then the rest is asked for. All that is read between two calls of
// `open` belongs to one version of the source (dreb/base/source_identity.h), and an answer that
// speaks of another is refused before a byte of it is given out.
//
// After a failure, readOffset or seek resumes, and `read` repeats the failure. Besides the codes of
// the HTTP library and of the source's identity: kBadArgument for another scheme, kNoNetwork after
// a minute without an address, kCanceled, and kBadHttpStatus for an answer that doesn't hold the
// offset or doesn't say which bytes it holds.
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
  // With a known length, an answer of status 200 has to tell its own: a login page may not.
  int32_t open(const char* url, int64_t offset, OruSourceIdentity& identity) override;
  int32_t close() override;
  // Only from the start.
  int32_t seek(int64_t offset, int32_t whence, int64_t* position) override;
  // Fills the buffer unless the source ends first.
  int32_t read(void* buffer, uint64_t size, uint64_t* count) override;
  int32_t readOffset(void* buffer, uint64_t size, int64_t offset, uint64_t* count) override;
  // Never while the length is unknown: then a read of no bytes tells the end.
  bool isEof() const override { return source_.length >= 0 && position_ == source_.length; }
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
  int64_t getContentLength() const { return source_.length; }

 private:
  // What the header of a response tells.
  struct Answer {
    int64_t start = 0;  // where in the source the body begins and ends; -1 for an unknown end
    int64_t end = -1;
    OruSourceIdentity source;
  };

  int32_t Request(int64_t offset);
  int32_t Accept(int64_t offset);
  int32_t ReadAnswer(Answer& answer) const;
  int32_t ReadRange(Answer& answer) const;
  orustring FindValidator() const;
  int32_t Skip(int64_t count);
  int32_t AskForTheRest();
  int32_t Fail(int32_t error);

  OruHttpTransaction transaction_;
  orustring url_;
  OruSourceIdentity source_;
  int64_t position_ = -1;  // in the whole source; -1 when there is no response to read
  int32_t failure_;        // why not
  int64_t opened_at_ = 0;  // where the response was taken up, and where it ends; -1 for unknown
  int64_t end_ = -1;
};

}  // namespace oru
