#pragma once

#include "core/commands/routine.h"
#include "game/application/task.h"
#include "game/menus/list_rows.h"
#include "game/menus/menus_part.h"

class CInputBindingsConfig;
class CInputDevice;
struct SInputDesc;

// The page that lists actions of the player, such as "Steer", with their keys, and on which the player chooses other
// keys for them.
class CInputsPage : public CGameMenusPart {
    MW_PART(CInputsPage, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    void MenuConfigureInputs();

    struct SActionFilter {
        CFastString BindingSet = {}; // a set of the profile; empty: the set that players use in the game
        bool ListsPerPlayerActions = false;
        CMwId Device = {}; // if assigned, the list has the actions that this device can trigger
        u32 DevicePart = 0;
    };
    // Chooses the actions that InputsList_Update shows in `list`. `onChosen` is called when the player chooses one of
    // them. Without `onChosen`, the menus end with the result BindKey, and a key is asked for.
    void InputsList_SetDevice(CControlListCard* list, const SActionFilter& actions, const CRowCall& onChosen = {});
    void InputsList_Update();
    static CMwRoutine InputsList_WaitForKey(CMwNodRef<CGameCtnMenus> menus); // asks for a key for the chosen action

private:
    struct SDeviceInput {
        CInputDevice* Device = nullptr; // held by the port
        u32 Index = 0;
    };
    CFastString GetPlaySet() const;
    CMwNodRef<CInputBindingsConfig> GetListedBindings() const;
    CFastStringInt GetKeysText(const CInputBindingsConfig& config, const SInputDesc* action) const;
    std::optional<SDeviceInput> FindUsedInput(bool* isCancelled) const;
    void Bind(const SDeviceInput& object);
    void OnActionChosen(u32 index);
    CMwRoutine FollowDevices();

    void MenuConfigureInputs_OnBack();
    template <bool ArePerPlayer> void ShowPlayInputs();
    void ShowSplitScreenInputs();
    void InputsList_ResetToDefaults();
    void InputsList_ResetToDefaults_OnYes();

    CMwNodLink<CControlListCard> m_List;
    SActionFilter m_Filter;
    CRowCall m_OnChosen;
    CControlListItems InputsList_Actions;
    std::vector<const SInputDesc*> m_Actions; // the action of each row
    const SInputDesc* m_Chosen = nullptr;
    u32 m_LastListPage = 0;             // the page of the list that the player saw last; the list opens there next time
    bool m_ReturnsToLocalGames = false; // the player has come from the local games, not from the profile
    CGameTask m_DeviceWatch;
};
