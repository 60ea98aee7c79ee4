#pragma once

#include "game/map_editor/script/plugin_handler.h"

#include <optional>

// The script of the map's type. It runs for as long as the map is edited, also while somebody drives it, and decides
// whether it can be validated, and how.
class CGameCtnEditorMapTypeScriptHandler : public CGameCtnEditorPluginScriptHandler {
    MW_CLASS(CGameCtnEditorMapTypeScriptHandler, CGameCtnEditorPluginScriptHandler)

    enum class EValidation : u32 { NotValidable, Validable, Validated };

    void Update();                                                // with what has happened since
    SScriptCompilationParams GetCompileSettings() const override; // it alone writes what modes read of the map
    void AddEvent(CGameCtnEditorPluginScriptEvent::EType type, CMwId anchor = {});

    void OnMapModified() { ValidationStatus = m_FormerStatus = EValidation::NotValidable; } // until it has looked again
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
    void StoreValidation(bool isValidated) const;
    bool TakeMetadataChange(const CGameCtnChallenge& map);

    bool CustomEditAnchorData = false; // the script edits them itself
    CFastStringInt ValidabilityRequirementsMessage;
    bool ValidationEndRequested = false; // whoever drove the map has left it
    bool m_WasDriven = false, m_HasRun = false;
    EValidation m_FormerStatus = EValidation::NotValidable; // before the present run
    std::vector<u8> m_Metadata;                             // after the last one,
    std::vector<u8> m_ReachedGoals;                         // and when the map was validated, or opened
    std::optional<u32> m_MetadataWrites;                    // which took so many until then
    FEvents m_Events;
};
template <>
inline constexpr SMwEnum EnumOf<CGameCtnEditorMapTypeScriptHandler::EValidation> = {
    "ValidationStatus", { "NotValidable", "Validable", "Validated" }
};
