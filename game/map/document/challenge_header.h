#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/text/text.h"
#include "game/identifier.h"
#include "game/map/document/map_kinds.h"
#include "game/map/medals.h"

// What the header of a map's file tells to lists and menus, which do not load the map.

// The header of a map's file says which version the map has. This is the newest version that this program can load.
// Older versions have lower numbers, and can be loaded, too.
constexpr u32 kNewestMapFamily = 6;

struct SGameCtnChallengeSummary : SMedalTimes {
    SGameCtnChallengeSummary() = default;
    explicit SGameCtnChallengeSummary(const CGameCtnChallenge& map);
    void Archive(CClassicArchive& archive);

    SGameCtnIdentifier IdentifierOfOldFiles;
    CFastStringInt MapNameOfOldFiles;
    bool NeedUnlock = false;
    u8 Kind = u8(EMapKind::InProgress);
    u32 CopperPrice = 1;
    bool IsLapRace = false;
    EMapTypeCode MapTypeCode = EMapTypeCode::Race;
    u32 AuthorScore = 0;
    bool CreatedWithEditorSimple = false;
    u32 NbCheckpoints = 0; // of one lap, including the finish
    u32 NbLaps = 0;
};

struct SGameCtnChallengeDescription {
    SGameCtnChallengeDescription() = default;
    explicit SGameCtnChallengeDescription(CGameCtnChallenge& map); // also updates the Kind of `map`
    void Archive(CClassicArchive& archive);

    SGameCtnIdentifier Identifier;
    CFastStringInt MapName;
    u8 Kind = 0;
    SGameCtnIdentifier DecorationIdentifier;
    GmVec2 MapCoordOrigin, MapCoordTarget;
    std::array<u32, 4> PackMask = {};
    CFastStringInt MapType, MapStyle;
    u64 LightMapKey = ~0ull;
    u8 LightMapVersion = 0;
    CMwId TitleId;
};

struct SGameCtnChallengeThumbnail {
    void Archive(CClassicArchive& archive);

    CFastBuffer<u8> Jpeg;
    CFastStringInt Comments;
};
// Writes the map's picture and comments. Leaves the picture out if the header has no room for it.
void WriteMapThumbnail(CGameCtnChallenge& map, CClassicArchive& archive);

CFastString MakeMapXmlSummary(CGameCtnChallenge& map);
