#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class CGameCtnApp;

// The profiles of this machine's players. Each profile is saved in a file that other users of the computer cannot read,
// and that is named after its `ProfileName`.

void LoadPlayerProfiles(CGameCtnApp& app); // the profile that was saved last comes first
struct SUnreadableProfile {
    CFastString Name;
    CFastStringInt Why;
};
std::vector<SUnreadableProfile> ListUnreadableProfiles(const CGameCtnApp& app);
CGamePlayerProfile* FindPlayerProfile(const CGameCtnApp& app, std::string_view name);
CGamePlayerProfile* FindProfileOfNickName(const CGameCtnApp& app, const CFastStringInt& nickName);

// Creates a profile that is named after the nickname, if needed with a number. It is not saved yet.
CMwNodRef<CGamePlayerProfile> CreatePlayerProfile(CGameCtnApp& app, const CFastStringInt& nickName,
                                                  const CFastStringInt& avatarName = {});
// Returns the profile that holds the persistent variables of modes on a dedicated server whose command line names no
// profile and no login, or a profile and the login of another account. Such a server saves nothing of its own in the
// profiles of players. Otherwise returns null.
CGamePlayerProfile* GetServerProfile();
// Opens the profile of the server. `player` is the player who was here last, or null. The server may sign in with the
// account of this player, but no longer saves the player's profile. Servers of older programs kept the variables there,
// so a new profile of the server begins with them.
void OpenServerProfile(CGameCtnApp& app, CGamePlayerProfile* player);
SResult SavePlayerProfile(CGamePlayerProfile& profile); // with `NoSave`, succeeds without saving the profile
// Saves the profile. With `NoSave`, adds only its new letters to the player's file, because the master server sends
// each letter only once. There they wait for the player's next sign-in, so that a game of the player that runs
// meanwhile does not overwrite them.
void SaveNewLetters(CGamePlayerProfile& profile);
SResult SaveChangedProfiles(const CGameCtnApp& app); // saves the current profile, and others that may have changed
// Deletes the profile and its files. Does nothing for the current profile.
void DeletePlayerProfile(CGameCtnApp& app, CGamePlayerProfile& profile);
void RemoveUnsavedProfiles(CGameCtnApp& app);

// Makes `profile` the current one; null: nobody's profile is current then. Saves the former one.
void SetCurrentProfile(CGameCtnApp& app, CGamePlayerProfile* profile);
// Applies the current profile everywhere, also in a running game: input bindings, settings, script variables, scores,
// campaigns, ranks, and how other players see this one. SetCurrentProfile calls this function. Other code calls it when
// the profile has changed: by a sign-in, a title, or what the player has done at another computer.
void ApplyCurrentProfile(CGameCtnApp& app);
// Makes `profile` the current one, also for the next start of the program, unless this is a dedicated server.
void SetAndRememberProfile(CGameCtnApp& app, CGamePlayerProfile& profile);
// Makes the profile from the command line the current one. If there is no such profile, creates one with `NoSave`.
void CreateDefaultCurrentProfile(CGameCtnApp& app);
CFastStringInt GetCommandLineNickName(const CGameCtnApp& app); // an empty text if the command line names no profile

// Makes the profile forget its account, so that the player can sign in with another one. The account itself is not
// deleted.
void RemoveAccountFromProfile(CGamePlayerProfile& profile);

void RandomizeMissingVehicleSkins(const CGameCtnApp& app, CGamePlayerProfile& profile);
