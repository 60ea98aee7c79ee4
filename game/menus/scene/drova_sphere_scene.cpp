/*
 * Keeps the groups of items of a menu scene with the mobils and boxes that show them, and tracks
 * the current group and the one zoom that may run. AddGroup makes a group, SetItems fills it, and
 * RemoveGroup also clears what other groups, anchors, events and the zoom know of it.
 * SetCurrentGroup jumps to a group, while FocusGroup keeps the former one for a transition. Each
 * group has its own allocation, so pointers to it survive the growth of m_Groups.
 */
#include "game/menus/scene/drova_sphere_scene.h"

#include "audio/engine.h"
#include "control/quad.h"
#include "hms/mgr_vis_dyna.h"
#include "input/port.h"
#include "plug/geometry/solid.h"
#include "scene/objects/mobil.h"
#include "scene/scene3d.h"

#include <algorithm>

CMenuSceneSoundLoop::~CMenuSceneSoundLoop() { Update(nullptr, false); }
void CMenuSceneSoundLoop::Update(CPlugSound* sound, bool isWanted)
{
    // A sound that could not be created leaves m_Sound null, so the next call tries again. While
    // one is held, another `sound` is ignored.
    if (isWanted == bool(m_Sound)) return;
    CAudioPort* const port = CAudioEngine::GetPort();
    if (!port) return;
    if (!isWanted)
        port->DestroySound(m_Sound.Get());
    else if (sound && (m_Sound = port->CreateSound(sound, EAudioBalanceGroup::Auto)))
        m_Sound->Play();
}

s32 CMenuSceneGroup::FindItemByNode(const CMwNod* node) const
{
    const auto item = std::ranges::find(m_Items, node, [](const SMenuSceneItem& each) { return each.Node.Get(); });
    // A null `node` would match the first item without a Node, so it is ruled out.
    return !node || item == m_Items.end() ? -1 : s32(item - m_Items.begin());
}

CGameMenuSceneDrovaSphere::CGameMenuSceneDrovaSphere(SMenuSceneContext context,
                                                     const CMwNodRef<CGameCoverFlowDesc>& desc, CInputPort* inputPort,
                                                     CControlBase* sceneCover)
    : CGameMenuScene(std::move(context)), m_Desc(desc), m_InputPort(inputPort), m_SceneCover(sceneCover),
      m_Mood(new CGameDrovalink3dMood)
{
}
CGameMenuSceneDrovaSphere::~CGameMenuSceneDrovaSphere() { CGameMenuSceneDrovaSphere::UnloadScene(); }

void CGameMenuSceneDrovaSphere::UnloadScene()
{
    while (!m_Groups.empty()) {
        // RemoveGroup sets the pointer it is given to null, so it gets a copy. The groups go
        // before the scene, since boxes are given back only while GetScene returns one.
        CMenuSceneGroup* group = m_Groups.back().get();
        RemoveGroup(group);
    }
    CGameMenuScene::UnloadScene();
}

// The groups of items.

CMenuSceneGroup& CGameMenuSceneDrovaSphere::AddGroup(CFastString name)
{
    return *m_Groups.emplace_back(std::make_unique<CMenuSceneGroup>(std::move(name)));
}

