/*
 * Reads XML as a state machine that can stop at the end of a chunk and go on in the next. Feed
 * points at_ at the new chunk and calls Step until it is used up; state_ picks the function that
 * reads on. What a chunk cuts off is kept in members: unfinished names and values in open_,
 * attribute_ and text_, the number of matched characters in matched_. Begin checks a new part
 * against token_, the part before it, and against open_, the elements not yet closed. Finished
 * parts go to sink_, and the first code other than 0 ends the reading.
 */
#include "common_lib/xml/core/tokenizer.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "common_lib/xml/core/utf8.h"

namespace zhro {

namespace {

constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";

// How many attributes a tag may have. Each one is compared with all others of the tag, so a tag
// with very many of them would keep the parser busy for a long time.
constexpr int32_t kMostAttributes = 1024;

// Returns `end` if the character isn't there, so a caller can take everything up to the result in
// both cases.
const char* Find(const char* begin, const char* end, char wanted) {
  const void* found = memchr(begin, wanted, end - begin);
  return found ? static_cast<const char*>(found) : end;
}

std::string_view Slice(const char* begin, const char* end) {
  return {begin, static_cast<size_t>(end - begin)};
}

}  // namespace

// The chunk may be empty. Then the loop doesn't run, and with `last` set the result depends only
// on what the earlier chunks left behind: kNoRoot if there was nothing at all.
zHResult Tokenizer::Feed(std::string_view chunk, bool last) {
  begin_ = at_ = chunk.data();
  end_ = begin_ + chunk.size();
  last_ = last;
  while (at_ != end_) {
    if (zHResult result = Step(); result != 0) return result;
  }
  // The chunk now counts as an earlier one, so begin_ has to move up to at_. Otherwise position()
  // would count the chunk twice.
  earlier_ += at_ - begin_;
  begin_ = at_;
  return last ? UnfinishedCode() : kMoreInput;
}

zHResult Tokenizer::Step() {
  switch (state_) {
    case State::kDocumentStart:
      return SkipByteOrderMark();
    case State::kBetweenTokens:
      return NextToken();
    case State::kMarkup:
      return ReadMarkup();
    case State::kDeclaration:
      return ReadDeclaration();
    case State::kElementName:
      return ReadElementName();
    case State::kAfterTagPart:
      return ReadAfterTagPart();
    case State::kBeforeAttribute:
      return ReadBeforeAttribute();
    case State::kAttributeName:
      return ReadAttributeName();
    case State::kEquals:
      return ReadEquals();
    case State::kQuote:
      return ReadQuote();
    case State::kValue:
      return ReadValue();
    case State::kEmptyTagEnd:
      return ReadEmptyTagEnd();
    case State::kEndTagName:
      return ReadEndTagName();
    case State::kEndTagEnd:
      return ReadEndTagEnd();
    case State::kReference:
      return ReadReference();
    case State::kPassThrough:
      break;
  }
  return PassThrough();
}

// A chunk may end in the middle of the mark. position() doesn't count the mark.
zHResult Tokenizer::SkipByteOrderMark() {
  while (at_ != end_ && matched_ < kByteOrderMark.size() && *at_ == kByteOrderMark[matched_]) {
    ++at_;
    ++matched_;
  }
  // position() counts from begin_. Moving it keeps the mark out of the offset, even if the mark is
  // spread over several chunks.
  begin_ = at_;
  if (at_ == end_) return 0;
  // Either no byte of the mark or all 3 must have matched. After 1 or 2 of them, the bytes already
  // skipped can't begin a document.
  const bool complete = matched_ == 0 || matched_ == kByteOrderMark.size();
  state_ = State::kBetweenTokens;
  return complete ? 0 : kMarkupNotAllowed;
}

zHResult Tokenizer::NextToken() {
  // token_ doesn't change while white space is skipped, so white space that goes on in the next
  // chunk is dropped there too.
  if (DropsWhiteSpace() && !SkipWhiteSpace()) return 0;
  if (*at_ == '<') {
    ++at_;
    state_ = State::kMarkup;
    return 0;
  }
  if (*at_ == '&' && options_.resolve_text) {
    ++at_;
    text_.Clear();
    return Begin(Token::kReference, State::kReference);
  }
  return ReadText();
}

// The piece is never empty, because NextToken has ruled out the characters that would end it at
// once. The state stays kBetweenTokens, so a text that the chunk cuts off goes on as another call
// of Text.
zHResult Tokenizer::ReadText() {
  if (zHResult result = Begin(Token::kText, State::kBetweenTokens); result != 0) return result;
  const char* begin = at_;
  if (options_.resolve_text) {
    while (at_ != end_ && *at_ != '<' && *at_ != '&') ++at_;
  } else {
    at_ = Find(at_, end_, '<');
  }
  return sink_.Text(Slice(begin, at_));
}

zHResult Tokenizer::ReadMarkup() {
  // Several states share matched_, and it may still hold an old count, such as 3 from the
  // byte-order mark.
  matched_ = 0;
  switch (*at_) {
    case '!':
      ++at_;
      state_ = State::kDeclaration;
      return 0;
    case '?':
      ++at_;
      return Begin(Token::kInstruction, State::kPassThrough);
    case '/':
      ++at_;
      if (zHResult result = Begin(Token::kEndTag, State::kEndTagName); result != 0) return result;
      // ReadEndTagName compares with the innermost open element, so there has to be one.
      return open_.empty() ? kEndTagMismatch : 0;
    default:
      // The character is not consumed here, because it is already the first one of the name.
      return Begin(Token::kStartTag, State::kElementName);
  }
}

// Reads what follows "<!". That is "--", or a keyword of 7 characters: "DOCTYPE" or "[CDATA[".
zHResult Tokenizer::ReadDeclaration() {
  while (at_ != end_) {
    keyword_[matched_++] = *at_++;
    const std::string_view keyword(keyword_, matched_);
    const bool decided = keyword == "--" || matched_ == sizeof(keyword_);
    if (!decided) continue;
    // EndOfPassedThrough goes on counting from matched_. If the 2 hyphens of "<!--" were still in
    // it, "<!-->" would pass for a complete comment.
    matched_ = 0;
    if (keyword == "--") return Begin(Token::kComment, State::kPassThrough);
    if (keyword == "DOCTYPE") return Begin(Token::kDoctype, State::kPassThrough);
    if (keyword == "[CDATA[") return Begin(Token::kCData, State::kPassThrough);
    return kMarkupNotAllowed;
  }
  return 0;
}

// The name is gathered in open_ piece by piece. If the chunk ends first, the state stays the same
// and the next chunk appends to it.
zHResult Tokenizer::ReadElementName() {
  const char* begin = at_;
  while (at_ != end_ && *at_ != '>' && *at_ != '/' && !IsSpace(*at_)) ++at_;
  if (!open_.AppendName(Slice(begin, at_))) return kNoMemory;
  if (at_ != end_) state_ = State::kAfterTagPart;
  return 0;
}

// White space must separate attributes: in `<a b="1"c="2">` the `c` gives kTagNotClosed.
// ReadBeforeAttribute also calls this, for a ">" or "/" that follows white space.
zHResult Tokenizer::ReadAfterTagPart() {
  const char next = *at_++;
  if (next == '>') return FinishStartTag(false);
  if (next != '/' && !IsSpace(next)) return kTagNotClosed;
  state_ = next == '/' ? State::kEmptyTagEnd : State::kBeforeAttribute;
  return 0;
}

zHResult Tokenizer::ReadBeforeAttribute() {
  if (!SkipWhiteSpace()) return 0;
  if (*at_ == '>' || *at_ == '/') return ReadAfterTagPart();
  // The 1024th attribute is still accepted. The next one is refused before an object is requested
  // for it.
  if (attributes_.GetLength() == kMostAttributes) return kTooManyAttributes;
  attribute_ = attributes_.getAttrObject();
  if (!attribute_) return kNoMemory;
  state_ = State::kAttributeName;
  return ReadAttributeName();
}

zHResult Tokenizer::ReadAttributeName() {
  const char* begin = at_;
  while (at_ != end_ && *at_ != '=' && !IsSpace(*at_)) ++at_;
  if (at_ != end_) state_ = State::kEquals;
  return attribute_->appendName(Slice(begin, at_));
}

zHResult Tokenizer::ReadEquals() {
  if (!SkipWhiteSpace()) return 0;
  if (*at_ != '=') return kEqualsExpected;
  ++at_;
  state_ = State::kQuote;
  return 0;
}

zHResult Tokenizer::ReadQuote() {
  if (!SkipWhiteSpace()) return 0;
  if (*at_ != '"' && *at_ != '\'') return kValueNotQuoted;
  // Only the same mark ends the value, so "it's" in double quotation marks is read whole.
  quote_ = *at_++;
  state_ = State::kValue;
  return 0;
}

zHResult Tokenizer::ReadValue() {
  const char* begin = at_;
  at_ = Find(at_, end_, quote_);
  if (attribute_->appendValue(Slice(begin, at_)) != 0) return kNoMemory;
  if (at_ == end_) return 0;
  ++at_;
  state_ = State::kAfterTagPart;
  // References are replaced only now that the value is complete, since a chunk may have cut one of
  // them in two.
  return FinishAttribute();
}

zHResult Tokenizer::FinishAttribute() {
  const std::string_view value = attribute_->value();
  if (options_.resolve_attributes && value.find('&') != std::string_view::npos) {
    // The new value is built in text_, because `value` still refers to the old one while it is
    // being read.
    text_.Clear();
    if (zHResult result = ReplaceReferences(value, text_); result != 0) return result;
    if (attribute_->setValue(text_.view()) != 0) return kNoMemory;
  }
  return attributes_.addAttribute(std::move(attribute_)) ? 0 : kDuplicateAttribute;
}

zHResult Tokenizer::ReadEmptyTagEnd() {
  if (*at_ != '>') return kTagNotClosed;
  ++at_;
  return FinishStartTag(true);
}

zHResult Tokenizer::FinishStartTag(bool empty) {
  // This must come before Push, after which open_ is no longer empty. In "<a></a><!-- --><b>" the
  // second root gets past IsAllowed, because a comment came last, and is refused here.
  if (root_seen_ && open_.empty()) return kSecondRoot;
  if (!open_.Push()) return kNoMemory;
  root_seen_ = true;
  state_ = State::kBetweenTokens;
  if (zHResult result = sink_.StartTag(open_.top(), attributes_); result != 0) return result;
  // The same list serves the next tag, so the sink has to take what it needs from it during
  // StartTag.
  attributes_.Clear();
  if (!empty) return 0;
  // With kEndTag here, IsAllowed refuses the `b` of "<a/><b/>" as soon as its name begins.
  // Otherwise token_ stays kStartTag, and the check above refuses it at the end of its tag.
  if (options_.empty_tag_is_end_tag) token_ = Token::kEndTag;
  return FinishElement();
}

// Compares the name as it arrives instead of storing it. If "item" is open and the chunk ends
// after "</it", matched_ becomes 2 and the next chunk must go on with "em". For "</items>" the
// first 4 characters match here, and ReadEndTagEnd then refuses the "s" with kTagNotClosed.
zHResult Tokenizer::ReadEndTagName() {
  const std::string_view rest = open_.top().substr(matched_);
  const std::string_view read = Slice(at_, end_).substr(0, rest.size());
  if (!rest.starts_with(read)) return kEndTagMismatch;
  at_ += read.size();
  matched_ += read.size();
  if (read.size() == rest.size()) state_ = State::kEndTagEnd;
  return 0;
}

zHResult Tokenizer::ReadEndTagEnd() {
  if (!SkipWhiteSpace()) return 0;
  if (*at_ != '>') return kTagNotClosed;
  ++at_;
  return FinishElement();
}

zHResult Tokenizer::FinishElement() {
  state_ = State::kBetweenTokens;
  // The sink must be called before Pop, because the name it receives belongs to the element that
  // Pop removes.
  const zHResult result = sink_.EndTag(open_.top());
  open_.Pop();
  return result;
}

zHResult Tokenizer::ReadReference() {
  const char* begin = at_;
  at_ = Find(at_, end_, ';');
  if (!text_.Append(Slice(begin, at_))) return kNoMemory;
  if (at_ == end_) return 0;
  ++at_;
  state_ = State::kBetweenTokens;
  return sink_.ReferenceInText(Reference(text_.view()));
}

zHResult Tokenizer::PassThrough() {
  const char* begin = at_;
  const char* end = token_ == Token::kDoctype ? EndOfDoctype() : EndOfPassedThrough();
  at_ = end ? end : end_;
  // If the final chunk doesn't contain the end, the parse fails without reporting this piece.
  if (!end && last_) return UnfinishedCode();
  if (end) state_ = State::kBetweenTokens;
  // In zHroSkippedKind, the number for the last piece follows that for the other pieces.
  const int32_t kind = static_cast<int32_t>(token_) + (end ? 1 : 0);
  return sink_.PassedThrough(static_cast<zHroSkippedKind>(kind), Slice(begin, at_));
}

// Looks for "]]>", "-->" or "?>". If the chunk ends with a part of it, matched_ remembers how many
// characters of it have been read, because the rest may come in the next chunk.
const char* Tokenizer::EndOfPassedThrough() {
  const char fill = token_ == Token::kCData ? ']' : token_ == Token::kComment ? '-' : '?';
  const size_t needed = token_ == Token::kInstruction ? 1 : 2;
  // Counts the fill characters directly before `end`, up to `needed`. If they reach back to the
  // start of the chunk, those at the end of the previous one are added. For a comment split into
  // "a-" and "->", matched_ is 1 after the first chunk, and 1 + 1 gives the 2 that the ">" needs.
  const auto fill_before = [&](const char* end) {
    size_t count = 0;
    while (count < needed && end != at_ && end[-1] == fill) {
      --end;
      ++count;
    }
    return end == at_ ? std::min(count + matched_, needed) : count;
  };

  for (const char* close = at_; (close = Find(close, end_, '>')) != end_; ++close) {
    if (fill_before(close) == needed) return close + 1;
  }
  matched_ = fill_before(end_);
  return nullptr;
}

// Looks for the first ">" that isn't in brackets.
const char* Tokenizer::EndOfDoctype() {
  // In "<!DOCTYPE a [<!ELEMENT a ANY>]>" the first ">" comes while in_subset_ is set, so only the
  // second one ends the declaration. The flag is a member because a chunk may end between the
  // brackets.
  for (const char* at = at_; at != end_; ++at) {
    if (*at == '[') in_subset_ = true;
    if (*at == ']') in_subset_ = false;
    if (*at == '>' && !in_subset_) return at + 1;
  }
  return nullptr;
}

zHResult Tokenizer::Begin(Token token, State state) {
  // The check needs token_ to be the previous part still, so token_ may change only afterwards.
  if (!IsAllowed(token)) return kMarkupNotAllowed;
  token_ = token;
  state_ = state;
  return 0;
}

bool Tokenizer::IsAllowed(Token token) const {
  if (token == Token::kInstruction || token == Token::kComment) return true;
  if (!root_seen_) {
    // Text before the root element is refused here. White space doesn't get this far, since
    // NextToken drops it while no element is open.
    return token == Token::kStartTag || (token == Token::kDoctype && token_ != Token::kDoctype);
  }
  if (!open_.empty()) return token != Token::kDoctype;
  // Nothing but comments and instructions may follow the root element. Tags are accepted here
  // unless they follow its end tag directly: they are refused later, with a code that says more.
  return token_ != Token::kEndTag && (token == Token::kStartTag || token == Token::kEndTag);
}

bool Tokenizer::DropsWhiteSpace() const {
  if (open_.empty()) return true;
  switch (token_) {
    // White space belongs to the content here: it may follow a reference, as in "&amp; b", or
    // continue a text that the last chunk cut off.
    case Token::kText:
    case Token::kReference:
      return false;
    case Token::kStartTag:
    case Token::kEndTag:
      return options_.skip_white_space;
    default:
      return true;
  }
}

bool Tokenizer::SkipWhiteSpace() {
  while (at_ != end_ && IsSpace(*at_)) ++at_;
  return at_ != end_;
}

zHResult Tokenizer::UnfinishedCode() const {
  switch (state_) {
    case State::kDocumentStart:
    case State::kBetweenTokens:
    case State::kMarkup:
    case State::kDeclaration:
      // An open element decides first: after "<a>" the root has been seen, but the result is
      // kUnexpectedEnd.
      if (!open_.empty()) return kUnexpectedEnd;
      return root_seen_ ? 0 : kNoRoot;
    case State::kReference:
      return kReferenceNotClosed;
    case State::kPassThrough:
      break;
    default:
      return kUnexpectedEnd;
  }
  // Only parts that are passed through get here, so token_ tells which kind of end is missing.
  switch (token_) {
    case Token::kDoctype:
      return kDoctypeNotClosed;
    case Token::kInstruction:
      return kInstructionNotClosed;
    case Token::kCData:
      return kCDataNotClosed;
    default:
      return kCommentNotClosed;
  }
}

}  // namespace zhro
