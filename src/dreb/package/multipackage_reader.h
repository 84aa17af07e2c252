// Reads a package that lies in several files as if it were one. Its manifest:
//
//   {"numberOfSplitFiles": 2, "packageDigest": "64 hexadecimal digits, if any",
//    "pieces": [{"url": "...", "fileOffset": 0, "fileSize": 400000}, ...]}
//
// Results: kBadData without pieces, kSourceEndedEarly for a read at the end, and those of the other
// reader, which refuses a file that is not the piece (dreb/base/source_identity.h).
#pragma once

#include <cstdint>
#include <string_view>

#include "dreb/base/heap.h"
#include "dreb/base/reader.h"

namespace oru {

class OruMultipackageReader : public OruReader {
 public:
  // `base` fetches the pieces and outlives this reader. `query` is put behind each one's URL.
  OruMultipackageReader(OruReader& base, std::string_view query) : base_(base), query_(query) {}

  int32_t setQueryParam(std::string_view query) {
    query_ = query;
    return 0;
  }
  // kBadArgument for a count of 0, kBadData unless there are pieces that begin at 0 and join; or
  // the JSON library's failure. After any of these there are no pieces.
  int32_t SetHfsManifest(std::string_view manifest);
  // After the manifest: keeps with that item of the task what tells the versions of the pieces
  // apart. So a later run, whose reader is given the same item, refuses another version too.
  int32_t SetTaskItem(int32_t task_id, uint32_t item);
  // That of the package's header against the manifest's, if this has one: package_error.h.
  int32_t VerifyPkgDigest(const uint8_t (&digest)[32]) const;

  using OruReader::open;
  using OruReader::read;
  using OruReader::readOffset;

  // The path is not used.
  int32_t open(const char*, int64_t offset) override { return seek(offset, 0, nullptr); }
  int32_t close() override;
  // Only from the start.
  int32_t seek(int64_t offset, int32_t whence, int64_t* position) override;
  // Fills the buffer unless the package ends first.
  int32_t read(void* buffer, uint64_t size, uint64_t* count) override;
  // Opens nothing anew for the bytes that come next anyway.
  int32_t readOffset(void* buffer, uint64_t size, int64_t offset, uint64_t* count) override;
  // Also before the first `open`.
  bool isEof() const override { return current_ >= pieces_.size(); }
  void abort() override { base_.abort(); }
  int32_t getLength(uint64_t& length) const override;
  int32_t SetFullSpeed() override { return base_.SetFullSpeed(); }
  int32_t SetDefaultSpeed() override { return base_.SetDefaultSpeed(); }

  // Opens the piece that holds `offset`; from the package's length on, the reader is at its end.
  virtual int32_t seekSet(uint64_t offset);

 private:
  struct Piece {
    orustring url;
    uint64_t start;
    uint64_t end;
    OruSourceIdentity source;
  };

  void MoveTo(uint64_t position);
  int32_t OpenPiece();
  int32_t StoreValidators() const;

  OruReader& base_;
  oruvector<Piece> pieces_;
  size_t current_ = 0;
  uint64_t position_ = 0;
  bool in_step_ = false;  // `base_` is open, and at `position_`
  int32_t task_id_ = -1;  // -1: there is none
  uint32_t item_ = 0;
  orustring query_;
  orustring digest_;
};

}  // namespace oru
