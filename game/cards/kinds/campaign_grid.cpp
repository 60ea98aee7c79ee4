/*
 * Builds the controls that show a campaign: a grid for each group of maps, with a card for each
 * map, and a label for each group in a separate grid of names. Both grids get their object either
 * from a setter or from a member to which they are bound, which they read again in UpdateHover.
 * Another object leads to Rebuild, which replaces the child controls and then draws. Drawing the
 * campaign also fits the labels to the widths of the groups, so the groups must exist before their
 * names.
 */
#include "game/cards/kinds/campaign_grid.h"

#include "control/lookup.h"
#include "core/chunk_rows.h"
#include "core/class_registry.h"
#include "system/fids.h"

// clang-format off
MW_CLASS_TABLE(CGameControlGridCtnChallengeGroup) = {
    .ClassId = 0x030DF000,
    .Factory = MwNew<CGameControlGridCtnChallengeGroup>,
    .Members = {
        NODE(ChallengeGroup, CGameCtnChallengeGroup, SET(SetChallengeGroup)),
        NODE(ChallengeGroupNameLabel, CControlLabel, SET(SetNameLabel)),
        FIELD(ChallengeAlignment),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.ChallengeAlignment, it.ChallengeGroupNameLabel)},
    },
};

MW_CLASS_TABLE(CGameControlGridCtnCampaign) = {
    .ClassId = 0x030DE000,
    .Factory = MwNew<CGameControlGridCtnCampaign>,
    .Members = {
        NODE(Campaign, CGameCtnCampaign, SET(SetCampaign)),
        NODE(CampaignNameLabel, CControlLabel, SET(SetCampaignNameLabel)),
        NODE(ChallengeGroupNamesGrid, CControlGrid, SET(SetNamesGrid)),
        FIELD(ChallengeGroupAlignment),
        NODE(ChallengeCardTemplate, CGameControlCard),
    },
    .Chunks = { // These chunks are numbered by the class id of CGameCtnCampaign, not by that of this class.
        {0x03090000, kSaved, STORES(it.ChallengeGroupAlignment, it.CampaignNameLabel, it.ChallengeGroupNamesGrid)},
        {0x03090001, kSaved, STORES(it.ChallengeCardTemplate)},
    },
};
// clang-format on

static bool IsBoundTo(const CControlBase& control, u32 classId)
{
    // Checks the declared class of the member, not the object in it. A member that may hold any
    // kind of object is therefore refused, whatever it holds at the moment.
    const SMwMemberPath::STargetInfo target = control.GetMemberPath().GetTargetInfo();
    return target.Type == EMwParam::Class && IsClassIdKindOf(target.Member->TargetClass(), classId);
}

// Sets `shown` to the object that the bound member holds. Returns false if `shown` is this object already, if the
// object is of another class, or if the member cannot be read.
template <class T> static bool ReadOther(const CControlBase& control, CMwNodLink<T>& shown)
{
    SMwParamValue value;
    if (!control.ReadBoundValue(&value)) return false;
    auto* const nod = static_cast<CMwNod*>(const_cast<void*>(value.Ptr));
    // The first test keeps the grids from being rebuilt on every read of an unchanged member. Null
    // passes the second test, so a member that becomes null clears `shown` and counts as a change.
    if (nod == shown.Get() || (nod && !nod->IsKindOf(ClassIdOf<T>))) return false;
    shown.SetNod(nod);
    return true;
}

// The grid of a group of maps.

bool CGameControlGridCtnChallengeGroup::AcceptsMemberBinding() const
{
    return IsBoundTo(*this, ClassIdOf<CGameCtnChallengeGroup>);
}

void CGameControlGridCtnChallengeGroup::UpdateHover()
{
    CControlGrid::UpdateHover();
    // Reading the bound member here lets the grid notice a change without being told by the owner
    // of the member.
    UpdateFromBoundValue();
}

