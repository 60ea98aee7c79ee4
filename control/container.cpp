/*
 * Keeps an ordered list of child controls, changes it for code, tools and scripts, and places the
 * children in the scene. Adding or removing a child marks the container and those above it as
 * dirty. The layout command of the root then goes down through the dirty containers and draws the
 * inner ones before the outer ones, so boxes are computed from the leaves up. Containers that clip
 * also hold a rectangle in the overlay of their zone, cut to the one above. Calls on a child can
 * change the list, so many loops run over a copy or by index and check the parent again.
 */
#include "control/container.h"

#include "control/member_control.h"
#include "control/style/effect_master.h"
#include "control/style/style.h"
#include "core/chunk_rows.h"
#include "core/commands/cmd_block.h"
#include "core/commands/frame_moments.h"
#include "core/members/member_tags.h"
#include "core/text/format.h"
#include "hms/item.h"
#include "hms/zone_overlay.h"
#include "scene/scene.h"
#include "scene/sector.h"

#include <algorithm>
#include <charconv>

// When a tool writes a control to an element of `Childs`, the control is inserted at this place. It does not replace
// the control that stood there.
static constexpr SMwNodSlot kChildSlot = {
    ClassIdOf<CControlBase>,
    MwGetCounted,
    CControlContainer::InsertChildAtSlot,
};

// clang-format off
MW_CLASS_TABLE(CControlContainer) = {
    .ClassId = 0x07002000,
    .Members = {
        ROW(Childs, ParamKind<decltype(Self::Childs)>, .Offset = offsetof(Self, Childs),
            .Array = ArrayOps<decltype(Self::Childs)>, .Slot = kChildSlot,
            .Access = kReadWrite | kAdd | kRemove | kRefusesNull, ADD(AddByHand), SUB(RemoveByHand)),
        NODE(CreateScript, CMwCmdBlockMain, SET(SetCreateScript)),
        FIELD(UseScript),
        FIELD(AcceptOwnControls),
        ROW(AddControl, EMwParam::Proc, .Access = kWrite, .Call = CallOf<&Self::AddNewControl>(&Self::AddNewControl),
            .ArgNames = {"Control", "Id", "Position", "Label", "Nod", "Stack", "Type", "Style"}),
        METHOD(AddInstance, "Control", "Model", "Id", "Position"),
        METHOD(AddLabel, "Control", "Id", "Position", "Label", "Style"),
        METHOD(AddButtonScript, "Control", "Id", "Position", "Label", "Script", "Style"),
        ROW(RemoveControl, EMwParam::Proc, .Access = kWrite,
            .Call = CallOf<&Self::RemoveControlByScript>(&Self::RemoveControlByScript), .ArgNames = {"Control"}),
    },
    .Chunks = {
        {0x000, kReadOnly}, {0x001, kReadOnly}, {0x002, kReadOnly}, {0x003, kReadOnly}, {0x004, kReadOnly},
        {0x005, kSaved, RUNS(it.ArchiveContent(archive))},
        {0x006, kSaved, VERSIONED(0, DoFields(archive, it.ClipChildren))},
    },
};
// clang-format on

CControlContainer::CControlContainer()
{
    AddFocusArea = IsStackNeeded = false;
    IsReadOnly = IsBoxFromContent = true;
    SetUpdateMoments(kMomentUpdate, kMomentContainers);
}

CControlContainer::~CControlContainer()
{
    // The command is bound to this container and must not run after it is gone.
    if (m_RootLayoutCommand) m_RootLayoutCommand->Stop();
    m_FocusedChild = nullptr;
    // The list is emptied first, so calls made while the children leave the scene find no children
    // here. Children that are still held elsewhere lose their pointer to this container.
    for (const CMwNodRef<CControlBase>& child : std::exchange(Childs, {})) {
        child->Parent = nullptr;
        Unfocus(child.Get());
        child->RemoveFromScene();
    }
}

// The list of children.

u32 CControlContainer::FindIndex(const CControlBase* child) const
{
    for (size_t i = child ? Childs.size() : 0; i-- > 0;) // backwards, because AddControl looks for the newest child
        if (Childs[i].Get() == child) return u32(i);
    return kNoPlace;
}

