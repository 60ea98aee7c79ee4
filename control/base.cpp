/*
 * Implements what all controls share: their trees, style, effects, box, visibility, commands and
 * storage in files. Changes mostly end in Draw, which brings the effects and the background up to
 * date and tells the parent if the box differs. IsHiddenExternal is what was asked for, while
 * IsHiddenInternal is what applies once the scene, the parent and a hiding effect have had their
 * say. UpdateVisibility leads from one to the other and passes the result on to the children. A
 * new control needs OnCreate and one read from a file needs OnArchiveRead before it is used.
 */
#include "control/base.h"

#include "audio/engine.h"
#include "control/container.h"
#include "control/style/effect_master.h"
#include "control/style/style.h"
#include "control/style/style_sheet.h"
#include "core/chunk_rows.h"
#include "core/class_registry.h"
#include "core/commands/frame_moments.h"
#include "hms/item.h"
#include "plug/geometry/visuals/visual.h"
#include "scene/engine.h"
#include "scene/pocs/picker_manager.h"
#include "scene/scene.h"
#include "system/nod_link.h"

#include <cmath>

// clang-format off
MW_CLASS_TABLE(CControlBase) = {
    .ClassId = 0x07001000,
    .Members = {
        ACTION(Draw),
        ACTION(Clean),
        FIELD(AlignHorizontal, SET(SetAlignHorizontal)),
        FIELD(AlignVertical, SET(SetAlignVertical)),
        VALUE(CControlStyle*, Style, GET(FindStyle), SET(SetStyle)),
        FIELD(IsReadOnly),
        FIELD(AddFocusArea),
        FIELD(DrawBackground),
        FIELD(InheritVisualStyle),
        FIELD(HasSolid, .Access = kRead),
        FIELD(IsSubSolid),
        FIELD(IsDynamic),
        FIELD(IsFocused, SET(SetIsFocusedMember)),
        FIELD(IsSelected),
        FIELD(IsHiddenExternal, SET(SetIsHiddenMember)),
        VALUE(bool, IsVisualFocus, .Access = kRead, GET(IsVisualFocus)),
        VALUE(bool, IsVisualSelect, .Access = kRead, GET(IsVisualSelect)),
        NODE(Parent, CControlContainer, .Access = kRead),
        VALUE(CMwNod*, Nod, GET(GetMemberOwner), SET(SetOwnerMember)),
        FIELD(StackText, .Access = kRead),
        FIELD(ToolTip),
        FIELD(IsHiddenInternal, .Access = kRead),
        FIELD(IsFocusCaptured, .Access = kRead),
        FIELD(IsStackNeeded, .Access = kRead),
        FIELD(IsCreatedByScript),
        VALUE(CPlugTree*, ControlDisplayTree, .Access = kRead, GET(GetControlDisplayTree)),
        VALUE(CPlugTree*, ControlDrawTree, .Access = kRead, GET(GetControlDrawTree)),
        VALUE(GmVec2, BoxMin, GET(GetBoxMin), SET(SetBoxMin)),
        VALUE(GmVec2, BoxMax, GET(GetBoxMax), SET(SetBoxMax)),
        NODE(Layout, CControlLayout, SET(SetLayout)),
        VALUE(float, ClipLength, .Access = kRead, GET(GetBoxWidth)),
        ACTION(OnAction),
    },
    .Chunks = {
        {0x000, kReadOnly}, {0x001, kReadOnly}, {0x002, kReadOnly}, {0x003, kReadOnly}, {0x004, kReadOnly},
        {0x005, kReadOnly}, {0x006, kReadOnly}, {0x007, kReadOnly}, {0x008, kReadOnly},
        {0x009, kReadOnly, RUNS(it.ReadOldFlags(archive))},
        {0x00A, kReadOnly, RUNS(it.ReadOldSize(archive))},
        {0x00B, kReadOnly, RUNS(it.ReadOldSize(archive); DoFields(archive, it.Layout))},
        {0x00C, kSaved, RUNS(it.ArchiveFlags(archive))},
        {0x00D, kReadOnly, RUNS(it.Box.ArchiveRaw(archive); DoFields(archive, it.Layout))},
        {0x00E, kSaved, RUNS(it.Box.ArchiveRaw(archive); DoFields(archive, it.Layout, it.AlignVertical, it.AlignHorizontal))},
        {0x00F, kSaved, STORES(it.ToolTip)},
        {0x010, kSaved, STORES(it.Style)},
    },
};
// clang-format on

