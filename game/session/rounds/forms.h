#pragma once

#include "platform/types.h"

class CClassicArchive;
class CGameCtnNetForm;
class CGameCtnNetwork;
struct SGameCtnMapOverrides;

// What players ask their server, and what it tells them, about maps, seats and teams. Messages that went the wrong way
// have been refused before.
void TakeCtnForm(CGameCtnNetwork& session, CGameCtnNetForm& form);

// The mods and the music that the server forces upon maps, if there are any.
void SendMapOverrides(CGameCtnNetwork& session, u8 player);
void ArchiveForcedMods(CClassicArchive& archive, SGameCtnMapOverrides& overrides);
void ArchiveForcedMusic(CClassicArchive& archive, SGameCtnMapOverrides& overrides);
