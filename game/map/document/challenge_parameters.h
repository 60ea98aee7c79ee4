#pragma once

#include "core/nod.h"
#include "core/text/text.h"
#include "game/map/medals.h"

// What a map asks of its players: its type, and the results that earn medals.
class CGameCtnChallengeParameters : public CMwNod, public SMedalTimes {
    MW_CLASS(CGameCtnChallengeParameters, CMwNod)

    CGameCtnChallengeParameters() : SMedalTimes{ kNone, kNone, kNone, kNone } {}

    // What earns medals: a short time (in ms), few respawns, or many points.
    enum class EScoring { Race, Platform, Stunts };

    void SetAuthorResult(u32 time, u32 score, EScoring scoring = EScoring::Race); // also computes the medals
    void ComputeMedals(EScoring scoring);
    void ResetGoldSilverBronzeStunts() { ComputeMedals(EScoring::Stunts); }

    // The setters of medals change nothing if a medal would be harder to get than the next better one, or if there is
    // no author's time. SetGoldTime, SetSilverTime and SetBronzeTime then return false.
    bool SetGoldTime(u32 value, EScoring scoring) { return SetMedal(0, value, scoring); }
    bool SetSilverTime(u32 value, EScoring scoring) { return SetMedal(1, value, scoring); }
    bool SetBronzeTime(u32 value, EScoring scoring) { return SetMedal(2, value, scoring); }
    void TryRaceGoldTime(u32 value) { SetGoldTime(value, EScoring::Race); }
    void TryRaceSilverTime(u32 value) { SetSilverTime(value, EScoring::Race); }
    void TryRaceBronzeTime(u32 value) { SetBronzeTime(value, EScoring::Race); }

    u32 TimeLimit = 60000;
    u32 AuthorScore = 0;
    bool IsValidatedForScriptModes = false;
    CFastStringInt MapType, MapStyle; // names of scripts, without their ending
    CFastString Tip;
    CMwNodRef<CGameCtnGhost> RaceValidateGhost; // files no longer hold it

private:
    bool SetMedal(u32 place, u32 value, EScoring scoring);
    void ArchiveTimesAndTip(CClassicArchive& archive);
    void ArchiveTypes(CClassicArchive& archive);
};

bool IsRaceMapType(std::u16string_view type);
// Takes the ending off a script's file name.
void DropScriptEnding(CFastStringInt& name);
