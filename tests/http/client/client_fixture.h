// The fixture of tests that use the HTTP library as a service does.
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <zlib.h>

#include <chrono>
#include <memory_resource>
#include <random>
#include <string>
#include <string_view>
#include <thread>

#include "http/client/http.h"
#include "net/libnet/pool.h"
#include "net/libnet/socket.h"
#include "net/libnet/started.h"
#include "support/device_settings.h"
#include "support/eventually.h"
#include "support/scripted_server.h"
#include "system/kernel/process.h"

// Returns a text that gzip can't make shorter than half its length.
inline std::string Letters(size_t size) {
  std::minstd_rand random(size);
  std::string text(size, '\0');
  for (char& letter : text) letter = static_cast<char>('a' + random() % 16);
  return text;
}

inline std::string Gzip(std::string text) {
  z_stream stream = {};
  deflateInit2(&stream, 6, Z_DEFLATED, 16 + MAX_WBITS, 8, Z_DEFAULT_STRATEGY);
  std::string packed(deflateBound(&stream, text.size()), '\0');
  stream.next_in = reinterpret_cast<Bytef*>(text.data());
  stream.avail_in = text.size();
  stream.next_out = reinterpret_cast<Bytef*>(packed.data());
  stream.avail_out = packed.size();
  EXPECT_EQ(deflate(&stream, Z_FINISH), Z_STREAM_END);
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return packed;
}

// Returns a complete response with its body in chunks of at most 700 bytes.
inline std::string ChunkedResponse(std::string_view body, const std::string& lines = "") {
  std::string response = "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n" + lines + "\r\n";
  for (size_t at = 0; at < body.size(); at += 700) {
    const std::string_view chunk = body.substr(at, 700);
    char size[16];
    snprintf(size, sizeof size, "%zx\r\n", chunk.size());
    response.append(size).append(chunk).append("\r\n");
  }
  return response + "0\r\n\r\n";
}

constexpr char kGzipLine[] = "Content-Encoding: gzip\r\n";

// Has a context with a template whose user agent is "abc". After each test it checks that no
// socket, epoll set or resolver has outlived the context.
class ClientTest : public StartedTest {
 protected:
  ClientTest() {
    // From now on, anything that takes memory from another place than the context's pool fails.
    std::pmr::set_default_resource(std::pmr::null_memory_resource());
    WriteSettings(device_, "SystemSoftwareVersion = 1\n");
    kroKernelRyxInit();
    context_ = kroHttpInit(net_pool_, ssl_context_, 0x20000);
    template_ = kroHttpCreateTemplate(context_, "abc", KRO_HTTP_VERSION_1_1, 0);
    // With this, a test that goes wrong doesn't hang.
    kroHttpSetRecvTimeOut(template_, 20'000'000);
  }
  ~ClientTest() override {
    kroHttpTerm(context_);
    EXPECT_EQ(OpenSockets(), 0);
    EXPECT_EQ(kroNetPoolDestroy(net_pool_), 0);
    kroSslTerm(ssl_context_);
    std::pmr::set_default_resource(nullptr);
  }

  static int32_t OpenSockets() { return kroNetGetSockInfo(-1, nullptr, 0, 0); }

  // Returns whether a thread waits for a socket or on an epoll handle.
  static bool IsBlocked() {
    KroNetSockInfo sockets[16];
    const int32_t count = kroNetGetSockInfo(-1, sockets, 16, 0);
    return std::any_of(sockets, sockets + count, [](const auto& info) { return info.marks & 3; });
  }

  static int32_t BytesInUse(int32_t context) {
    KroHttpMemoryPoolStats stats = {};
    EXPECT_EQ(kroHttpGetMemoryPoolStats(context, &stats), 0);
    return stats.currentInuseSize;
  }

  int32_t Connect(const std::string& url) {
    return kroHttpCreateConnectionWithURL(template_, url.c_str(), 1);
  }
  static int32_t NewGet(int32_t connection, const char* path = "/") {
    return kroHttpCreateRequest(connection, KRO_HTTP_METHOD_GET, path, 0);
  }
  static int32_t NewPost(int32_t connection, uint64_t length) {
    return kroHttpCreateRequest(connection, KRO_HTTP_METHOD_POST, "/", length);
  }
  static uint32_t Send(int32_t request, std::string_view piece = {}) {
    return kroHttpSendRequest(request, piece.data(), piece.size());
  }

  // Returns the response's status, or the failure of the call.
  static uint32_t Status(int32_t request) {
    int32_t status = 0;
    const int32_t result = kroHttpGetStatusCode(request, &status);
    return result < 0 ? result : status;
  }
  static uint32_t LastError(int32_t request) {
    int32_t error = 1;
    EXPECT_EQ(kroHttpGetLastErrno(request, &error), 0);
    return error;
  }

  // Reads the whole body, and appends it to `body`. Returns the result of the last read, 0 or a
  // failure.
  static uint32_t Read(int32_t request, std::string& body, size_t step = 4096) {
    std::string piece(step, '\0');
    int32_t size;
    while ((size = kroHttpReadData(request, piece.data(), step)) > 0) body.append(piece, 0, size);
    return size;
  }
  static std::string Body(int32_t request, size_t step = 4096) {
    std::string body;
    EXPECT_EQ(Read(request, body, step), 0u);
    return body;
  }

  // Makes a whole GET request, which must succeed, and returns the body.
  static std::string Fetch(int32_t connection) {
    const int32_t request = NewGet(connection);
    EXPECT_EQ(Send(request), 0u);
    const std::string body = Body(request);
    EXPECT_EQ(kroHttpDeleteRequest(request), 0);
    return body;
  }

  const int32_t net_pool_ = kroNetPoolCreate("client test", 16384, 0);
  const int32_t ssl_context_ = kroSslInit(0x40000);
  int32_t context_;
  int32_t template_;
};
