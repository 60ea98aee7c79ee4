/*
 * Keeps the choices of a team's actions in step with the lists of names to choose from. The
 * manager fills the lists of mates, destinations and animations, and hands them down through its
 * actions to each CMotionTeamActionInfo. A choice holds an index and a name: the name is what gets
 * saved, and the index is found again from it when names are handed out. So a change to a list has
 * to be followed by HandOutNames().
 */
#include "motion/tracks/team.h"

#include "core/chunk_rows.h"
#include "function/path_mesh.h"
#include "plug/geometry/tree.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CMotionTeamActionInfo) = {
    .ClassId = 0x08043000,
    .Factory = MwNew<CMotionTeamActionInfo>,
    .Members = {
        FIELD_AS(TeamMateName, Mate.Index, SET(ChooseMate)),
        FIELD_AS(Destination, Destination.Index, SET(ChooseDestination)),
        FIELD_AS(AnimAtDest, Anim.Index, SET(ChooseAnim)),
        FIELD(AnimAtDestDuration),
        FIELD(TeamMateSpeed),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.Mate.Name, it.Destination.Name)},
        {0x001, kSaved, STORES(it.Id)},
        {0x002, kSaved, STORES(it.Anim.Name, it.AnimAtDestDuration)},
    },
};

MW_CLASS_TABLE(CMotionTeamAction) = {
    .ClassId = 0x08045000,
    .Factory = MwNew<CMotionTeamAction>,
    .Members = {
        ACTION(AddTeamMate),
        NODE(TeamMates, CMotionTeamActionInfo, .Access = kRead | kRemove),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(archive.DoUnversionedNodList(&it.TeamMates); std::erase(it.TeamMates, nullptr))},
        {0x001, kSaved, STORES(it.Id)},
    },
};

MW_CLASS_TABLE(CMotionTeamManager) = {
    .ClassId = 0x08044000,
    .Factory = MwNew<CMotionTeamManager>,
    .Members = {
        NODE(FuncPathMesh, CFuncPathMesh, SET(SetFuncPathMesh)),
        NODE(TeamTrees, CPlugTree, .Access = kRead | kAdd | kRemove, ADD(AddTeamTree), SUB(RemoveTeamTree)),
        NODE(AnimList, CFuncTreeSubVisualSequence, .Access = kRead),
        FIELD(WalkAnimIndex),
        ACTION(AddAction),
        NODE(Actions, CMotionTeamAction, .Access = kRead | kRemove),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& team, CClassicArchive& archive) {
            archive.DoUnversionedNodList(&team.Actions);
            std::erase(team.Actions, nullptr);
            DoList(archive, team.m_Names->Mates);
        }},
        {0x001, kSaved, RUNS(DoList(archive, it.m_Names->Destinations))},
        {0x002, kReadOnly, [](Self& team, CClassicArchive& archive) {
            // This chunk holds the nods themselves, of which only the names are kept; chunk 0x003
            // saves those names.
            std::vector<CMwNodRef<CMwNod>> anims;
            archive.DoUnversionedNodList(&anims);
            team.SetAnimNames(anims);
        }},
        {0x003, kSaved, RUNS(DoFields(archive, it.WalkAnimIndex); DoList(archive, it.m_Names->Anims))},
    },
};
// clang-format on

bool CMotionTeamActionInfo::SChoice::TryToChoose(const CFastArray<CFastString>& names, ENameIndex index)
{
    // An index out of range leaves the former choice as it was.
    if (index >= names.size()) return false;
    *this = { index, names[index] };
    return true;
}

void CMotionTeamActionInfo::SChoice::UpdateIndex(const CFastArray<CFastString>& names)
{
    // A choice with the default name has not been made, so it is not looked up. If the name is
    // missing, the search ends at names.size(), which TryToChoose() refuses: the old index and
    // name stay, and the name can be found again later.
    if (Name != SChoice().Name) TryToChoose(names, ENameIndex(std::ranges::find(names, Name) - names.begin()));
}

