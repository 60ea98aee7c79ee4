#pragma once

#include "core/text/text.h"

class CGameCtnApp;
class CGameCtnChallenge;
struct SGameCtnIdentifier;

// Returns a text that names what the map needs and this machine lacks. It is empty if nothing is missing. The user's
// own blocks do not count as missing in any title. In networked games, the other players get them with the map.
CFastStringInt CheckChallengeContent(const CGameCtnApp& app, const CGameCtnChallenge& map);

// Returns a message if this machine lacks the vehicle, or else an empty text.
CFastStringInt CheckVehicle(const CGameCtnApp& app, const SGameCtnIdentifier& vehicle);
CFastStringInt FormatMissingModelLine(const SGameCtnIdentifier& model);

void ClearValidation(CGameCtnChallenge& map); // also removes the map's medals

// Call it after each change that can alter how the current map is driven. Unless the editor keeps it, the map loses its
// validation, because the run that validated it may not be possible any more. Undo brings the validation back.
void OnChallengeModified(CGameCtnApp& app);
