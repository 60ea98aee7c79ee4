#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class CGameCtnApp;
class CInputBindingsConfig;

// The input bindings of a player. They come in sets. Each set begins with defaults for the connected devices, and does
// so again when the game has changed these defaults.

// Kinds of games add their own sets, with the actions of their players: game/application/title_core.h
struct SInputBindingSet {
    const char *Name, *Parent; // `Parent`: a set that was registered before, whose actions this set has, too
    u32 Version;               // a new number tells that the game has changed the set's defaults
    void (*AddActions)(CInputBindingsConfig&);
    void (*BindDefaults)(CInputBindingsConfig&, const CInputDevice&);
};
// Does nothing if there is a set of this name already.
const SInputBindingSet& RegisterInputBindingSet(CGameCtnApp& app, const SInputBindingSet& set);
const SInputBindingSet* FindInputBindingSet(const CGameCtnApp& app, std::string_view name);

void EnsureProfileInputBindings(const CGameCtnApp& app, CGamePlayerProfile& profile);
void BindNewInputDevices(const CGameCtnApp& app); // called when new devices are connected

// Returns a set of the current profile. Null without a profile.
CMwNodRef<CInputBindingsConfig> GetInputBindingsConfig(const CGameCtnApp& app, const CFastString& name);
// Resets the set with this name, or all sets if `name` is empty.
void ResetInputBindings(const CGameCtnApp& app, std::string_view name, bool withParents);