void CMotionTeamActionInfo::SetNames(SMotionTeamNamesRef names)
{
    m_Names = std::move(names);
    if (!m_Names) return;
    Mate.UpdateIndex(m_Names->Mates);
    Destination.UpdateIndex(m_Names->Destinations);
    Anim.UpdateIndex(m_Names->Anims);
}

void CMotionTeamActionInfo::ChooseMate(ENameIndex index)
{
    // The info itself is named after its mate, but only if the choice succeeds.
    if (m_Names && Mate.TryToChoose(m_Names->Mates, index)) SetIdName(Mate.Name);
}

void CMotionTeamActionInfo::ChooseDestination(ENameIndex index)
{
    if (m_Names) Destination.TryToChoose(m_Names->Destinations, index);
}

void CMotionTeamActionInfo::ChooseAnim(ENameIndex index)
{
    if (m_Names) Anim.TryToChoose(m_Names->Anims, index);
}

void CMotionTeamAction::SetNames(SMotionTeamNamesRef names)
{
    m_Names = std::move(names);
    for (const CMwNodRef<CMotionTeamActionInfo>& info : TeamMates)
        if (info) info->SetNames(m_Names);
}

void CMotionTeamAction::AddTeamMate() { TeamMates.emplace_back(new CMotionTeamActionInfo)->SetNames(m_Names); }

void CMotionTeamManager::AddAction() { Actions.emplace_back(new CMotionTeamAction)->SetNames(m_Names); }

void CMotionTeamManager::HandOutNames()
{
    // Moves the indices to where the names are now. If "a" is removed from the mates "a", "b",
    // "c", a choice of "c" goes from index 2 to 1.
    for (const CMwNodRef<CMotionTeamAction>& action : Actions)
        if (action) action->SetNames(m_Names);
}

void CMotionTeamManager::SetOwner(SMotionSceneObject* owner)
{
    CMotionTrack::SetOwner(owner);
    if (!owner) return;
    // Goes through a copy, because AddTeamTree() may append to the list of mates, which would
    // invalidate the iterators. Names without a tree are passed over there.
    for (const CFastString& name : CFastArray<CFastString>(m_Names->Mates)) AddTeamTree(owner->FindTree(CMwId(name)));
}

void CMotionTeamManager::AddTeamTree(CPlugTree* tree)
{
    if (!tree || std::ranges::count(TeamTrees, tree, &CMwNodLink<CPlugTree>::Get)) return;
    TeamTrees.emplace_back(tree);
    AddMateName(tree->GetIdName());
}

// The name is found by its text. `index` does not lead to it, because there may be names without trees.
void CMotionTeamManager::RemoveTeamTree(u32 index)
{
    if (index >= TeamTrees.size()) return;
    // The name has to go before the entry does, as it is read from the tree. An entry whose tree
    // is null has no name to look up.
    if (TeamTrees[index]) std::erase(m_Names->Mates, TeamTrees[index]->GetIdName());
    TeamTrees.erase(TeamTrees.begin() + index);
    HandOutNames();
}

void CMotionTeamManager::AddMateName(const CFastString& name)
{
    // A name that is already listed, such as one from an archive, changes no index, so nothing is
    // handed out.
    if (std::ranges::count(m_Names->Mates, name)) return;
    m_Names->Mates.push_back(name);
    HandOutNames();
}

void CMotionTeamManager::SetFuncPathMesh(CFuncPathMesh* mesh)
{
    FuncPathMesh = mesh;
    // Without a mesh, the former destinations stay, and so do the choices made from them.
    if (!mesh) return;
    m_Names->Destinations.clear();
    // A null location gets an entry too, so that an index means the same place in both lists.
    for (const CMwNodRef<CFuncPathMeshLocation>& location : mesh->Locations)
        m_Names->Destinations.push_back(location ? location->Name : "");
    HandOutNames();
}

void CMotionTeamManager::SetAnimNames(std::span<const CMwNodRef<CMwNod>> anims)
{
    m_Names->Anims.clear();
    // Null entries keep their place here as well, otherwise the indices of those behind them would
    // shift.
    for (const CMwNodRef<CMwNod>& anim : anims) m_Names->Anims.push_back(anim ? anim->GetIdName() : "");
    HandOutNames();
}
