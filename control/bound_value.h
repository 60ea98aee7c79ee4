#pragma once

#include "core/members/member_path.h"

// How a control scales the number that it shows. `FallbackMin` and `FallbackMax` are the range of an unsigned number
// whose member has none. With `IsLogarithmic`, the steps of a real number grow with its value, if its range begins
// above 0.
struct SControlValueRange {
    s32 FallbackMin = 0, FallbackMax = 0;
    bool IsLogarithmic = false;
};

// A list of nodes or texts that a control shows. Use it only as long as nobody changes the member that holds the list.
class SControlBoundList {
public:
    SControlBoundList() = default;
    SControlBoundList(const SMwMemberInfo& member, void* list) : m_Member(&member), m_List(list) {}

    u32 GetCount() const { return m_List ? m_Member->Array->Count(m_List) : 0; }
    CMwNod* GetNode(u32 index) const; // null beyond the end
    CFastStringInt GetString(u32 index) const;
    static constexpr u32 kNotFound = 0xFFFFFFFF;
    u32 FindString(std::u16string_view text) const;

private:
    const SMwMemberInfo* m_Member = nullptr;
    void* m_List = nullptr;
};
