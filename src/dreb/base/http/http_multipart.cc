#include "dreb/base/http/http_multipart.h"

#include <algorithm>

#include "base/percent.h"
#include "common_lib/qam/file/local_file.h"
#include "dreb/base/file/file_reader.h"
#include "dreb/base/ut.h"

namespace oru {
namespace {

constexpr char kDefaultBoundary[] = "--0000000000000000";
constexpr uint64_t kBlockSize = 8192;

// Puts a value into quotes. Characters that would end the value or the line are escaped in the same
// way as in browsers.
orustring Quoted(std::string_view text) {
  orustring quoted;
  base::WriteAll(quoted, [&](base::ByteWriter& out) {
    out.Text("\"");
    base::WritePercentEncoded(out, text, [](char c) { return c != '"' && c != '\r' && c != '\n'; });
    out.Text("\"");
  });
  return quoted;
}

orustring Disposition(std::string_view name) {
  return "Content-Disposition: form-data; name=" + Quoted(name);
}

}  // namespace

void OruHttpMultiPart::setBoundary(std::string_view boundary) {
  boundary_ = boundary.empty() ? kDefaultBoundary : boundary;
}

void OruHttpMultiPart::pushBack(BodyType type, std::string_view body,
                                const orulist<orustring>& headers) {
  orustring header;
  for (const orustring& line : headers) header += line + "\r\n";
  parts_.push_back({type, orustring(body), header + "\r\n"});
}

void OruHttpMultiPart::pushBackFormDataString(std::string_view name, std::string_view value) {
  pushBack(kText, value, {Disposition(name)});
}

void OruHttpMultiPart::pushBackFormDataFile(std::string_view name, const orustring& path,
                                            std::string_view content_type) {
  orulist<orustring> headers = {Disposition(name) +
                                "; filename=" + Quoted(OruUT::getFileBaseName(path.c_str()))};
  if (!content_type.empty()) headers.emplace_back("Content-Type: ").append(content_type);
  headers.emplace_back("Content-Transfer-Encoding: binary");
  pushBack(kFile, path, headers);
}

void OruHttpMultiPart::getContentType(orustring& type) const {
  type = "multipart/form-data; boundary=" + boundary_;
}

int32_t OruHttpMultiPart::setRequestHeader(OruHttpTransaction& transaction) const {
  orustring type;
  getContentType(type);
  return transaction.setRequestHeader("Content-type", type.c_str());
}

int32_t OruHttpMultiPart::forEachPiece(auto text, auto file) const {
  if (parts_.empty()) return 0;
  orustring delimiter = "--" + boundary_;
  for (const Part& part : parts_) {
    int32_t result = text(delimiter + "\r\n" + part.header);
    if (result >= 0) result = part.type == kText ? text(part.body) : file(part.body.c_str());
    if (result < 0) return result;
    delimiter = "\r\n--" + boundary_;
  }
  return text(delimiter + "--\r\n");
}

int32_t OruHttpMultiPart::getContentLength(uint64_t& length) const {
  length = 0;
  const auto add = [&](int64_t size) -> int32_t {
    if (size >= 0) length += size;
    return std::min<int64_t>(size, 0);
  };
  return forEachPiece([&](std::string_view text) { return add(text.size()); },
                      [&](const char* path) { return add(qam::LocalFile::GetFileSize(path)); });
}

int32_t OruHttpMultiPart::sendRequest(OruHttpTransaction& transaction) const {
  return forEachPiece(
      [&](std::string_view text) {
        return text.empty() ? 0 : transaction.sendRequest(text.data(), text.size());
      },
      [&](const char* path) { return sendFile(transaction, path); });
}

int32_t OruHttpMultiPart::sendFile(OruHttpTransaction& transaction, const char* path) const {
  OruBuffer block;
  if (const int32_t error = block.resize(kBlockSize); error < 0) return error;
  OruFileReader file(path, nullptr);
  const int64_t size = qam::LocalFile::GetFileSize(path);
  if (size < 0) return static_cast<int32_t>(size);
  if (progress_ != nullptr) progress_->setTotal(size);
  for (uint64_t sent = 0, count = 0; sent < static_cast<uint64_t>(size); sent += count) {
    int32_t result = file.readOffset(block.data(), std::min(size - sent, kBlockSize), sent, &count);
    if (result < 0) return result;
    result = count > 0 ? transaction.sendRequest(block.data(), count) : kSourceEndedEarly;
    if (result < 0) return result;
    if (progress_ != nullptr) progress_->appnedSize(count);
  }
  return 0;
}

}  // namespace oru
