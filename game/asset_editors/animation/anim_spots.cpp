// The spots of the animation file: places where a character does something with an item, such as sitting down. Triggers
// say where on the item the character begins.
#include "game/application/ctn_app.h"
#include "game/asset_editors/animation/anim_screen.h"
#include "game/asset_editors/animation/anim_tasks.h"
#include "game/asset_editors/animation/editor_anim.h"
#include "game/asset_editors/animation/spots/edited_item.h"
#include "game/asset_editors/animation/spots/editor_trigger.h"
#include "game/asset_editors/animation/spots/spots.h"
#include "game/cameras/game_camera.h"
#include "game/scene/game_scene.h"
#include "input/port.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"
#include "system/paths.h"

#include <algorithm>

CPlugMapObjectPhyModel* CGameEditorAnim::GetItemModel() const { return GetAnimatableModel(m_Item.Get()); }

void CGameEditorAnim::SelectPhase(u32 phase)
{
    m_Phase = phase;
    if (IsSpotSelected()) ClipIndex = AnimFile->FindPhasedClipPhase(m_Spot, phase);
    SelectClipInList();
    MakeClipEditable();
}

void CGameEditorAnim::SelectSpot(u32 spot)
{
    if (spot != m_Spot && m_Triggers) ToggleTriggerEditing();
    m_Spot = spot;
    SelectPhase(0);
    if (m_Screen && m_Screen->Spots) m_Screen->Spots->SelectCard(spot);
}

// Calls `change` for the selected spot: a place where a character does something, in phases that have a clip each. Then
// selects the first phase. Closes the clip editor before, because the clip editor knows its clip by the index, and
// `change` may give this index to another clip.
void CGameEditorAnim::ChangeSpot(void (*change)(CPlugAnimFile& file, u32 spot))
{
    if (!IsSpotSelected()) return;
    CloseClipEditor();
    change(*AnimFile, m_Spot);
    SelectPhase(0);
}

void CGameEditorAnim::AddSpot()
{
    CloseClipEditor();
    const CFastString name = CMwId(ToUtf8(m_ItemOrAnimName)).GetText(); // "Unassigned" while m_ItemOrAnimName is empty
    const u32 spot = AnimFile->AddPhasedClip(AnimFile->MakeUniquePhasedClipName(name));
    if (spot == kNoAnimIndex) return;
    SelectSpot(spot);
    AddTrigger();
}

void CGameEditorAnim::RemoveSelectedSpot()
{
    if (CPlugMapObjectPhyModel* const model = GetItemModel()) SetTriggersOf(*model, GetSpotName(), {});
    ChangeSpot(RemoveSpot);
    SelectFirstSpotOrClip();
}

void CGameEditorAnim::SwitchSpotType()
{
    if (!IsSingleClip(AnimFile->PhasedClips[m_Spot])) return PostTask(SAnimTasks::MakeSpotSingleClip);
    ChangeSpot([](CPlugAnimFile& file, u32 spot) { SetSingleClip(file, spot, false); });
}

void CGameEditorAnim::CopyFormerPhaseEndPose()
{
    ClipEditor->TakeUndoState();
    CopyEndPoseOfFormerPhase(*AnimFile, m_Spot, m_Phase, m_Character.Animations.Get());
    ClipEditor->MarkTracksAsOutdated();
}

// The preview of a spot plays one phase after the other.

void CGameEditorAnim::StartSpotPreview()
{
    ClipEditor->State.Options.PreviewLoop = false;
    SelectPhase(0);
    m_PreviewedPhase = 0;
    OpenSelectedClipIfNew();
    if (ClipEditor) ClipEditor->PlayFromStart(true);
}

void CGameEditorAnim::UpdateSpotPreview()
{
    if (!m_PreviewedPhase || (ClipEditor && !ClipEditor->HasEndedOrStopped())) return;
    const u32 next = *m_PreviewedPhase + 1;
    const bool isOver = !IsSpotSelected() || next >= GetPhaseCount(AnimFile->PhasedClips[m_Spot]);
    SelectPhase(isOver ? 0 : next);
    m_PreviewedPhase = isOver ? std::nullopt : std::optional(next);
    OpenSelectedClipIfNew();
    if (!isOver && ClipEditor) ClipEditor->PlayFromStart(true);
}

