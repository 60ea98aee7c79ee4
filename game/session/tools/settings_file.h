#pragma once

#include "game/session/tools/kept_settings.h"

#include <optional>
#include <span>

inline constexpr const char* kPasswordSettings[] = { "SetServerPassword", "SetServerPasswordForSpectator",
                                                     "SetRefereePassword" };
// The passwords for players and for those who watch. While one of them is empty, nobody needs a password for that role.
inline constexpr std::span kJoinPasswordSettings(kPasswordSettings, 2);

// Settings that a player can type in the menus, and that the profile keeps. If the player's tools set one of them,
// their value is used until the player types another one.
inline constexpr const char* kMenuSettings[] = { "SetServerName",    "SetServerComment", "SetMaxPlayers",
                                                 "SetMaxSpectators", "AllowMapDownload", "SetLadderMode" };

// The settings of a mode are kept under this name, followed by the title and the name of the mode.
inline constexpr const char* kModeSettings = "SetModeScriptSettings";

// The file has a line for each setting. The values are enciphered, because others may read the file, but not the
// passwords.
std::map<CFastString, std::optional<std::vector<u8>>> ReadSettingsFile(); // null: the value is damaged
// Settings that other programs have saved meanwhile stay in the file. Nothing is written if nothing has changed,
// because tools may set the same in each round. Returns false if the settings could not be saved.
bool SaveInSettingsFile(const SKeptSettings::FValues& settings, const std::vector<CFastString>& dropped = {});
