#pragma once

#include "game/session/tools/kept_settings.h"

#include <optional>
#include <span>

inline constexpr const char* kPasswordSettings[] = { "SetServerPassword", "SetServerPasswordForSpectator",
                                                     "SetRefereePassword" };
inline constexpr std::span kClosingSettings(kPasswordSettings, 2); // without them everybody may join

// These a player types in the menus, and his profile has them. What his tools have set goes before it, until he types
// something else: that is not for a server beside his game.
inline constexpr const char* kTypedSettings[] = { "SetServerName",    "SetServerComment", "SetMaxPlayers",
                                                  "SetMaxSpectators", "AllowMapDownload", "SetLadderMode" };

// The file has a line for each setting. Others may read it, but not the passwords.
std::map<CFastString, std::optional<std::vector<u8>>> ReadSettingsFile(); // null: it is damaged
// What others have set meanwhile stays. Tools may say the same in each round: then nothing is written.
bool SaveInSettingsFile(const SKeptSettings::FValues& settings, const std::vector<CFastString>& dropped = {});
