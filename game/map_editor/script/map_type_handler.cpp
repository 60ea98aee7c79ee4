/*
 * Runs the script of the map's type and carries its verdict on validation over to the map. Calls
 * by the editor such as Validate only queue events, and the next Update hands the whole queue to
 * the base class, which runs the script. Update then compares the map's metadata and medal texts
 * with the copies kept from the run before, marks the map as modified if they differ, and lets
 * StoreValidation write a new verdict. The order inside Update matters, because the state before
 * the run has to be taken before the script can change it.
 */
#include "game/map_editor/script/map_type_handler.h"

#include "core/members/member_tags.h"
#include "game/application/ctn_app.h"
#include "game/application/module.h"
#include "game/application/switcher.h"
#include "game/map/document/challenge.h"
#include "game/map_editor/editor_common.h"
#include "script/traits/containers.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnEditorMapTypeScriptHandler) = {
    .ClassId = 0x03154000,
    .Factory = MwNew<CGameCtnEditorMapTypeScriptHandler>,
    .MemberTags = kForScripts,
    .Members = {
        FIELD(CustomEditAnchorData),
        ACTION(ClearMapMetadata),
        FIELD(ValidationStatus),
        FIELD(ValidabilityRequirementsMessage),
        FIELD(ValidationEndRequested, .Access = kRead),
        ACTION(RequestEnterPlayground),
        ACTION(RequestLeavePlayground),
        VALUE(bool, IsSwitchedToPlayground, .Access = kRead, GET(IsSwitchedToPlayground)),
    },
};
// clang-format on

SScriptCompilationParams CGameCtnEditorMapTypeScriptHandler::GetCompileSettings() const
{
    SScriptCompilationParams params = CGameCtnEditorPluginScriptHandler::GetCompileSettings();
    params.MetadataWritable = true;
    return params;
}

void CGameCtnEditorMapTypeScriptHandler::Update()
{
    const bool isBeingDriven = IsSwitchedToPlayground();
    // The exchange stores the new state and returns the old one, so the flag is set only in the
    // first update after a drive: driving in updates 1 and 2 but not in 3 sets it in update 3,
    // before the script runs. It then stays set until Validate clears it.
    if (std::exchange(m_WasBeingDriven, isBeingDriven) && !isBeingDriven) ValidationEndRequested = true;
    m_FormerStatus = ValidationStatus;
    // The queue is emptied before the script runs, so an event added during the run waits for the
    // next update.
    CGameCtnEditorPluginScriptHandler::Update(std::exchange(m_Events, {}));
    const CMwNodRef<CGameCtnChallenge> map = GetEditor() ? GetEditor()->Challenge : nullptr;
    if (!map) return;
    // What the script writes in its first run is no change by the user.
    const bool isOpening = !std::exchange(m_HasRun, true);
    const std::array objectives{ map->ObjectiveTextAuthor, map->ObjectiveTextGold, map->ObjectiveTextSilver,
                                 map->ObjectiveTextBronze };
    const bool hasNewObjectives = std::exchange(m_Objectives, objectives) != objectives;
    // TakeMetadataChange stands first because it must also run on opening, where its result is
    // ignored. Otherwise what the first run wrote would count as a change by the user one update
    // later.
    if ((TakeMetadataChange(*map) || hasNewObjectives) && !isOpening) map->IsModified = true;
    const bool isValidated = ValidationStatus == EValidation::Validated;
    // The copy follows the metadata for as long as a validated map is being driven, so what the
    // script writes during the drive does not count against the validation.
    if (isOpening || (isValidated && (isBeingDriven || m_FormerStatus != ValidationStatus)))
        m_ValidatedMetadata = m_Metadata;
    // The values rise from NotValidable (0) to Validated (2), so a lower one is a step back. After
    // OnMapModified both are 0, and a script that leaves the status there does not count as having
    // looked.
    const bool hasLooked = ValidationStatus == EValidation::Validable || ValidationStatus < m_FormerStatus;
    // A step from 2 to 0 in one run withdraws the validation in any case, but one from 2 to 1 only
    // if the metadata differs from m_ValidatedMetadata.
    const bool isTakenBack =
        !isOpening && m_FormerStatus == EValidation::Validated && ValidationStatus == EValidation::NotValidable;
    if (isValidated || isTakenBack || (hasLooked && m_Metadata != m_ValidatedMetadata)) StoreValidation(isValidated);
}

