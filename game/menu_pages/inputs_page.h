#pragma once

#include "core/commands/routine.h"
#include "game/application/task.h"
#include "game/menus/list_rows.h"
#include "game/menus/menus_part.h"

class CInputBindingsConfig;
class CInputDevice;
struct SInputDesc;

// Lists the actions of a set with the keys that they have, and gives them others.
class CInputsPage : public CGameMenusPart {
    MW_PART(CInputsPage, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    void MenuConfigureInputs();

    struct SActions {
        CFastString Set = {}; // of the profile; empty: that of the game that is played
        bool AreOfOnePlayer = false;
        CMwId Device = {}; // unassigned: any; else all that it can trigger
        u32 Pad = 0;
    };
    // Another list, and who is told that an action was chosen. Nobody: it is the menus' result, and a key is asked for.
    void InputsList_SetDevice(CControlListCard* list, const SActions& actions, const CRowCall& onChosen = {});
    void InputsList_Update();
    static CMwRoutine InputsList_WaitForKey(CMwNodRef<CGameCtnMenus> menus); // for the chosen action

private:
    struct SObject {
        CInputDevice* Device = nullptr; // held by the port
        u32 Index = 0;
    };
    CFastString GetPlaySet() const;
    CMwNodRef<CInputBindingsConfig> GetBindings() const;
    CFastStringInt GetKeysText(const CInputBindingsConfig& config, const SInputDesc* action) const;
    std::optional<SObject> FindUsedObject(bool* isCancelled) const;
    void Bind(const SObject& object);
    void OnActionChosen(u32 index);
    CMwRoutine FollowDevices();

    void MenuConfigureInputs_OnBack();
    template <bool AreOfOnePlayer> void ShowPlayInputs();
    void ShowSplitScreenInputs();
    void InputsList_ResetToDefaults();
    void InputsList_ResetToDefaults_OnYes();

    CMwNodLink<CControlListCard> m_List;
    SActions m_Shown;
    CRowCall m_OnChosen;
    CControlListItems InputsList_Actions;
    std::vector<const SInputDesc*> m_Actions; // one for each row
    const SInputDesc* m_Chosen = nullptr;
    u32 m_ListPage = 0;            // between two visits
    bool m_IsForLocalGame = false; // else for the profile
    CGameTask m_DeviceWatch;
};
