// The result codes of the parser core (zHro). 0 means success. The others are failures, except for
// kMoreInput and kManagerExists.
//
// Callers of the public parsers see other codes: each of these parsers translates them into its
// own.
#pragma once

#include <cstdint>

#include "base/result.h"

using zHResult = int32_t;

namespace zhro {

constexpr zHResult kManagerExists = 0x00850000;

constexpr zHResult kNoMemory = base::ErrorCode(0x80850000);
constexpr zHResult kInvalidArgument = base::ErrorCode(0x80850002);
constexpr zHResult kNotSupported = base::ErrorCode(0x80850004);

// Errors in the XML text.

constexpr zHResult kUnexpectedEnd = base::ErrorCode(0x8085000a);
constexpr zHResult kBadCharacterReference = base::ErrorCode(0x8085000b);
constexpr zHResult kEndTagMismatch = base::ErrorCode(0x8085000d);
constexpr zHResult kMarkupNotAllowed = base::ErrorCode(0x80850011);
constexpr zHResult kTagNotClosed = base::ErrorCode(0x80850013);
constexpr zHResult kEqualsExpected = base::ErrorCode(0x80850014);
constexpr zHResult kReferenceNotClosed = base::ErrorCode(0x80850015);
constexpr zHResult kCommentNotClosed = base::ErrorCode(0x80850016);
constexpr zHResult kCDataNotClosed = base::ErrorCode(0x80850017);
constexpr zHResult kValueNotQuoted = base::ErrorCode(0x80850019);
constexpr zHResult kBadUtf8Length = base::ErrorCode(0x80850020);
constexpr zHResult kNoProcessor = base::ErrorCode(0x80850024);
constexpr zHResult kInstructionNotClosed = base::ErrorCode(0x80850025);
constexpr zHResult kSecondRoot = base::ErrorCode(0x80850026);
constexpr zHResult kNoRoot = base::ErrorCode(0x80850027);
constexpr zHResult kDoctypeNotClosed = base::ErrorCode(0x80850029);
constexpr zHResult kDuplicateAttribute = base::ErrorCode(0x8085002a);
constexpr zHResult kNotXmlCharacter = base::ErrorCode(0x80850500);
constexpr zHResult kNotDecimal = base::ErrorCode(0x80850502);
constexpr zHResult kNotHexadecimal = base::ErrorCode(0x80850503);

// The document isn't complete yet: give the parser the next chunk.
constexpr zHResult kMoreInput = base::ErrorCode(0x80850100);
// The receiver has returned a value other than 0, which ends the parse.
constexpr zHResult kStopped = base::ErrorCode(0x80850101);

// Errors of operations on documents (dom/doc.h).

constexpr zHResult kNodeNotFound = base::ErrorCode(0x80850205);
constexpr zHResult kReadOnly = base::ErrorCode(0x80850209);
constexpr zHResult kTooManyAttributes = base::ErrorCode(0x8085020b);
constexpr zHResult kElementNamesFull = base::ErrorCode(0x8085020c);
constexpr zHResult kAttributeNamesFull = base::ErrorCode(0x8085020d);
constexpr zHResult kNotCompact = base::ErrorCode(0x8085020e);
constexpr zHResult kWrongNode = base::ErrorCode(0x8085020f);
constexpr zHResult kTooLarge = base::ErrorCode(0x80850210);

}  // namespace zhro

namespace kro::zHro {

// Translates a code of the parser core into one of the raw parser (sax/raw_parser.h).
int32_t zHResultToResult_t(zHResult code);

}  // namespace kro::zHro