// Returns the number that a name has after `base`: 7 for "Quad_ 7" after "Quad". Returns 0 for names of another form.
static u32 GetNumberAfter(std::string_view name, std::string_view base)
{
    // The shortest form is the base, an underscore and two characters. "Quad_7" is too short and
    // gives 0.
    if (name.size() < base.size() + 3 || name[base.size()] != '_' || !name.starts_with(base)) return 0;
    name.remove_prefix(base.size() + 1);
    // One-digit numbers are padded with a space, as MakeNameUnique writes them. "Quad_ 12" gives
    // 0, because the space is dropped only before a single digit.
    if (name[0] == ' ' && name.size() == 2) name.remove_prefix(1);
    u32 number = 0;
    const auto [end, error] = std::from_chars(name.data(), name.data() + name.size(), number);
    // The whole rest must be a number without a leading zero: "Quad_12" gives 12, while "Quad_07"
    // and "Quad_1a" give 0.
    return error == std::errc() && end == name.data() + name.size() && name[0] != '0' ? number : 0;
}

// Gives the control another name if a child has the same: the second "Quad" becomes "Quad_ 1".
void CControlContainer::MakeNameUnique(CControlBase& control) const
{
    const auto isSame = [&](const CMwNodRef<CControlBase>& child) { return child->Id == control.Id; };
    if (!control.Id.IsAssigned() || std::ranges::none_of(Childs, isSame)) return;
    const CFastString base = control.Id.GetText();
    // Place 0 collects the names without a number. With 3 children the places 1 to 4 can be given
    // out, and the children can take at most 3 of them, so the search below finds a free one.
    std::vector<bool> isTaken(Childs.size() + 2);
    for (const CMwNodRef<CControlBase>& child : Childs)
        if (const CFastString* name = child->Id.GetName())
            if (const u32 number = GetNumberAfter(*name, base); number < isTaken.size()) isTaken[number] = true;
    // Takes the lowest free number: beside "Quad", "Quad_ 1" and "Quad_ 3" the new control becomes
    // "Quad_ 2".
    const auto free = std::find(isTaken.begin() + 1, isTaken.end(), false);
    control.Id = CMwId(base + Format("_%2u", u32(free - isTaken.begin())));
}

u32 CControlContainer::AddControl(CControlBase& control, const GmVec3&)
{
    // A container cannot go into itself or into one of its own descendants, since the chain of
    // parents would become a ring and the loops that follow it would not end.
    if (IsSameOrInside(control)) return kNoPlace;
    // The former container may hold the last reference, so the control is held while it changes
    // hands.
    const CMwNodRef<CControlBase> held = &control;
    // A control that moves within the same scene stays in it. One from another scene is taken out
    // and placed later by UpdateChildren.
    if (control.Parent)
        control.Parent->RemoveControl(control, Scene && control.Scene == Scene);
    else
        Unfocus(&control);
    if (control.Parent) return kNoPlace; // the former container has not let go of the control
    // Called while the control is not yet in the list, otherwise it would find its own name there.
    MakeNameUnique(control);
    Childs.push_back(held);
    control.Parent = this;
    // A container that was a root until now has a parent and gives up its own layout command.
    control.UpdateLayoutCommand();
    if (control.IsInScene) control.UpdateVisibility(false);
    MarkLayoutDirty();
    // Searched again because the calls above may have changed the list. The result is kNoPlace if
    // the control is no longer in it.
    return FindIndex(&control);
}

u32 CControlContainer::RemoveControl(CControlBase& control, bool keepInScene)
{
    // Erasing the entry below may drop the last reference, but the control is still used after
    // that.
    const CMwNodRef<CControlBase> held = &control;
    if (control.Parent == this) UnfocusGone(control);
    const u32 index = FindIndex(&control); // looked up only now, because losing the focus may have moved the control
    if (index != kNoPlace) {
        Childs.erase(Childs.begin() + index);
        control.Parent = nullptr;
        // A container that stays in the scene without a parent becomes a root and needs its own
        // layout command.
        control.UpdateLayoutCommand();
        MarkLayoutDirty();
    }
    // This also happens if the control was not a child of this container. The return value is then
    // kNoPlace.
    if (!keepInScene) control.RemoveFromScene();
    return index;
}