CControlBase::CControlBase()
    : m_Owner(MwBind<&CControlBase::OnOwnerEnds, CMwNod*>(*this)),
      m_HoverCommand(new CMwCmdFastCall(MwBind<&CControlBase::UpdateHover>(*this))),
      m_ValueCommand(new CMwCmdFastCall(MwBind<&CControlBase::UpdateFromBoundValue>(*this)))
{
    m_HoverCommand->SelectBuffer(kMomentHover);
    m_ValueCommand->SelectBuffer(kMomentControls);
}

// The commands are bound to this control, so they must stop before it is gone. The effects are
// dropped without CompleteHide, which could draw a control that is being destroyed.
CControlBase::~CControlBase()
{
    EffectState = nullptr;
    m_HoverCommand->Stop();
    m_ValueCommand->Stop();
}

void CControlBase::SetUpdateMoments(u32 hoverMoment, u32 valueMoment)
{
    m_HoverCommand->SelectBuffer(hoverMoment);
    m_ValueCommand->SelectBuffer(valueMoment);
}

// Returns null for a class that is not a control, which is checked before the cast. A control made
// with plain `new` would lack the tree and the style that OnCreate gives it.
CMwNodRef<CControlBase> CreateControl(u32 classId)
{
    if (!IsClassIdKindOf(classId, ClassIdOf<CControlBase>)) return nullptr;
    const CMwNodRef<CControlBase> control = static_cast<CControlBase*>(CreateNodByClassId(classId));
    if (!control) return nullptr;
    control->OnCreate();
    return control;
}

void CControlBase::OnCreate()
{
    CSceneToy::OnCreate();
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->Flags.IsVisible = false; // hidden until the control is drawn
    SetTree(tree.Get());
    Style.Set(*this, LoadDefaultControlStyle().Get());
}

void CControlBase::OnArchiveRead()
{
    // Passes a copy of StackText, which stays intact even if BindMember changes the member.
    if (IsStackNeeded) BindMember(m_Owner.Nod(), CFastString(StackText));
    if (CPlugTree* tree = GetDisplayTree()) tree->Flags.IsVisible = false;
    CSceneToy::OnArchiveRead();
}

// The trees that show the control.

CPlugTree* CControlBase::GetDisplayTree(const CControlBase& displayedControl)
{
    // A control inside its parent's solid asks the parent first. This base version knows no tree
    // for another control and returns null, in which case the control falls back to its own tree.
    if (Parent && IsSubSolid)
        if (CPlugTree* tree = Parent->GetDisplayTree(displayedControl)) return tree;
    return &displayedControl == this ? GetTree() : nullptr;
}

// Unless `keepFormerEffects` is set, this can end effects and start others, so it is more than a
// getter. With effects, the tree to draw into is their source tree.
CPlugTree* CControlBase::GetDrawTree(bool keepFormerEffects)
{
    if (!keepFormerEffects) UpdateStyleEffects();
    return EffectState ? EffectState->GetSourceTree() : GetDisplayTree();
}

// Gives the control the effects of its present style, or none if `NoStyleEffects` is set.
void CControlBase::UpdateStyleEffects()
{
    CControlEffectMaster* const master = NoStyleEffects ? nullptr : GetStyleOrDefault().EffectMaster.Get();
    if (master == (EffectState ? EffectState->GetMaster() : nullptr)) return;
    ReleaseEffectState();
    // EffectState is tested again because ending the old effects may already have led to new ones.
    if (master && !EffectState && GetDisplayTree()) EffectState = std::make_shared<CControlEffectState>(*this, *master);
}

// Ends the present effects. Meanwhile, CompleteHide may draw the control and so give it new effects: these stay.
void CControlBase::ReleaseEffectState()
{
    const auto state = EffectState;
    if (!state) return;
    state->CompleteHide();
    if (EffectState == state) EffectState = nullptr;
}

