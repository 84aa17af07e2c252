#include "dreb/package/multipackage_reader.h"

#include <algorithm>
#include <cstdio>

#include "base/hex.h"
#include "base/text.h"
#include "common_lib/json/parser.h"
#include "dreb/base/json_ut.h"
#include "dreb/base/param/param_extraction.h"
#include "dreb/base/param/param_transaction.h"
#include "dreb/package/package_error.h"
#include "dreb/task_types/keys.h"

namespace oru {

int32_t OruMultipackageReader::SetHfsManifest(std::string_view manifest) {
  pieces_.clear();
  in_step_ = false;
  if (manifest.size() > OruHeap::getSize()) return kNoMemory;
  kro::Json::Value document;
  const int32_t result = kro::Json::Parser::parse(document, manifest.data(), manifest.size());
  if (result < 0) return result;
  if (OruJsonUT::ToUInteger32(document["numberOfSplitFiles"]) == 0) return kBadArgument;
  digest_ = std::string_view(document["packageDigest"].getString());

  oruvector<Piece> pieces;
  uint64_t end = 0;
  for (const kro::Json::Value& piece : document["pieces"].getArray()) {
    const uint64_t start = OruJsonUT::ToUInteger64(piece["fileOffset"]);
    const uint64_t size = OruJsonUT::ToUInteger64(piece["fileSize"]);
    if (start != end || size > INT64_MAX - start) return kBadData;
    end += size;
    pieces.push_back({.url = orustring(std::string_view(piece["url"].getString())),
                      .start = start,
                      .end = end,
                      .source = {.length = static_cast<int64_t>(size)}});
  }
  if (pieces.empty()) return kBadData;
  pieces_.swap(pieces);
  current_ = pieces_.size();
  return 0;
}

// The stored text has one line for each piece. It is empty or missing if the piece was never
// opened.
int32_t OruMultipackageReader::SetTaskItem(int32_t task_id, uint32_t item) {
  orustring lines;
  const int32_t result =
      OruParamExtraction::get(task_id, key::OfItem(key::kItemValidators, item), lines);
  if (result < 0 && result != kParamNotFound) return result;
  std::string_view rest = lines;
  for (Piece& piece : pieces_) piece.source.validator = base::TakeUntil(&rest, '\n');
  task_id_ = task_id;
  item_ = item;
  return 0;
}

int32_t OruMultipackageReader::StoreValidators() const {
  if (task_id_ < 0) return 0;
  orustring lines;
  for (const Piece& piece : pieces_) lines += piece.source.validator + '\n';
  return OruParamTransaction::set(task_id_, key::OfItem(key::kItemValidators, item_), lines);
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
  return isEof() ? close() : OpenPiece();
}

void OruMultipackageReader::MoveTo(uint64_t position) {
  position_ = position;
  current_ = std::ranges::upper_bound(pieces_, position, {}, &Piece::end) - pieces_.begin();
  in_step_ = false;
}

// Opens the piece at the reader's position. If that tells its version for the first time, the
// version is stored before the caller gets a byte of the piece.
int32_t OruMultipackageReader::OpenPiece() {
  auto& [url, start, end, source] = pieces_[current_];
  const bool known = !source.validator.empty();
  int32_t result = base_.open((url + query_).c_str(), position_ - start, source);
  if (result >= 0 && !known && !source.validator.empty()) result = StoreValidators();
  in_step_ = result >= 0;
  return std::min(result, 0);
}

int32_t OruMultipackageReader::read(void* buffer, uint64_t size, uint64_t* count) {
  if (buffer == nullptr || size == 0) return kBadArgument;
  if (isEof()) return kSourceEndedEarly;
  uint64_t total = 0;
  while (total < size && !isEof()) {
    if (const int32_t error = in_step_ ? 0 : OpenPiece(); error < 0) return error;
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
    if (position_ == end) MoveTo(end);  // the next piece is opened when somebody wants it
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
