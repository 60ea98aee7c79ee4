/*
 * Stores what a map asks of its players, and works out the medals from the author's result. The
 * chunk table names what is read and written under each id: read-only chunks serve old files,
 * while saved ones also make up new files. `SetAuthorResult` stores the result first, because
 * `ComputeMedals` derives the medals from these members. `SetMedal` later changes a single medal,
 * if it stays in order with the author's result and the other medals.
 */
#include "game/map/document/challenge_parameters.h"

#include "core/chunk_rows.h"
#include "core/skip_nod_list.h"
#include "platform/text.h"
#include "system/paths.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameCtnChallengeParameters) = {
    .ClassId = 0x0305B000,
    .Factory = MwNew<CGameCtnChallengeParameters>,
    .Members = {
        FIELD(AuthorScore),
        FIELD(AuthorTime),
        FIELD(GoldTime, SET(TryRaceGoldTime)),
        FIELD(SilverTime, SET(TryRaceSilverTime)),
        FIELD(BronzeTime, SET(TryRaceBronzeTime)),
        ACTION(ResetGoldSilverBronzeStunts),
        FIELD(MapType),
        FIELD(MapStyle),
        FIELD_AS(Type, MapType),
        FIELD_AS(Style, MapStyle),
        FIELD(Tip),
        NODE(RaceValidateGhost, CGameCtnGhost),
        FIELD(IsValidatedForScriptModes),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(std::array<u32, 8>())},
        {0x001, kSaved, STORES(it.Tip, it.Tip, it.Tip, it.Tip)}, // older programs stored a tip for each medal
        {0x002, kReadOnly, STORES(std::array<u32, 3>(), OldReals<3>(), std::array<u32, 10>())},
        {0x003, kReadOnly, STORES(u32(), float(), std::array<u32, 4>())},
        {0x004, kSaved, STORES(it.BronzeTime, it.SilverTime, it.GoldTime, it.AuthorTime, u32())},
        {0x005, kReadOnly, STORES(std::array<u32, 3>())},
        {0x006, kReadOnly, RUNS(CFastBuffer<u32> unused; archive.DoArray(&unused))},
        {0x007, kReadOnly, STORES(it.TimeLimit)},
        {0x008, kSaved, STORES(it.TimeLimit, it.AuthorScore)},
        {0x009, kReadOnly, RUNS(it.ArchiveTimesAndTip(archive))},
        {0x00A, kSaved | kSkippable, RUNS(it.ArchiveTimesAndTip(archive))},
        {0x00B, kReadOnly, RUNS(DoUnusedNodList(archive))},
        {0x00C, kReadOnly, VERSIONED(0, DoFields(archive, it.MapType, it.MapStyle))},
        {0x00D, kSaved, RUNS(DoUnusedNods(archive, 1))}, // the ghost that validated the map, which files no longer hold
        {0x00E, kSaved | kSkippable, RUNS(it.ArchiveTypes(archive))},
    },
};
// clang-format on

void CGameCtnChallengeParameters::ArchiveTimesAndTip(CClassicArchive& archive)
{
    // The order of the fields is their order in the file. Chunks 0x009 and 0x00A share it, so a
    // change here breaks old and new files alike.
    DoFields(archive, Tip, BronzeTime, SilverTime, GoldTime, AuthorTime, TimeLimit, AuthorScore);
}

// Expects a name without its script ending: "race" matches, "Race.Script.txt" does not.
bool IsRaceMapType(std::u16string_view type)
{
    return EqualsNoCase(type, u"Skarnvelde\\Race") || EqualsNoCase(type, u"Race");
}

void DropScriptEnding(CFastStringInt& name)
{
    constexpr std::string_view kEnding = ".Script.txt";
    // The ending is 11 characters long, so "Race.Script.txt" becomes "Race". A name without the
    // ending stays as it is.
    if (StringIntEndsWithNoCase(name, kEnding)) name.resize(name.size() - kEnding.size());
}