// Detaches the tree before dropping the reference, since its parent would otherwise go on showing
// it. A null tree is allowed.
void CControlBase::ReleaseTree(CMwNodRef<CPlugTree>& tree)
{
    if (tree && tree->GetParent()) tree->GetParent()->DeleteChild(tree.Get());
    tree = nullptr;
}

void CControlBase::UpdateEffect()
{
    // The copy keeps the state alive even if the update replaces or clears EffectState.
    if (const auto state = EffectState) state->Update();
}

u32 CControlBase::GetIdleEffectEvent() const { return kEffectSleeping; }

CPlugTree* CControlBase::GetControlDisplayTree() const { return const_cast<CControlBase*>(this)->GetDisplayTree(); }
CPlugTree* CControlBase::GetControlDrawTree() const { return const_cast<CControlBase*>(this)->GetDrawTree(); }

void CControlBase::Draw()
{
    // The draw tree is fetched first because this may change the effects.
    const CMwNodRef<CPlugTree> drawTree = GetDrawTree();
    const CMwNodRef<CPlugTree> display = GetDisplayTree();
    if (!drawTree || !display) return;
    // Only a tree without a parent is switched through the item. A tree inside another one must
    // not hide the whole item.
    CHmsItem* const item = display->GetParent() ? nullptr : Item.Get();
    const bool isShown = !IsHiddenInternal;
    // Called before and after DrawBehind with the visibility taken at the start, so that the
    // result does not depend on what happens in between.
    const auto show = [&] {
        drawTree->Flags.IsVisible = isShown;
        if (item) item->SetIsVisible(isShown);
    };
    show();
    // A visible tree below a hidden one would not be seen, so the trees above it are switched on
    // as well.
    if (isShown)
        for (CPlugTree* above = drawTree->GetParent(); above; above = above->GetParent()) above->Flags.IsVisible = true;
    drawTree->PruneVisibilityFlags();
    drawTree->UpdateBBox();
    DrawBehind(*drawTree);
    show();
    drawTree->UpdateOnlyThisBBox();
    drawTree->Flags.IsPickable = !IsReadOnly;
    if (Parent && item && IsClipped && !item->GetCorpora().empty())
        if (auto* const corpus = NodAs<CHmsCorpus2d>(item->GetCorpora()[0]))
            corpus->ClipRectIndex = CControlContainer::GetClipIndexOf(this);
    NotifyParentOfBox();
    if (EffectState) EffectState->MarkTreesDirty();
}

// Rebuilds the tree behind the control from nothing, so there is at most one. A focus area needs
// the consent of both the control and its style, while DrawBackground is enough alone. In that
// last case the area is built as read-only, because it is mere background.
void CControlBase::DrawBehind(CPlugTree& drawTree)
{
    const CControlStyle& style = GetStyleOrDefault();
    ReleaseTree(BackgroundTree);
    if (!(AddFocusArea && style.FocusAreaEnable) && !DrawBackground) return;
    const CControlStyle::SFocusArea area = { .IsReadOnly = IsReadOnly || !AddFocusArea,
                                             .IsSelected = IsVisualSelect(),
                                             .IsFocused = IsVisualFocus() || IsFocusPending,
                                             .UseSolid = DrawBackground,
                                             .IsDynamic = IsDynamic };
    style.BuildFocusArea(&BackgroundTree, *this, area);
    if (!BackgroundTree) return;
    BackgroundTree->Flags.IsVisible = !IsHiddenInternal;
    drawTree.AddChild(BackgroundTree.Get());
    BackgroundTree->UpdateBBox();
}

// Makes the parent lay out its children again if the control's box has changed.
void CControlBase::NotifyParentOfBox()
{
    if (!Parent) return;
    const GmBoxAligned box = ComputeBox();
    // Two empty boxes count as equal, and an empty and a filled one as different. Small rounding
    // differences are ignored, as they would cause needless layouts.
    const bool isSame = box.IsEmpty() ? PlacedBox.IsEmpty()
                                      : !PlacedBox.IsEmpty() && box.Center.IsNearlyEqual(PlacedBox.Center) &&
                                            box.HalfDiag.IsNearlyEqual(PlacedBox.HalfDiag);
    if (!isSame) Parent->MarkLayoutDirty();
}

