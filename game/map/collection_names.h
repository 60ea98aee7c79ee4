#pragma once

#include "core/id.h"

// The collections that the game knows, such as environments with their own blocks. A value is the place of a name in
// the table below, so that members of this type show the names as a choice.
enum class EGameCollection : s32 { Unknown = -1 };
template <>
inline constexpr SMwEnum EnumOf<EGameCollection> = {
    "ECollectionId::",
    { "Orvast",  "Fenlow",   "Mostel",    "Vorrit",  "Sennit",   "Haldune", "Arvenna", "Dorlen",  "Velkan",
      "Pellard", "Zandovar", "Ilvanne",   "Torvish", "Yarrowen", "Ebrath",  "Kyrel",   "Nalveth", "Rhoswen",
      "Common",  "Vehicles", "Figurines", "Actors",  "Basic",    "Plain",   "Moon",    "Toy",     "Test7",
      "Test8",   "Test9",    "Test1",     "Test2",   "Test3",    "Test1",   "Test2",   "Test3",   "_Unassigned" }
};

CMwId GetCollectionId(EGameCollection collection); // unassigned for an unknown one
EGameCollection GetCollectionIndex(CMwId id);
const char* GetCollectionName(CMwId id); // the name that users see
// `name` must be exactly the name that users see. Returns an unassigned id if no collection has this name.
CMwId FindCollectionIdByName(std::string_view name);
CMwId FindCollectionIdOfFolder(std::u16string_view name); // like FindCollectionIdByName, but ignores case
