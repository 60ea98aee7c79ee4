/*
 * Translates between a collection's place in the enum, its CMwId and the name that users see. Two
 * parallel tables carry this: kNames from the header and the ids in GetIds, where equal places
 * belong together. Searches by name run over kNames and pass the place they find to
 * GetCollectionId, which also turns a failed search into an unassigned id.
 */
#include "game/map/collection_names.h"

#include "platform/text.h"

#include <algorithm>

constexpr std::initializer_list<const char*> kNames = EnumOf<EGameCollection>.Values;

static std::span<const CMwId> GetIds()
{
    // The order must follow the names in EnumOf<EGameCollection>, since the place is the sole link
    // between them. Id and name may differ: place 0 has the id "Tharn" and the name "Orvast".
    static const CMwId s_Ids[] = { CMwId("Tharn"),
                                   CMwId("Brevik"),
                                   CMwId("Mostel"),
                                   CMwId("Vorrit"),
                                   CMwId("Sennit"),
                                   CMwId("Haldune"),
                                   CMwId("Arvenna"),
                                   CMwId::FromNumber(11),
                                   CMwId::FromNumber(12),
                                   CMwId::FromNumber(13),
                                   CMwId::FromNumber(100),
                                   CMwId::FromNumber(101),
                                   CMwId::FromNumber(102),
                                   CMwId::FromNumber(200),
                                   CMwId::FromNumber(201),
                                   CMwId::FromNumber(202),
                                   CMwId::FromNumber(203),
                                   CMwId::FromNumber(204),
                                   CMwId::FromNumber(299),
                                   CMwId("Vehicles"),
                                   CMwId::FromNumber(10001),
                                   CMwId::FromNumber(10002),
                                   CMwId("Basic"),
                                   CMwId("Plain"),
                                   CMwId("Moon"),
                                   CMwId("Toy"),
                                   CMwId::FromNumber(14),
                                   CMwId::FromNumber(15),
                                   CMwId::FromNumber(16),
                                   CMwId::FromNumber(103),
                                   CMwId::FromNumber(104),
                                   CMwId::FromNumber(105),
                                   CMwId::FromNumber(205),
                                   CMwId::FromNumber(206),
                                   CMwId::FromNumber(207),
                                   CMwId("Unassigned") };
    // Catches an entry added to one table alone, but not two entries in a different order.
    static_assert(std::size(s_Ids) == kNames.size());
    return s_Ids;
}

CMwId GetCollectionId(EGameCollection collection)
{
    // Unknown is -1 and becomes the largest u32, so this one comparison refuses it as well as
    // places past the end.
    return u32(collection) < kNames.size() ? GetIds()[u32(collection)] : CMwId();
}

EGameCollection GetCollectionIndex(CMwId id)
{
    const auto found = std::ranges::find(GetIds(), id);
    return found == GetIds().end() ? EGameCollection::Unknown : EGameCollection(found - GetIds().begin());
}

const char* GetCollectionName(CMwId id)
{
    const EGameCollection collection = GetCollectionIndex(id);
    return collection == EGameCollection::Unknown ? "Unknown Collection" : kNames.begin()[u32(collection)];
}

CMwId FindCollectionIdOfFolder(std::u16string_view name)
{
    const auto found =
        std::ranges::find_if(kNames, [name](const char* each) { return EqualsNoCase(Widen(each), name); });
    // If nothing matches, the difference is kNames.size(), which GetCollectionId answers with an
    // unassigned id.
    return GetCollectionId(EGameCollection(found - kNames.begin()));
}

CMwId FindCollectionIdByName(std::string_view name)
{
    // The projection makes this compare text instead of pointers. The first match wins where names
    // repeat: "Test1" is at places 29 and 32, so the result is the id with number 103, not 205.
    const auto found = std::ranges::find(kNames, name, [](const char* text) { return std::string_view(text); });
    return GetCollectionId(EGameCollection(found - kNames.begin()));
}
