#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class CGameCtnApp;
class CInputBindingsConfig;

// The input bindings of a player. They come in sets. Each set begins with defaults for the connected devices, and does
// so again when the game has changed these defaults.

// Kinds of games add their own sets, with the actions of their players: game/application/title_core.h
struct SInputBindingSet {
    // Parent: the name of a set that was registered before, whose actions this set has, too. Empty: there is none.
    const char *Name, *Parent;
    u32 Version; // raise it when the defaults change: they then replace the players' own bindings
    void (*AddActions)(CInputBindingsConfig&);
    void (*BindDefaults)(CInputBindingsConfig&, const CInputDevice&);
};
// Returns the registered set. If there was one of this name before, returns that one, and ignores `set`.
const SInputBindingSet& RegisterInputBindingSet(CGameCtnApp& app, const SInputBindingSet& set);
const SInputBindingSet* FindInputBindingSet(const CGameCtnApp& app, std::string_view name);

void EnsureProfileInputBindings(const CGameCtnApp& app, CGamePlayerProfile& profile);
// Adds the defaults for newly connected devices to the current profile.
void BindNewInputDevices(const CGameCtnApp& app);

// Returns the set `name` of the current profile, and creates it if it is missing. Returns null without a profile.
CMwNodRef<CInputBindingsConfig> GetInputBindingsConfig(const CGameCtnApp& app, const CFastString& name);
// Gives the set with this name its defaults again, with `withParents` also its parents. If `name` is empty, does so for
// all sets.
void ResetInputBindings(const CGameCtnApp& app, std::string_view name, bool withParents);
