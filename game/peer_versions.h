#pragma once

#include <string_view>

// Who is older cannot play together with this version. They tell theirs when they meet.
inline constexpr std::string_view kOldestClientVersion = "v2011-08-10", kOldestServerVersion = "2012-08-05";