void CGameControlGridCtnChallengeGroup::UpdateFromBoundValue()
{
    if (ReadOther(*this, ChallengeGroup)) Rebuild();
}

void CGameControlGridCtnChallengeGroup::SetChallengeGroup(CGameCtnChallengeGroup* group)
{
    // Returns before the binding is touched, so setting the same group again keeps the grid bound.
    if (group == ChallengeGroup.Get()) return;
    // Without this, the next UpdateHover would read the old member and replace the group that is
    // set here.
    BindMember(nullptr, "");
    ChallengeGroup = group;
    Rebuild();
}

void CGameControlGridCtnChallengeGroup::SetNameLabel(CControlLabel* label)
{
    ChallengeGroupNameLabel = label;
    // A label that arrives after the group gets its text now, since Rebuild has already run.
    if (ChallengeGroup) SetControlText(label, ChallengeGroup->Name);
}

void CGameControlGridCtnChallengeGroup::SetCardCallback(const CMwNodCall<>& call)
{
    m_CardCallback = call;
    // Cards get the callback only when they are created, so the existing ones have to be made
    // anew. Before a group is set, Rebuild returns early and the callback just waits in its
    // member.
    Rebuild();
}

void CGameControlGridCtnChallengeGroup::Rebuild()
{
    const auto held = Hold(this);
    const CMwNodRef<CGameCtnChallengeGroup> group = ChallengeGroup.Get();
    if (!group) return;
    SetControlText(ChallengeGroupNameLabel.Get(), group->Name);
    // The exchange empties m_Cards before the controls are removed, so the loop below starts a new
    // list.
    for (const CMwNodRef<CGameControlCard>& card : std::exchange(m_Cards, {})) RemoveControl(*card);
    for (u32 i = 0; m_CardTemplate && i < group->Maps.size(); ++i) {
        const CMwNodRef<CSceneMobil> copy = m_CardTemplate->Duplicate();
        // A copy that fails leaves its row empty. The other cards keep the row that equals the
        // index of their map.
        if (!copy) continue;
        const CMwNodRef<CGameControlCard>& card = m_Cards.emplace_back(static_cast<CGameControlCard*>(copy.Get()));
        card->IsNotArchived = true;
        card->SetDisplayedNod(group->Maps[i].Get());
        card->SetSelectionCallback(m_CardCallback);
        // Column 0 and row i: the cards stand below each other in the order of the maps.
        AddControl(*card, { 0, float(i), 0 });
    }
    Draw();
}

void CGameControlGridCtnChallengeGroup::Draw()
{
    CControlGrid::Draw();
    RefreshControl(ChallengeGroupNameLabel.Get());
}

// The grid of a campaign.

bool CGameControlGridCtnCampaign::AcceptsMemberBinding() const { return IsBoundTo(*this, ClassIdOf<CGameCtnCampaign>); }

void CGameControlGridCtnCampaign::UpdateHover()
{
    CControlGrid::UpdateHover();
    UpdateFromBoundValue();
}

void CGameControlGridCtnCampaign::UpdateFromBoundValue()
{
    if (ReadOther(*this, Campaign)) Rebuild();
}

void CGameControlGridCtnCampaign::SetCampaign(CGameCtnCampaign* campaign)
{
    if (campaign == Campaign.Get()) return;
    BindMember(nullptr, "");
    Campaign = campaign;
    Rebuild();
}

void CGameControlGridCtnCampaign::SetCampaignNameLabel(CControlLabel* label)
{
    CampaignNameLabel = label;
    if (Campaign) SetControlText(label, Campaign->Name);
}

void CGameControlGridCtnCampaign::SetNamesGrid(CControlGrid* grid)
{
    ChallengeGroupNamesGrid = grid;
    // The new grid gets labels for the groups that exist already. Before the first Rebuild there
    // are none.
    RebuildNames();
}

