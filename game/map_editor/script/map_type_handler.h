#pragma once

#include "game/map_editor/script/plugin_handler.h"

#include <array>
#include <optional>

// The script of the map's type. It runs for as long as the map is edited, also while the user drives the map, and
// decides whether the map can be validated, and how.
class CGameCtnEditorMapTypeScriptHandler : public CGameCtnEditorPluginScriptHandler {
    MW_CLASS(CGameCtnEditorMapTypeScriptHandler, CGameCtnEditorPluginScriptHandler)

    enum class EValidation : u32 { NotValidable, Validable, Validated };

    void Update(); // runs the script, with the events since its last run
    // lets the script write the map's metadata and the texts of its medals, which no other script may do
    SScriptCompilationParams GetCompileSettings() const override;
    void AddEvent(CGameCtnEditorPluginScriptEvent::EType type, CMwId anchor = {});

    // After a change, the map cannot be validated until the script has looked at it again.
    void OnMapModified() { ValidationStatus = m_FormerStatus = EValidation::NotValidable; }
    bool CanValidateMap(CFastStringInt* reason) const;
    void Validate(); // asks the script of the map type to validate the map; the script may let the user drive there
    // lets the script edit the special property of `block`; returns false if the script leaves this to a dialog
    bool EditSpecialProperty(CGameCtnBlock& block);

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

    bool CustomEditAnchorData = false; // the script lets users edit the properties of blocks in its own way
    CFastStringInt ValidabilityRequirementsMessage;
    bool ValidationEndRequested = false; // a drive on the map has ended since Validate was last called
    bool m_WasBeingDriven = false, m_HasRun = false;
    EValidation m_FormerStatus = EValidation::NotValidable; // ValidationStatus as it was before this run of the script
    std::vector<u8> m_Metadata;                             // the map's metadata after the last run
    std::vector<u8> m_ValidatedMetadata;                    // m_Metadata as it was when the map was validated or opened
    std::array<CFastStringInt, 4> m_Objectives;             // the texts of the medals after the last run
    std::optional<u32> m_MetadataWrites;                    // GetWriteCount() of the map's metadata at the last run
    FEvents m_Events;
};
template <>
inline constexpr SMwEnum EnumOf<CGameCtnEditorMapTypeScriptHandler::EValidation> = {
    "ValidationStatus", { "NotValidable", "Validable", "Validated" }
};
