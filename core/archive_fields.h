#pragma once

#include "core/archive.h"

#include <array>

// Archives one field in the form that its type has in files. A record needs a method Archive for this, or its own
// overload of DoField.
inline void DoField(CClassicArchive& archive, u8& value) { archive.DoNat8(&value); }
inline void DoField(CClassicArchive& archive, u16& value) { archive.DoNat16(&value); }
inline void DoField(CClassicArchive& archive, u32& value) { archive.DoNat32(&value); }
inline void DoField(CClassicArchive& archive, s32& value) { archive.DoInteger(&value); }
inline void DoField(CClassicArchive& archive, u64& value) { archive.DoNat64(&value); }
inline void DoField(CClassicArchive& archive, bool& value) { archive.DoBool(&value); }
inline void DoField(CClassicArchive& archive, float& value) { archive.DoReal(&value); }
inline void DoField(CClassicArchive& archive, CFastString& value) { archive.DoString(&value); }
inline void DoField(CClassicArchive& archive, CFastStringInt& value) { archive.DoStringInt(&value); }
template <class T> void DoField(CClassicArchive& archive, CMwNodRef<T>& ref) { archive.DoNodRef(&ref); }
template <class T>
requires std::is_enum_v<T>
void DoField(CClassicArchive& archive, T& value) { archive.DoUncheckedEnum(&value); }
template <class T> auto DoField(CClassicArchive& archive, T& record) -> decltype(record.Archive(archive))
{
    return record.Archive(archive);
}
template <size_t N> void DoField(CClassicArchive& archive, std::array<u8, N>& bytes) { archive.DoData(&bytes, N); }
template <class T, size_t N> void DoField(CClassicArchive& archive, std::array<T, N>& values)
{
    for (T& value : values) DoField(archive, value);
}

// Archives fields one after the other. A temporary number, such as u32() or 1.f, is written as it is, and what is read
// into it is dropped. Such a number mostly stands for a field that is no longer used.
template <class... T> void DoFields(CClassicArchive& archive, T&&... fields) { (DoField(archive, fields), ...); }

// Archives the count of a list, then each element with DoField. Each element takes at least `minElementSize` bytes.
template <class List> void DoList(CClassicArchive& archive, List& list, u32 minElementSize = sizeof(u32))
{
    archive.DoCount(&list, minElementSize);
    for (auto& element : list) DoField(archive, element);
}

// Archives references that are no longer used: empty ones are written, and those that are read are dropped.
inline void DoUnusedNods(CClassicArchive& archive, u32 count)
{
    while (count--) DoFields(archive, CMwNodRef<CMwNod>());
}
