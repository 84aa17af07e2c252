// Reads a package that is split into several files as if it were one file. Its manifest:
//
//   {"numberOfSplitFiles": 2, "packageDigest": "64 hexadecimal digits, if any",
//    "pieces": [{"url": "...", "fileOffset": 0, "fileSize": 400000}, ...]}
//
// Another reader fetches the pieces. Error codes are those of that reader, and also kBadData if
// there are no pieces, and kSourceEndedEarly for a read at the package's end.
//
// The service may replace the package while it is being read. Before the first byte, the reader
// therefore asks for the versions of all pieces (dreb/base/source_identity.h), and stores them with
// a task. From then on, it returns kSourceChanged for any other version of a piece. If the service
// was replacing the package on one of its servers after the other at that moment, the versions may
// not belong together. ConfirmVersions notices that later.
#pragma once

#include <cstdint>
#include <string_view>

#include "dreb/base/heap.h"
#include "dreb/base/reader.h"

namespace oru {

class OruMultipackageReader : public OruReader {
 public:
  // `base` fetches the pieces, and has to outlive this reader. `query` is appended to the URL of
  // each piece.
  OruMultipackageReader(OruReader& base, std::string_view query) : base_(base), query_(query) {}

  int32_t setQueryParam(std::string_view query) {
    query_ = query;
    return 0;
  }
  // Reads the list of pieces from a manifest. Returns kBadArgument if the number of files is 0,
  // kBadData if the pieces don't cover the package from its first byte without a gap, or the JSON
  // library's error. After a failure there are no pieces.
  int32_t SetHfsManifest(std::string_view manifest);
  // Adds a piece after the others. This can be used to read any files that belong together as one.
  void AddPiece(std::string_view url, uint64_t size);
  // Makes the reader store the versions of the pieces with this item of the task, and reads those
  // that an earlier run has stored there. `item_count` is 1 unless each piece is an item of its
  // own. Call this after all pieces have been added.
  int32_t SetTaskItem(int32_t task_id, uint32_t item, uint32_t item_count = 1);
  // Compares the digest in the package's header with that of the manifest. Returns 0 if the
  // manifest has none, and otherwise a code of package_error.h.
  int32_t VerifyPkgDigest(const uint8_t (&digest)[32]) const;
  // Call this when everything that the transfer needs has arrived. Asks for all pieces once more,
  // and returns kSourceChanged if the versions that were read don't belong together. That can be
  // seen only when the service has replaced the package on all of its servers. Also returns 0 if
  // the service can't be asked or doesn't name its versions. Returns kCanceled if the reader's
  // token is cancelled.
  int32_t ConfirmVersions();

  using OruReader::open;
  using OruReader::read;
  using OruReader::readOffset;

  // Goes to `offset`. The path isn't used, since the manifest has the URLs of the pieces.
  int32_t open(const char*, int64_t offset) override { return seek(offset, 0, nullptr); }
  int32_t close() override;
  // `whence` must be SEEK_SET.
  int32_t seek(int64_t offset, int32_t whence, int64_t* position) override;
  // Fills the buffer unless the package ends first.
  int32_t read(void* buffer, uint64_t size, uint64_t* count) override;
  // If `offset` is where the last read ended, continues to read the open piece without a new
  // request.
  int32_t readOffset(void* buffer, uint64_t size, int64_t offset, uint64_t* count) override;
  // Also returns true before the first `open`.
  bool isEof() const override { return current_ >= pieces_.size(); }
  void abort() override { base_.abort(); }
  int32_t getLength(uint64_t& length) const override;
  int32_t SetFullSpeed() override { return base_.SetFullSpeed(); }
  int32_t SetDefaultSpeed() override { return base_.SetDefaultSpeed(); }

  // Opens the piece that contains `offset`. If `offset` is beyond the package's end, goes to the
  // end.
  virtual int32_t seekSet(uint64_t offset);

 private:
  struct Piece {
    orustring url;
    uint64_t start;
    uint64_t end;
    OruSourceIdentity source;
  };

  using Pieces = oruvector<Piece>;

  static orustring VersionsOf(const Pieces& pieces);

  void MoveTo(uint64_t position);
  int32_t Open(Piece& piece, uint64_t position, bool patiently = true);
  int32_t OpenCurrent();
  int32_t AskForVersions(Pieces& pieces);

  OruReader& base_;
  Pieces pieces_;
  size_t current_ = 0;
  uint64_t position_ = 0;
  bool in_step_ = false;         // `base_` is open at `position_`
  bool versions_asked_ = false;  // the service was asked for the versions of all pieces
  int32_t task_id_ = -1;         // -1: there is none
  uint32_t item_ = 0;
  orustring query_;
  orustring digest_;
};

}  // namespace oru
