#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class CGameCtnApp;
class CInputBindingsConfig;

// The keys of a player. They come in sets, which begin with defaults for the devices that are there, and do so again
// when the game has changed its own.

// Kinds of games add theirs, with what moves their players: game/application/title_core.h
struct SInputBindingSet {
    const char *Name, *Parent; // which stands before it: its actions are there, too
    u32 Version;               // another one: the game has changed its defaults
    void (*AddActions)(CInputBindingsConfig&);
    void (*BindDefaults)(CInputBindingsConfig&, const CInputDevice&);
};
const SInputBindingSet& RegisterInputBindingSet(CGameCtnApp& app, const SInputBindingSet& set); // once for each name
const SInputBindingSet* FindInputBindingSet(const CGameCtnApp& app, std::string_view name);

void EnsureProfileInputBindings(const CGameCtnApp& app, CGamePlayerProfile& profile);
void BindNewInputDevices(const CGameCtnApp& app); // that came meanwhile

// Of the current profile. Null without one.
CMwNodRef<CInputBindingsConfig> GetInputBindingsConfig(const CGameCtnApp& app, const CFastString& name);
void ResetInputBindings(const CGameCtnApp& app, std::string_view name, bool withParents); // no name: all sets
