#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class CGameCtnApp;
class CInputBindingsConfig;

// The input bindings of a player come in sets. Each set begins with defaults for the connected devices, and gets the
// new defaults when the game has changed them.

// Kinds of games add their own sets, with the actions of their players: game/application/title_core.h
struct SInputBindingSet {
    // Parent: the name of a set that was registered before, whose actions this set has, too. Empty: the set has no
    // parent.
    const char *Name, *Parent;
    u32 Version; // raise the version when the defaults change: the new defaults then replace the players' own bindings
    void (*AddActions)(CInputBindingsConfig&);
    void (*BindDefaults)(CInputBindingsConfig&, const CInputDevice&);
};
// Registers a copy of `set`, and returns the copy. If a set with this name is registered already, returns that set
// instead.
const SInputBindingSet& RegisterInputBindingSet(CGameCtnApp& app, const SInputBindingSet& set);
const SInputBindingSet* FindInputBindingSet(const CGameCtnApp& app, std::string_view name);

void EnsureProfileInputBindings(const CGameCtnApp& app, CGamePlayerProfile& profile);
// Adds the defaults for newly connected devices to the current profile.
void BindNewInputDevices(const CGameCtnApp& app);

// Returns the set `name` of the current profile, and creates it if it is missing. Returns null without a profile.
CMwNodRef<CInputBindingsConfig> GetInputBindingsConfig(const CGameCtnApp& app, const CFastString& name);
// Gives the set `name` its defaults again, and with `withParents` also the parents of the set. If `name` is empty, all
// sets get their defaults again.
void ResetInputBindings(const CGameCtnApp& app, std::string_view name, bool withParents);
