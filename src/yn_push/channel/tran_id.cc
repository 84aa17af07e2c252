#include "yn_push/channel/tran_id.h"

#include <string_view>

#include "base/byte_writer.h"
#include "base/text.h"
#include "yn/ynext/util/number_text.h"
#include "yn_push/channel/id_counter.h"
#include "yn_push/channel/push_error.h"

namespace kro::yn::push {
namespace {

constexpr std::string_view kPrefix = "kx9-";

IdCounter numbers;

}  // namespace

int32_t TranId::AssignId() { return numbers.Next(); }
void TranId::SetLastId(int32_t number) { numbers.last = number; }

void TranId::Assign(TranId* id) {
  *id = {};
  base::ByteWriter out{std::span<char>(id->text_)};
  out.Text(kPrefix);
  out.Decimal(AssignId());
}

int32_t TranId::Parse(TranId* id, const char* text) {
  if (!std::string_view(text).starts_with(kPrefix)) return KRO_YN_PUSH_ERROR_BAD_TRAN_ID;
  int32_t number;
  const int32_t result = kroYnStrToInt32(text + kPrefix.size(), &number, 10, nullptr);
  if (result < 0) return result;
  base::CopyTerminated(id->text_, text);
  return 0;
}

}  // namespace kro::yn::push