void CControlBase::Clean()
{
    ReleaseTree(BackgroundTree);
    // Keeps the present effects, because cleaning must not start new ones. They are released only
    // afterwards, since the draw tree may belong to them.
    if (CPlugTree* tree = GetDrawTree(true)) tree->PruneVisibilityFlags();
    ReleaseEffectState();
}

// Styles.

CControlStyle& CControlBase::GetStyleOrDefault()
{
    if (CControlStyle* style = Style.Resolve(*this)) return *style;
    // Stores the default style, so that the line below finds an object in Style.
    Style.Set(*this, LoadDefaultControlStyle().Get(), true);
    return *static_cast<CControlStyle*>(Style.GetNod());
}

// Returns a style that can be changed without affecting other controls. A style that is shared, is
// the default one or can be found by an id is first replaced by a copy.
CControlStyle& CControlBase::GetControlStyleForEdit()
{
    CControlStyle& style = GetStyleOrDefault();
    const bool isShared = style.GetRefCount() > 1 || &style == LoadDefaultControlStyle().Get();
    if (isShared || style.Id.IsAssigned() || Style.GetId().IsAssigned()) MakeStyleUnique();
    return GetStyleOrDefault();
}

void CControlBase::MakeStyleUnique() { Style.Set(*this, GetStyleOrDefault().Clone().Get()); }

void CControlBase::SetStyle(CControlStyle* style) { Style.Set(*this, style); }
CControlStyle* CControlBase::FindStyle() const { return const_cast<CControlBase*>(this)->Style.Resolve(*this); }

CControlStyleSheet* CControlBase::GetStyleSheet() const
{
    return Parent ? Parent->GetStyleSheet() : Scene ? Scene->StyleSheet.Get() : nullptr;
}

CControlStyle* CControlBase::FindStyleInSheet(CMwId id) const
{
    CControlStyleSheet* const sheet = GetStyleSheet();
    return sheet ? sheet->GetStyleById(id) : nullptr;
}

void CControlBase::ApplyStyleSheet(CControlStyleSheet& sheet) { Style.ApplySheet(sheet); }

// Visibility.

void CControlBase::SetIsVisible(bool isVisible)
{
    // Compares with the former request, not with what is shown: a control may be asked to be
    // visible and still be hidden by its parent.
    if (IsHiddenExternal == !isVisible) return;
    IsHiddenExternal = !isVisible;
    UpdateVisibility(false);
}

// Reads the parent's final state, so a parent must be updated before its children.
bool CControlBase::MustHide() const { return IsHiddenExternal || !IsInScene || (Parent && Parent->IsHiddenInternal); }

// Returns true if the new state was applied, and false if nothing changed or a hiding effect has
// to end first. `force` applies the state at once and repeats the work even if it is the same.
bool CControlBase::UpdateVisibility(bool force)
{
    const bool isHidden = MustHide();
    if (!force && isHidden == IsHiddenInternal) {
        // The control is wanted again while its hiding effect still runs. IsHiddenInternal is not
        // set yet, so only the effect has to be turned round.
        if (!isHidden && EffectState && EffectState->IsHiding()) EffectState->PostEvent(kEffectShowing);
        return false;
    }
    // If there is an effect for hiding, the control hides only when this effect has ended, unless `force` is set.
    if (isHidden && !force && EffectState && (EffectState->IsHiding() || EffectState->PostEvent(kEffectHiding, false)))
        return false;
    // Keeps the control alive, since the calls below may drop other references to it.
    const CMwNodRef<CControlBase> held = Hold(this);
    IsHiddenInternal = isHidden;
    // Comes after the flag is set, because the children look at it in MustHide.
    UpdateChildrenVisibility(force);
    OnVisibilityChanged();
    return true;
}

void CControlBase::OnVisibilityChanged()
{
    if (IsHiddenInternal && IsFocused) {
        UnfocusGone(*this);
        if (IsInScene)
            if (CScenePickerManager* picker = CSceneEngine::FindPickerManager()) picker->Reset(true);
    }
    if (IsInScene) Draw();
    // The bound value is followed only while the control can be seen. A focused control does not
    // start the command here.
    if (IsHiddenInternal)
        m_ValueCommand->Stop();
    else if (IsStackNeeded && !IsFocused)
        m_ValueCommand->Start();
    // Comes after Draw, which may have just created the effects that receive this event.
    if (!IsHiddenInternal && EffectState) EffectState->PostEvent(kEffectShowing);
}

