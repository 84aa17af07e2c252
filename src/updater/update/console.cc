#include "updater/update/console.h"

#include <cstdio>

#include "platform/deployment.h"
#include "platform/log.h"
#include "system/kernel/process.h"
#include "system/regmgr/regmgr.h"
#include "updater/events/updater_error.h"

namespace kro::Updater {
namespace {

struct Product {
  int32_t code;
  bool retail;
  const char* server_region;
  const char* list_region;  // null if the update list has no region for this product
};

constexpr Product kProducts[] = {
    {0x181, false, "jp", "257"},  {0x182, false, "jp", "258"},  {0x183, true, "jp", "jp"},
    {0x184, true, "us", "us"},    {0x185, true, "eu", "eu"},    {0x186, true, "kr", "kr"},
    {0x187, true, "uk", "uk"},    {0x188, true, "mx", "mx"},    {0x189, true, "au", "au"},
    {0x18a, true, "sa", "sa"},    {0x18b, true, "tw", "tw"},    {0x18c, true, "ru", "ru"},
    {0x18d, true, "jp", nullptr}, {0x18e, true, "jp", nullptr}, {0x18f, true, "br", "br"},
};
constexpr char kDefaultRegion[] = "jp";

const Product* FindProduct(int32_t code) {
  for (const Product& product : kProducts) {
    if (product.code == code) return &product;
  }
  return nullptr;
}

int32_t GetProductCode(int32_t* code) {
  const int32_t result = kroRegMgrGetInt(setting::kProductCode, code);
  if (result != 0) platform::Log("[ERROR]kroRegMgrGetInt() : %x\n\n", result);
  return result;
}

// Finds this console's product. `product` becomes null if its code is unknown.
int32_t GetProduct(const Product** product) {
  int32_t code;
  if (const int32_t result = GetProductCode(&code)) return result;
  *product = FindProduct(code);
  if (*product == nullptr) platform::Log("[ERROR]unknown kxcode : %x\n\n", code);
  return 0;
}

}  // namespace

int32_t GetCurrentSdkVersion(uint32_t* version) {
  KroKernelSwVersion record = {};
  if (const int32_t result = kroKernelGetSystemSwVersion(&record)) return result;
  *version = record.version & 0xfffff008;
  return 0;
}

std::string LanguageCode() {
  char code[12];
  snprintf(code, sizeof code, "%02d", IntegerSetting(setting::kSystemLanguage).value_or(1));
  return code;
}

bool IsDevelopmentConsole() {
  const Product* product = FindProduct(IntegerSetting(setting::kProductCode).value_or(0));
  return product != nullptr && !product->retail;
}

int32_t IsCex(bool* retail) {
  const Product* product = nullptr;
  const int32_t result = GetProduct(&product);
  *retail = product != nullptr && product->retail;
  return result;
}

std::string ListRegionId() {
  int32_t code;
  if (GetProductCode(&code) != 0) return kDefaultRegion;
  const Product* product = FindProduct(code);
  if (product != nullptr && product->list_region != nullptr) return product->list_region;
  platform::Log("[ERROR]unknonw kxcode : %x\n\n", code);
  return kDefaultRegion;
}

int32_t GetUpdateServerUrl(const std::string& section, const std::string& file, std::string* url) {
  const Product* product;
  if (const int32_t result = GetProduct(&product)) return result;
  const char* region = product != nullptr ? product->server_region : kDefaultRegion;
  const auto host = platform::DeployedHost("update_list_host", {.region = region});
  if (!host) return kNoListAddress;
  *url = "http://" + *host + "/update/kx9/" + section + "/" + region + "/" + file;
  return 0;
}

}  // namespace kro::Updater
