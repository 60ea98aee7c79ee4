/*
 * Keeps each set as a vector of shared const parameters, sorted by kind and key, so copying a set
 * copies only pointers. Find and SetParam both go through GetPlace and depend on this order. CPush
 * objects form a chain from the newest to the oldest, and each starts with a copy of the current
 * set or with an empty one. IsEquivalentTo compares what one load has read with the parameters of
 * another.
 */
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

// With (1, 5) and (2, 3) in the set, (1, 9) gives place 1, where it would be inserted. The result
// can be the size of the list, so Find checks the bounds before it compares.
size_t CSystemFidParameters::GetPlace(u8 kind, u64 key) const
{
    const auto order = [](const auto& param) { return std::pair(param->Kind, param->Key); };
    return size_t(std::ranges::lower_bound(m_Params, std::pair(kind, key), {}, order) - m_Params.begin());
}

const CSystemFidParameters::SParam* CSystemFidParameters::Find(u8 kind, u64 key) const
{
    const size_t place = GetPlace(kind, key);
    const SParam* param = place < m_Params.size() ? m_Params[place].get() : nullptr;
    return param && param->Kind == kind && param->Key == key ? param : nullptr;
}

bool CSystemFidParameters::SetParam(std::shared_ptr<const SParam> param)
{
    const SParam* held = Find(param->Kind, param->Key);
    if (held && held->HasSameValue(*param)) return false;
    const auto place = m_Params.begin() + std::ptrdiff_t(GetPlace(param->Kind, param->Key));
    if (held)
        *place = std::move(param);
    else
        m_Params.insert(place, std::move(param));
    return true;
}

s32 CSystemFidParameters::GetIdParamValue(CMwId id) const
{
    const SParam_Id* param = GetParam<SParam_Id>(id.Value);
    return param ? param->Value : 0;
}

bool CSystemFidParameters::MergeFrom(const CSystemFidParameters& other, std::span<const u32> classIds)
{
    m_KeepsParamsAtDefault = m_KeepsParamsAtDefault && other.m_KeepsParamsAtDefault;
    bool hasChanged = false;
    for (const auto& param : other.m_Params) {
        // A default in `other` does not reset a value here: if this set has 3 and `other` has 0,
        // the 3 stays.
        if (!m_KeepsParamsAtDefault && param->IsDefault()) continue;
        if (classIds.empty() || std::ranges::any_of(classIds, [&](u32 id) { return param->AppliesTo(id); }))
            hasChanged |= SetParam(param);
    }
    return hasChanged;
}

bool CSystemFidParameters::IsClassWithoutParameters(u32 classId)
{
    return classId != kAnyClass && IsKindOfOneOf(classId, s_ClassesWithoutParameters);
}

void CSystemFidParameters::Prune(u32 classId)
{
    // An empty set that keeps defaults says that nothing was read, so its IsEquivalentTo returns
    // true for every other set.
    if (IsClassWithoutParameters(classId)) {
        m_Params.clear();
        m_KeepsParamsAtDefault = true;
    }
    std::erase_if(m_Params,
                  [&](auto& p) { return (p->IsDefault() && !m_KeepsParamsAtDefault) || !p->AppliesTo(classId); });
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
                   : !mine->IsDefault() && !other.m_KeepsParamsAtDefault && mine->AppliesTo(classId))
            return false;
    }
    // If this set keeps defaults, a parameter found only in `other` was not read here. {A=2} then
    // matches {A=2, B=1}; without the flag, B makes them differ.
    return m_KeepsParamsAtDefault || std::ranges::all_of(other.m_Params, [&](auto& theirs) {
               return theirs->IsDefault() || Find(theirs->Kind, theirs->Key);
           });
}

const CSystemFidParameters& CSystemFidParameters::GetCurrent()
{
    static const CSystemFidParameters s_None;
    return CPush::s_Innermost ? CPush::s_Innermost->m_Set : s_None;
}

// m_Set is declared before m_Outer, so GetCurrent still gives the outer set here. With
// `newOverridesOld`, a default in `set` removes an outer value: A=0 replaces A=3 and is then
// pruned.
CSystemFidParameters::CPush::CPush(const CSystemFidParameters& set, bool newOverridesOld) : m_Set(GetCurrent())
{
    for (const auto& param : set.m_Params)
        if (newOverridesOld || !m_Set.Find(param->Kind, param->Key)) m_Set.SetParam(param);
    m_Set.m_KeepsParamsAtDefault = false;
    m_Set.Prune(kAnyClass);
}

CSystemFidParameters::CPush::CPush(u32 classId) : m_Set(GetCurrent()) { m_Set.Prune(classId); }

CSystemFidParameters::CPush::CPush() = default;

CSystemFidParameters::CPush::~CPush()
{
    // With A, B and C created in this order, destroying B links C to A, and C stays current.
    CPush** link = &s_Innermost;
    while (*link != this) link = &(*link)->m_Outer;
    *link = m_Outer;
}