void CGameControlGridCtnCampaign::Rebuild()
{
    const auto held = Hold(this);
    const CMwNodRef<CGameCtnCampaign> campaign = Campaign.Get();
    if (!campaign) return;
    SetControlText(CampaignNameLabel.Get(), campaign->Name);
    for (const auto& grid : std::exchange(m_Groups, {})) RemoveControl(*grid);
    constexpr u64 kMaxCells = 0x10000; // a limit, because a file may name one group again and again
    u64 cellCount = 0;
    for (u32 i = 0; i < campaign->ChallengeGroups.size(); ++i) {
        // Each group counts as one cell more than its maps, so that groups without maps use up the
        // limit too. With 10,000 maps in every group, six groups make 60,006 cells and a seventh
        // would exceed the limit of 65,536.
        cellCount += campaign->ChallengeGroups[i]->Maps.size() + 1;
        if (cellCount > kMaxCells) break;
        const auto grid = m_Groups.emplace_back(CreateControl<CGameControlGridCtnChallengeGroup>());
        grid->IsNotArchived = true;
        // The template and the callback must be set before the group, because SetChallengeGroup
        // creates the cards from them at once. Without a template the grid would get no cards.
        grid->SetCardTemplate(ChallengeCardTemplate.Get());
        grid->SetCardCallback(m_CardCallback);
        grid->SetChallengeGroup(campaign->ChallengeGroups[i].Get());
        AddControl(*grid, { float(i), 0, 0 });
    }
    RebuildNames();
    Draw();
}

void CGameControlGridCtnCampaign::RebuildNames()
{
    const CMwNodRef<CControlGrid> names = ChallengeGroupNamesGrid;
    // If the names grid were this grid, RemoveAllControls would throw out the groups themselves.
    if (!names || names.Get() == this || !Campaign) return;
    names->RemoveAllControls(); // `names` may still have the labels of another campaign
    for (u32 i = 0; i < m_Groups.size(); ++i) {
        const CMwNodRef<CControlLabel> label = CreateControl<CControlLabel>();
        label->IsNotArchived = true;
        // The label gets the same column as its group, so that a width measured for group i
        // applies to column i.
        names->AddControl(*label, { float(i), 0, 0 });
        // This also writes the name, because the group has been set by now.
        m_Groups[i]->SetNameLabel(label.Get());
    }
}

void CGameControlGridCtnCampaign::Draw()
{
    // Prevents an endless recursion if a tool names this grid, or one that draws it, as ChallengeGroupNamesGrid.
    if (m_IsDrawing) return;
    const auto held = Hold(this);
    m_IsDrawing = true;
    CControlGrid::Draw();
    RefreshControl(CampaignNameLabel.Get());
    // The order matters: the groups are measured after they have been drawn, and the names grid is
    // refreshed last, with the new widths.
    MatchNameWidthsToGroups();
    RefreshControl(ChallengeGroupNamesGrid.Get());
    m_IsDrawing = false;
}

// Makes the name of each group of maps as wide as the group.
void CGameControlGridCtnCampaign::MatchNameWidthsToGroups()
{
    if (!ChallengeGroupNamesGrid || m_Groups.empty()) return;
    CFastBuffer<float>& widths = ChallengeGroupNamesGrid->ForceColumnsWidths;
    // Only grows the list, so that widths[i] exists for each group. Columns beyond the groups keep
    // the widths they have.
    widths.resize(std::max(widths.size(), m_Groups.size()), kAutomatic);
    for (u32 i = 0; i < m_Groups.size(); ++i) {
        // HalfDiag.x is half the width of the box: 0.25 gives a column width of 0.5.
        widths[i] = 2 * m_Groups[i]->ComputeBox().HalfDiag.x;
        CControlLabel* const label = m_Groups[i]->GetNameLabel();
        if (!label) continue;
        // The label is cut off at the width of its column, and has to be drawn again for that to
        // show.
        label->ClipLength = widths[i];
        label->Draw();
    }
}
