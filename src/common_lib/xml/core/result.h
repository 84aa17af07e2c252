// Result codes of the parser core. 0 is success, positive values inform. Each front end translates
// them into codes of its own.
#pragma once

#include <cstdint>

#include "base/result.h"

using zHResult = int32_t;

namespace zhro {

constexpr zHResult kManagerExists = 0x00850000;

constexpr zHResult kNoMemory = base::ErrorCode(0x80850000);
constexpr zHResult kInvalidArgument = base::ErrorCode(0x80850002);
constexpr zHResult kNotSupported = base::ErrorCode(0x80850004);

// The text is not well formed.
constexpr zHResult kUnexpectedEnd = base::ErrorCode(0x8085000A);
constexpr zHResult kBadCharacterReference = base::ErrorCode(0x8085000B);
constexpr zHResult kEndTagMismatch = base::ErrorCode(0x8085000D);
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
constexpr zHResult kDuplicateAttribute = base::ErrorCode(0x8085002A);
constexpr zHResult kNotXmlCharacter = base::ErrorCode(0x80850500);
constexpr zHResult kNotDecimal = base::ErrorCode(0x80850502);
constexpr zHResult kNotHexadecimal = base::ErrorCode(0x80850503);

// The parse is suspended: feed the next chunk.
constexpr zHResult kMoreInput = base::ErrorCode(0x80850100);
// A callback asked to stop.
constexpr zHResult kStopped = base::ErrorCode(0x80850101);

// The document store.
constexpr zHResult kNodeNotFound = base::ErrorCode(0x80850205);
constexpr zHResult kReadOnly = base::ErrorCode(0x80850209);
constexpr zHResult kTooManyAttributes = base::ErrorCode(0x8085020B);
constexpr zHResult kElementNamesFull = base::ErrorCode(0x8085020C);
constexpr zHResult kAttributeNamesFull = base::ErrorCode(0x8085020D);
constexpr zHResult kNotCompact = base::ErrorCode(0x8085020E);
constexpr zHResult kWrongNode = base::ErrorCode(0x8085020F);
constexpr zHResult kTooLarge = base::ErrorCode(0x80850210);

}  // namespace zhro

namespace kro::zHro {

// A core code in the form of this namespace's own interfaces.
int32_t zHResultToResult_t(zHResult code);

}  // namespace kro::zHro
