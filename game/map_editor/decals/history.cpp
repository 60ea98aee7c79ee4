#include "core/log.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/challenge.h"
#include "game/map_editor/decals/decal_finder.h"
#include "game/map_editor/decals/editor_decals.h"

#include <algorithm>

// Changes of the whole set, and the set's states for undo. The states hold the models of their decals, also models that
// are in no file.

void CGameCtnEditorDecals::ReplaceDecals(std::vector<SBitmapDecal> decals)
{
    m_ModifyIndex = -1;
    m_Selection.clear();
    ShowModified(true);
    m_DecalSet->SetBitmapDecals(std::move(decals));
}

// Forgets the indexes of decals that are gone, because the map may have been cleared since the last frame.
void CGameCtnEditorDecals::ForgetMissingDecals()
{
    const u32 count = GetNbDecals();
    std::erase_if(m_Selection, [count](u32 index) { return index >= count; });
    if (m_ModifyIndex >= s32(count)) m_ModifyIndex = -1;
}

void CGameCtnEditorDecals::OnEdited()
{
    IsDirty = true;
    PushUndoState();
}

void CGameCtnEditorDecals::PushUndoState()
{
    if (!m_DecalSet) return;
    const std::vector<SBitmapDecal>& now = m_DecalSet->GetBitmapDecals();
    const size_t most = std::min(now.size(), m_LastState.size());
    size_t start = 0, end = 0; // how many decals the old and the new list share at the start and at the end
    while (start < most && AreAlike(now[start], m_LastState[start])) ++start;
    while (start + end < most && AreAlike(now[now.size() - 1 - end], m_LastState[m_LastState.size() - 1 - end])) ++end;
    const auto getRest = [&](const std::vector<SBitmapDecal>& decals) {
        return std::vector(decals.begin() + ptrdiff_t(start), decals.end() - ptrdiff_t(end));
    };
    m_Steps.resize(size_t(++m_StateIndex));
    m_Steps.push_back({ start, getRest(m_LastState), getRest(now), m_Models });
    m_LastState = now;
}

template <s32 way> void CGameCtnEditorDecals::StepHistory()
{
    WriteBrushOverDecal(); // puts the modified decal into the set, because no undo state has its changes yet
    if (m_StateIndex >= 0 && !std::ranges::equal(m_DecalSet->GetBitmapDecals(), m_LastState, AreAlike)) PushUndoState();
    const s32 index = m_StateIndex + way;
    if (!m_DecalSet || index < 0 || u32(index) >= m_Steps.size()) return;
    const SStep& step = m_Steps[size_t(way < 0 ? m_StateIndex : index)];
    const auto &from = way < 0 ? step.After : step.Before, &to = way < 0 ? step.Before : step.After;
    const auto place = m_LastState.begin() + ptrdiff_t(step.Start);
    m_LastState.insert(m_LastState.erase(place, place + ptrdiff_t(from.size())), to.begin(), to.end());
    m_StateIndex = index;
    ReplaceDecals(m_LastState);
    m_Models = m_Steps[size_t(index)].ModelsAfter;
    IsDirty = true;
}
template void CGameCtnEditorDecals::StepHistory<-1>();
template void CGameCtnEditorDecals::StepHistory<1>();

void CGameCtnEditorDecals::Undo_Clear()
{
    m_Steps.clear();
    m_LastState.clear();
    m_StateIndex = -1;
}

void CGameCtnEditorDecals::MergeDecals(CGameCtnChallenge* fromMap)
{
    if (!m_DecalSet || !fromMap || fromMap->DecalsData.empty() || !m_ModelFolder) return;
    SDecalLayer others(0);
    std::vector<FModel> models;
    CClassicBufferMemory buffer({ fromMap->DecalsData.begin(), fromMap->DecalsData.end() });
    CClassicArchive archive(buffer, CClassicArchive::Reads);
    try {
        others.Archive(archive, *m_ModelFolder, models);
    } catch (const CClassicBufferException&) {
        return Log("[Map] The decals of the other map are damaged, and are not merged");
    }
    for (const FModel& model : models) AddModel(model);
    const std::vector<SBitmapDecal>& theirs = others.GetBitmapDecals();
    std::vector<SBitmapDecal> decals = m_DecalSet->GetBitmapDecals();
    const CDecalFinder own(m_DecalSet->GetBitmapDecals()), merged(theirs);
    for (u32 i = 0; i < theirs.size(); ++i)
        if (own.Find(theirs[i]) == CDecalFinder::kNone && merged.Find(theirs[i]) == i) decals.push_back(theirs[i]);
    m_DecalSet->SetBitmapDecals(std::move(decals));
    OnEdited();
}
