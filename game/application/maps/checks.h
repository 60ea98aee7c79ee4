#pragma once

#include "core/text/text.h"

class CGameCtnApp;
class CGameCtnChallenge;
struct SGameCtnIdentifier;

// Returns a text that names what the map needs and this machine lacks. It is empty if nothing is missing. Blocks that
// the user has made do not count as missing, whichever title is loaded. This also holds for networked games, because
// the other players get these blocks with the map.
CFastStringInt CheckChallengeContent(const CGameCtnApp& app, const CGameCtnChallenge& map);

// Returns a message if this machine lacks the vehicle, or else an empty text.
CFastStringInt CheckVehicle(const CGameCtnApp& app, const SGameCtnIdentifier& vehicle);
CFastStringInt FormatMissingModelLine(const SGameCtnIdentifier& model);

void ClearValidation(CGameCtnChallenge& map); // also removes the map's medals

// Call it after each change that can alter how the current map is driven. The map then loses its validation, because
// the run that validated it may not be possible any more. Only the editors of the kinds Common and Puzzle keep the
// validation, but not the run in RaceValidateGhost. Undo brings back what was lost.
void OnChallengeModified(CGameCtnApp& app);
