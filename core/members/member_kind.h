#pragma once

#include "core/text/text.h"

// The kinds of values that members hold: what they are made of, how they change and how they read as texts.

struct SMwValueKindInfo {
    u8 Size = 0; // in bytes; 0 for texts, nodes and calls
    std::span<const char* const> Components = {};
    EMwParam Component = {};
};
const SMwValueKindInfo& GetValueKindInfo(EMwParam kind);

// Returns the kind of a list's elements, or `kind` itself if it is no list.
EMwParam ElementKind(EMwParam kind);
inline bool IsList(EMwParam kind) { return ElementKind(kind) != kind; }

void AssignValue(EMwParam kind, void* to, const void* from);
// AddValue adds numbers, joins texts, and combines flags, places and turns. AddValue and SubValue return false if the
// kind has no such operation.
bool AddValue(EMwParam kind, void* to, const void* value);
bool SubValue(EMwParam kind, void* to, const void* value);

enum class ETextFor {
    Users, // for people to read: a single integer has its digits in groups, and real numbers are rounded
    Files, // all digits, so that reading the text gives the same value
};
bool HasText(EMwParam kind);
CFastStringInt ValueToText(EMwParam kind, const void* value, std::span<const char* const> valueNames,
                           ETextFor reader = ETextFor::Users);
bool ValueFromText(EMwParam kind, std::u16string_view text, std::span<const char* const> valueNames,
                   SMwParamValue* value);
