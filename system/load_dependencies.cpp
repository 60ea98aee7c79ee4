#include "system/load_dependencies.h"

#include <algorithm>

void CLoadDependencies::Collect(CMwNod& nod, const CSystemFid& fid)
{
    std::vector<SFidDependency> found;
    nod.CollectDependencies(CSystemFidParameters::GetCurrent(), m_UsedParameters, found);
    for (const auto& [file, isOnlyNamed] : found) {
        if (file.Get() == &fid) continue;
        if (!isOnlyNamed) AddLoaded(*file);
        AddNamed(file->GetMaster());
    }
}

void CLoadDependencies::Finish(const CMwNod& nod, CSystemFid& fid)
{
    const u32 classId[] = { nod.GetClassId() };
    const CSystemFidParameters& current = CSystemFidParameters::GetCurrent();
    // Files whose parameters have KeepsParamsAtDefault() come first, because `m_UsedParameters` takes over no more
    // default values once the parameters of any other file are merged.
    std::stable_partition(m_Loaded.begin(), m_Loaded.end(),
                          [](const auto& file) { return file->Parameters.KeepsParamsAtDefault(); });
    for (const auto& file : m_Loaded) m_UsedParameters.MergeFrom(file->Parameters, classId);
    for (const auto& file : m_Named) {
        const u32 named[] = { file->GetContentClassId() };
        if (!CSystemFidParameters::IsClassWithoutParameters(named[0])) m_UsedParameters.MergeFrom(current, named);
        // `current` has only default values, which `m_UsedParameters` no longer takes over, so the remaining files add
        // nothing
        if (!m_UsedParameters.KeepsParamsAtDefault() && current.IsDefault()) break;
    }
    if (!m_UsedParameters.KeepsParamsAtDefault()) m_UsedParameters.MergeFrom(current, classId);
    m_UsedParameters.Prune(classId[0]);
    fid.Parameters = m_UsedParameters;
}