void CControlContainer::MoveControl(u32 from, u32 to)
{
    // Both places must exist already, so this cannot append. The list neither changes its length
    // nor is marked dirty here, and callers draw afterwards.
    if (from == to || from >= Childs.size() || to >= Childs.size()) return;
    const CMwNodRef<CControlBase> child = Childs[from];
    Childs.erase(Childs.begin() + from);
    // `to` is the final place, counted after the removal: moving 0 to 2 turns A, B, C into B, C,
    // A.
    Childs.insert(Childs.begin() + to, child);
}

void CControlContainer::RemoveAllControls()
{
    // A copy is walked, because RemoveControl erases from Childs.
    const auto children = Childs;
    for (size_t i = children.size(); i-- > 0;) RemoveControl(*children[i]); // backwards, so that no other child moves
}

CControlBase* CControlContainer::FindControlById(CMwId id, bool recursive)
{
    if (recursive && Id == id) return this;
    // Direct children are compared before any deeper level, so a child at place 5 wins over a
    // grandchild below place 0 with the same id.
    const auto child = std::ranges::find(Childs, id, [](const auto& each) { return each->Id; });
    if (child != Childs.end()) return child->Get();
    if (!recursive) return nullptr;
    for (const CMwNodRef<CControlBase>& each : Childs)
        if (auto* const container = NodAs<CControlContainer>(each.Get()))
            if (CControlBase* found = container->FindControlById(id)) return found;
    return nullptr;
}

void CControlContainer::CollectDescendantsOfClass(u32 classId, std::vector<CControlBase*>& found, bool recursive) const
{
    // Adds to `found` without clearing it. A container comes before its own descendants.
    for (const CMwNodRef<CControlBase>& child : Childs) {
        if (child->IsKindOf(classId)) found.push_back(child.Get());
        if (const auto* const container = NodAs<CControlContainer>(child.Get()); container && recursive)
            container->CollectDescendantsOfClass(classId, found);
    }
}

std::vector<u32> CControlContainer::GetSelectedIndices() const
{
    std::vector<u32> indices;
    for (u32 i = 0; i < Childs.size(); ++i)
        if (Childs[i]->IsSelected) indices.push_back(i);
    return indices;
}

u32 CControlContainer::GetFirstSelectedIndex() const
{
    const auto found = std::ranges::find(Childs, true, [](const auto& child) { return child->IsSelected; });
    return found == Childs.end() ? kNoPlace : u32(found - Childs.begin());
}

// Making children.

CMwNodRef<CControlBase> CControlContainer::CreateControlOfClass(u32 classId) { return ::CreateControl(classId); }

CMwNodRef<CControlBase> CControlContainer::CreateControlByTypeName(std::string_view typeName)
{
    constexpr std::pair<std::string_view, u32> kTypes[] = {
        { "Label", ClassIdOf<CControlLabel> },     { "Button", ClassIdOf<CControlButton> },
        { "Check", ClassIdOf<CControlButton> },    { "Entry", ClassIdOf<CControlEntry> },
        { "Quad", ClassIdOf<CControlQuad> },       { "Enum", ClassIdOf<CControlEnum> },
        { "Slider", ClassIdOf<CControlSlider> },   { "UiRange", ClassIdOf<CControlUiRange> },
        { "Grid", ClassIdOf<CControlGrid> },       { "UiDockable", ClassIdOf<CControlUiDockable> },
        { "Overlay", ClassIdOf<CControlOverlay> },
    };
    // The names must match exactly, including case. An unknown name gives null, and CreateChild
    // then tries the member instead.
    const auto* const type = std::ranges::find(kTypes, typeName, &std::pair<std::string_view, u32>::first);
    const CMwNodRef<CControlBase> control = type != std::end(kTypes) ? CreateControlOfClass(type->second) : nullptr;
    // A check box is an ordinary button that is shown as an icon.
    if (control && typeName == "Check") ShowAsIcon(*control);
    return control;
}

