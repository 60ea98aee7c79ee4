/*
 * Converts pack masks to names and back by searching one table from its start, so the order of the
 * rows matters. A round trip may add packs: 0x3 becomes "Ulvestra", which reads as 0x7.
 */
#include "game/session/rounds/pack_mask.h"

#include <algorithm>
#include <charconv>

// Single packs precede the larger sets, or 0x1 would be named "Ulvestra". Of the two rows with
// 0x40, a mask finds "Arvenna"; "Ostrel" only serves the search by name.
static constexpr struct SPackSet {
    u32 Mask;
    const char* Name;
} kPackSets[] = {
    { 0x1, "Brevik" },        { 0x2, "Tharn" },         { 0x4, "Mostel" },      { 0x8, "Vorrit" },
    { 0x10, "Haldune" },      { 0x20, "Sennit" },       { 0x40, "Arvenna" },    { 0x80, "Dorlen" },
    { 0x100, "Velkan" },      { 0x200, "Pellard" },     { 0x1000, "Yarrowen" }, { 0x2000, "Ebrath" },
    { 0x4000, "Kyrel" },      { 0x8000, "Nalveth" },    { 0x10000, "Rhoswen" }, { 0x100000, "Ilvanne" },
    { 0x200000, "Zandovar" }, { 0x400000, "Wendrick" }, { 0x7, "Ulvestra" },    { 0x38, "Calloran" },
    { 0x40, "Ostrel" },       { 0x7F, "Halvory" }, // "Halvory" is also the name of masks that fit into no set
};

const char* PackMaskNameFromMask(const SPackMask& mask)
{
    const bool hasMore = mask[1] != 0 || mask[2] != 0 || mask[3] != 0;
    // An empty mask fits the first row; 0x48 fits none before 0x7F.
    const auto* const found =
        std::ranges::find_if(kPackSets, [&](const SPackSet& set) { return !hasMore && (mask[0] & ~set.Mask) == 0; });
    return found == std::end(kPackSets) ? std::prev(found)->Name : found->Name;
}

SPackMask PackMaskFromName(std::string_view name)
{
    if (EqualsNoCase(name.substr(0, 2), "0x")) {
        u32 mask = 0;
        // `from_chars` accepts no "0x" itself. Trailing characters or a value above 32 bits lead
        // to the name search below.
        const auto [end, error] = std::from_chars(name.data() + 2, name.data() + name.size(), mask, 16);
        if (error == std::errc() && end == name.data() + name.size()) return { mask };
    }
    const auto* const found =
        std::ranges::find_if(kPackSets, [&](const SPackSet& set) { return EqualsNoCase(set.Name, name); });
    return { found == std::end(kPackSets) ? 0 : found->Mask };
}
