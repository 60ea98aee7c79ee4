#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class CGameCtnApp;
class CInputBindingsConfig;

// The keys of a player. They come in sets, which begin with defaults for the devices that are there, and do so again
// when the game has changed its own.

void EnsureProfileInputBindings(const CGameCtnApp& app, CGamePlayerProfile& profile);
void BindNewInputDevices(const CGameCtnApp& app); // that came meanwhile

// Of the current profile. Null without one.
CMwNodRef<CInputBindingsConfig> GetInputBindingsConfig(const CGameCtnApp& app, const CFastString& name);
void ResetInputBindings(const CGameCtnApp& app, std::string_view name, bool withParents); // no name: all sets
