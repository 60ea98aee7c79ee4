/*
 * Turns version numbers, race times and replays into text for people and for file names.
 * BuildReplayName joins prefix, date, map, player and time in that order, then shortens the map
 * and the player until the name fits.
 */
#include "game/replays/replay_names.h"

#include "core/text/format.h"
#include "game/map/document/challenge.h"
#include "game/replays/replay_record.h"
#include "plug/font/text_state.h"
#include "system/packed_date_time.h"
#include "system/paths.h"

#include <algorithm>

// Names a version: 5 is "SKr.5", and 10004 is "QORr.5". Versions above 9999 belong to another family of programs.
CFastString FormatReplayVersion(u32 version)
{
    constexpr u32 kBetween = 9999;
    if (version == 0 || version == kBetween || s32(version) < 0) return "Unknown";
    return version < kBetween ? Format("SKr.%u", version) : Format("QORr.%u", version - kBetween);
}

bool IsPlayableReplayFormat(u32 version, CMwId collection)
{
    // Some environments changed after version 2, so replays up to that version cannot be played in them.
    static const CMwId kChanged[] = { CMwId("Vorrit"), CMwId("Sennit"), CMwId("Haldune") };
    if (version == 0 || version > CGameCtnGhost::kCurrentFormat) return false;
    // In the listed environments version 3 is the first that passes; elsewhere version 1 does.
    return version > 2 || std::ranges::find(kChanged, collection) == std::end(kChanged);
}

static CFastString FormatRaceTime(u32 time)
{
    // Widening to 64 bits before taking the absolute value keeps the lowest s32 from overflowing.
    // A time of 83456 ms gives 8345 hundredths, shown as (01'23''45).
    const u32 hundredths = u32(std::abs(s64(s32(time)))) / 10;
    return Format("(%.2u'%.2u''%.2u)", hundredths / 6000, hundredths / 100 % 60, hundredths % 100);
}

CFastStringInt BuildReplayName(const CGameCtnReplayRecord& replay, const SReplayNameParts& parts)
{
    const CGameCtnChallenge* const map = replay.GetChallenge();
    if (!map) return {};
    const CGameCtnGhost* const best = replay.GetBestGhost();
    CFastStringInt name = parts.Prefix;
    // Without a best ghost there is no time or player to tell names apart, so the date is put in
    // even if nobody asked for it.
    if (parts.WithDate || !best) {
        SPackedDateTime now;
        SetPackedTimeLocalNow(now);
        name += WidenLatin1(FormatPackedTimeSeparated(now, "-") + "_");
    }
    const bool hasPlayer = best && parts.WithPlayerName;
    const CFastStringInt between = hasPlayer && parts.WithMapName ? u"_" : u"";
    const CFastStringInt time =
        best ? WidenLatin1(FormatRaceTime(replay.GetBestTimeAndRespawns().Time)) : CFastStringInt();
    CFastStringInt mapName = parts.WithMapName ? StripStyleCodes(map->MapName) : CFastStringInt();
    CFastStringInt player = hasPlayer ? StripStyleCodes(best->Driver.Nickname) : CFastStringInt();
    // Builds the name afresh at each call, because the loop below keeps shortening its parts.
    const auto build = [&] { return PathSanitize(name + mapName + between + player + time, 0); };
    // The name of a file can have at most 255 bytes, with its ending.
    constexpr size_t kMax = 255 - std::string_view(".Replay.Kvz").size();
    // Measured in UTF-8, where one letter can take several bytes. The ending has 11, which leaves
    // 244. The map's name is used up before the player's is touched, and the loop ends once both
    // are empty, even if a long prefix is still over the limit.
    while (ToUtf8(build()).size() > kMax && !(mapName.empty() && player.empty()))
        (mapName.empty() ? player : mapName).pop_back();
    return build();
}
