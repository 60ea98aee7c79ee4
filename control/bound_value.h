#pragma once

#include "core/members/member_path.h"

// The range of a number whose member does not tell one, and how a range of reals is divided.
struct SControlValueRange {
    s32 Min = 0, Max = 0;
    bool IsLogarithmic = false;
};

// A list that a control shows: of nodes or of texts. It lasts as long as nobody changes the list.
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
