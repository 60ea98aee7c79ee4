#pragma once

#include <string_view>

// The oldest builds of clients and servers that can play together with this version. Machines exchange their ExeBuild
// when they connect.
inline constexpr std::string_view kOldestClientBuild = "v2011-08-10", kOldestServerBuild = "2012-08-05";
