// web_calls CALL...: makes calls of the HTTP and the SSL library, and prints each result in
// hexadecimal. Needs a device (RYX_DEVICE).
//
//   web_calls 'kroHttpInit 0 0 65536' 'kroHttpCreateTemplate $1 abc 2 0' ...
//
// A call is a name and its arguments: numbers, texts (in double quotes if they have spaces or are
// empty), and $N for the result of the N-th call. Pointers to results are left out; what the call
// has written there follows its result.
#include <cstdio>
#include <iomanip>
#include <map>
#include <sstream>
#include <string>
#include <tuple>
#include <vector>

#include "http/client/http.h"
#include "net/libnet/library.h"
#include "net/libnet/pool.h"
#include "system/kernel/process.h"

namespace {

std::vector<int32_t> results;

std::string NextWord(std::istream& words) {
  std::string word;
  if (!(words >> std::quoted(word))) throw std::invalid_argument("an argument is missing");
  return word;
}

// What a call gets for a parameter of type T; here a number.
template <typename T>
struct Argument {
  explicit Argument(std::istream& words) {
    const std::string word = NextWord(words);
    value = static_cast<T>(word.starts_with('$') ? results.at(std::stoul(word.substr(1)) - 1)
                                                 : std::stoll(word, nullptr, 0));
  }
  T Get() { return value; }
  void Print() {}
  T value;
};

template <typename T>
struct Argument<const T*> {
  explicit Argument(std::istream& words) : text(NextWord(words)) {}
  const T* Get() { return text.c_str(); }
  void Print() {}
  std::string text;
};

template <typename T>
struct Argument<T*> {
  explicit Argument(std::istream&) {}
  T* Get() { return &value; }
  void Print() { printf(" 0x%llx", 0ull + static_cast<std::make_unsigned_t<T>>(value)); }
  T value = 0;
};

template <typename... Parameters>
int32_t Call(int32_t (*function)(Parameters...), std::istream& words) {
  // In braces they are read from left to right.
  std::tuple<Argument<Parameters>...> arguments{Argument<Parameters>(words)...};
  return std::apply(
      [function](auto&... argument) {
        const int32_t result = function(argument.Get()...);
        printf("0x%08x", result);
        (argument.Print(), ...);
        return result;
      },
      arguments);
}

// The bytes come before the result, on a line of their own.
int32_t ReadData(int32_t request, uint32_t size) {
  std::string data(size, 0);
  const int32_t result = kroHttpReadData(request, data.data(), size);
  if (result > 0) printf("%.*s\n", result, data.data());
  return result;
}

#define CALL(function)                                                    \
  {                                                                       \
#function, [](std::istream & words) { return Call(function, words); } \
  }
const std::map<std::string, int32_t (*)(std::istream&)> kCalls = {
    CALL(kroNetPoolCreate),
    CALL(kroSslInit),
    CALL(kroSslTerm),
    CALL(kroHttpInit),
    CALL(kroHttpTerm),
    CALL(kroHttpCreateTemplate),
    CALL(kroHttpDeleteTemplate),
    CALL(kroHttpCreateConnectionWithURL),
    CALL(kroHttpDeleteConnection),
    CALL(kroHttpCreateRequest),
    CALL(kroHttpCreateRequestWithURL),
    CALL(kroHttpDeleteRequest),
    CALL(kroHttpAddRequestHeader),
    CALL(kroHttpSetProxy),
    CALL(kroHttpSetAutoRedirect),
    CALL(kroHttpSetChunkedTransferEnabled),
    CALL(kroHttpSetAcceptEncodingGZIPEnabled),
    CALL(kroHttpSetConnectTimeOut),
    CALL(kroHttpSetRecvTimeOut),
    CALL(kroHttpsEnableOption),
    CALL(kroHttpsDisableOption),
    CALL(kroHttpsSetSslVersion),
    CALL(kroHttpSendRequest),
    CALL(kroHttpGetStatusCode),
    CALL(kroHttpGetResponseContentLength),
    CALL(kroHttpGetLastErrno),
    CALL(kroHttpsGetSslError),
    {"kroHttpReadData", [](std::istream& words) { return Call(ReadData, words); }},
};

}  // namespace

int main(int count, char** arguments) {
  kroKernelRyxInit();  // the settings, for the version in "User-Agent"
  if (kroNetInit() < 0) return 1;
  for (int i = 1; i < count; ++i) {
    try {
      std::istringstream words(arguments[i]);
      const auto call = kCalls.find(NextWord(words));
      if (call == kCalls.end()) throw std::invalid_argument("no such call");
      results.push_back(call->second(words));
      printf("\n");
    } catch (const std::logic_error& error) {
      fprintf(stderr, "%s: %s\n", arguments[i], error.what());
      return 1;
    }
  }
}
