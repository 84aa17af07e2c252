// Reads the source at an "http://" or "https://" URL, from any offset.
//
// Consecutive reads use the same request. A read at any other offset makes a new one with "Range".
// If the server ignores the range, the reader skips the bytes before the offset. If the server
// sends only a part of the range, the reader asks for the rest.
//
// Everything that is read between two calls of `open` belongs to one version of the source
// (dreb/base/source_identity.h). If an answer is from another version, the caller gets no byte of
// it.
//
// Several servers may take turns to answer for one URL, and each of them may have its own tag and
// date for the same version. If an answer seems to be from another version, the reader therefore
// asks again until it gets the version that it knows. After 20 such answers in a row, it assumes
// that the source was replaced, and returns kSourceChanged. From then on it asks only once each
// time, until it accepts an answer again. This assumption can be wrong. If two servers answer in
// random order, 20 such answers in a row come once in a million cases, but a single one comes every
// second time. It is always wrong if the server whose tag the reader knows no longer answers.
//
// After a failure, `read` returns the same error again, while readOffset and seek make a new
// request. Error codes are those of the HTTP library and of OruSourceIdentity::Recognize, and also:
//
//   kBadArgument     the URL has another scheme
//   kNoNetwork       the console had no address for a minute
//   kCanceled        the token is cancelled
//   kBadHttpStatus   the status isn't 200 or 206, or the answer doesn't contain the offset or
//                    doesn't show which bytes it has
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
  // If `identity` has a length, an answer of status 200 without a length is refused: it may be a
  // network's login page.
  int32_t open(const char* url, int64_t offset, OruSourceIdentity& identity) override;
  // Tries again if there was no answer, or if the status shows that the server or a gateway is out
  // of order or overloaded.
  int32_t openPatiently(const char* url, int64_t offset, OruSourceIdentity& identity) override;
  int32_t close() override;
  // Makes a new request. `whence` must be SEEK_SET.
  int32_t seek(int64_t offset, int32_t whence, int64_t* position) override;
  // Fills the buffer unless the source ends first.
  int32_t read(void* buffer, uint64_t size, uint64_t* count) override;
  int32_t readOffset(void* buffer, uint64_t size, int64_t offset, uint64_t* count) override;
  // Returns false while the source's length is unknown. In that case, the source has ended when
  // `read` reads 0 bytes.
  bool isEof() const override { return source_.length >= 0 && position_ == source_.length; }
  // Returns kLengthUnknown if the server hasn't sent the length.
  int32_t getLength(uint64_t& length) const override;
  // Does nothing: a request has only one speed.
  int32_t SetFullSpeed() override { return 0; }
  // Does nothing: a request has only one speed.
  int32_t SetDefaultSpeed() override { return 0; }

  // Requests the URL of the last `open` again, even if that has failed.
  virtual int32_t reopen(int64_t offset);

  // Reads the header of the last response, even if the reader has refused that response.
  int32_t getFilename(orustring& name) const { return transaction_.getFileName(name); }
  // Reads the header of the last response, even if the reader has refused that response.
  int32_t getMimetype(orustring& type) const { return transaction_.getMimeType(type); }
  // Reads the header of the last response, even if the reader has refused that response.
  int32_t getRealm(orustring& realm) const { return transaction_.getRealm(realm); }
  // Reads the header of the last response, even if the reader has refused that response.
  int32_t getResponseHeader(const char* name, orustring& value) const {
    return transaction_.getResponseHeader(name, value);
  }
  // Returns the length of the whole source, or -1 while it is unknown.
  int64_t getContentLength() const { return source_.length; }

 private:
  // The information in a response's header.
  struct Answer {
    int64_t start = 0;  // where in the source the body begins
    int64_t end = -1;   // where it ends, or -1 if that is unknown
    OruSourceIdentity source;
  };

  bool mayPass(int32_t error) const;
  int32_t ask(int64_t offset);
  int32_t request(int64_t offset);
  int32_t accept(int64_t offset);
  int32_t readAnswer(Answer& answer) const;
  int32_t readRange(Answer& answer) const;
  orustring findValidator() const;
  int32_t skip(int64_t count);
  int32_t askForTheRest();
  int32_t fail(int32_t error);
  int32_t blameServer(int32_t error);

  OruHttpTransaction transaction_;
  orustring url_;
  OruSourceIdentity source_;
  int64_t position_ = -1;    // in the whole source; -1 if there is no response to read
  int32_t failure_;          // why there is none
  int64_t opened_at_ = 0;    // `position_` when this response arrived
  int64_t end_ = -1;         // where in the source it ends, or -1 if that is unknown
  int strange_answers_ = 0;  // how many in a row came from another version
};

}  // namespace oru
