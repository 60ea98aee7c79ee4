#pragma once

#include "system/packed_date_time.h"

#include <array>

// Archives fields one after the other, each as its type says. A value made in place, such as u32(), stands for one
// that is no longer used: written empty, read and dropped.
inline void DoField(CClassicArchive& archive, u32& value) { archive.DoNat32(&value); }
inline void DoField(CClassicArchive& archive, s32& value) { archive.DoInteger(&value); }
inline void DoField(CClassicArchive& archive, u64& value) { archive.DoNat64(&value); }
inline void DoField(CClassicArchive& archive, bool& value) { archive.DoBool(&value); }
inline void DoField(CClassicArchive& archive, float& value) { archive.DoReal(&value); }
inline void DoField(CClassicArchive& archive, CFastString& value) { archive.DoString(&value); }
inline void DoField(CClassicArchive& archive, SPackedDateTime& time) { ArchivePackedTime(archive, &time); }
template <size_t N> void DoField(CClassicArchive& archive, std::array<u8, N>& bytes) { archive.DoData(&bytes, N); }

template <class... T> void DoFields(CClassicArchive& archive, T&&... fields) { (DoField(archive, fields), ...); }