CMwNodRef<CControlBase> CControlContainer::CreateChild(const SNewControl& values)
{
    // The type name has priority. The member decides the kind of control only if the name gives
    // none.
    CMwNodRef<CControlBase> control = CreateControlByTypeName(values.Type);
    if (!control && values.MemberOwner)
        control = CreateControlForMemberName(values.MemberOwner, values.MemberPath, values.Style);
    if (!control) return nullptr;
    if (!values.Id.empty()) control->Id = CMwId(values.Id);
    // The style is set before the check for default icons below, which has to see the new style.
    if (values.Style) control->SetStyle(values.Style);
    if (values.MemberOwner || !values.MemberPath.empty()) control->BindMember(values.MemberOwner, values.MemberPath);
    // A text given by the caller wins. Only a button without one switches to the default icons of
    // its style.
    if (!values.Text.empty())
        control->SetText(values.Text);
    else if (control->IsKindOf(ClassIdOf<CControlButton>) && control->GetStyleOrDefault().ButtonDefaultIcons)
        ShowAsIcon(*control);
    return control;
}

// Tools and scripts.

void CControlContainer::InsertChildAtSlot(void* slot, CMwNod* nod)
{
    auto* const place = static_cast<CMwNodRef<CControlBase>*>(slot);
    // The slot must be an element of a container's Childs, because the container is found through
    // the control in it. An empty element leads nowhere, and nothing is inserted.
    CControlContainer* const container = *place ? (*place)->Parent : nullptr;
    // The place is turned into an index here, because adding a child can move the array and leave
    // `slot` dangling.
    if (container && nod)
        container->InsertByHand(static_cast<CControlBase&>(*nod), u32(place - container->Childs.data()));
}

void CControlContainer::InsertByHand(CControlBase& control, u32 index)
{
    // A new control is appended and then moved. For index 1 of 3 children it first stands at 3,
    // then goes to 1, and the former children 1 and 2 shift up by one.
    if (control.Parent != this && AddControl(control, { 0, 0, -0.01f }) == kNoPlace) return;
    MoveControl(FindIndex(&control), index);
    Draw();
}

// Adds the control at the end of the list. In a frame, a control that comes from another container gets the position
// that it had in that container.
void CControlContainer::AddByHand(CControlBase* control)
{
    GmIso4 location;
    // Read before AddControl, which takes the control out of its former container and with it the
    // relation to that place. The control must not be null.
    if (control->Parent && control->Parent != this) control->Parent->GetChildRelativeLocation(&location, *control);
    // A control that is already a child only goes to the end of the list.
    if (control->Parent == this)
        MoveControl(FindIndex(control), u32(Childs.size()) - 1);
    else
        AddControl(*control, location.Transl);
    Draw();
}

void CControlContainer::RemoveByHand(u32 index)
{
    if (index < Childs.size()) RemoveControl(*CMwNodRef<CControlBase>(Childs[index]));
    Draw();
}

void CControlContainer::SetCreateScript(CMwCmdBlockMain* script)
{
    CreateScript = script;
    // Without a script there is nothing to use, so the switch goes off too. Setting a script does
    // not turn it on.
    if (!script) UseScript = false;
}

void CControlContainer::AddFromScript(CMwNodRef<CControlBase> control, const GmVec3& position)
{
    if (!control) return;
    // The mark is set before the control joins the container, so calls made while it is added can
    // see it.
    control->IsCreatedByScript = true;
    AddControl(*control, position);
    Draw();
}

void CControlContainer::AddNewControl(CControlBase*& control, const CFastString& id, const GmVec3& position,
                                      const CFastString& label, CMwNod* owner, const CFastString& stack,
                                      const CFastString& type, CControlStyle* style)
{
    if (!owner && type.empty()) return;
    // `stack` is the path of the member below `owner` to which the new control is bound.
    const CMwNodRef<CControlBase> created = CreateChild({ id, type, Widen(label), owner, stack, style });
    AddFromScript(created, position);
    // The caller gets a plain pointer, which stays valid only because the parent holds the
    // control. If no container took it, `created` was the sole owner here and the result is null.
    control = created && created->Parent ? created.Get() : nullptr;
}