// A read-only control can look focused along with its parent. The question goes up from parent to
// parent as long as each one is read-only and inherits.
bool CControlBase::IsVisualFocus() const
{
    return IsFocused || IsVisualFocusForced || (IsReadOnly && Parent && InheritVisualStyle && Parent->IsVisualFocus());
}

bool CControlBase::IsVisualSelect() const
{
    return IsSelected || (IsReadOnly && Parent && InheritVisualStyle && Parent->IsVisualSelect());
}

void CControlBase::SetReadOnly(bool isReadOnly)
{
    if (std::exchange(IsReadOnly, isReadOnly) == isReadOnly) return;
    Draw();
}

// Boxes.

GmVec2 CControlBase::GetAlignmentOffset(GmVec2 size, EAlignHorizontal horizontal, EAlignVertical vertical)
{
    // The comparison with Right counts as 0 or 1. For a width of 4, HCenter gives 2, Right gives 4
    // and other values give 0.
    const float x = horizontal == EAlignHorizontal::HCenter ? 0.5f : horizontal == EAlignHorizontal::Right;
    const bool isCentred = vertical == EAlignVertical::VCenter || vertical == EAlignVertical::VCenter2;
    const float y = isCentred ? 0.5f : vertical == EAlignVertical::Bottom;
    return { x * size.x, y * size.y };
}

// The offset is the upper corner of the box. A centred size of 4 by 2 spans -2 to 2 and -1 to 1;
// with Right, x spans 0 to 4. The box becomes flat at its former lowest z.
void CControlBase::SetSize(GmVec2 size)
{
    const GmVec2 offset = GetAlignmentOffset(size, AlignHorizontal, AlignVertical);
    const float depth = Box.IsEmpty() ? 0 : Box.Min().z;
    Box.SetMinMax({ offset.x - size.x, offset.y - size.y, depth }, { offset.x, offset.y, depth });
}

GmVec2 CControlBase::GetSize() const
{
    if (Box.IsEmpty()) return {};
    return { 2 * Box.HalfDiag.x, 2 * Box.HalfDiag.y };
}

void CControlBase::SetWidth(float width)
{
    // An empty box has no height to keep, so the width is ignored.
    if (!Box.IsEmpty()) SetSize({ width, GetHeight() });
}

// Returns an empty box for a hidden control or one without a tree. Otherwise the box is either the
// stored one or measured from the content, as IsBoxFromContent says. It may also update the
// effects through GetDrawTree.
GmBoxAligned CControlBase::ComputeBox(bool excludeBackground)
{
    CPlugTree* const tree = IsHiddenInternal ? nullptr : GetDrawTree();
    if (!tree) return {};
    if (!IsBoxFromContent) {
        // The first call measures the tree and stores the result, which then stays until the box
        // is set or emptied.
        if (Box.IsEmpty()) {
            tree->UpdateBBox();
            Box = tree->BBox;
        }
        return Box;
    }
    // The background is taken out for the measurement and put back afterwards. BackgroundTree
    // keeps it alive meanwhile.
    const bool isDetached = excludeBackground && BackgroundTree && BackgroundTree->GetParent() == tree;
    if (isDetached) tree->DeleteChild(BackgroundTree.Get());
    tree->UpdateBBox();
    const GmBoxAligned box = tree->Flags.IsVisible ? tree->BBox : GmBoxAligned();
    if (isDetached) {
        tree->AddChild(BackgroundTree.Get());
        tree->UpdateBBox();
    }
    return box;
}

void CControlBase::GetBBox(GmBoxAligned* box) const { *box = const_cast<CControlBase*>(this)->ComputeBox(); }