void CGameMenuSceneDrovaSphere::RemoveGroup(CMenuSceneGroup*& removed)
{
    CMenuSceneGroup* const group = std::exchange(removed, nullptr);
    const auto place = std::ranges::find(m_Groups, group, &std::unique_ptr<CMenuSceneGroup>::get);
    if (!group || place == m_Groups.end()) return;
    SetItems(*group, {});
    // This loop reads every entry, so it has to run before the move below leaves a null one in
    // m_Groups.
    for (const auto& other : m_Groups) {
        if (other->Next == group) other->Next = nullptr;
        if (other->Previous == group) other->Previous = nullptr;
    }
    // `held` keeps the group alive to the end of the function, as its Previous and Next are still
    // read. The entry is erased first, so that m_Groups[0] below is another group.
    const std::unique_ptr<CMenuSceneGroup> held = std::move(*place);
    m_Groups.erase(place);

    if (m_Zoom.Group == group) EndZoom();
    std::erase_if(Anchors,
                  [group](const SAnchor& each) { return each.MovedGroup == group || each.AnchorGroup == group; });
    std::erase_if(m_Events, [group](const SMenuSceneEvent& each) { return each.Group == group; });
    CMenuSceneGroup* const heir = group->Previous ? group->Previous
                                  : group->Next   ? group->Next
                                                  : (m_Groups.empty() ? nullptr : m_Groups[0].get());
    if (m_Current == group) m_Current = heir;
    if (m_Former == group) m_Former = heir;
}

void CGameMenuSceneDrovaSphere::RemoveItemFromScene(CMenuSceneGroup::SItemState& itemState) const
{
    if (itemState.Mobil) itemState.Mobil->RemoveFromScene();
    if (itemState.Box != kNoPlace && GetScene())
        GetScene()->GetDefaultZone()->GetMgrVisDyna().RemoveInstance(&itemState.Box);
    itemState.Mobil = nullptr;
    itemState.Box = kNoPlace;
    itemState.IsVisible = true;
}

// Replaces the items of a group. The focus stays at its index, if there is still an item at this index.
void CGameMenuSceneDrovaSphere::SetItems(CMenuSceneGroup& group, std::vector<SMenuSceneItem> items)
{
    // Resizing may cut off states, so all of them give up their mobils and boxes first.
    for (auto& item : group.m_ItemStates) RemoveItemFromScene(item);
    group.m_Items = std::move(items);
    group.m_ItemStates.resize(group.m_Items.size());
    if (group.m_Focused >= s32(group.m_Items.size())) group.m_Focused = -1;
    // These bounds stay if the group is empty, and can only grow if it has no focusable items.
    // Otherwise the first item replaces them.
    group.m_Min = { -1.6f, -0.9f };
    group.m_Max = { 1.6f, 0.9f };
    const bool isFree = group.Arrangement == CGameCoverFlowDesc::Free;
    for (u32 i = 0; i < group.m_Items.size(); ++i) {
        const SMenuSceneItem& item = group.m_Items[i];
        CMenuSceneGroup::SItemState& itemState = group.m_ItemStates[i];
        // An item of Size 2 at X = 3 covers cells 3 and 4: `reach` is 1, MiddleX 3.5, and the
        // bounds go from 3 to 4. In Free, X and Y are negated below because PlaceFreely turns the
        // sign round again.
        const float reach = isFree ? 0 : float(item.Size - 1);
        itemState.MiddleX = (isFree ? -item.X : item.X) + reach / 2;
        itemState.MiddleY = (isFree ? -item.Y : item.Y) + reach / 2;
        const GmVec2 min = { itemState.MiddleX - reach / 2, itemState.MiddleY - reach / 2 },
                     max = { min.x + reach, min.y + reach };
        const bool isFirst = i == 0 && group.HasFocusableItems;
        group.m_Min = isFirst ? min : GmVec2{ std::min(group.m_Min.x, min.x), std::min(group.m_Min.y, min.y) };
        group.m_Max = isFirst ? max : GmVec2{ std::max(group.m_Max.x, max.x), std::max(group.m_Max.y, max.y) };

        if (group.Style) itemState.Box = group.Style->AddBox(item.BoxStyle);
        if (!item.Model || !GetScene()) continue;
        itemState.Mobil = new CSceneMobil;
        itemState.Mobil->OnCreate();
        itemState.Mobil->SetSolid(item.Model.Get());
        GetScene()->AddObject(*itemState.Mobil);
    }
}