void CControlContainer::AddInstance(CControlBase*& control, CControlBase* model, const CFastString& id,
                                    const GmVec3& position)
{
    // Cleared first, so the caller sees null if there is no model or no copy can be made.
    control = nullptr;
    const CMwNodRef<CSceneMobil> copy = model ? model->Duplicate() : nullptr;
    if (!copy) return;
    const CMwNodRef<CControlBase> created = static_cast<CControlBase*>(copy.Get());
    created->Id = CMwId(id);
    AddFromScript(created, position);
    // As in AddNewControl, a control that was not taken in is not handed out, since it ends with
    // this function.
    control = created->Parent ? created.Get() : nullptr;
}

void CControlContainer::AddLabel(CControlBase*& control, const CFastString& id, const GmVec3& position,
                                 const CFastString& label, CControlStyle* style)
{
    // Without an owner the control is bound to no member, and the type name alone decides what is
    // made.
    AddNewControl(control, id, position, label, nullptr, {}, "Label", style);
}

EMwParamResult CControlContainer::AddButtonScript(CControlBase*&, const CFastString&, const GmVec3&, const CFastString&,
                                                  const CFastString&, CControlStyle*)
{
    return kParamNoMember; // no button is added, because scripts of buttons never run
}

void CControlContainer::RemoveControlByScript(CControlBase* control)
{
    if (control) RemoveControl(*control);
}

// The scene.

void CControlContainer::OnAddedToScene()
{
    // Something may have changed while the container was outside of the scene, so the first run of
    // the layout must not skip it.
    MarkLayoutDirty();
    CControlBase::OnAddedToScene();
    UpdateLayoutCommand();
}

// Only the root has a layout command. This command lays out the containers whose `IsLayoutDirty` is set.
void CControlContainer::UpdateLayoutCommand()
{
    const bool isNeeded = IsInScene && !Parent;
    // Nothing to do if the command exists exactly when it is needed. The method can therefore be
    // called after any change of the parent or the scene.
    if (isNeeded == bool(m_RootLayoutCommand)) return;
    // The member is cleared before the command is stopped, while the returned reference keeps the
    // command alive during Stop.
    if (!isNeeded) return std::exchange(m_RootLayoutCommand, nullptr)->Stop();
    m_RootLayoutCommand = new CMwCmdFastCall(MwBind<&CControlContainer::UpdateDirtyLayout>(*this));
    m_RootLayoutCommand->SelectBuffer(kMomentLinks);
    m_RootLayoutCommand->Start();
}

void CControlContainer::OnRemovedFromScene()
{
    CControlBase::OnRemovedFromScene();
    // Stops the command of a root that has left the scene.
    UpdateLayoutCommand();
    const auto children = Childs;
    for (const CMwNodRef<CControlBase>& child : children) child->RemoveFromScene();
}

void CControlContainer::AddToSector(CSceneSector& sector, const GmIso4& location)
{
    // The base class goes first here and last in RemoveFromSector, so the corpora are watched from
    // after the container has joined the sector until before it leaves.
    CControlBase::AddToSector(sector, location);
    for (CHmsCorpus* corpus : Item->GetCorpora()) corpus->AddWatcher(this);
}

void CControlContainer::OnWatchedNodEvent(const SEvent&, CMwNod&) { OnLocationChanged(); }

void CControlContainer::RemoveFromSector(CSceneSector& sector)
{
    // The overlay is found through the zone, so the rectangle has to be given back while the
    // container is still in its sector.
    ReleaseClipRect();
    for (CHmsCorpus* corpus : Item->GetCorpora()) corpus->RemoveWatcher(this);
    CControlBase::RemoveFromSector(sector);
}

void CControlContainer::UpdateChildrenVisibility(bool force)
{
    const auto children = Childs;
    // A child may have moved to another container while its siblings were updated. Its visibility
    // is then no longer decided here.
    for (const CMwNodRef<CControlBase>& child : children)
        if (child->Parent == this) child->UpdateVisibility(force);
}

void CControlContainer::ApplyStyleSheet(CControlStyleSheet& sheet)
{
    CControlBase::ApplyStyleSheet(sheet);
    for (const CMwNodRef<CControlBase>& child : Childs) child->ApplyStyleSheet(sheet);
}

