#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class CGameCtnApp;

// The players of this machine. Each has a file, which only its owner can read, and goes by its name.

void LoadPlayerProfiles(CGameCtnApp& app); // the one that was used last comes first
std::vector<CFastString> ListUnreadableProfiles(const CGameCtnApp& app);
CGamePlayerProfile* FindPlayerProfile(const CGameCtnApp& app, std::string_view name);
CGamePlayerProfile* FindProfileOfNickName(const CGameCtnApp& app, const CFastStringInt& nickName);

// Named after the nickname, perhaps with a number. It is not saved yet.
CMwNodRef<CGamePlayerProfile> CreatePlayerProfile(CGameCtnApp& app, const CFastStringInt& nickName,
                                                  const CFastStringInt& avatarName = {});
bool SavePlayerProfile(CGamePlayerProfile& profile);                     // true also for one that is not to be kept
bool SaveChangedProfiles(const CGameCtnApp& app);                        // also of those who sat here before
void DeletePlayerProfile(CGameCtnApp& app, CGamePlayerProfile& profile); // with its file; not the current one
void RemoveUnsavedProfiles(CGameCtnApp& app);

// The player who sits here now, by the menus or in his turn. The former one is saved.
void SetCurrentProfile(CGameCtnApp& app, CGamePlayerProfile* profile);
// All that the game takes from him is his from now on, also in a game that runs: keys, settings, variables, scores,
// campaigns, ranks, and how others see him. To be called whenever somebody else is here, or his profile has become
// another one: by a sign-in, a title, or what he has done at another computer.
void TieToCurrentProfile(CGameCtnApp& app);
void SelectProfile(CGameCtnApp& app, CGamePlayerProfile& profile); // also at the next start
void CreateDefaultCurrentProfile(CGameCtnApp& app);                // a new one is not kept until he is somebody
CFastStringInt GetWishedNickName(const CGameCtnApp& app);          // by the command line; empty: none

void DisconnectAccount(CGamePlayerProfile& profile); // he may sign in with another one. It is not destroyed

void RandomizeMissingVehicleSkins(const CGameCtnApp& app, CGamePlayerProfile& profile);
