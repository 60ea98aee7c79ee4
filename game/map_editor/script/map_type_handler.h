#pragma once

#include "game/map_editor/script/plugin_handler.h"

// The script of the map's type. It runs for as long as the map is edited, also while somebody drives it, and decides
// whether it can be validated, and how.
class CGameCtnEditorMapTypeScriptHandler : public CGameCtnEditorPluginScriptHandler {
    MW_CLASS(CGameCtnEditorMapTypeScriptHandler, CGameCtnEditorPluginScriptHandler)

    enum class EValidation : u32 { NotValidable, Validable, Validated };

    void Update();                                                // with what has happened since
    SScriptCompilationParams GetCompileSettings() const override; // it alone writes what modes read of the map
    void AddEvent(CGameCtnEditorPluginScriptEvent::EType type, CMwId anchor = {});

    void OnMapModified() { ValidationStatus = EValidation::NotValidable; } // until the script has looked again
    bool IsMapValid(CFastStringInt* reason) const;
    void Validate();                         // the script lets somebody drive it, or whatever it wants
    bool EditProperty(CGameCtnBlock& block); // false: it leaves that to a dialog

    EValidation ValidationStatus = EValidation::NotValidable;

protected:
    CFastStringInt GetKindName() const override { return u"MapType"; }

private:
    void ClearMapMetadata();
    void RequestEnterPlayground();
    void RequestLeavePlayground();
    bool IsSwitchedToPlayground() const;
    void StoreValidation() const;

    bool CustomEditAnchorData = false; // the script edits them itself
    CFastStringInt ValidabilityRequirementsMessage;
    bool ValidationEndRequested = false; // whoever drove the map has left it
    bool m_WasDriven = false;
    FEvents m_Events;
};
template <>
inline constexpr SMwEnum EnumOf<CGameCtnEditorMapTypeScriptHandler::EValidation> = {
    "ValidationStatus", { "NotValidable", "Validable", "Validated" }
};