void CGameMenuSceneDrovaSphere::ResetGroup(CMenuSceneGroup& group, s32 focusedIndex) const
{
    group.m_Focused = -1;
    group.m_Scroll = {};
    group.m_ExtraDepth = group.m_ExtraDepthTarget = 0;
    if (!group.HasFocusableItems || group.m_Items.empty()) return;
    const u32 count = u32(group.m_Items.size());
    if (u32(focusedIndex) < count) group.m_Focused = focusedIndex;
    // An index of -1 becomes a huge u32 and fails the test. The scroll then goes to the middle
    // item, index 1 of 4, though nothing has the focus.
    const CMenuSceneGroup::SItemState& item =
        group.m_ItemStates[u32(focusedIndex) < count ? u32(focusedIndex) : (count - 1) / 2];
    group.m_Scroll = { item.MiddleX, item.MiddleY };
}

void CGameMenuSceneDrovaSphere::SetCurrentGroup(CMenuSceneGroup& group, s32 focusedIndex, bool isFromFarAway)
{
    for (const auto& each : m_Groups) ResetGroup(*each, each.get() == &group ? focusedIndex : -1);
    // ResetGroup has set both depths to 0, so this must follow it: the group starts 12 away with 0
    // as its target.
    if (isFromFarAway && group.HasFocusableItems) group.m_ExtraDepth = 12;
    m_Transition = 0;
    m_Current = m_Former = &group;
    StartZoom(SCoverFlowZoom::In, &group, isFromFarAway ? -1 : focusedIndex);
}

void CGameMenuSceneDrovaSphere::FocusGroup(CMenuSceneGroup* group, s32 focusedIndex)
{
    if (!group) return;
    if (group != m_Current) {
        m_Former = std::exchange(m_Current, group);
        m_Transition = 0;
    }
    // An index of -1 keeps the group's focus as it is; another index without an item clears it.
    if (group->HasFocusableItems && focusedIndex != -1)
        group->m_Focused = u32(focusedIndex) < group->m_Items.size() ? focusedIndex : -1;
}

// Zooms: an item flies towards the camera or back to its place, or jumps where it stands.

void CGameMenuSceneDrovaSphere::StartZoom(SCoverFlowZoom::EKind kind, CMenuSceneGroup* group, s32 index)
{
    EndZoom();
    CMenuSceneGroup* const target = group ? group : m_Current;
    // `ofKinds` has no entry for None, so None must not get past this line. It still ends a
    // running zoom.
    if (kind == SCoverFlowZoom::None || !target) return;
    m_Zoom = { kind, target, index };
    const SSounds& sounds = GetSounds(*target);
    CPlugSound* const ofKinds[] = { sounds.TransitionZoomIn.Get(), sounds.TransitionBump.Get(),
                                    sounds.TransitionZoomOut.Get() };
    if (m_SceneCover) m_SceneCover->PlaySound(ofKinds[kind]);
    // In starts behind an opaque cover, Out with a visible one of opacity 0; Bump hides it.
    SetSceneCover(kind == SCoverFlowZoom::In, kind != SCoverFlowZoom::Bump);
}

void CGameMenuSceneDrovaSphere::EndZoom()
{
    const bool isOut = m_Zoom.Kind == SCoverFlowZoom::Out;
    // After Out the cover is left opaque and visible; after In or Bump it is hidden.
    if (m_Zoom.Kind != SCoverFlowZoom::None) SetSceneCover(isOut, isOut);
    m_Zoom = {};
}

void CGameMenuSceneDrovaSphere::SetSceneCover(float opacity, bool isVisible) const
{
    auto* const quad = NodAs<CControlQuad>(m_SceneCover.Get());
    if (!quad) return;
    quad->IconVertexColors.w = opacity;
    quad->SetIsVisible(isVisible);
    quad->Draw();
}

SMenuSceneEvent CGameMenuSceneDrovaSphere::PopEvent()
{
    // There must be an event: front() is undefined for an empty vector.
    SMenuSceneEvent event = std::move(m_Events.front());
    m_Events.erase(m_Events.begin());
    return event;
}