// Turns the visual of the display tree into the control's box, so the visual itself is no longer
// shown. This happens once per solid, unless the box is empty or `evenIfTaken` is set.
void CControlBase::SetBoxFromVisual(bool evenIfTaken)
{
    if (!Box.IsEmpty() && !evenIfTaken && m_IsBoxVisualTaken) return;
    CPlugTree* tree = GetDisplayTree();
    if (!tree) return;
    const CFastString name = tree->Name.GetText(true);
    // The name must be longer than the suffix: "A_Deco" counts, but "_Deco" alone has just five
    // letters and does not.
    if (!tree->Visual && !tree->GetChilds().empty() && name.size() > 5 && name.ends_with("_Deco"))
        tree = tree->GetChilds()[0].Get();
    m_IsBoxVisualTaken = true;
    if (!tree->Visual) return; // an earlier call has moved the visual to BoxSource, or there never was one
    // BoxSource takes its reference before the tree gives up the visual, which could otherwise be
    // destroyed.
    BoxSource = tree->Visual;
    Box = BoxSource->GetBBox();
    tree->SetVisual(nullptr);
}

void CControlBase::FitToVisual()
{
    if (Box.IsEmpty()) {
        Draw();
        Box = ComputeBox();
    }
    // Keeps the width and height, but places the box anew by the alignment.
    if (!Box.IsEmpty()) SetSize(GetSize());
}

void CControlBase::Relayout()
{
    FitToVisual();
    // Removes the background made for the old box, and Draw then builds one for the new box.
    Clean();
    Draw();
}

void CControlBase::SetAlignHorizontal(EAlignHorizontal align)
{
    // A plain CControlFrame has no alignment, but frames of derived classes can have one.
    const bool isFrame = GetClassId() == ClassIdOf<CControlFrame>;
    AlignHorizontal = isFrame ? EAlignHorizontal::None : align;
    if (!isFrame) Relayout();
}

void CControlBase::SetAlignVertical(EAlignVertical align)
{
    const bool isFrame = GetClassId() == ClassIdOf<CControlFrame>;
    AlignVertical = isFrame ? EAlignVertical::None : align;
    if (!isFrame) Relayout();
}

void CControlBase::SetLayout(CControlLayout* layout)
{
    Layout = layout;
    // The layout says how the parent places this control, so the parent has the work to do.
    if (Parent) Parent->MarkLayoutDirty();
}

void CControlBase::SetBoxMin(GmVec2 min)
{
    const GmVec3 from = Box.Min(), to = Box.Max();
    Box.SetMinMax({ min.x, min.y, from.z }, to);
    // A box that was empty can have a negative depth. Once its width is valid, the depth is raised
    // to 0, so that the box counts as flat.
    if (Box.HalfDiag.x >= 0 && Box.HalfDiag.z < 0) Box.HalfDiag.z = 0;
}

void CControlBase::SetBoxMax(GmVec2 max)
{
    const GmVec3 from = Box.Min(), to = Box.Max();
    Box.SetMinMax(from, { max.x, max.y, to.z });
    if (Box.HalfDiag.x >= 0 && Box.HalfDiag.z < 0) Box.HalfDiag.z = 0;
}

void CControlBase::SetLocation(const GmIso4& location, CSceneSector* sector)
{
    // The tolerance grows with the new coordinate: it is 0.000001 at 100 and nothing at 0.
    const auto isSame = [](float now, float next) { return std::fabs(next - now) <= std::fabs(next) * 1e-8f; };
    if (const GmIso4* now = GetLocationPtr(sector)) {
        const GmVec3 &from = now->Transl, &to = location.Transl;
        // An unchanged location ends here, which spares the work of OnLocationChanged.
        if (isSame(from.x, to.x) && isSame(from.y, to.y) && isSame(from.z, to.z) &&
            static_cast<const GmMat3&>(*now).IsNearlyEqual(location))
            return;
    }
    CSceneToy::SetLocation(location, sector);
    OnLocationChanged();
}

// The commands that a control runs.

CMwCmd* CControlBase::SetCommand(u32 emptySlot, CMwCmd* command)
{
    // Takes a reference before the checks, so that a new command is freed if it is refused. The
    // slot must exist and be empty, otherwise the result is null.
    const CMwNodRef<CMwCmd> held = command;
    if (emptySlot >= kCommandCount || m_SlotCommands[emptySlot]) return nullptr;
    m_SlotCommands[emptySlot] = held;
    return command;
}

