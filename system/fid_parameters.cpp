#include "system/fid_parameters.h"

#include "core/class_registry.h"

#include <algorithm>

constexpr u32 kAnyClass = 0xFFFFFFFF;

static bool IsKindOfOneOf(u32 classId, std::span<const u32> classIds)
{
    if (std::ranges::count(classIds, classId)) return true;
    for (const CMwClassInfo* info = GetClassInfoById(classId); info; info = info->ParentInfo)
        if (std::ranges::count(classIds, info->ClassId)) return true;
    return false;
}

bool CSystemFidParameters::SParam::AppliesTo(u32 classId) const
{
    return classId == kAnyClass || ClassIdFilter.empty() || IsKindOfOneOf(classId, ClassIdFilter);
}

const CSystemFidParameters::SParam* CSystemFidParameters::Find(u8 kind, u64 key) const
{
    const auto found = std::ranges::find_if(m_Params, [&](auto& p) { return p->Kind == kind && p->Key == key; });
    return found == m_Params.end() ? nullptr : found->get();
}

bool CSystemFidParameters::SetParam(std::shared_ptr<const SParam> param)
{
    if (const SParam* held = Find(param->Kind, param->Key)) {
        if (held->HasSameValue(*param)) return false;
        std::erase_if(m_Params, [&](auto& p) { return p.get() == held; });
    }
    m_Params.insert(std::ranges::upper_bound(m_Params, param->Kind, {}, [](auto& p) { return p->Kind; }), param);
    return true;
}

s32 CSystemFidParameters::GetIdParamValue(CMwId id) const
{
    const SParam_Id* param = GetParam<SParam_Id>(id.Value);
    return param ? param->Value : 0;
}

bool CSystemFidParameters::MergeFrom(const CSystemFidParameters& other, std::span<const u32> classIds)
{
    m_KeepsDefaults = m_KeepsDefaults && other.m_KeepsDefaults;
    bool hasChanged = false;
    for (const auto& param : other.m_Params) {
        if (!m_KeepsDefaults && param->IsDefault()) continue;
        if (classIds.empty() || std::ranges::any_of(classIds, [&](u32 id) { return param->AppliesTo(id); }))
            hasChanged |= SetParam(param);
    }
    return hasChanged;
}

bool CSystemFidParameters::IsBarrier(u32 classId)
{
    return classId != kAnyClass && IsKindOfOneOf(classId, s_BarrierClasses);
}

void CSystemFidParameters::Prune(u32 classId)
{
    if (IsBarrier(classId)) {
        m_Params.clear();
        m_KeepsDefaults = true;
    }
    std::erase_if(m_Params, [&](auto& p) { return (p->IsDefault() && !m_KeepsDefaults) || !p->AppliesTo(classId); });
}

bool CSystemFidParameters::IsDefault() const
{
    return std::ranges::all_of(m_Params, [](auto& p) { return p->IsDefault(); });
}

bool CSystemFidParameters::IsEquivalentTo(const CSystemFidParameters& other, u32 classId) const
{
    if (IsDefault() && other.IsDefault()) return true;
    for (const auto& mine : m_Params) {
        const SParam* theirs = other.Find(mine->Kind, mine->Key);
        if (theirs ? !mine->HasSameValue(*theirs)
                   : !mine->IsDefault() && !other.m_KeepsDefaults && mine->AppliesTo(classId))
            return false;
    }
    return m_KeepsDefaults || std::ranges::all_of(other.m_Params, [&](auto& theirs) {
               return theirs->IsDefault() || Find(theirs->Kind, theirs->Key);
           });
}

const CSystemFidParameters& CSystemFidParameters::GetCurrent()
{
    static const CSystemFidParameters s_None;
    return s_Current ? *s_Current : s_None;
}

CSystemFidParameters::CPush::CPush(const CSystemFidParameters& set, bool newOverridesOld)
    : m_Set(newOverridesOld ? GetCurrent() : set), m_Outer(s_Current)
{
    for (const auto& param : (newOverridesOld ? set : GetCurrent()).m_Params) m_Set.SetParam(param);
    m_Set.m_KeepsDefaults = false;
    m_Set.Prune(kAnyClass);
    s_Current = &m_Set;
}

CSystemFidParameters::CPush::CPush(u32 classId) : m_Set(GetCurrent()), m_Outer(s_Current)
{
    m_Set.Prune(classId);
    s_Current = &m_Set;
}
