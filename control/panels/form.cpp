/*
 * Lets child controls draw into parts of one model: the Id of a child names the part that it uses.
 * The lookup takes the form's own display tree and searches it by id, with a cache that is cleared
 * when the solid is set or the form leaves its scene. The same link is followed backwards for the
 * pointer, from the picked tree up to the child that draws there.
 */
#include "control/panels/form.h"

#include "input/clicks.h"
#include "input/desc.h"
#include "plug/geometry/tree.h"
#include "scene/engine.h"
#include "scene/pocs/picker_manager.h"

MW_CLASS_TABLE(CControlForm) = {
    .ClassId = 0x07012000,
    .Factory = MwNew<CControlForm>,
    .Members = { ACTION(ClearCache) },
};

// The parts.

CPlugTree* CControlForm::GetDisplayTree(const CControlBase& displayedControl)
{
    // For the form itself there is no model to search, which also ends the recursion.
    CPlugTree* const model = &displayedControl == this ? nullptr : GetDisplayTree(*this);
    CPlugTree* const part = model ? FindPart(*model, displayedControl.Id) : nullptr;
    return part ? part : CControlContainer::GetDisplayTree(displayedControl);
}

// Returns the part of the model with this id, or null. If the part has a child whose name is that of the part with
// "_Deco" at its end, returns this child instead.
CPlugTree* CControlForm::FindPart(CPlugTree& model, CMwId id)
{
    if (!id.IsAssigned()) return nullptr;
    SPart& known = m_Parts[id.Value];
    CPlugTree* part = known.Tree.Get();
    // A remembered part counts only while it still exists, has the same name and belongs to this
    // model. A failed search is not reused, so a part added later is found.
    if (part && part->Name == known.Name && model.IsAncestorOrSelfOf(*part)) return part;
    part = model.FindById(id);
    if (const CFastString* name = id.GetName(); part && name)
        for (const CMwNodRef<CPlugTree>& child : part->GetChilds())
            if (const CFastString* inner = child->Name.GetName(); inner && *inner == *name + "_Deco") {
                part = child.Get();
                break;
            }
    known = { part, part ? part->Name : CMwId() };
    return part;
}

void CControlForm::SetSolid(CPlugSolid* solid)
{
    ClearCache();
    CControlContainer::SetSolid(solid);
}

void CControlForm::OnRemovedFromScene()
{
    ClearCache();
    CControlContainer::OnRemovedFromScene();
}

// The children.

u32 CControlForm::AddControl(CControlBase& control, const GmVec3& position)
{
    if (!(position == kInModel)) return CControlContainer::AddControl(control, position);
    control.Clean();
    control.IsSubSolid = true;
    const u32 index = CControlContainer::AddControl(control);
    if (CPlugTree* part = control.GetDisplayTree()) part->Flags.IsVisible = true;
    return index;
}

GmIso4 CControlForm::ComputeChildRelativeLocation(u32 index, const GmBoxAligned*)
{
    const CPlugTree* const model = GetDisplayTree(*this);
    const CPlugTree* const part = Childs[index]->GetDisplayTree(*Childs[index]);
    return model && part && model->IsAncestorOrSelfOf(*part) ? part->GetLocationToAncestor(model) : GmIso4();
}

void CControlForm::UpdateChildren()
{
    const auto held = Hold(this);
    CControlContainer::UpdateChildren();
    CSceneSector* const sector = GetSector();
    for (u32 i = 0; sector && i < Childs.size(); ++i) {
        GmIso4 location = ComputeChildRelativeLocation(i);
        // The part's place is relative to the model, so the form's own location is applied on its
        // left.
        location.MultLeft(GetLocation());
        CMwNodRef<CControlBase>(Childs[i])->SetLocation(location, sector);
    }
    IsLayoutDirty = false;
}

// The control under the pointer.

CControlBase* CControlForm::FindChildDrawnInto(const CPlugTree* part) const
{
    // The innermost tree comes first, so a child drawn inside another child's part wins over it.
    for (; part; part = part->GetParent())
        for (const CMwNodRef<CControlBase>& child : Childs)
            if (child->GetDisplayTree() == part) return child.Get();
    return nullptr;
}

void CControlForm::OnPickMove(const SScenePickInfo& info)
{
    // A resting pointer must not take back a focus that was moved by other means.
    if (!info.HasPointerMoved) return;
    const CMwNodRef<CControlBase> child = FindChildDrawnInto(info.Pick.Tree.Get());
    FocusControl(child ? *child : *this, true);
}

void CControlForm::SetHoveredTree(CPlugTree* tree)
{
    const auto held = Hold(this);
    const CMwNodRef<CPlugTree> heldTree = tree;
    const CMwNodRef<CControlBase> child = FindChildDrawnInto(tree);
    // Only a child with the focus gets the tree; otherwise the container's own handling applies.
    if (child && child->HasFocus())
        child->SetHoveredTree(tree);
    else
        CControlContainer::SetHoveredTree(tree);
}

bool CControlForm::OnInputEvent(const SInputValue& event)
{
    const auto held = Hold(this);
    const bool isPress = AsSingleClick(event).Input == Input("_MouseButLeft") && event.Value != 0;
    const CScenePickerManager* const picker = CSceneEngine::FindPickerManager();
    // The focus moves first, so that the container handles this same press with the child already
    // focused. This is done only while the form itself is the deepest focused control.
    if (isPress && picker && HasFocus() && GetDeepestFocused() == this)
        if (const CMwNodRef<CControlBase> child = FindChildDrawnInto(picker->Picker->Result.Tree.Get()))
            FocusControl(*child);
    return CControlContainer::OnInputEvent(event);
}
