#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "game/menus/system_overlay.h"
#include "script/compilation.h"

#include <unordered_set>

class CControlListCard;
class CControlScriptConsole;
class CControlScriptEditor;
class CScriptExecutionContext;

// Shows the scripts that run, those that have failed, and what they write. The debugger opens by itself when a running
// script fails that the player may have written.
class CGameScriptDebugger : public CMwNod, public SGameOverlayPanel {
    MW_CLASS(CGameScriptDebugger, CMwNod)

    enum class EVisibility : u32 { Hidden, Reduced, Full };

    void Attach(CControlContainer* frame) override;
    void Update(u32 nowMs) override;
    bool IsOpen() const override { return Visibility != EVisibility::Hidden; }
    void SetOpen(bool isOpen) override;
    void CycleVisibility() override { SetVisibility(EVisibility((u32(Visibility) + 1) % 3)); }
    // Nothing to do: the overlay has already given the event to the controls of the debugger.
    bool OnInputEvent(const SInputValue&) override { return false; }

private:
    struct SInstance {
        CScriptExecutionContext* Context; // belongs to the script engine, which lists it as long as it exists
        CFastStringInt Name, Console;
    };
    struct SFailure {
        CFastStringInt Source, Log;
        s32 Line; // the line of `Source` with the error; 0 if the error is somewhere else
        std::span<const SScriptClassAlias> ClassAliases;

        bool IsAs(const SFailure& other) const
        {
            return Source == other.Source && Log == other.Log && Line == other.Line;
        }
    };

    void SetVisibility(const EVisibility& visibility);
    bool UpdateLists();
    void CollectOutput();
    bool AddFailure(SFailure failure, const CFastStringInt& text);
    // Adds the text to the console of all scripts and, unless `instance` is null, to the console of this script.
    void AppendConsole(SInstance* instance, const CFastStringInt& text);
    void SelectInstance(u32 index) { Select(false, index); }
    void SelectFailure(u32 index) { Select(true, index); }
    void Select(bool isFailure, u32 index);
    void ShowLists();
    void ShowSource();
    const CFastStringInt& GetLogOfSelectedScript() const;

    EVisibility Visibility = EVisibility::Hidden;
    CMwNodLink<CControlContainer> m_Frame;
    CMwNodLink<CControlBase> m_FullFrame, m_Background;
    CMwNodLink<CControlScriptConsole> m_Console;
    CMwNodLink<CControlScriptEditor> m_Code;
    CMwNodLink<CControlListCard> m_InstanceList, m_FailureList;

    std::vector<SInstance> m_Instances;
    std::vector<SFailure> m_Failures;
    std::unordered_set<size_t> m_KnownErrors; // hashes of failures for which the debugger does not open again
    CFastStringInt m_AllConsoles;
    bool m_HasOutput = false; // there is output that is not shown yet
    bool m_IsFailureSelected = false;
    u32 m_Selected = 0; // the index of the selected row; m_IsFailureSelected tells in which list
    bool m_IsDirty = false, m_IsClosing = false;
};
template <>
inline constexpr SMwEnum EnumOf<CGameScriptDebugger::EVisibility> = { "EVisibility", { "Hidden", "Reduced", "Full" } };