void CControlContainer::UpdateEffect()
{
    CControlBase::UpdateEffect();
    // Asked after the base class has updated the effect, so the children are placed for its
    // present state.
    if (EffectState && EffectState->MovesChildren()) UpdateChildren();
}

// Layout.

// One run of the layout. A box that a container has computed during the run is not computed again for the containers
// above.
struct SLayoutPass {
    // Only the outermost run gets a new number. UpdateDirtyLayout nests one pass per level, and
    // they all share the number, so a box computed deep down still counts further up.
    SLayoutPass() { s_Number += s_Depth++ == 0; }
    SLayoutPass(const SLayoutPass&) = delete;
    ~SLayoutPass() { --s_Depth; }
    // the number of the layout run that is under way, or 0 if there is none
    static u32 Current() { return s_Depth ? s_Number : 0; }

    static inline u32 s_Number = 0, s_Depth = 0;
};

void CControlContainer::MarkLayoutDirty()
{
    // The chain is marked up to the root, because UpdateDirtyLayout stops at the first container
    // that is not dirty and would not reach a change below it. Resetting m_BoxPass throws away
    // boxes already computed in the present run.
    for (CControlContainer* container = this; container; container = container->Parent) {
        container->IsLayoutDirty = true;
        container->m_BoxPass = 0;
    }
}

void CControlContainer::UpdateDirtyLayout()
{
    if (!IsLayoutDirty) return;
    const auto held = Hold(this);
    const SLayoutPass pass;
    const auto children = Childs;
    // The children come first, so this container is drawn with boxes that are already up to date.
    // One that has meanwhile gone to another container is left to that container.
    for (const CMwNodRef<CControlBase>& child : children)
        if (auto* const container = NodAs<CControlContainer>(child.Get()); container && container->Parent == this)
            container->UpdateDirtyLayout();
    // Drawn after the children, because Draw measures them.
    Draw();
}

void CControlContainer::Draw()
{
    const auto held = Hold(this);
    // Bit 1 stands for the focus and bit 2 for the selection. Going from focused (1) to focused
    // and selected (3) leaves 2 in `changed`: the children are drawn again, but no focus event is
    // sent.
    const u32 state = (IsVisualSelect() ? 2 : 0) | (IsVisualFocus() ? 1 : 0);
    const u32 changed = std::exchange(m_LastDrawnState, state) ^ state;
    const auto children = Childs;
    for (const CMwNodRef<CControlBase>& child : children) {
        // Children are drawn here only if the look they inherit has changed. Other changes reach
        // them through the layout.
        if (!changed || child->Parent != this || !child->InheritVisualStyle || child->IsHiddenInternal) continue;
        if (changed & 1 && child->EffectState)
            child->EffectState->PostEvent(state & 1 ? kEffectFocusGained : kEffectFocusLost);
        child->Draw();
    }
    // The children may have another size after drawing, so a box kept from earlier in the run is
    // dropped.
    m_BoxPass = 0;
    UpdateChildren();
    CControlBase::Draw();
}

void CControlContainer::Clean()
{
    CControlBase::Clean();
    // After Clean the next Draw compares with a plain look, so a selected or focused container
    // passes its look on to the children again.
    m_LastDrawnState = 0;
}

void CControlContainer::PlaceChild(u32 index)
{
    const SSceneLocation location = { {}, GetSector() };
    const CMwNodRef<CControlBase> child = Childs[index];
    // A child that still stands in another scene has to leave it before it can be added to this
    // one.
    if (child->Scene != Scene) child->RemoveFromScene();
    if (location.Sector) Scene->AddObject(*child, location);
}

void CControlContainer::UpdateChildren()
{
    // Without a zone or a scene nothing is placed. PlaceChild relies on this check, since it uses
    // Scene without a test.
    if (CHmsZone* zone = GetZone(); zone && Scene) {
        UpdateClipRect();
        for (u32 i = 0; i < Childs.size(); ++i)
            if (Childs[i]->GetZone() != zone) PlaceChild(i);
    }
    // The box of this container may have changed, and the parent's layout depends on it. A hidden
    // container does not disturb its parent.
    if (Parent && !IsHiddenInternal) Parent->MarkLayoutDirty();
    for (u32 i = 0; i < Childs.size(); ++i) { // Childs may change meanwhile, when effects of the children end
        const CMwNodRef<CControlBase> child = Childs[i];
        child->PlacedBox = IsHiddenInternal ? GmBoxAligned() : child->ComputeBox();
    }
}

