#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class CGameCtnApp;

// The profiles of this machine's players. They are saved in files that other users of the computer cannot read, and
// that are named after `ProfileName`.

void LoadPlayerProfiles(CGameCtnApp& app); // the one that was saved last comes first
std::vector<CFastString> ListUnreadableProfiles(const CGameCtnApp& app);
CGamePlayerProfile* FindPlayerProfile(const CGameCtnApp& app, std::string_view name);
CGamePlayerProfile* FindProfileOfNickName(const CGameCtnApp& app, const CFastStringInt& nickName);

// Creates a profile that is named after the nickname, if needed with a number. It is not saved yet.
CMwNodRef<CGamePlayerProfile> CreatePlayerProfile(CGameCtnApp& app, const CFastStringInt& nickName,
                                                  const CFastStringInt& avatarName = {});
bool SavePlayerProfile(CGamePlayerProfile& profile); // with `NoSave`, returns true without saving the profile
bool SaveChangedProfiles(const CGameCtnApp& app);    // saves the current profile, and others that may have changed
// Deletes the profile and its files. Does nothing for the current profile.
void DeletePlayerProfile(CGameCtnApp& app, CGamePlayerProfile& profile);
void RemoveUnsavedProfiles(CGameCtnApp& app);

// Makes `profile` the current one; null: nobody's profile is current then. Saves the former one.
void SetCurrentProfile(CGameCtnApp& app, CGamePlayerProfile* profile);
// Applies the current profile everywhere, also in a running game: input bindings, settings, script variables, scores,
// campaigns, ranks, and how other players see this one. SetCurrentProfile does this. Call it when the profile has
// changed: by a sign-in, a title, or what the player has done at another computer.
void ApplyCurrentProfile(CGameCtnApp& app);
// Makes `profile` the current one, also for the next start of the program.
void SetAndRememberProfile(CGameCtnApp& app, CGamePlayerProfile& profile);
// Makes the profile current that the command line names. If there is none, creates one with `NoSave`.
void CreateDefaultCurrentProfile(CGameCtnApp& app);
CFastStringInt GetCommandLineNickName(const CGameCtnApp& app); // from the command line; empty: none

// Makes the profile forget its account, so that the player can sign in with another one. The account itself is not
// deleted.
void RemoveAccountFromProfile(CGamePlayerProfile& profile);

void RandomizeMissingVehicleSkins(const CGameCtnApp& app, CGamePlayerProfile& profile);
