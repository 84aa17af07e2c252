// Builds DNS messages byte by byte, without the code under test.
#pragma once

#include <cstdint>
#include <span>
#include <sstream>
#include <string>
#include <vector>

namespace dns_bytes {

using namespace std::string_literals;

constexpr int kA = 1;
constexpr int kCname = 5;
constexpr int kPtr = 12;
constexpr int kTxt = 16;

// The flags of a good reply. A reply code can be added to them.
constexpr int kReply = 0x8180;
constexpr int kTruncated = 0x0200;

inline const std::string kAskedName = "\xc0\x0c";  // a pointer to the question's

inline std::string Word(size_t number) {
  return {static_cast<char>(number >> 8), static_cast<char>(number)};
}

inline std::string Labels(const std::string& name) {
  std::string bytes;
  std::istringstream text(name);
  for (std::string label; getline(text, label, '.');) {
    bytes += static_cast<char>(label.size()) + label;
  }
  return bytes + '\0';
}

inline std::string Asking(const std::string& name, int type = kA) {
  return Labels(name) + Word(type) + Word(1);
}

inline std::string Record(const std::string& owner, int type, const std::string& data,
                          uint32_t ttl = 0, int record_class = 1) {
  return owner + Word(type) + Word(record_class) + Word(ttl >> 16) + Word(ttl) + Word(data.size()) +
         data;
}

// Returns a record with the address 1.2.3.`last` for the name in the question.
inline std::string Address(char last = 4, uint32_t ttl = 0) {
  return Record(kAskedName, kA, "\1\2\3"s + last, ttl);
}

inline std::string Message(uint16_t id, int flags, const std::string& question,
                           const std::vector<std::string>& answers = {},
                           const std::vector<std::string>& additions = {}) {
  std::string bytes = Word(id) + Word(flags) + Word(1) + Word(answers.size()) + Word(0) +
                      Word(additions.size()) + question;
  for (const std::string& record : answers) bytes += record;
  for (const std::string& record : additions) bytes += record;
  return bytes;
}

inline const std::string kOptionsRecord = Record("\0"s, 41, "", 0, 768);

// Copies a text into a block of just its size, so that the sanitizer sees a read past the end.
inline std::vector<uint8_t> Bytes(const std::string& text) { return {text.begin(), text.end()}; }
inline std::string Text(std::span<const uint8_t> bytes) { return {bytes.begin(), bytes.end()}; }

}  // namespace dns_bytes