GmBoxAligned CControlContainer::ComputeBox(bool)
{
    // A hidden container has an empty box and therefore adds nothing to the box of its parent.
    if (IsHiddenInternal) return {};
    // Outside of a run the number is 0, so the box is computed afresh on each call.
    const u32 pass = SLayoutPass::Current();
    if (pass && m_BoxPass == pass) return m_PassBox;
    m_PassBox = ComputeContentBox();
    m_BoxPass = pass;
    return m_PassBox;
}

GmBoxAligned CControlContainer::ComputeContentBox()
{
    GmBoxAligned all;
    if (!GetZone()) return all;
    for (u32 i = 0; i < Childs.size(); ++i) {
        // A child outside of a zone counts as empty, and empty boxes are left out so that they do
        // not stretch the result.
        GmBoxAligned box = Childs[i]->GetZone() ? Childs[i]->ComputeBox() : GmBoxAligned();
        // The child's box is in its own coordinates, so it is moved to its place in this container
        // before it is joined.
        if (!box.IsEmpty()) all.AddBox(box.Transform(ComputeChildRelativeLocation(i, &box)));
    }
    return all;
}

bool CControlContainer::GetChildRelativeLocation(GmIso4* location, const CControlBase& child)
{
    const u32 index = FindIndex(&child);
    // False means that `child` is not in the list. The location is then left untouched.
    if (index == kNoPlace) return false;
    *location = ComputeChildRelativeLocation(index);
    return true;
}

bool CControlContainer::GetDescendantRelativeLocation(GmIso4* location, CControlBase& descendant)
{
    *location = {};
    // Goes up from the descendant and puts the step of each level in front of the steps so far,
    // which gives the location as seen from this container.
    for (CControlBase* control = &descendant; control->Parent; control = control->Parent) {
        GmIso4 step;
        control->Parent->GetChildRelativeLocation(&step, *control);
        location->MultLeft(step);
        if (control->Parent == this) return true;
    }
    // Reached if `descendant` is this container or lies outside of it. The location then holds the
    // steps up to the topmost container, so the result must be checked.
    return false;
}

void CControlContainer::OnChildPlaced(GmIso4& location, u32 index)
{
    // the nearest container with effects, which may move the child; null if there is none
    const CControlContainer* watching = this;
    while (watching && !watching->EffectState) watching = watching->Parent;
    // Leaves early if no container up to the root has effects, and so saves building the path.
    if (!watching) return;
    // The path runs from the inside out. For child 3 of a container that is itself child 1 of the
    // root, this container's effects get {3} and those of the root get {3, 1}.
    std::vector<u32> path = { index };
    for (CControlContainer* container = this; container; container = container->Parent) {
        if (container->EffectState) container->EffectState->NotifyChildPlaced(path, location);
        if (container->Parent) path.push_back(container->Parent->FindIndex(container));
    }
}

void CControlContainer::CollectReferencedNods(std::vector<CMwNod*>& sharedWithCopies) const
{
    // Entries that the caller had collected before this call lie below `first` and are not
    // touched.
    const size_t first = sharedWithCopies.size();
    CControlBase::CollectReferencedNods(sharedWithCopies);
    for (const CMwNodRef<CControlBase>& child : Childs) child->CollectReferencedNods(sharedWithCopies);
    const auto isCopied = [this](const CMwNod* nod) {
        const auto* const control = NodAs<CControlBase>(nod);
        return control && control->IsSameOrInside(*this);
    };
    // Controls inside this container are duplicated along with it, so they are not shared with the
    // copy and must leave the list.
    sharedWithCopies.erase(std::remove_if(sharedWithCopies.begin() + first, sharedWithCopies.end(), isCopied),
                           sharedWithCopies.end());
}

