#pragma once

#include "core/id.h"

// The collections that the game knows, each a world with its own blocks, by their places in the table of names.
// Members show them as a choice of those names.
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
const char* GetCollectionName(CMwId id);                  // for users
CMwId FindCollectionIdByName(std::string_view name);      // by the name for users, exactly; else unassigned
CMwId FindCollectionIdOfFolder(std::u16string_view name); // likewise, in any case
