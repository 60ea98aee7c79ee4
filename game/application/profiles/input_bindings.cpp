/*
 * Fits the input bindings of a profile to the registered sets and the connected devices.
 * Registering a set and calling BindNewInputDevices both lead to EnsureProfileInputBindings, which
 * renews the actions of each set and binds defaults for devices that the set lacks. Parents must
 * be registered before their children, because the sets are visited in that order.
 */
#include "game/application/profiles/input_bindings.h"

#include "game/application/ctn_app.h"
#include "game/application/module.h"
#include "game/play_actions.h"
#include "game/profile/profile.h"
#include "input/bindings_config.h"
#include "input/device.h"
#include "input/port.h"

#include <algorithm>

using FSet = CMwNodRef<CInputBindingsConfig>;

const SInputBindingSet& RegisterInputBindingSet(CGameCtnApp& app, const SInputBindingSet& set)
{
    if (const SInputBindingSet* const known = FindInputBindingSet(app, set.Name)) return *known;
    app.InputBindingSets.push_back(set);
    if (app.Game.Profile) EnsureProfileInputBindings(app, *app.Game.Profile);
    return app.InputBindingSets.back();
}

const SInputBindingSet* FindInputBindingSet(const CGameCtnApp& app, std::string_view name)
{
    const auto found = std::ranges::find(app.InputBindingSets, name, &SInputBindingSet::Name);
    return found == app.InputBindingSets.end() ? nullptr : &*found;
}

static void BindNewDevices(const CGameCtnApp& app, const SInputBindingSet& kind, CInputBindingsConfig& set)
{
    if (!app.InputPort) return;
    for (const CMwNodRef<CInputDevice>& device : app.InputPort->ConnectedDevices)
        if (!set.HasDevice(device->InstanceId)) kind.BindDefaults(set, *device);
}

static void Refill(const CGameCtnApp& app, const SInputBindingSet& kind, CInputBindingsConfig& set)
{
    // The actions come before the defaults, so that BindDefaults works on a set that already has
    // its actions.
    set.ResetActions();
    kind.AddActions(set);
    set.ResolveLoadedActions();
    BindNewDevices(app, kind, set);
}

static void Reset(const CGameCtnApp& app, const SInputBindingSet& kind, CInputBindingsConfig& set)
{
    // BindNewDevices skips devices that the set has, so their bindings must go first, or no
    // defaults would return.
    set.RemoveDevice({});
    BindNewDevices(app, kind, set);
}

void EnsureProfileInputBindings(const CGameCtnApp& app, CGamePlayerProfile& profile)
{
    for (const SInputBindingSet& kind : app.InputBindingSets) {
        const FSet set = profile.GetInputBindings(kind.Name, true);
        // `false` creates nothing: a parent registered earlier has already had its turn in this
        // loop.
        set->Parent = *kind.Parent ? profile.GetInputBindings(kind.Parent, false) : nullptr;
        Refill(app, kind, *set);
        // Stores the new version and compares the old one. If the profile has 3 and the game 4,
        // the set is reset; the next call finds 4 and keeps the player's bindings.
        if (std::exchange(set->Version, kind.Version) != kind.Version) Reset(app, kind, *set);
    }
}

FSet GetInputBindingsConfig(const CGameCtnApp& app, const CFastString& name)
{
    CGamePlayerProfile* const profile = app.Game.Profile.Get();
    if (!profile) return {};
    return profile->GetInputBindings(name, true);
}

// Adds default bindings for new devices to the current profile. A game that is being played is told of the change.
void BindNewInputDevices(const CGameCtnApp& app)
{
    if (app.Game.Profile) EnsureProfileInputBindings(app, *app.Game.Profile);
    if (auto* const playground = static_cast<CGamePlaygroundModule*>(app.CurrentPlayground.Nod()))
        playground->OnInputSettingsChanged();
}

void ResetInputBindings(const CGameCtnApp& app, std::string_view name, bool withParents)
{
    CGamePlayerProfile* const profile = app.Game.Profile.Get();
    if (!profile) return;
    for (const SInputBindingSet& kind : app.InputBindingSets) {
        if (!name.empty() && name != kind.Name) continue;
        // Parents are reset first, up the whole chain. An empty name needs no recursion, because
        // the loop reaches each set anyway.
        if (!name.empty() && withParents && *kind.Parent) ResetInputBindings(app, kind.Parent, true);
        Reset(app, kind, *profile->GetInputBindings(kind.Name, true));
    }
}
