#pragma once

#include "core/id.h"
#include "core/nod.h"
#include "input/desc.h"

class CInputDevice;

struct SInputBindingsEntry {
    struct SAction {
        EInputValueKind Kind = EInputValueKind::Button;
        s32 DeviceIndex = -1;
        CFastString Name;
        bool operator==(const SAction&) const = default;
    };
    SAction Action;
    u32 ActionIndex = 0xFFFFFFFF; // 0xFFFFFFFF while the game does not know the action
    CMwId DeviceId;
    u32 Param = 0; // a number whose meaning only the game knows
    u32 ObjectIndex = 0;
};

// A set of key assignments, of which a player has several. If the configuration `Parent` knows an action, the
// assignments of this action are kept there.
class CInputBindingsConfig : public CMwNod {
    MW_CLASS(CInputBindingsConfig, CMwNod)

    // Forgets the actions, so that the game can add them anew. ResolveLoadedActions then removes the assignments of
    // actions that are gone.
    void ResetActions();
    void AddAction(const SInputDesc* action); // does nothing if this object or a parent already has the action
    void ResolveLoadedActions();
    const SInputDesc* GetAction(u32 index) const { return index < m_Actions.size() ? m_Actions[index] : nullptr; }

    // Assigns an object of a device, such as a key, to an action. The object loses the action that it had before.
    // Unbind, RemoveDevice and GetBindings apply to all devices if the id is unassigned.
    void Bind(const SInputDesc* action, const CInputDevice& device, u32 param, u32 object);
    void Unbind(const SInputDesc* action, CMwId device, u32 param);
    void RemoveDevice(CMwId device);
    bool HasDevice(CMwId device) const;
    std::vector<SInputBindingsEntry> GetBindings(const SInputDesc* action, CMwId device, u32 param) const;
    const SInputDesc* FindActionForObject(CMwId device, u32 object, u32* param) const;

    // The assignments of one configuration. GetBindingsWithParents() returns those of this configuration and of its
    // parents, and SetBindingsWithParents() restores them when the player cancels a menu.
    struct SConfigBindings {
        std::vector<SInputBindingsEntry> Bindings;
        std::vector<CMwId> DeviceIds;
    };
    std::vector<SConfigBindings> GetBindingsWithParents() const;
    void SetBindingsWithParents(const std::vector<SConfigBindings>& configs);

    CFastString Name;
    u32 Version = 0;
    CMwNodRef<CInputBindingsConfig> Parent;

private:
    u32 IndexOfAction(const SInputDesc* action) const;
    CInputBindingsConfig* FindOwner(const SInputDesc* action, u32* index);

    std::vector<SInputBindingsEntry> m_Bindings;
    std::vector<const SInputDesc*> m_Actions;
    std::vector<CMwId> m_DeviceIds;
};