void CGameCtnChallengeParameters::ArchiveTypes(CClassicArchive& archive)
{
    const auto dropEndings = [&] { DropScriptEnding(MapType), DropScriptEnding(MapStyle); };
    // Before writing, the endings go so that the file does not get them. This changes the members
    // of the saved object too. The second call below is for reading, since a file may hold names
    // with endings.
    if (archive.IsWriting) dropEndings();
    DoFields(archive, MapType, MapStyle, IsValidatedForScriptModes);
    dropEndings();
}

void CGameCtnChallengeParameters::SetAuthorResult(u32 time, u32 score, EScoring scoring)
{
    AuthorTime = time;
    AuthorScore = score;
    ComputeMedals(scoring);
    // An absent score becomes the worst possible one, but not before the medals were computed from
    // the given value.
    if (AuthorScore == kNone) AuthorScore = scoring == EScoring::Platform ? kTooManyRespawns : 0;
}

void CGameCtnChallengeParameters::ComputeMedals(EScoring scoring)
{
    // Without an author's time the three medals get the same value: none for races, the limit of
    // respawns for Platform, 0 points for Stunts.
    if (AuthorTime == kNone) {
        GoldTime = scoring == EScoring::Race ? kNone : scoring == EScoring::Platform ? kTooManyRespawns : 0;
        SilverTime = BronzeTime = GoldTime;
        return;
    }
    // Multiplying in 64 bits and capping below `kNoResult` keeps a huge time from wrapping round
    // or turning into one of the special values.
    const auto result = [](u64 value) { return u32(std::min<u64>(value, kNoResult - 1)); };
    const auto share = [&](u32 percent) {
        // Rounds down to tens: 85% of 1234 is 1234 * 85 / 1000 * 10 = 1040.
        if (scoring == EScoring::Stunts) return result(u64(AuthorScore) * percent / 1000 * 10);
        // 106% of 45678 is 48418, cut to 48000, plus 1000 gives 49000. A share that is already a
        // whole second moves up as well: 150% of 12000 is 18000 and gives 19000.
        return result(u64(AuthorTime) * percent / 100 / 1000 * 1000 + 1000); // the next whole second
    };
    switch (scoring) {
    case EScoring::Race:
        GoldTime = share(106);
        SilverTime = share(120);
        BronzeTime = share(150);
        break;
    case EScoring::Platform:
        GoldTime = AuthorScore;
        SilverTime = result(u64(AuthorScore) + 3);
        BronzeTime = result(u64(AuthorScore) + 10);
        break;
    case EScoring::Stunts:
        GoldTime = share(85);
        SilverTime = share(60);
        BronzeTime = share(37);
        break;
    }
}

// `place` is 0 for gold, 1 for silver and 2 for bronze. Nothing is written until all comparisons
// have passed.
bool CGameCtnChallengeParameters::SetMedal(u32 place, u32 value, EScoring scoring)
{
    if (AuthorTime == kNone) return false;
    // Equal values count as being in order, so two medals may share a value.
    const auto isInOrder = [&](u32 better, u32 worse) {
        return scoring == EScoring::Stunts ? better >= worse : better <= worse;
    };
    if (!isInOrder(scoring == EScoring::Race ? AuthorTime : AuthorScore, value)) return false;
    u32* const medals[] = { &GoldTime, &SilverTime, &BronzeTime };
    for (u32 i = 0; i < std::size(medals); ++i) {
        // The old value of the medal itself is no limit, nor is a medal that is not set.
        if (i == place || *medals[i] == kNone) continue;
        // With medals of 49000, 55000 and 69000, a gold of 56000 fails here because silver would
        // be easier to miss than gold.
        if (!(i < place ? isInOrder(*medals[i], value) : isInOrder(value, *medals[i]))) return false;
    }
    *medals[place] = value;
    return true;
}
