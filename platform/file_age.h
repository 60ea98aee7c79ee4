#pragma once

#include <string_view>

// Whether the file was written, or has come to its place, after the other one was written. The date that it carries
// says nothing: backups bring their own.
bool HasChangedSince(std::u16string_view path, std::u16string_view other);
