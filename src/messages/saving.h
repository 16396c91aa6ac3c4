#pragma once

#include "components/prelude.h"
#include "core/enum_names.h"

namespace treadline {

/// Something worth saving has happened: look in two seconds whether it has to be written.
struct DelayedTrySaveCommand {};

/// Looks now whether something has to be written.
struct TrySaveCommand {};

/// Looks, and writes at once if need be: the game is being put away.
struct FlushSaveCommand {};

/// Writes, at most once in a frame.
struct SaveCommand {};

/// Writes at once.
struct SaveNowCommand {};

/// The text of the save that was just written, or could not be.
struct SaveContentMessage {
  SharedText Value;
};

/// The save was written.
struct SaveWrittenMessage {};

enum class SaveWriteFailureReasonEnum : int32_t { DiskFull, IO, Other };
ENUM_NAMES(SaveWriteFailureReasonEnum, DiskFull, IO, Other)

/// The save could not be written.
struct SaveWriteFailedMessage {
  SaveWriteFailureReasonEnum Reason;
  SharedText ExceptionType;
  int HResult;
};

/// The player has to hear about a save that failed.
struct SaveExceptionMessage {
  static constexpr int DiskIsFull = 1;
  int ErrorCode;
  bool IsDiskFullError() const { return ErrorCode == DiskIsFull; }
};

/// The bytes of a save could not be read.
struct SaveFileDeserializeFailedMessage {};

/// From now on nothing goes to the cloud, since the copy there may be the better one.
struct BlockCloudUploadCommand {};

/// The player's record was read from a save.
struct PlayerLoaded {
  Entity Value;
};

/// A new player begins.
struct PlayerCreated {
  Entity Value;
};

}  // namespace treadline
