#pragma once

#include "core/class_info.h"

// The tags of a member that is left out of the text form of files.
inline constexpr u32 kNotInTextFiles = kForTools & ~0x400000;
// The tags of a member that begins a new group. They are for tools that show members in groups; no code here does.
inline constexpr u32 kStartsGroup = kForTools | 0x4;
// The tags of a member that scripts may only read, even if tools may change it.
inline constexpr u32 kReadOnlyForScripts = kForScripts | 0x1;
// Like kReadOnlyForScripts, but scripts that may write metadata may write the member, too.
inline constexpr u32 kWrittenLikeMetadata = kReadOnlyForScripts | 0x40;

// A part of a member's tags, for a text that other players may have typed. Scripts get such a text in a changed form,
// which cannot harm their pages: MakeSafeForPages in core/text/user_text.h
inline constexpr u32 kUserText = 0x2;
// Like kUserText, for a text that may have several lines, such as a description.
inline constexpr u32 kUserTextLines = kUserText | 0x8;

// A member whose enumeration has another name in scripts than its type:
//   constexpr SMwEnum kKindNames{ "EKind", EnumOf<EMapKind>.Values };
//   ENUM_FIELD(Kind, kKindNames, .Access = kRead)
#define ENUM_FIELD(name, names, ...)                                                                                   \
    ROW(name, ParamKind<decltype(Self::name)>, .Offset = offsetof(Self, name),                                         \
        .Enum = &names __VA_OPT__(, ) __VA_ARGS__)
#define ENUM_VALUE(name, names, ...) ROW(name, EMwParam::Enum, .Enum = &names __VA_OPT__(, ) __VA_ARGS__)

// What scripts may do with a member that they see.
constexpr u32 GetScriptAccess(const SMwMemberInfo& member, bool writesMetadata = false)
{
    const auto has = [&](u32 tags) { return (member.GetTags() & tags) == tags; };
    const bool isOnlyRead = has(kReadOnlyForScripts) && !(writesMetadata && has(kWrittenLikeMetadata));
    return member.Access & (isOnlyRead ? kRead : ~0u);
}

// Part of a member's access: the member, or each element of its list, refuses null.
inline constexpr u32 kRefusesNull = 0x100;
// Part of a member's access: the length of the list follows from something else, such as another list. The elements can
// be changed, but none can be added or removed.
inline constexpr u32 kFixedLength = 0x200;
// Part of a member's access: the enumeration refuses numbers that have no name.
inline constexpr u32 kNamedValuesOnly = 0x400;
// Part of a member's access: if a node of the list is written to another element, it moves there, and the nodes between
// shift by one.
inline constexpr u32 kWriteMovesNode = 0x800;