// Stores in the map whether it is validated. This status stays until the map is changed, or until the script decides
// otherwise.
void CGameCtnEditorMapTypeScriptHandler::StoreValidation(bool isValidated) const
{
    CGameCtnChallenge& map = *GetEditor()->Challenge;
    // Update comes here in each run while the status is Validated, so an equal value must not mark
    // the map as modified again.
    if (!map.ChallengeParameters || map.ChallengeParameters->IsValidatedForScriptModes == isValidated) return;
    map.ChallengeParameters->IsValidatedForScriptModes = isValidated;
    map.IsModified = true;
    GetEditor()->OnValidationChanged();
}

// Returns whether the metadata has changed. Its content is compared, because many scripts write the same again in each
// frame.
bool CGameCtnEditorMapTypeScriptHandler::TakeMetadataChange(const CGameCtnChallenge& map)
{
    const CScriptTraitStorage& metadata = map.ScriptMetadata->Storage;
    // The bytes are compared only if the count of writes differs. An empty optional equals no
    // number, so the first call reads the content in any case.
    if (std::exchange(m_MetadataWrites, metadata.GetWriteCount()) == metadata.GetWriteCount()) return false;
    const std::vector<u8> former = std::exchange(m_Metadata, metadata.GetBytesToCompare());
    return m_Metadata != former;
}

void CGameCtnEditorMapTypeScriptHandler::AddEvent(CGameCtnEditorPluginScriptEvent::EType type, CMwId anchor)
{
    const auto isWaiting = [=](const auto& event) {
        return event->Type == type && event->EditedAnchorDataId == anchor;
    };
    // An equal event that still waits is enough: two calls of Validate between two runs give the
    // script one StartValidation.
    if (std::ranges::any_of(m_Events, isWaiting)) return;
    const CMwNodRef<CGameCtnEditorPluginScriptEvent>& event =
        m_Events.emplace_back(new CGameCtnEditorPluginScriptEvent);
    event->Type = type;
    event->EditedAnchorDataId = anchor;
}

// Functions that the editor calls.

bool CGameCtnEditorMapTypeScriptHandler::CanValidateMap(CFastStringInt* reason) const
{
    *reason = ValidabilityRequirementsMessage;
    return ValidationStatus != EValidation::NotValidable;
}

void CGameCtnEditorMapTypeScriptHandler::Validate()
{
    ValidationEndRequested = false;
    AddEvent(CGameCtnEditorPluginScriptEvent::StartValidation);
}

bool CGameCtnEditorMapTypeScriptHandler::EditSpecialProperty(CGameCtnBlock& block)
{
    if (CustomEditAnchorData) AddEvent(CGameCtnEditorPluginScriptEvent::EditAnchor, GetAnchorDataId(block.Coord));
    return CustomEditAnchorData;
}

// Calls by the script.

void CGameCtnEditorMapTypeScriptHandler::ClearMapMetadata()
{
    CGameCtnChallenge* const map = GetEditor() ? GetEditor()->Challenge.Get() : nullptr;
    if (map) map->ScriptMetadata->ClearMetadata();
}

void CGameCtnEditorMapTypeScriptHandler::RequestEnterPlayground()
{
    constexpr u32 kValidation = 3;
    if (GetEditor()) GetEditor()->RequestExitWithParameter(kValidation);
}

void CGameCtnEditorMapTypeScriptHandler::RequestLeavePlayground()
{
    // The cast is made only in the two playground modes. A true result also proves that the editor
    // and its App are there.
    auto* const playground = IsSwitchedToPlayground()
                                 ? static_cast<CGamePlaygroundModule*>(GetEditor()->App->CurrentPlayground.Nod())
                                 : nullptr;
    if (playground) playground->RequestQuit();
}

bool CGameCtnEditorMapTypeScriptHandler::IsSwitchedToPlayground() const
{
    using enum CGameSwitcher::EMode;
    const CGameCtnApp* const app = GetEditor() ? GetEditor()->App.Get() : nullptr;
    const CGameSwitcher* const switcher = app ? app->Switcher.Get() : nullptr;
    return switcher && (switcher->GetMode() == Playground || switcher->GetMode() == PlaygroundInEditor);
}