void CControlContainer::RelayoutLeaves()
{
    const auto children = Childs;
    // Containers are only passed through. Relayout is called on the controls at the ends of the
    // tree.
    for (const CMwNodRef<CControlBase>& child : children)
        if (auto* const container = NodAs<CControlContainer>(child.Get()))
            container->RelayoutLeaves();
        else
            child->Relayout();
}

// Clip rectangles.

static CHmsZoneOverlay* FindOverlay(const CControlBase& control)
{
    CHmsZone* const zone = control.GetZone();
    return NodAs<CHmsZoneOverlay>(zone);
}

u32 CControlContainer::GetClipIndexOf(CControlBase* control)
{
    // For a control that is no container the search starts at its parent.
    auto* container = NodAs<CControlContainer>(control);
    if (control && !container) container = control->Parent;
    // Looks for the nearest container that clips. Those passed on the way do not clip, so they
    // give back a rectangle that they may still hold.
    for (; container && !container->ClipChildren; container = container->Parent) container->ReleaseClipRect();
    if (!container) return kNoPlace;
    CHmsZoneOverlay* const overlay = FindOverlay(*container);
    // A rectangle is taken from the overlay at the first request and kept until ReleaseClipRect.
    if (container->m_ClipIndex == kNoPlace && overlay && container->IsClipped)
        container->m_ClipIndex = overlay->AllocateClipRect();
    return container->m_ClipIndex;
}

void CControlContainer::UpdateClipRect()
{
    CHmsZoneOverlay* const overlay = FindOverlay(*this);
    // The last test also allocates the rectangle, so m_ClipIndex is valid from here on.
    if (!ClipChildren || !IsClipped || !overlay || GetClipIndexOf(this) == kNoPlace) return;
    // Box is preferred to ComputeBox(), whose result changes when the children are scrolled
    GmBoxAligned box = Box.IsEmpty() ? ComputeBox() : Box;
    // Without a box of its own the container starts from the whole area and is limited only by the
    // rectangle above.
    GmRect rect = CHmsZoneOverlay::kWholeClipRect;
    if (!box.IsEmpty()) {
        box.Transform(GetLocation());
        rect = { box.Min().x, box.Min().y, box.Max().x, box.Max().y };
    }
    if (const u32 above = GetClipIndexOf(Parent); above != kNoPlace) {
        // Cut to the rectangle above: a range from 0 to 4 inside one from 2 to 6 becomes 2 to 4.
        // The rectangle above must be up to date by now, which is why changes are passed
        // downwards.
        const GmRect& clip = overlay->ClipRects[above];
        rect = { std::max(rect.XMin, clip.XMin), std::max(rect.YMin, clip.YMin), std::min(rect.XMax, clip.XMax),
                 std::min(rect.YMax, clip.YMax) };
    }
    // If the box lies outside of the parent's clip rectangle, the minimum of `rect` is above its maximum, which marks a
    // free place in `ClipRects`. An empty rectangle outside of the screen hides the content instead.
    if (rect.XMin >= rect.XMax || rect.YMin >= rect.YMax) rect = { 2, 2, 2, 2 };
    // Goes on to the containers below only if the rectangle changed, since theirs are cut to this
    // one.
    if (std::exchange(overlay->ClipRects[m_ClipIndex], rect) != rect) UpdateClipRectsBelow();
}

void CControlContainer::UpdateClipRectsBelow()
{
    for (const CMwNodRef<CControlBase>& child : Childs) {
        auto* const container = NodAs<CControlContainer>(child.Get());
        if (!container) continue;
        // A clipping container computes its own rectangle and passes a change on itself. Others
        // have none, so the search goes on through them.
        if (container->ClipChildren && container->IsClipped)
            container->UpdateClipRect();
        else
            container->UpdateClipRectsBelow();
    }
}

void CControlContainer::ReleaseClipRect()
{
    // Does nothing in the overlay if no rectangle is held, so it can be called repeatedly, as
    // GetClipIndexOf does.
    if (CHmsZoneOverlay* overlay = FindOverlay(*this); overlay && m_ClipIndex != kNoPlace)
        overlay->ReleaseClipRect(m_ClipIndex);
    m_ClipIndex = kNoPlace;
}
