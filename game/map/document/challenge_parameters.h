#pragma once

#include "core/nod.h"
#include "core/text/text.h"

enum class EMedal : u32 { None, Finished, Bronze, Silver, Gold, Author };
template <>
inline constexpr SMwEnum EnumOf<EMedal> = { "", { "None", "Finished", "Bronze", "Silver", "Gold", "Author" } };

// What a map asks of its players: its type, and the results that earn medals.
class CGameCtnChallengeParameters : public CMwNod {
    MW_CLASS(CGameCtnChallengeParameters, CMwNod)

    static constexpr u32 kNone = 0xFFFFFFFF;     // no such medal, no result
    static constexpr u32 kNoResult = 0xFFFFFFFE; // means the same for results

    // What counts: the time in ms, how seldom a player begins anew, or points.
    enum class EScoring { Race, Platform, Stunts };

    void SetAuthorResult(u32 time, u32 score, EScoring scoring = EScoring::Race); // also computes the medals
    void ComputeMedals(EScoring scoring);
    void ResetGoldSilverBronzeStunts() { ComputeMedals(EScoring::Stunts); }

    // False, and nothing changes, when a medal would be harder to get than the next better one.
    bool SetGoldTime(u32 value, EScoring scoring) { return SetMedal(0, value, scoring); }
    bool SetSilverTime(u32 value, EScoring scoring) { return SetMedal(1, value, scoring); }
    bool SetBronzeTime(u32 value, EScoring scoring) { return SetMedal(2, value, scoring); }
    void TryRaceGoldTime(u32 value) { SetGoldTime(value, EScoring::Race); }
    void TryRaceSilverTime(u32 value) { SetSilverTime(value, EScoring::Race); }
    void TryRaceBronzeTime(u32 value) { SetBronzeTime(value, EScoring::Race); }

    u32 BronzeTime = kNone, SilverTime = kNone, GoldTime = kNone, AuthorTime = kNone;
    u32 TimeLimit = 60000;
    u32 AuthorScore = 0;
    bool IsValidatedForScriptModes = false;
    CFastStringInt MapType, MapStyle; // names of scripts, without their ending
    CFastString Tip;
    CMwNodRef<CGameCtnGhost> RaceValidateGhost; // files no longer hold it

private:
    bool SetMedal(u32 place, u32 value, EScoring scoring);
    void ArchiveSettings(CClassicArchive& archive);
    void ArchiveTypes(CClassicArchive& archive);
};

EMedal GetRaceMedal(u32 time, u32 bronze, u32 silver, u32 gold, u32 author);
EMedal GetPlatformMedal(u32 respawns, u32 bronze, u32 silver, u32 gold);
EMedal GetStuntsMedal(u32 score, u32 bronze, u32 silver, u32 gold, u32 author);

bool IsRaceMapType(std::u16string_view type);
// Takes the ending off a script's file name.
void DropScriptEnding(CFastStringInt& name);
