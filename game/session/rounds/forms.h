#pragma once

#include "platform/types.h"

class CClassicArchive;
class CGameCtnNetForm;
class CGameCtnNetwork;
struct SGameCtnMapOverrides;

// Handles messages about maps, teams, and places for players and spectators: what players ask their server, and what it
// tells them. Messages that their sender may not send to this machine are dropped earlier.
void OnCtnForm(CGameCtnNetwork& session, CGameCtnNetForm& form);

// Functions for the mods and the music that the server forces upon maps.
void SendMapOverrides(CGameCtnNetwork& session, u8 player);
void ArchiveForcedMods(CClassicArchive& archive, SGameCtnMapOverrides& overrides);
void ArchiveForcedMusic(CClassicArchive& archive, SGameCtnMapOverrides& overrides);
