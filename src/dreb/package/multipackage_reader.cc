#include "dreb/package/multipackage_reader.h"

#include <algorithm>
#include <cstdio>

#include "base/hex.h"
#include "base/text.h"
#include "common_lib/json/parser.h"
#include "dreb/base/http/http_url.h"
#include "dreb/base/json_ut.h"
#include "dreb/base/param/param_extraction.h"
#include "dreb/base/param/param_transaction.h"
#include "dreb/package/package_error.h"
#include "dreb/task_types/keys.h"

namespace oru {
namespace {

constexpr int kMostOddAnswers = 3;
// How often ConfirmVersions asks again, for all pieces together, once one of them is gone.
constexpr size_t kMoreQuestions = 40;

// Returns whether a server has answered, but with something other than the file, such as an error
// page or a login page.
bool IsOddAnswer(int32_t result) {
  return result == kBadHttpStatus || result == kSourceEndedEarly || result == kBadData;
}

}  // namespace

int32_t OruMultipackageReader::SetHfsManifest(std::string_view manifest) {
  pieces_.clear();
  in_step_ = false;
  if (manifest.size() > OruHeap::getSize()) return kNoMemory;
  kro::Json::Value document;
  const int32_t result = kro::Json::Parser::parse(document, manifest.data(), manifest.size());
  if (result < 0) return result;
  if (OruJsonUT::ToUInteger32(document["numberOfSplitFiles"]) == 0) return kBadArgument;
  digest_ = std::string_view(document["packageDigest"].getString());

  uint64_t end = 0;
  for (const kro::Json::Value& piece : document["pieces"].getArray()) {
    const uint64_t start = OruJsonUT::ToUInteger64(piece["fileOffset"]);
    const uint64_t size = OruJsonUT::ToUInteger64(piece["fileSize"]);
    if (start != end || size > INT64_MAX - start) {
      pieces_.clear();
      return kBadData;
    }
    AddPiece(piece["url"].getString(), size);
    end += size;
  }
  return pieces_.empty() ? kBadData : 0;
}

void OruMultipackageReader::AddPiece(std::string_view url, uint64_t size) {
  const uint64_t start = pieces_.empty() ? 0 : pieces_.back().end;
  pieces_.push_back({.url = orustring(url),
                     .start = start,
                     .end = start + size,
                     .source = {.length = static_cast<int64_t>(size)}});
  current_ = pieces_.size();
  versions_asked_ = false;
}

// The first item's text has one line for each piece. Older versions of this program stored the
// validator of each file of an update with that file's item, so the texts of all items are joined.
int32_t OruMultipackageReader::SetTaskItem(int32_t task_id, uint32_t item, uint32_t item_count) {
  orustring lines;
  for (uint32_t i = item; i < item + item_count; ++i) {
    orustring text;
    const int32_t result =
        OruParamExtraction::get(task_id, key::OfItem(key::kItemValidators, i), text);
    if (result < 0 && result != kParamNotFound) return result;
    lines += text + '\n';
  }
  std::string_view rest = lines;
  for (Piece& piece : pieces_) {
    const std::string_view validator = base::TakeUntil(&rest, '\n');
    // An older version of this program stored "-" if the server hadn't named the version.
    piece.source.validator = validator == "-" ? "" : validator;
  }
  versions_asked_ = std::ranges::none_of(
      pieces_, [](const Piece& piece) { return piece.source.validator.empty(); });
  task_id_ = task_id;
  item_ = item;
  return 0;
}

orustring OruMultipackageReader::VersionsOf(const Pieces& pieces) {
  orustring lines;
  for (const Piece& piece : pieces) lines += piece.source.validator + '\n';
  return lines;
}

int32_t OruMultipackageReader::VerifyPkgDigest(const uint8_t (&digest)[32]) const {
  if (digest_.empty()) return 0;
  uint8_t announced[sizeof digest];
  if (digest_.size() != 2 * sizeof announced) return kBadDigestLength;
  if (!base::FromHex(digest_, announced)) return kBadDigestCharacter;
  return std::ranges::equal(announced, digest) ? 0 : kDigestDiffers;
}

int32_t OruMultipackageReader::close() {
  in_step_ = false;
  return base_.close();
}

int32_t OruMultipackageReader::seek(int64_t offset, int32_t whence, int64_t* position) {
  if (whence != SEEK_SET || offset < 0) return kNotSupported;
  const int32_t result = seekSet(offset);
  if (result == 0 && position != nullptr) *position = static_cast<int64_t>(position_);
  return result;
}

int32_t OruMultipackageReader::seekSet(uint64_t offset) {
  if (pieces_.empty()) return kBadData;
  MoveTo(std::min(offset, pieces_.back().end));
  return isEof() ? close() : OpenCurrent();
}

void OruMultipackageReader::MoveTo(uint64_t position) {
  position_ = position;
  current_ = std::ranges::upper_bound(pieces_, position, {}, &Piece::end) - pieces_.begin();
  in_step_ = false;
}

int32_t OruMultipackageReader::Open(Piece& piece, uint64_t position, bool patiently) {
  const orustring url = OruHttpUrl::AddQuery(piece.url, query_);
  const int64_t offset = position - piece.start;
  if (!patiently) return std::min(base_.open(url.c_str(), offset, piece.source), 0);
  // The task's retries alone would be used up within a fraction of a second, so they wouldn't even
  // last until a server has restarted.
  return std::min(base_.openPatiently(url.c_str(), offset, piece.source), 0);
}

// Opens the piece that contains the reader's position. If the server names the version of a piece
// for the first time, that is stored before the caller gets a byte. A failed attempt changes
// nothing.
int32_t OruMultipackageReader::OpenCurrent() {
  Pieces pieces = pieces_;
  const bool ask = !versions_asked_ && pieces.size() > 1;
  int32_t result = ask ? AskForVersions(pieces) : 0;
  if (result == 0) result = Open(pieces[current_], position_);
  const orustring versions = VersionsOf(pieces);
  if (result == 0 && task_id_ >= 0 && versions != VersionsOf(pieces_)) {
    result = OruParamTransaction::set(task_id_, key::OfItem(key::kItemValidators, item_), versions);
  }
  in_step_ = result >= 0;
  if (result < 0) return result;
  pieces_.swap(pieces);
  versions_asked_ = true;
  return 0;
}

// Requests the current piece, and then all others. After that, OpenCurrent requests the current one
// again. If that has the same version both times, the service hasn't replaced the whole package in
// between.
int32_t OruMultipackageReader::AskForVersions(Pieces& pieces) {
  for (size_t i = 0; i < pieces.size(); ++i) {
    Piece& piece = pieces[(current_ + i) % pieces.size()];
    if (const int32_t error = Open(piece, piece.start); error < 0) return error;
    // A server that doesn't name the version of the first piece probably never does.
    if (i == 0 && piece.source.validator.empty()) break;
  }
  return 0;
}

// While the service replaces the package on one of its servers after the other, AskForVersions may
// get the old version of one piece and the new version of another. Once all servers have the new
// package, the service still has some of these versions, but not all. If it has none of them, they
// belong together: it has replaced the whole package later.
int32_t OruMultipackageReader::ConfirmVersions() {
  if (pieces_.size() < 2) return 0;
  in_step_ = false;
  bool some_left = false, some_gone = false;
  for (Piece& piece : pieces_) {
    if (piece.source.validator.empty()) continue;
    int32_t result = Open(piece, piece.start);
    // Perhaps only one of the service's servers answers like this, or only once.
    for (int odd = 1; IsOddAnswer(result) && odd < kMostOddAnswers; ++odd) {
      result = Open(piece, piece.start, /*patiently=*/false);
    }
    // Once a piece is gone, the reader asks only once for each of the others. That may have reached
    // a server which has a tag of its own for the same version.
    const size_t more = some_gone ? kMoreQuestions / pieces_.size() : 0;
    for (size_t i = 0; result == kSourceChanged && i < more; ++i) {
      result = Open(piece, piece.start);
    }
    if (result == 0) {
      some_left = true;
    } else if (result == kSourceChanged) {
      some_gone = true;
    } else {
      return result == kCanceled ? result : 0;
    }
    if (some_left && some_gone) return kSourceChanged;
  }
  return 0;
}

int32_t OruMultipackageReader::read(void* buffer, uint64_t size, uint64_t* count) {
  if (buffer == nullptr || size == 0) return kBadArgument;
  if (isEof()) return kSourceEndedEarly;
  uint64_t total = 0;
  while (total < size && !isEof()) {
    if (const int32_t error = in_step_ ? 0 : OpenCurrent(); error < 0) return error;
    const uint64_t end = pieces_[current_].end;
    const uint64_t wanted = std::min(size - total, end - position_);
    uint64_t received = 0;
    const int32_t result = base_.read(static_cast<uint8_t*>(buffer) + total, wanted, &received);
    if (result < 0 || received < wanted) {
      in_step_ = false;
      return result < 0 ? result : kSourceEndedEarly;
    }
    total += wanted;
    position_ += wanted;
    if (position_ == end) MoveTo(end);  // the next piece is opened when it is needed
  }
  if (count != nullptr) *count = total;
  return 0;
}

int32_t OruMultipackageReader::readOffset(void* buffer, uint64_t size, int64_t offset,
                                          uint64_t* count) {
  const bool follows = in_step_ && static_cast<uint64_t>(offset) == position_;
  const int32_t result = follows ? 0 : seek(offset, SEEK_SET, nullptr);
  return result < 0 ? result : read(buffer, size, count);
}

int32_t OruMultipackageReader::getLength(uint64_t& length) const {
  length = pieces_.empty() ? 0 : pieces_.back().end;
  return 0;
}

}  // namespace oru
