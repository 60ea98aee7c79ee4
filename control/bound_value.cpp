/*
 * Gives access to the elements of a bound list through the array functions of its member, with
 * null, an empty text or kNotFound where there is no such element.
 */
#include "control/bound_value.h"

#include "core/members/member_kind.h"

CMwNod* SControlBoundList::GetNode(u32 index) const
{
    void* const element = index < GetCount() ? m_Member->Array->At(m_List, index) : nullptr;
    return element && m_Member->Slot.Get ? m_Member->Slot.Get(element) : nullptr;
}

CFastStringInt SControlBoundList::GetString(u32 index) const
{
    const void* const element = index < GetCount() ? m_Member->Array->At(m_List, index) : nullptr;
    if (!element) return {};
    // Narrow strings are widened, so FindString() can compare both kinds with the same UTF-16
    // text.
    return ElementKind(m_Member->Type) == EMwParam::StringInt ? *static_cast<const CFastStringInt*>(element)
                                                              : Widen(*static_cast<const CFastString*>(element));
}

u32 SControlBoundList::FindString(std::u16string_view text) const
{
    for (u32 i = 0, count = GetCount(); i < count; ++i)
        if (GetString(i) == text) return i;
    return kNotFound;
}
