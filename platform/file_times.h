#pragma once

#include "platform/types.h"

#include <string_view>

// Returns when the file was changed, renamed or put in its place. The date of the file alone does not tell, because
// copies and archives keep the date that it had elsewhere. If there is no such file, the result is later than any time.
u64 GetFileChangeTime(std::u16string_view path);

// Returns about when the file was last read, or was saved on this computer. The date of the file alone does not tell,
// because a downloaded file may have the date that it has on its server.
u64 GetFileUseTime(std::u16string_view path);

// Returns true if the file has changed, or came to its place, after `other` was written. The date of the file is not
// used, because a file that is restored from a backup has its old date.
bool HasChangedSince(std::u16string_view path, std::u16string_view other);