// The item that is edited.

void CGameEditorAnim::ImportItem(const CMwNodRef<CGameCtnObjectInfo>& item, CSystemFid& file)
{
    const CPlugAnimFile* const character = m_Character.Animations.Get();
    const CPlugSkel* const skel = character && !character->Skels.empty() ? character->Skels[0].Get() : nullptr;
    if (!skel) return; // the character has no skeleton, which the item's animations would need
    CloseClipEditor();
    m_View.reset(); // the item may stand far from what the user has looked at
    m_ShownItem = nullptr;
    m_Item = item;
    m_ItemFile = &file;
    m_ItemFileTime = GetTimeOfFile(file);
    m_ItemOrAnimName = PathStripExtensions(file.FileName, ".ObjectInfo.Kvz");
    PrepareAnimatedItem(*item, ToUtf8(m_ItemOrAnimName), *skel);
    AnimFile = GetItemModel()->AnimFile;
    m_HasOwnFile = true;
    if (CGameCtnChallenge* const map = App->GetChallenge(); map && GameScene)
        m_ShownItem = std::make_unique<CShownItem>(*GameScene, *map, *item);
    SelectSpot(0);
    MarkAsSaved();
}

// Triggers.

void CGameEditorAnim::ToggleTriggerEditing()
{
    if (std::exchange(m_Triggers, {})) return;
    const CPlugMapObjectPhyModel* const model = GetItemModel();
    if (!model || !ClipEditor || !IsSpotSelected()) return;
    m_Triggers = new CGameEditorTrigger({ .InputPort = GetInputPort(),
                                          .Camera = GameCamera ? GameCamera->SceneCamera.Get() : nullptr,
                                          .GameScene = GameScene,
                                          .ClipEditor = ClipEditor.Get(),
                                          .ItemPosition = m_ShownItem ? m_ShownItem->GetPosition() : GmVec3(),
                                          .Spot = GetSpotName() });
    m_Triggers->SetTriggers(GetTriggersOf(*model, GetSpotName()));
}

void CGameEditorAnim::AddTrigger()
{
    CPlugMapObjectPhyModel* const model = GetItemModel();
    if (!model || !IsSpotSelected()) return;
    std::vector<SPlugAnimPhasedClipRef> triggers = GetTriggersOf(*model, GetSpotName());
    const SPlugAnimPhasedClipRef added = MakeTrigger(GetSpotName());
    const auto liesThere = [&](const SPlugAnimPhasedClipRef& each) {
        return each.Position.IsNearlyEqual(added.Position);
    };
    if (std::ranges::any_of(triggers, liesThere)) return;
    if (m_Triggers && ClipEditor) ClipEditor->TakeUndoState();
    triggers.push_back(added);
    SetTriggersOf(*model, GetSpotName(), triggers);
    if (m_Triggers) m_Triggers->SetTriggers(triggers);
}

GmIso4 CGameEditorAnim::GetFirstTriggerLocation() const
{
    const std::vector<SPlugAnimPhasedClipRef> triggers = GetTriggersOf(*GetItemModel(), GetSpotName());
    return { {}, m_ShownItem->GetPosition() + (triggers.empty() ? GmVec3() : triggers[0].Position) };
}

// Gives the edited triggers to the item. If the item is shown, puts the character at the trigger that was selected
// last: see GetLastSelectedLocation.
void CGameEditorAnim::UpdateItemTriggers(const SEditorHelperDrawContext& context)
{
    m_Triggers->Update();
    m_Triggers->Draw(context);
    if (CPlugMapObjectPhyModel* const model = GetItemModel())
        SetTriggersOf(*model, GetSpotName(), m_Triggers->GetTriggers());
    if (m_ShownItem && ClipEditor) ClipEditor->SetLocation(m_Triggers->GetLastSelectedLocation());
}
