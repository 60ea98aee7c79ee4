#pragma once

#include <functional>

class CSystemPackDesc;

// The application's: contents of players that are neither to be shown nor heard.
inline std::function<bool(const CSystemPackDesc&)> IsCustomContentRefused = [](const auto&) { return false; };
