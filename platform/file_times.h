#pragma once

#include "platform/types.h"

#include <string_view>

// When the file was written, renamed or put there: copies and archives keep the date that it had elsewhere. One that
// cannot be read is newer than anything.
u64 GetFileChangeTime(std::u16string_view path);

// When the file was last read, or came here: what carries the date of its server is in use all the same.
u64 GetFileUseTime(std::u16string_view path);

// Whether the file was written, or has come to its place, after the other one was written. The date that it carries
// says nothing: backups bring their own.
bool HasChangedSince(std::u16string_view path, std::u16string_view other);
