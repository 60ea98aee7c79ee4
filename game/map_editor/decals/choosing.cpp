#include "game/map_editor/decals/editor_decals.h"
#include "game/map_editor/decals/templates.h"
#include "system/fid.h"

#include <algorithm>

void CGameCtnEditorDecals::AddModel(const FModel& model)
{
    const auto isSame = [&](const FModel& known) { return IsSameDecalModelFile(known.Get(), model.Get()); };
    if (model && std::ranges::none_of(m_Models, isSame)) m_Models.push_back(model);
}

// Fills m_Templates with the pictures of the model in `file`, and with the bodies of its Solid. If the user cannot
// choose this model, takes the pictures and bodies of all models that can be chosen. With `ofBrushGroup`, leaves out
// pictures of the model in `file` that are not in the group of the brush's picture. The current template stays current
// if it is still there.
void CGameCtnEditorDecals::RebuildTemplates(CSystemFid* file, bool ofBrushGroup)
{
    if (m_Models.empty() && file == m_TemplateModel.Get()) return;
    const std::vector<SDecalTemplate> former = std::exchange(m_Templates, ListTemplates(file, ofBrushGroup));
    m_TemplateModel = file;
    if (m_TemplateIndex >= former.size()) return;
    const auto current = std::ranges::find_if(m_Templates, [&chosen = former[m_TemplateIndex]](const auto& each) {
        return each.Model == chosen.Model && each.Id == chosen.Id;
    });
    if (current != m_Templates.end()) m_TemplateIndex = u32(current - m_Templates.begin());
}

// Returns whether the user can choose a model. Bitmaps cannot hold the decals of models that have a body.
bool CGameCtnEditorDecals::CanOffer(const CPlugDecalModel& model) const
{
    return !model.Flags.IsObsolete && !(m_BitmapDecals && model.Solid);
}

std::vector<SDecalTemplate> CGameCtnEditorDecals::ListTemplates(const CSystemFid* file, bool ofBrushGroup) const
{
    const auto chosen = std::ranges::find_if(
        m_Models, [file](const FModel& model) { return file && model->Fid && model->Fid == file; });
    if (chosen != m_Models.end() && CanOffer(**chosen))
        return GetDecalTemplates(**chosen, ofBrushGroup ? GetCurrentBrush().AtlasGroupId : CMwId());
    std::vector<SDecalTemplate> all;
    for (const FModel& model : m_Models) {
        if (!CanOffer(*model)) continue;
        const std::vector<SDecalTemplate> templates = GetDecalTemplates(*model);
        all.insert(all.end(), templates.begin(), templates.end());
    }
    return all;
}

void CGameCtnEditorDecals::ApplyTemplate()
{
    if (m_TemplateIndex >= m_Templates.size()) return;
    const SDecalTemplate& chosen = m_Templates[m_TemplateIndex];
    GetCurrentBrush().SetModel(chosen.Model.Get(), chosen.Id, chosen.GroupId);
}

template <bool isForward> void CGameCtnEditorDecals::StepTemplate()
{
    RebuildTemplates(m_TemplateModel.Get(), true);
    const u32 count = u32(m_Templates.size());
    if (count == 0 || (EditionMode != EMode::Modify && !BrushPlace->GroupDecals.empty())) return;
    m_TemplateIndex = (std::min(m_TemplateIndex, count - 1) + (isForward ? 1 : count - 1)) % count;
    ApplyTemplate();
    ShowDescription();
}
template void CGameCtnEditorDecals::StepTemplate<true>();
template void CGameCtnEditorDecals::StepTemplate<false>();

void CGameCtnEditorDecals::SelectModel(CSystemFid* file, CMwId id)
{
    RebuildTemplates(file, false);
    BrushPlace->GroupDecals.clear();
    const auto chosen = id.IsAssigned() ? std::ranges::find(m_Templates, id, &SDecalTemplate::Id) : m_Templates.begin();
    if (chosen == m_Templates.end()) return;
    m_TemplateIndex = u32(chosen - m_Templates.begin());
    ApplyTemplate();
}

void CGameCtnEditorDecals::SetPlaceGroup(const std::vector<SBitmapDecal>& decals)
{
    if (!decals.empty()) BrushPlace->SetGroup(decals);
}