void CControlBase::RemoveCommand(const CMwCmd* command)
{
    // A command in several slots is removed from all of them. Null removes nothing.
    for (u32 i = 0; i < kCommandCount; ++i)
        if (command && m_SlotCommands[i].Get() == command) ClearCommand(i);
}

void CControlBase::ClearCommand(u32 index)
{
    if (index < kCommandCount) m_SlotCommands[index] = nullptr;
}

void CControlBase::ClearCommands()
{
    for (u32 i = 0; i < kCommandCount; ++i) ClearCommand(i);
}

void CControlBase::RunCommand(u32 index)
{
    // The local reference keeps the command alive even if it clears its own slot while it runs.
    if (const CMwNodRef<CMwCmd> command = m_SlotCommands[index]) command->Run();
}

CMwCmd* CControlBase::AddFastCallCommand(u32 emptySlot, SMwBoundMethod<void> call)
{
    return SetCommand(emptySlot, new CMwCmdFastCall(call));
}

CMwCmd* CControlBase::AddUserCallCommand(u32 emptySlot, void* user, CMwCmdFastCallUser::FFunction function, u32 value)
{
    return SetCommand(emptySlot, new CMwCmdFastCallUser(user, function, value));
}

// The control as an object of a scene.

void CControlBase::OnAddedToScene()
{
    CSceneToy::OnAddedToScene();
    // Binds before the visibility is updated, because that may start the command that follows the
    // bound value.
    if (IsStackNeeded) BindMember(m_Owner.Nod(), CFastString(StackText));
    UpdateVisibility(true);
    if (IsReadOnly) Item->SetSolidNotPickable();
}

void CControlBase::OnRemovedFromScene()
{
    CSceneToy::OnRemovedFromScene();
    // Hides the control at once, without its effect for hiding. If the container has already hidden it, another update
    // would only repeat the work for all controls in it.
    if (!IsHiddenInternal) UpdateVisibility(true);
    m_HoverCommand->Stop();
    m_ValueCommand->Stop();
    Clean();
}

void CControlBase::SetSolid(CPlugSolid* solid)
{
    // Must come first, while the background and the effects are still attached to the old tree.
    // The box of the new solid may then be taken from its visual again.
    Clean();
    m_IsBoxVisualTaken = false;
    BoxSource = nullptr;
    HasSolid = solid;
    CSceneToy::SetSolid(solid);
}

// Collects the objects that the control and its copies share, such as the style. The owner of the bound member is also
// shared, unless the control itself is the owner.
void CControlBase::CollectReferencedNods(std::vector<CMwNod*>& sharedWithCopies) const
{
    CSceneToy::CollectReferencedNods(sharedWithCopies);
    for (CMwNod* nod : { m_Owner.Nod(), Style.GetNod() })
        if (nod && nod != this) sharedWithCopies.push_back(nod);
}

CControlBase& CControlBase::GetRoot()
{
    CControlBase* root = this;
    while (root->Parent) root = root->Parent;
    return *root;
}

// A control counts as inside itself.
bool CControlBase::IsSameOrInside(const CControlBase& outer) const
{
    const CControlBase* control = this;
    while (control && control != &outer) control = control->Parent;
    return control;
}

// Returns null once the sound has been handed to the port. If there is no port or it is disabled,
// the caller gets the sound back.
CPlugSound* CControlBase::PlaySound(CPlugSound* sound) const
{
    CAudioPort* const port = sound ? CAudioEngine::GetPort() : nullptr;
    if (!port || !port->IsEnabled) return sound;
    port->PlayOneShot2d(sound, EAudioBalanceGroup::Menus);
    return nullptr;
}

// Reading controls from files, and writing them.

namespace {

// The bit that stands for a flag in the number that files hold.
struct SFlagBit {
    u32 Bit;
    bool CControlBase::*Flag;
};

// Works in both directions. If only IsReadOnly and IsClipped are set, bits 1 and 6 give the number
// 66. Bits that are not listed are written as 0 and ignored when read.
void ArchiveBits(CClassicArchive& archive, CControlBase& control, std::span<const SFlagBit> bits)
{
    u32 word = 0;
    for (const auto& [bit, flag] : bits) word |= u32(control.*flag) << bit;
    DoFields(archive, word);
    if (archive.IsWriting) return;
    for (const auto& [bit, flag] : bits) control.*flag = word >> bit & 1;
}

} // namespace

