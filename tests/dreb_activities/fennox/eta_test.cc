#include "dreb/fennox/fennox_ut.h"
#include "dreb_activities/fennox/eta_calculator.h"
#include "dreb_activities/fennox/title_fixture.h"

namespace oru {
namespace {

class EtaTest : public TitleTest<DeviceTest>, public IOruTaskProgressListener {
 protected:
  void TransferStarted(const OruTaskProgressEx&) override { ++samples_; }
  void TransferProgressed(const OruTaskProgressEx&) override { ++samples_; }
  void TransferEnded(const OruTaskProgressEx&) override { ++samples_; }

  int samples_ = 0;
};

TEST_F(EtaTest, IsTheWantedRestAtTheAverageRate) {
  Start(0xf800);
  OruFennoxChunkResolver resolver;
  OruFennoxBitmap bitmap;
  ASSERT_EQ(OruFennoxUT::LoadChunkResolver(kTitle, resolver, nullptr), 0);
  ASSERT_EQ(bitmap.open(kBitmapPath), 0);
  OruFennox engine;
  engine.setChunkList(resolver.getChunkList());
  engine.setLanguageMask(kFirstLanguage);
  engine.setTodoList({{0, 3}, {1, 3}});
  MeasuringEtaCalculator calculator(engine, resolver, bitmap, *this);
  const auto eta = [&](const OruFennoxIdList& chunks) {
    int64_t seconds = -1;
    EXPECT_EQ(calculator.CalculateEta(chunks, seconds), 0);
    return seconds;
  };

  constexpr uint64_t kBefore = 900'000'000;
  calculator.TransferStarted({.total_transferred = kBefore});
  EXPECT_EQ(eta({1}), INT64_MAX);
  platform::PassTime(1000s);
  calculator.TransferProgressed({.total_transferred = kBefore + 1000 * 100'000});
  EXPECT_EQ(eta({0}), 0);
  EXPECT_EQ(eta({0, 1, 3}), 4);  // five blocks of chunk 1; chunk 3 isn't on the list
  platform::PassTime(1000s);
  calculator.TransferProgressed({.total_transferred = kBefore + 2000 * 60'000});
  EXPECT_EQ(eta({1}), 6);
  ASSERT_EQ(platform::SetRealTime({1000, 0}), 0);
  calculator.TransferEnded({.total_transferred = 2 * kBefore});
  EXPECT_EQ(eta({1}), 6);
  EXPECT_EQ(samples_, 4);
}

}  // namespace
}  // namespace oru
