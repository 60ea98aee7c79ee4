#pragma once

#include "core/text/text.h"

class CGameCtnApp;
class CGameCtnChallenge;
struct SGameCtnIdentifier;

// Names all that the map needs and this machine lacks; empty when nothing is missing. The user's own blocks count in
// every title, alone and among others, who get them with the map.
CFastStringInt CheckChallengeContent(const CGameCtnApp& app, const CGameCtnChallenge& map);

CFastStringInt CheckVehicle(const CGameCtnApp& app, const SGameCtnIdentifier& vehicle); // the same for one
CFastStringInt DescribeMissingModel(const SGameCtnIdentifier& model);                   // a line of a list

void ForgetValidation(CGameCtnChallenge& map); // and its medals

// After each change of the current map: what somebody has driven on it may not be possible any more.
void OnChallengeModified(CGameCtnApp& app);