void CControlBase::ArchiveFlags(CClassicArchive& archive)
{
    // These numbers are part of the file format, so a flag must keep its bit.
    constexpr SFlagBit kBits[] = {
        { 0, &CControlBase::IsHiddenExternal },
        { 1, &CControlBase::IsReadOnly },
        { 2, &CControlBase::HasSolid },
        { 3, &CControlBase::AddFocusArea },
        { 6, &CControlBase::IsClipped },
        { 10, &CControlBase::IsDynamic },
        { 11, &CControlBase::DrawBackground },
        { 12, &CControlBase::IsSubSolid },
        { 18, &CControlBase::InheritVisualStyle },
    };
    ArchiveBits(archive, *this, kBits);
    // Old files hold the control's style here. New files hold null, because chunk 0x010 has the style.
    CMwNodRef<CControlStyle> style;
    DoFields(archive, style, OldNod());
    if (!archive.IsWriting) {
        Style.Set(*this, style.Get());
        // The control stays hidden until its visibility is updated. The flags below are not in
        // this chunk and are reset, so that no former state survives a read into an existing
        // control.
        IsHiddenInternal = true;
        IsCreatedByScript = NoTextTranslation = NoStyleEffects = IsNotArchived = IsSelected = IsFocusPending = false;
        IsVisualFocusForced = false;
    }
    // Nothing in this chunk tells whether the owner and StackText follow. The reading control must
    // therefore agree with the one that was written, or the fields after this point would be
    // misread.
    if (!m_WasStackNeededBeforeRead.value_or(IsStackNeeded)) return;
    DoNodLink(archive, m_Owner);
    DoFields(archive, StackText);
}

void CControlBase::ReadOldFlags(CClassicArchive& archive)
{
    const auto word = ReadField<u32>(archive);
    const auto has = [word](u32 bit) { return (word >> bit & 1) != 0; };
    // ArchiveFlags needs the value that IsStackNeeded had before this file was read
    if (!m_WasStackNeededBeforeRead) m_WasStackNeededBeforeRead = IsStackNeeded;
    IsHiddenExternal = has(14);
    // Bit 1 stands for the opposite, and bit 8 overrides it: 2 gives false, while 0 and 258 both
    // give true.
    IsReadOnly = !has(1) || has(8);
    HasSolid = has(6);
    AddFocusArea = has(12);
    IsCreatedByScript = has(13);
    IsStackNeeded = has(7);
    IsClipped = has(9);
    CMwNodRef<CControlStyle> style;
    DoFields(archive, style, OldNod());
    Style.Set(*this, style.Get());
    if (IsStackNeeded) {
        // All kinds come first and their values after them. The values are dropped, but must be
        // read in the right size to reach the next field: a number for kinds 0 and 1, a flag and a
        // text for kind 2.
        std::vector<u32> kinds;
        archive.DoCount(&kinds, 2 * sizeof(u32));
        for (u32& kind : kinds) DoFields(archive, kind);
        for (u32 kind : kinds)
            if (kind < 2)
                DoFields(archive, u32());
            else if (kind == 2)
                DoFields(archive, bool(), CFastString());
        DoFields(archive, StackText);
    }
    DoNodLink(archive, m_Owner);
    DoFields(archive, OldNod(), OldNod());
}

void CControlBase::ReadOldSize(CClassicArchive& archive)
{
    const auto size = ReadField<GmVec2>(archive);
    // The box is centred on the origin and flat: a size of 4 by 2 gives half sizes of 2 and 1.
    Box = { {}, { size.x / 2, size.y / 2, 0 } };
}

// The flag comes first because it decides whether an item follows. A control read without a solid
// gets an empty tree to draw into, unless it already has a solid.
void CControlBase::ArchiveItem(CClassicArchive& archive)
{
    DoFields(archive, HasSolid);
    if (HasSolid)
        CSceneToy::ArchiveItem(archive);
    else if (!archive.IsWriting && !GetSolid())
        SetTree(new CPlugTree);
}
