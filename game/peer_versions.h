#pragma once

#include <string_view>

// Clients and servers that are older cannot play together with this version. Machines exchange their versions when they
// connect.
inline constexpr std::string_view kOldestClientBuild = "v2011-08-10", kOldestServerBuild = "2012-08-05";
