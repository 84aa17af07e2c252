/*
 * Checks how the process-wide XML library is claimed and released, and that memory goes back to
 * where it came from. The tests start Initializer objects with an allocator that counts its live
 * blocks, so ownership shows up as plain numbers. One object holds the library until it terminates
 * or is destroyed, and another can start after that. A last test compares core result codes with
 * their translations.
 */
#include "common_lib/xml/initializer.h"

#include <optional>

#include "common_lib/xml/attr.h"
#include "common_lib/xml/core/memory.h"
#include "common_lib/xml/result.h"
#include "xml_fixture.h"

namespace kro::Xml {
namespace {

TEST(XmlInitializerTest, IsAloneInTheProcess) {
  WatchedAllocator allocator;
  const InitParameter parameter = allocator.parameter();
  Initializer first;
  Initializer second;
  // A refused null parameter must not claim the library, or the next call on the same object would
  // fail.
  EXPECT_EQ(first.initialize(nullptr), kInvalidArgument);
  EXPECT_EQ(first.initialize(&parameter), 0);
  EXPECT_EQ(first.initialize(&parameter), kAlreadyInitialized);

  EXPECT_EQ(second.initialize(&parameter), kAlreadyInitialized);
  // The library runs through first, but second has not started, so it cannot serve an attribute.
  EXPECT_EQ(Attr().initialize(&second), kNotInitialized);
  EXPECT_EQ(second.terminate(), kNotInitialized);

  EXPECT_EQ(first.terminate(), 0);
  EXPECT_EQ(second.initialize(&parameter), 0);
  EXPECT_EQ(Attr().initialize(&second), 0);
}

// Takes blocks before, during and after the life of an Initializer, and gives them back in another
// order.
TEST(XmlInitializerTest, EveryBlockGoesBackWhereItCameFrom) {
  WatchedAllocator allocator;
  const InitParameter parameter = allocator.parameter();
  // Taken before the library starts, so the count stays 0 and the later free must not lower it.
  void* before = zHroMemAlloc(10);
  EXPECT_EQ(allocator.blocks, 0);

  std::optional<Initializer> initializer(std::in_place);
  ASSERT_EQ(initializer->initialize(&parameter), 0);
  Attr attribute;
  ASSERT_EQ(attribute.initialize(&*initializer), 0);
  const int64_t during = allocator.blocks;
  zHroMemFree(before);
  EXPECT_EQ(allocator.blocks, during);

  initializer.reset();
  // The attribute outlives the library and still holds counted blocks, which its own terminate
  // gives back below.
  EXPECT_GT(allocator.blocks, 0);
  void* after = zHroMemAlloc(10);
  EXPECT_LE(allocator.blocks, during);
  attribute.terminate();
  EXPECT_EQ(allocator.blocks, 0);
  zHroMemFree(after);
}

TEST(XmlInitializerTest, KeepsNothingAfterAFailure) {
  WithEveryFailingAllocation([](WatchedAllocator& allocator) {
    const InitParameter parameter = allocator.parameter();
    Initializer initializer;
    const int32_t result = initializer.initialize(&parameter);
    EXPECT_EQ(initializer.isInitialized(), result == 0);
    return result == 0;
  });
}

TEST(XmlResultTest, TranslatesCoreCodes) {
  EXPECT_EQ(zHResultToResultType(0), 0);
  // No single offset explains the pairs: low digits 0 become 1, 4 stays 4, and 3 becomes 0.
  EXPECT_EQ(zHResultToResultType(base::ErrorCode(0x80850000)), base::ErrorCode(0x80850001));
  EXPECT_EQ(zHResultToResultType(base::ErrorCode(0x80850004)), base::ErrorCode(0x80850004));
  EXPECT_EQ(zHResultToResultType(base::ErrorCode(0x80850100)), 0x00850001);
  EXPECT_EQ(zHResultToResultType(base::ErrorCode(0x8085020B)), base::ErrorCode(0x80850205));
  EXPECT_EQ(zHResultToResultType(base::ErrorCode(0x80850003)), base::ErrorCode(0x80850000));
}

}  // namespace
}  // namespace kro::Xml
