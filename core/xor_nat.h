#pragma once

#include "core/archive.h"

// A number that is kept changed in memory, so that a search for its value does not find it there. Files hold the plain
// number.
struct SMwXorNat32 {
    explicit SMwXorNat32(u32 key) : m_Key(key), m_Stored(key) {}

    u32 Get() const { return m_Stored ^ m_Key; }
    void Set(u32 value) { m_Stored = value ^ m_Key; }
    void Archive(CClassicArchive& archive)
    {
        u32 value = Get();
        archive.DoNat32(&value);
        Set(value);
    }

private:
    u32 m_Key, m_Stored;
};
