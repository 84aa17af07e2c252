/*
 * Translates codes of the parser core into the public ones by searching a table from top to
 * bottom. The SAX parser uses it both for the result of `parse` and for the code given to the
 * handler's fatalError, so the two agree.
 */
#include "common_lib/xml/result.h"

namespace kro::Xml {
namespace {

// Success needs its own row, or 0 would come out as kFailure. Two core codes may share a result:
// kNotXmlCharacter and kMarkupNotAllowed both become 0x8085000b, so a translation can't be
// reversed.
constexpr struct {
  zHResult core;
  int32_t result;
} kTranslations[] = {
    {0, 0},
    {zhro::kManagerExists, kAlreadyInitialized},
    {zhro::kNoMemory, kOutOfMemory},
    {zhro::kInvalidArgument, kInvalidArgument},
    {zhro::kNotSupported, kNotSupported},
    {zhro::kUnexpectedEnd, kUnexpectedEnd},
    {zhro::kBadCharacterReference, kBadCharacterReference},
    {zhro::kEndTagMismatch, kEndTagMismatch},
    {zhro::kMarkupNotAllowed, kMarkupNotAllowed},
    {zhro::kNotXmlCharacter, kMarkupNotAllowed},
    {zhro::kNotDecimal, kNotDecimal},
    {zhro::kNotHexadecimal, kNotHexadecimal},
    {zhro::kTagNotClosed, kTagNotClosed},
    {zhro::kEqualsExpected, kEqualsExpected},
    {zhro::kReferenceNotClosed, kReferenceNotClosed},
    {zhro::kValueNotQuoted, kValueNotQuoted},
    {zhro::kCommentNotClosed, kCommentNotClosed},
    {zhro::kCDataNotClosed, kCDataNotClosed},
    {zhro::kDoctypeNotClosed, kDoctypeNotClosed},
    {zhro::kBadUtf8Length, kBadUtf8Length},
    {zhro::kNoProcessor, kNoHandler},
    {zhro::kInstructionNotClosed, kInstructionNotClosed},
    {zhro::kSecondRoot, kSecondRoot},
    {zhro::kNoRoot, kNoRoot},
    {zhro::kDuplicateAttribute, kDuplicateAttribute},
    {zhro::kMoreInput, kMoreInput},
    {zhro::kStopped, kStopped},
    {zhro::kNodeNotFound, kNodeNotFound},
    {zhro::kReadOnly, kReadOnly},
    {zhro::kElementNamesFull, kElementNamesFull},
    {zhro::kAttributeNamesFull, kAttributeNamesFull},
    {zhro::kTooManyAttributes, kTooManyAttributes},
    {zhro::kNotCompact, kNotCompact},
    {zhro::kWrongNode, kWrongNode},
    {zhro::kTooLarge, kTooLarge},
};

}  // namespace

int32_t zHResultToResultType(zHResult code) {
  for (const auto& translation : kTranslations) {
    if (translation.core == code) return translation.result;
  }
  // A core code without a row ends here, so a new one stays indistinct until it is added to the
  // table.
  return kFailure;
}

}  // namespace kro::Xml
