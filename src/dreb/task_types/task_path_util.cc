#include "dreb/task_types/task_path_util.h"

#include "dreb/base/dreb_error.h"
#include "dreb/base/file/task_path.h"
#include "dreb/base/ut.h"

namespace oru {
namespace {

std::string_view NameOf(std::string_view path) { return path.substr(path.rfind('/') + 1); }

std::string_view ExtensionOf(std::string_view path) {
  const std::string_view name = NameOf(path);
  const size_t dot = name.rfind('.');
  return dot == name.npos ? "" : name.substr(dot);
}

int32_t Join(orustring& out, const auto&... parts) {
  orustring joined;
  (joined.append(parts), ...);
  out.swap(joined);
  return 0;
}

}  // namespace

int32_t OruTaskPathUtil::CombinePath(Text directory, Text name, orustring& out) {
  if (directory.empty() || name.empty()) return kBadArgument;
  while (directory.ends_with('/')) directory.remove_suffix(1);
  while (name.starts_with('/')) name.remove_prefix(1);
  return Join(out, directory, "/", name);
}

int32_t OruTaskPathUtil::GetFullPath(int32_t task_id, Text name, orustring& out) {
  return Join(out, OruUT::formatString("%s/%08x/", kTaskFolder, task_id), name);
}

int32_t OruTaskPathUtil::GetInstalledAppPkgFilePathName(Text title_id, orustring& out) {
  return title_id.size() == 9 ? Join(out, "/user/app/", title_id, "/app.pkg") : kBadArgument;
}

int32_t OruTaskPathUtil::ChangeDirectoryName(Text path, Text directory, orustring& out) {
  return CombinePath(directory, NameOf(path), out);
}

int32_t OruTaskPathUtil::ChangeExtensionForFennoxBitmap(Text path, orustring& out) {
  return Join(out, path.substr(0, path.size() - ExtensionOf(path).size()), ".fbm");
}

int32_t OruTaskPathUtil::GetBackupPath(Text path, orustring& out) {
  return Join(out, path, ".backup");
}

int32_t OruTaskPathUtil::GetExtension(Text path, orustring& out) {
  return Join(out, ExtensionOf(path));
}

}  // namespace oru
