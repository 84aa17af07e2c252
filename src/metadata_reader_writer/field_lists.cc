// Decides which fields can be read from the files of a media type, and which can be written into
// them.

#include <algorithm>

#include "metadata_reader_writer/log.h"
#include "metadata_reader_writer/media_type.h"
#include "metadata_reader_writer/metadata.h"

namespace kroMetadataReaderWriter {
namespace {

constexpr std::string_view kReadInAll[] = {
    "title",        "mime_type",        "created_time",     "last_updated_time", "size",
    "width",        "height",           "orientation_type", "imported_time",     "content_type",
    "content_path", "content_path_ext", "container_type",   "genre_type"};
constexpr std::string_view kReadInMp4[] = {"mpo_type", "rep_image_offset", "rep_image_size"};
// The fields that can be written into a JPEG file. They can be read from it too.
constexpr std::string_view kWrittenInJpeg[] = {"title", "appli_title", "appli_title_id",
                                               "appli_content_id", "comment"};

bool Has(std::span<const std::string_view> list, std::string_view key) {
  return std::ranges::find(list, key) != list.end();
}

bool IsWritable(uint32_t media_type, std::string_view key) {
  return media_type == kroMediaType::kJpeg && Has(kWrittenInJpeg, key);
}

bool IsReadable(uint32_t media_type, std::string_view key) {
  return Has(kReadInAll, key) || IsWritable(media_type, key) ||
         (media_type == kroMediaType::kMp4 && Has(kReadInMp4, key));
}

}  // namespace

int32_t Metadata::checkReadField(uint32_t media_type, Metadata& accepted, Metadata& rejected,
                                 bool* all_accepted) const {
  return Check(Access::kRead, media_type, accepted, rejected, all_accepted);
}

int32_t Metadata::checkWriteField(uint32_t media_type, Metadata& accepted, Metadata& rejected,
                                  bool* all_accepted) const {
  return Check(Access::kWrite, media_type, accepted, rejected, all_accepted);
}

int32_t Metadata::Check(Access access, uint32_t media_type, Metadata& accepted, Metadata& rejected,
                        bool* all_accepted) const {
  accepted.clear();
  rejected.clear();
  if (!had_fields_) {
    MDRW_LOG("MSG", "has no field.\n");
    return 0;
  }
  if (all_accepted != nullptr) *all_accepted = true;
  const bool writing = access == Access::kWrite;
  for (const Field& field : fields_) {
    if (media_type != kroMediaType::kJpeg && media_type != kroMediaType::kMp4) {
      MDRW_LOG("MSG", "not implemented yet.\n");
      return kNotSetUp;
    }
    const bool listed = (writing ? IsWritable : IsReadable)(media_type, field.key);
    if (!listed && all_accepted != nullptr) *all_accepted = false;
    const int32_t result =
        (listed ? accepted : rejected).setField(field.key, writing ? field.value : Value());
    if (result < 0) return result;
  }
  return 0;
}

}  // namespace kroMetadataReaderWriter
