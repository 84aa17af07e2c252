// The keys of a task's stored parameters, with the type of each value. A bool is stored as an
// int32.
//
// The main system writes these files too, and may store any integer in 4 or 8 bytes. It doesn't
// know kItemValidators and the keys from 600 to 604, so these have numbers far from the others.
#pragma once

#include <cstdint>

#include "dreb/base/param/param_file.h"

namespace oru::key {

constexpr OruParamKey kType = 100;              // int32: KroDrebTaskType
constexpr OruParamKey kIconPath = 106;          // text
constexpr OruParamKey kSubType = 107;           // int32: KroDrebTaskSubType
constexpr OruParamKey kRunState = 109;          // int32
constexpr OruParamKey kSourceType = 112;        // int32: KroDrebDownloadSourceType
constexpr OruParamKey kContentId = 116;         // text
constexpr OruParamKey kUserId = 117;            // int32
constexpr OruParamKey kLastRunStateTick = 118;  // uint64: when run state 7 was entered
constexpr OruParamKey kTotalTransferred = 122;  // uint64
constexpr OruParamKey kTotalLength = 123;       // uint64
constexpr OruParamKey kTitleId = 124;           // text
constexpr OruParamKey kSequentialOnly = 127;    // bool: no transfer in the order of chunks
constexpr OruParamKey kForced = 129;            // bool
constexpr OruParamKey kAutoDelete = 130;        // bool
constexpr OruParamKey kPatchVersion = 132;      // text
constexpr OruParamKey kCdnQuery = 133;          // text

constexpr OruParamKey kUploadService = 300;     // int32
constexpr OruParamKey kUploadParamFile = 302;   // text
constexpr OruParamKey kUploadMimeType = 303;    // text
constexpr OruParamKey kUploadedObjectId = 307;  // text

constexpr OruParamKey kFennoxToDoList = 401;      // bytes
constexpr OruParamKey kFennoxScenario = 402;      // text
constexpr OruParamKey kFennoxLanguageMask = 403;  // uint64
constexpr OruParamKey kFennoxEngineStatus = 404;  // bytes: each chunk's locus, as the game sees it
constexpr OruParamKey kFennoxAppStatus = 405;     // bytes: each chunk's locus after a power cut
constexpr OruParamKey kFennoxType = 410;          // int32: OruFennoxType
constexpr OruParamKey kFennoxSuspended = 411;     // bool
constexpr OruParamKey kFennoxPatchStaged = 412;   // bool

constexpr OruParamKey kItemCount = 500;    // uint32
constexpr OruParamKey kCurrentItem = 501;  // uint32

constexpr OruParamKey kTitle = 600;             // text
constexpr OruParamKey kState = 601;             // int32: KroDrebTaskState; waiting if missing
constexpr OruParamKey kError = 602;             // int32
constexpr OruParamKey kCreationTick = 603;      // uint64
constexpr OruParamKey kNotificationTick = 604;  // uint64

constexpr OruParamKey kItemSource = 5000;            // text
constexpr OruParamKey kItemDestination = 5001;       // text
constexpr OruParamKey kItemLength = 5002;            // uint64
constexpr OruParamKey kItemTransferred = 5003;       // uint64
constexpr OruParamKey kItemVerified = 5004;          // bool: the package's header was checked
constexpr OruParamKey kItemPrepromoted = 5005;       // bool: the installer was informed
constexpr OruParamKey kItemPrepromoteOffset = 5006;  // uint64: inform it at this offset; 0: never
constexpr OruParamKey kItemChunkOrderOffset = 5007;  // uint64: from here, fetch chunk by chunk
constexpr OruParamKey kItemManifest = 5008;          // text
constexpr OruParamKey kItemBitmapPath = 5009;        // text
constexpr OruParamKey kItemVersion = 5011;           // uint32
constexpr OruParamKey kItemSdkVersion = 5012;        // uint32

// A text with one line for each file of the item's source: the validator of the version that the
// task reads (dreb/base/source_identity.h). The items of a system update belong together, so the
// first item has the lines of all items.
constexpr OruParamKey kItemValidators = 7000;

// The keys that begin with kItem belong to the first item. This returns the corresponding key of
// any other item.
constexpr OruParamKey OfItem(OruParamKey first, uint32_t index) { return first + 32 * index; }

}  // namespace oru::key
