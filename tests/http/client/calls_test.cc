// What all public calls have in common: ids, checks, settings and the end of memory.

#include <alloca.h>

#include <functional>
#include <set>

#include "http/client/client_fixture.h"
#include "platform/thread.h"

namespace {

// The result of any call in kCalls once the test's context has been ended.
constexpr uint32_t kEnded = 0x80431001;
constexpr uint32_t kNoMemory = 0x80431022;
constexpr uint32_t kBadId = 0x80431100;
constexpr uint32_t kBadArgument = 0x804311fe;

using CallsTest = ClientTest;

// The calls below write their results here.
struct {
  int32_t number;
  uint32_t size;
  uint64_t length;
  uint8_t mode;
  char* text;
  KroHttpEpollHandle handle;
  KroHttpMemoryPoolStats pool;
  KroHttpConnectionStat connection;
  KroHttpRequestStat request;
} out;

struct Call {
  std::string_view takes;  // the kinds of id: conteXt, Template, Connection, Request
  const char* text;
  // A plain function pointer, so the lambdas can't capture anything. That is why the calls write
  // to the global out.
  int32_t (*make)(int32_t id);
};
// The call's text is kept for messages and also for choosing calls by their ending. The name id
// inside it refers to the parameter of the lambda.
#define CALL(takes, call)                         \
  {                                               \
    takes, #call, [](int32_t id) { return call; } \
  }

// The calls, in an order in which they all can succeed.
const Call kCalls[] = {
    CALL("X", kroHttpGetMemoryPoolStats(id, &out.pool)),
    CALL("X", kroHttpCreateTemplate(id, nullptr, 1, 0)),
    CALL("X", kroHttpCreateEpoll(id, &out.handle)),
    CALL("X", kroHttpsUnloadCert(id)),
    CALL("X", kroHttpsLoadCert(id, 0, nullptr, nullptr, nullptr)),
    CALL("T", kroHttpCreateConnection(id, "h", "https", 1, 0)),
    CALL("T", kroHttpCreateConnectionWithURL(id, "http://h", 0)),
    CALL("C", kroHttpCreateRequest(id, 0, "/", 0)),
    CALL("C", kroHttpCreateRequest2(id, "X", "/", 0)),
    CALL("C", kroHttpCreateRequestWithURL(id, 0, "http://h", 0)),
    CALL("C", kroHttpCreateRequestWithURL2(id, "X", "http://h", 0)),
    CALL("C", kroHttpDbgGetConnectionStat(id, &out.connection)),
    CALL("R", kroHttpDbgGetRequestStat(id, &out.request)),
    CALL("R", kroHttpSetRequestContentLength(id, 1)),
    CALL("R", kroHttpRequestGetAllHeaders(id, nullptr, &out.size, nullptr, nullptr)),
    CALL("R", kroHttpGetLastErrno(id, &out.number)),
    CALL("TCR", kroHttpAddRequestHeader(id, "A", "b", 0)),
    CALL("TCR", kroHttpAddRequestHeaderRaw(id, "A: b", 1)),
    CALL("TCR", kroHttpRemoveRequestHeader(id, "A")),
    CALL("TCR", kroHttpSetResolveTimeOut(id, 1)),
    CALL("TCR", kroHttpSetResolveRetry(id, 1)),
    CALL("TCR", kroHttpSetConnectTimeOut(id, 1)),
    CALL("TCR", kroHttpSetSendTimeOut(id, 1)),
    CALL("TCR", kroHttpSetRecvTimeOut(id, 1)),
    CALL("TCR", kroHttpSetProxy(id, 1, 0, "h", 1)),
    CALL("TCR", kroHttpSetRedirectCallback(id, nullptr, nullptr)),
    CALL("TCR", kroHttpSetAuthInfoCallback(id, nullptr, nullptr)),
    CALL("TCR", kroHttpSetCookieSendCallback(id, nullptr, nullptr)),
    CALL("TCR", kroHttpSetCookieRecvCallback(id, nullptr, nullptr)),
    CALL("TCR", kroHttpSetChunkedTransferEnabled(id, 1)),
    CALL("TCR", kroHttpSetHttp09Enabled(id, 1)),
    CALL("TCR", kroHttpSetRecvBlockSize(id, 1)),
    CALL("TCR", kroHttpSetResponseHeaderMaxSize(id, 0)),
    CALL("TCR", kroHttpSetPriorityOption(id, 1)),
    CALL("TCR", kroHttpSetPolicyOption(id, 1)),
    CALL("TCR", kroHttpGetAutoRedirect(id, &out.number)),
    CALL("TCR", kroHttpGetEpoll(id, &out.handle, nullptr)),
    CALL("R", kroHttpUnsetEpoll(id)),
    CALL("TCR", kroHttpsEnableOption(id, 0x3f)),
    CALL("TCR", kroHttpsDisableOption(id, 0x3f)),
    CALL("TCR", kroHttpsEnableOptionPrivate(id, 0xd3f)),
    CALL("TCR", kroHttpsDisableOptionPrivate(id, 0xd3f)),
    CALL("TCR", kroHttpsSetSslVersion(id, 3)),
    CALL("TC", kroHttpsSetSslCallback(id, nullptr, nullptr)),
    CALL("CR", kroHttpsGetSslError(id, &out.number, &out.size)),
    CALL("CR", kroHttpSslIsCtxCreated(id, &out.number)),
    CALL("R", kroHttpAbortRequest(id)),
    CALL("R", kroHttpAbortRequestForce(id)),
    CALL("R", kroHttpDeleteRequest(id)),
    CALL("C", kroHttpDeleteConnection(id)),
    CALL("T", kroHttpDeleteTemplate(id)),
    CALL("X", kroHttpTerm(id)),
};

// Makes the call when the thread has about `bytes` bytes of stack left.
[[gnu::noinline]] uint32_t WithStackLeft(size_t bytes, const Call& call, int32_t id) {
  // Takes all of the stack but the wanted rest; the thread must have more than that left, or the
  // unsigned difference wraps. The volatile write keeps the allocation from being optimized away.
  // The function must not be inlined, since alloca's memory is given back when the function
  // returns, and in a loop it would pile up.
  static_cast<volatile char*>(alloca(platform::StackLeft() - bytes))[0] = 0;
  // Keeping the result in a volatile variable prevents a tail call, which would give the stack
  // back before the call runs.
  const volatile uint32_t result = call.make(id);
  return result;
}

TEST_F(CallsTest, EachCallChecksItsStackAndTakesItsKindsOfId) {
  const int32_t connection = Connect("http://h");
  const std::pair<char, int32_t> ids[] = {
      {'X', context_}, {'T', template_}, {'C', connection}, {'R', NewGet(connection)}};
  // This runs on a new thread, whose stack has its full size from the beginning. The main thread's
  // stack may not be able to grow that far.
  std::thread([&] {
    for (const Call& call : kCalls) {
      SCOPED_TRACE(call.text);
      // An id holds its kind in the highest hex digit, the context's number in the lower byte of
      // the upper half, and a serial number in the lower half. So these are zero, a negative
      // number, a context above the highest number 128, a template of context 0, a request of
      // context 129, an unknown kind, and a template that was never made.
      for (const int32_t none : {0, -1, 129, 0x10000001, 0x30810001, 0x40010001, 0x1001ffff}) {
        EXPECT_EQ(Code(call.make(none)), kBadId) << std::hex << none;
      }
      for (const auto& [kind, id] : ids) {
        const bool taken = call.takes.find(kind) != call.takes.npos;
        // Exempts the two setters of sizes, for the receive block and the response header, which
        // are called with their full stack alone.
        const bool checks_stack = !std::string_view(call.text).ends_with("Size(id, 1)") &&
                                  !std::string_view(call.text).ends_with("Size(id, 0)");
        if (checks_stack) {
          // The same code is expected for ids of the wrong kind, so the stack is checked before
          // the id. The refused call must also have no effect, because the real one that follows
          // has to succeed, even for the calls that delete.
          EXPECT_EQ(WithStackLeft(16'000, call, id), 0x80431076);
        }
        if (taken) {
          // The order of kCalls counts here: headers are added before one is removed, and the
          // deletes come after the calls that still need the objects.
          EXPECT_GE(call.make(id), 0) << kind;
        } else {
          EXPECT_EQ(Code(call.make(id)), kBadId) << kind;
        }
      }
    }
    // The last entry has ended the context by now. 20,000 bytes are enough to get past the stack
    // check and reach the next one, while 16,000 are not.
    EXPECT_EQ(WithStackLeft(20'000, kCalls[0], context_), kEnded);
  }).join();
  for (const Call& call : kCalls) {
    for (const auto& [kind, id] : ids) {
      // Only ids that were once valid are tried, to show that the missing context is reported and
      // not the id.
      if (call.takes.find(kind) == call.takes.npos) continue;
      EXPECT_EQ(Code(call.make(id)), kEnded) << call.text;
    }
  }
}

TEST_F(CallsTest, WhatIsRefused) {
  const int32_t c = Connect("http://h");
  const int32_t r = NewGet(c);
  const int32_t t = template_;
#define REFUSED(code, call) EXPECT_EQ(Code(call), code)
  // A call checks these arguments before the id.
  REFUSED(kBadArgument, kroHttpGetMemoryPoolStats(0, nullptr));
  // The id 0 is refused with kBadId when it is looked at, so kBadArgument proves that the other
  // argument was checked earlier.
  REFUSED(kBadArgument, kroHttpReadData(0, nullptr, 1));
  REFUSED(kBadArgument, kroHttpGetStatusCode(0, nullptr));
  REFUSED(kBadArgument, kroHttpGetLastErrno(0, nullptr));
  REFUSED(kBadArgument, kroHttpGetResponseContentLength(0, &out.number, nullptr));
  REFUSED(kBadArgument, kroHttpGetAllResponseHeaders(0, &out.text, nullptr));
  REFUSED(kBadArgument, kroHttpRequestGetAllHeaders(0, nullptr, nullptr, nullptr, &out.size));
  REFUSED(kBadArgument, kroHttpAddRequestHeader(0, "A", "b", 2));
  REFUSED(kBadArgument, kroHttpAddRequestHeaderRaw(0, "A: b", 0));
  REFUSED(kBadArgument, kroHttpSetResolveRetry(0, -1));
  REFUSED(kBadArgument, kroHttpSetRecvBlockSize(0, 0));
  REFUSED(kBadArgument, kroHttpSetRecvBlockSize(0, -1));
  REFUSED(kBadArgument, kroHttpSetProxy(0, 1, 0, nullptr, 1));
  // 0x400 lies outside the public options 0x3f but inside the private ones 0xd3f, so the public
  // call must refuse it. The 0x40 of the next line is in neither set.
  REFUSED(kBadArgument, kroHttpsEnableOption(0, 0x400));
  REFUSED(kBadArgument, kroHttpsDisableOptionPrivate(0, 0x40));
  REFUSED(kBadArgument, kroHttpsGetSslError(0, &out.number, nullptr));
  REFUSED(kBadArgument, kroHttpsGetCaList(0, nullptr));
  REFUSED(kBadArgument, kroHttpCreateRequest2(0, nullptr, "/", 0));

  // Fails for lack of memory and not for a bad argument: a pool of 0 bytes has no room even for
  // the context.
  REFUSED(kNoMemory, kroHttpInit(net_pool_, 0, 0));
  REFUSED(0x8043106a, kroHttpCreateTemplate(context_, "a", 3, 0));
  // A line end in a text that goes into the request head would start a header line of its own,
  // here X: y. The host, path, query and method below are refused for the same reason.
  REFUSED(kBadArgument, kroHttpCreateTemplate(context_, "a\r\nX: y", 2, 0));
  REFUSED(0x80431061, kroHttpCreateConnectionWithURL(t, "ftp://h", 0));
  REFUSED(0x80433060, kroHttpCreateConnectionWithURL(t, "http://h:99999", 0));
  REFUSED(kBadArgument, kroHttpCreateConnection(t, nullptr, "http", 80, 0));
  REFUSED(kBadArgument, kroHttpCreateConnection(t, "h\r\nX: y", "http", 80, 0));
  for (const int32_t method : {-1, 3, 7, 9}) {
    REFUSED(0x8043106b, kroHttpCreateRequest(c, method, "/", 0));
  }
  REFUSED(kBadArgument, kroHttpCreateRequest(c, 0, nullptr, 0));
  REFUSED(kBadArgument, kroHttpCreateRequest(c, 0, "/a\rb", 0));
  REFUSED(kBadArgument, kroHttpCreateRequestWithURL(c, 0, "http://h/?a\nb", 0));
  REFUSED(kBadArgument, kroHttpCreateRequest2(c, "", "/", 0));
  REFUSED(kBadArgument, kroHttpCreateRequest2(c, "X\n", "/", 0));
  REFUSED(kBadArgument, kroHttpAddRequestHeader(r, "A", nullptr, 0));
  REFUSED(kBadArgument, kroHttpAddRequestHeaderRaw(r, "no colon", 1));
  // In kCalls the same call succeeds, because each object is given an A first.
  REFUSED(0x80431025, kroHttpRemoveRequestHeader(r, "A"));
  REFUSED(kBadArgument, kroHttpSetResolveRetry(r, 0));
  REFUSED(kBadArgument, kroHttpSetConnectTimeOut(r, 0));
  // A connection is refused here, while a request takes this option in the test below.
  REFUSED(kBadArgument, kroHttpSetIcmOption(c, 1));
  REFUSED(kBadArgument, kroHttpSetSocketCreationCallback(r, nullptr, nullptr));
  REFUSED(kBadArgument, kroHttpCreateEpoll(context_, nullptr));
  REFUSED(kBadArgument, kroHttpAbortWaitRequest(nullptr));
  REFUSED(kBadId, kroHttpSendRequest(c, nullptr, 0));
  // The request has not been sent, so this call and the next three have no response to read from.
  REFUSED(0x80431065, kroHttpReadData(r, &out.mode, 1));
  REFUSED(0x80431065, kroHttpGetStatusCode(r, &out.number));
  REFUSED(0x80431065, kroHttpGetResponseContentLength(r, &out.number, &out.length));
  REFUSED(0x80431065, kroHttpGetAllResponseHeaders(r, &out.text, &out.size));
  // A refused call is not recorded as a failure of the request.
  EXPECT_EQ(LastError(r), 0u);
}

// Shows that an object copies the settings of its parent when it is created, and that the two are
// independent afterwards.
TEST_F(CallsTest, ASettingCountsForItsObjectAndThoseMadeOfItLater) {
  const struct {
    int32_t (*set)(int32_t, int32_t);
    int32_t (*get)(int32_t, int32_t*);
    // The value that a new template starts with; the other one is what the test changes it to.
    int32_t first;
    int32_t second;
  } settings[] = {
      {kroHttpSetAutoRedirect, kroHttpGetAutoRedirect, 1, 0},
      {kroHttpSetAuthEnabled, kroHttpGetAuthEnabled, 1, 0},
      {kroHttpSetCookieEnabled, kroHttpGetCookieEnabled, 1, 0},
      {kroHttpSetNonblock, kroHttpGetNonblock, 0, 1},
      {kroHttpSetAcceptEncodingGZIPEnabled, kroHttpGetAcceptEncodingGZIPEnabled, 0, 1},
      {[](int32_t id, int32_t value) { return kroHttpSetEpollId(id, value, nullptr); },
       [](int32_t id, int32_t* value) { return kroHttpGetEpollId(id, value, nullptr); }, -1, 77},
  };
  for (const auto& setting : settings) {
    const auto value_of = [&](int32_t id) {
      // None of the settings uses this value, so a getter that stores nothing is noticed.
      int32_t value = 12345;
      EXPECT_EQ(setting.get(id, &value), 0);
      return value;
    };
    // Created before the template changes, so it must keep the first value.
    const int32_t earlier = Connect("http://h");
    EXPECT_EQ(setting.set(template_, setting.second), 0);
    const int32_t later = Connect("http://h");
    const int32_t request = NewGet(later);
    // The request already exists, so it keeps the second value although its connection goes back
    // to the first.
    EXPECT_EQ(setting.set(later, setting.first), 0);
    EXPECT_EQ(value_of(earlier), setting.first);
    EXPECT_EQ(value_of(template_), setting.second);
    EXPECT_EQ(value_of(later), setting.first);
    EXPECT_EQ(value_of(request), setting.second);
    // The id is bad as well, so this shows that the pointer is checked first.
    EXPECT_EQ(Code(setting.get(0, nullptr)), kBadArgument);
  }

  EXPECT_EQ(kroHttpSetDefaultAcceptEncodingGZIPEnabled(1), 0);
  // The call above takes no id: it sets what templates made from now on start with, so a new one
  // is needed to see it.
  kroHttpGetAcceptEncodingGZIPEnabled(kroHttpCreateTemplate(context_, "", 2, 0), &out.number);
  EXPECT_EQ(out.number, 1);
  // Passes from the template through the connection to the request. 200 needs all 8 bits of the
  // unsigned byte and would turn negative in a signed one.
  kroHttpSetIfMode(template_, 200);
  const int32_t request = NewGet(Connect("http://h"));
  kroHttpSetIcmOption(request, 9);
  EXPECT_EQ(kroHttpGetIfMode(request, &out.mode), 0);
  EXPECT_EQ(out.mode, 200);
  EXPECT_EQ(kroHttpGetIcmOption(request, &out.number), 0);
  EXPECT_EQ(out.number, 9);
}

TEST_F(CallsTest, IdsAndNumbersGoRound) {
  EXPECT_EQ(context_, 1);
  // Kind 1, context 1, serial number 1. The connection and the request below differ from it in the
  // kind alone, so each kind counts for itself.
  EXPECT_EQ(template_, 0x10010001);
  const int32_t connection = Connect("http://h");
  EXPECT_EQ(connection, 0x20010001);
  EXPECT_EQ(NewGet(connection), 0x30010001);
  // Uses up the serial numbers 2 to 0xffff, which makes 65,534 requests. Each is deleted at once,
  // while number 1 stays in use.
  for (int32_t id = 0x30010002; id <= 0x3001ffff; ++id) {
    ASSERT_EQ(NewGet(connection), id);
    kroHttpDeleteRequest(id);
  }
  // After 0xffff the count starts again, skips 0, which is no serial number, and skips 1, which is
  // taken.
  EXPECT_EQ(NewGet(connection), 0x30010002);  // the first is still there

  // With the fixture's context 1 these fill all 128 places, so the next kroHttpInit must fail.
  // Each gets just a small pool.
  for (int32_t number = 2; number <= 128; ++number) ASSERT_EQ(kroHttpInit(0, 0, 8192), number);
  EXPECT_EQ(kroHttpCreateTemplate(128, "", 2, 0), 0x10800001);
  EXPECT_EQ(Code(kroHttpInit(0, 0, 8192)), 0x8095f008);
  EXPECT_EQ(kroHttpTerm(128), 0);
  EXPECT_EQ(Code(kroHttpInit(0, 0, 8192)), 0x8095f008);  // no number is given out twice in a row
  EXPECT_EQ(kroHttpTerm(5), 0);
  // 5 is free and is not the number given out last, which was 128, so the search goes round to it.
  EXPECT_EQ(kroHttpInit(0, 0, 8192), 5);
}

// Repeats one long exchange with a slowly growing pool until it succeeds. Each smaller size fails
// somewhere on the way, and must then report the lack of memory and leave nothing allocated.
TEST_F(CallsTest, MemoryMayEndAnywhere) {
  const std::string text = Letters(3000);
  // Answers on the same connection until the client closes it: first with a challenge, then, once
  // credentials come, with the packed text.
  ScriptedServer target([&](Peer& peer) {
    for (std::string request; !(request = peer.ReadRequest()).empty();) {
      peer.Send(
          request.find("Authorization") == std::string::npos
              ? Response(401, "who?", "WWW-Authenticate: Basic realm=\"a long realm name\"\r\n")
              : ChunkedResponse(Gzip(text), kGzipLine));
    }
  });
  // The redirect and the cookie with long texts make the client fill its caches too, so that these
  // allocations can fail as well.
  ScriptedServer first([&](Peer& peer) {
    peer.ReadRequest();
    peer.Send(Response(301, "",
                       "Set-Cookie: name=" + Letters(300) +
                           "\r\nLocation: " + target.Url("/" + Letters(300)) + "\r\n"));
  });
  const auto log_in = [](int32_t, KroHttpAuthType, const char*, char* username, char* password,
                         int32_t, uint8_t**, uint32_t*, int32_t*, void*) {
    memset(username, 'u', 100);
    memset(password, 'p', 100);
    return 0;
  };

  // Each returns the next one's id.
  std::string body;
  const std::function<int32_t(int32_t)> steps[] = {
      [&](int32_t context) { return kroHttpCreateTemplate(context, Letters(900).c_str(), 2, 0); },
      [&](int32_t id) { return kroHttpCreateConnectionWithURL(id, first.Url().c_str(), 1); },
      [&](int32_t id) { return NewGet(id, Letters(300).c_str()); },
      [&](int32_t id) {
        kroHttpSetAuthInfoCallback(id, log_in, nullptr);
        // A failed send hands on the error code, which is negative as an int32_t, so the loop
        // below treats it like a failed create.
        return Send(id) == 0 ? id : static_cast<int32_t>(LastError(id));
      },
      [&](int32_t id) { return static_cast<int32_t>(Read(id, body)); },
  };
  std::set<size_t> failed_steps;
  // Small steps at first, so that as many different allocations as possible are the one that
  // fails: from 1,200 to 12,000 there are 225 steps of 48 bytes.
  for (uint32_t size = 1200; body != text; size += size < 12'000 ? 48 : 1024) {
    // Ends the test if the exchange still fails with nearly 64 KiB, instead of trying for ever.
    ASSERT_LT(size, 0x10000u);
    const int32_t context = kroHttpInit(net_pool_, 0, size);
    // The pool was too small even for the context, so there is nothing to clean up and the next
    // size is tried.
    if (Code(context) == kNoMemory) continue;
    body.clear();
    std::vector<int32_t> ids = {context};
    for (const auto& step : steps) {
      ids.push_back(step(ids.back()));
      if (ids.back() >= 0) continue;
      // The gzip decoder returns 0x80431081 if there is no memory.
      EXPECT_THAT(Code(ids.back()), testing::AnyOf(kNoMemory, 0x80431081)) << size;
      // The size tells which step failed: 2 for the template, up to 6 for the read.
      failed_steps.insert(ids.size());
      break;
    }
    // Keeps the context, template, connection and request and drops the results of the send and
    // the read. Steps that were not reached become 0, and a failed one left its error code. The
    // deletes below refuse both, and their results are ignored.
    ids.resize(4);
    kroHttpDeleteTemplate(ids[1]);
    kroHttpDeleteConnection(ids[2]);
    kroHttpDeleteRequest(ids[3]);
    // The three caches hold memory of the context beyond the life of a request, so they must be
    // emptied before the count can be 0.
    kroHttpCookieFlush(context);
    kroHttpAuthCacheFlush(context);
    kroHttpRedirectCacheFlush(context);
    ASSERT_EQ(BytesInUse(context), 0) << size;
    ASSERT_EQ(OpenSockets(), 0);
    // There are 128 numbers for contexts and more sizes than that may be tried, so each context
    // must be ended.
    kroHttpTerm(context);
  }
  // Every one of the five steps must have been the failing one at some size, or the sizes were too
  // coarse to test it.
  EXPECT_EQ(failed_steps.size(), std::size(steps));
}

}  // namespace
