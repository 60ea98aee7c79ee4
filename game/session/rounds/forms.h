#pragma once

#include "platform/types.h"

class CClassicArchive;
class CGameCtnNetForm;
class CGameCtnNetwork;
struct SGameCtnMapOverrides;

// Handles messages about maps, seats and teams: what players ask their server, and what it tells them. Messages that
// came the wrong way do not get here.
void OnCtnForm(CGameCtnNetwork& session, CGameCtnNetForm& form);

// Functions for the mods and the music that the server forces upon maps.
void SendMapOverrides(CGameCtnNetwork& session, u8 player);
void ArchiveForcedMods(CClassicArchive& archive, SGameCtnMapOverrides& overrides);
void ArchiveForcedMusic(CClassicArchive& archive, SGameCtnMapOverrides& overrides);
