#include <gtest/gtest.h>

#include "common_lib/frame/context_table.h"
#include "common_lib/frame/object_list.h"

namespace frame {
namespace {

struct Thing {
  int32_t id = 0;
};

int32_t MakeThing(int32_t number, std::shared_ptr<Thing>& thing) {
  thing = std::make_shared<Thing>(Thing{number});
  return 0;
}

TEST(ContextTable, GivesNumbersRoundButNeverTheLastAgain) {
  ContextTable<Thing> table;
  EXPECT_EQ(table.Create(MakeThing), 1);
  EXPECT_EQ(table.Create([](int32_t, auto&) { return -5; }), -5);
  EXPECT_EQ(table.Remove(1)->id, 1);
  for (int32_t number = 3; number <= 130; ++number) {
    ASSERT_EQ(table.Create(MakeThing), (number - 1) % 128 + 1);
  }
  EXPECT_EQ(table.Create(MakeThing), kNoFreeContext);
  table.Remove(2);
  EXPECT_EQ(table.Create(MakeThing), kNoFreeContext);
  table.Remove(1);
  EXPECT_EQ(table.Create(MakeThing), 1);
  for (int32_t none : {-1, 0, 2, 129}) EXPECT_EQ(table.Find(none), nullptr);
}

TEST(ObjectList, NeverGivesTheIdOfALiveObject) {
  ObjectList<Thing> list(3, 128, std::pmr::new_delete_resource());
  const auto old = std::make_shared<Thing>();
  EXPECT_EQ(list.Insert(old), 0x30800001);
  const auto young = std::make_shared<Thing>();
  for (int32_t serial = 2; serial <= 0xffff; ++serial) {
    ASSERT_EQ(list.Insert(young), 0x30800000 + serial);
  }
  EXPECT_THROW(list.Insert(young), std::bad_alloc);

  EXPECT_EQ(list.Remove(0x30800007), young);
  EXPECT_EQ(list.Find(0x30800007), nullptr);
  EXPECT_EQ(list.Insert(young), 0x30800007);
  EXPECT_EQ(list.Find(0x30800001), old);
  EXPECT_EQ(list.Find(0x10800001), nullptr) << "another kind";
}

}  // namespace
}  // namespace frame
