// The result codes of the XML library's public interface. Negative codes are failures; 0 and
// positive codes are not.
#pragma once

#include <cstdint>

#include "base/result.h"
#include "common_lib/xml/core/result.h"

namespace kro::Xml {

// The document isn't complete yet: call `parse` with the next piece.
constexpr int32_t kMoreInput = 0x00850001;
// The caller's handler has returned a value other than 0, which ends the parse.
constexpr int32_t kStopped = 0x00850002;
constexpr int32_t kAlreadyInitialized = 0x00850003;

constexpr int32_t kFailure = base::ErrorCode(0x80850000);
constexpr int32_t kOutOfMemory = base::ErrorCode(0x80850001);
constexpr int32_t kNotInitialized = base::ErrorCode(0x80850002);
constexpr int32_t kInvalidArgument = base::ErrorCode(0x80850003);
constexpr int32_t kNotSupported = base::ErrorCode(0x80850004);

// Errors in the XML text.

constexpr int32_t kUnexpectedEnd = base::ErrorCode(0x80850008);
constexpr int32_t kBadCharacterReference = base::ErrorCode(0x80850009);
constexpr int32_t kEndTagMismatch = base::ErrorCode(0x8085000a);
constexpr int32_t kMarkupNotAllowed = base::ErrorCode(0x8085000b);
constexpr int32_t kNotDecimal = base::ErrorCode(0x8085000c);
constexpr int32_t kNotHexadecimal = base::ErrorCode(0x8085000d);
constexpr int32_t kTagNotClosed = base::ErrorCode(0x8085000e);
constexpr int32_t kEqualsExpected = base::ErrorCode(0x8085000f);
constexpr int32_t kReferenceNotClosed = base::ErrorCode(0x80850010);
constexpr int32_t kValueNotQuoted = base::ErrorCode(0x80850011);
constexpr int32_t kCommentNotClosed = base::ErrorCode(0x80850012);
constexpr int32_t kCDataNotClosed = base::ErrorCode(0x80850013);
constexpr int32_t kDoctypeNotClosed = base::ErrorCode(0x80850014);
constexpr int32_t kBadUtf8Length = base::ErrorCode(0x80850015);
constexpr int32_t kNoHandler = base::ErrorCode(0x80850016);
constexpr int32_t kInstructionNotClosed = base::ErrorCode(0x80850017);
constexpr int32_t kSecondRoot = base::ErrorCode(0x80850018);
constexpr int32_t kNoRoot = base::ErrorCode(0x80850019);
constexpr int32_t kDuplicateAttribute = base::ErrorCode(0x8085001a);

// Errors of operations on documents.

// A table of the document is full, or there was no memory for a list of nodes.
constexpr int32_t kTooLarge = base::ErrorCode(0x80850200);
constexpr int32_t kNodeNotFound = base::ErrorCode(0x80850201);
constexpr int32_t kReadOnly = base::ErrorCode(0x80850202);
constexpr int32_t kElementNamesFull = base::ErrorCode(0x80850203);
constexpr int32_t kAttributeNamesFull = base::ErrorCode(0x80850204);
constexpr int32_t kTooManyAttributes = base::ErrorCode(0x80850205);
constexpr int32_t kNotCompact = base::ErrorCode(0x80850209);
constexpr int32_t kWrongNode = base::ErrorCode(0x8085020a);

// Translates a code of the parser core (core/result.h) into one of these.
int32_t zHResultToResultType(zHResult code);

}  // namespace kro::Xml
