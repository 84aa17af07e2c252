#include "platform/errors.h"

#include <cerrno>

namespace platform {
namespace {

struct Pair {
  int linux_error;
  int32_t error;
};

constexpr Pair kDifferent[] = {
    {EAGAIN, 35},          {EINPROGRESS, 36},     {EALREADY, 37},      {ENOTSOCK, 38},
    {EDESTADDRREQ, 39},    {EMSGSIZE, 40},        {EPROTOTYPE, 41},    {ENOPROTOOPT, 42},
    {EPROTONOSUPPORT, 43}, {ESOCKTNOSUPPORT, 44}, {EOPNOTSUPP, 45},    {EPFNOSUPPORT, 46},
    {EAFNOSUPPORT, 47},    {EADDRINUSE, 48},      {EADDRNOTAVAIL, 49}, {ENETDOWN, 50},
    {ENETUNREACH, 51},     {ENETRESET, 52},       {ECONNABORTED, 53},  {ECONNRESET, 54},
    {ENOBUFS, 55},         {EISCONN, 56},         {ENOTCONN, 57},      {ESHUTDOWN, 58},
    {ETOOMANYREFS, 59},    {ETIMEDOUT, 60},       {ECONNREFUSED, 61},  {ELOOP, 62},
    {ENAMETOOLONG, 63},    {EHOSTDOWN, 64},       {EHOSTUNREACH, 65},  {ENOTEMPTY, 66},
    {EUSERS, 68},          {EDQUOT, 69},          {ESTALE, 70},        {ENOLCK, 77},
    {ENOSYS, 78},          {EIDRM, 82},           {ENOMSG, 83},        {EOVERFLOW, 84},
    {ECANCELED, 85},       {EILSEQ, 86},          {ENODATA, 87},       {EBADMSG, 89},
    {EPROTO, 92},          {EDEADLK, 11},
};

}  // namespace

int32_t ErrorFromLinux(int linux_error) {
  for (const Pair& pair : kDifferent) {
    if (pair.linux_error == linux_error) return pair.error;
  }
  return linux_error <= 34 ? linux_error : kInputOutput;
}

int64_t ResultOf(int64_t linux_result) {
  return linux_result == -1 ? -int64_t{ErrorFromLinux(errno)} : linux_result;
}

}  // namespace platform
