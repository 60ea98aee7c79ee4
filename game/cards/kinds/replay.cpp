/*
 * Defines three cards that present a recorded run as a name and a time: for a ghost, for an old
 * kind of ghost info, and for a replay's record info. They share one child table, so each class
 * table has to offer members called StrName and Time. The getters read the displayed object at
 * each call and fall back to an empty name and kNoScore on an empty card.
 */
#include "core/chunk_rows.h"
#include "game/cards/card.h"
#include "game/map/lists/replay_record_info.h"
#include "game/replays/race_ghost.h"
#include "game/scores/high_score.h"
#include "system/fids.h"

// Recorded runs: a name and a time.

class CGameControlCardCtnGhost : public CGameCardOf<CGameCtnGhost> {
    MW_CLASS(CGameControlCardCtnGhost, CGameControlCard)

    CGameControlCardCtnGhost();

private:
    CFastStringInt GetName() const { return GetDisplayed() ? GetDisplayed()->Driver.Nickname : u""; }
    u32 GetRaceTime() const { return GetDisplayed() ? GetDisplayed()->Result.RaceTime : kNoScore; }
};

// A card for ghosts of a class that no longer exists. The card shows no name and no time.
class CGameControlCardCtnGhostInfo : public CGameControlCard {
    MW_CLASS(CGameControlCardCtnGhostInfo, CGameControlCard)

    CGameControlCardCtnGhostInfo();

private:
    CFastStringInt GetName() const { return {}; }
    u32 GetRaceTime() const { return kNoScore; }
};

// Unlike the ghost cards, this one can choose between two names and takes over the selected state
// of its replay.
class CGameControlCardCtnReplayRecordInfo : public CGameCardOf<CGameCtnReplayRecordInfo> {
    MW_CLASS(CGameControlCardCtnReplayRecordInfo, CGameControlCard)

    CGameControlCardCtnReplayRecordInfo();

protected:
    void UpdateFromDisplayedNod() override;

private:
    CFastStringInt GetName() const;
    u32 GetBestTime() const { return GetDisplayed() ? GetDisplayed()->Summary.BestTime : kNoScore; }

    bool ShortName = false; // shows the player's nickname instead of the replay's name
};

MW_CLASS_TABLE(CGameControlCardCtnGhost) = {
    .ClassId = 0x030D9000,
    .Factory = MwNew<CGameControlCardCtnGhost>,
    .Members = {
        SHOWS_BY(StrName, GetName),
        SHOWS_BY(Time, GetRaceTime),
    },
};

MW_CLASS_TABLE(CGameControlCardCtnGhostInfo) = {
    .ClassId = 0x030DA000,
    .Factory = MwNew<CGameControlCardCtnGhostInfo>,
    .Members = {
        SHOWS_BY(StrName, GetName),
        SHOWS_BY(Time, GetRaceTime),
    },
};

// ShortName is stored in chunk 0x000, so the choice of name is saved together with the card.
MW_CLASS_TABLE(CGameControlCardCtnReplayRecordInfo) = {
    .ClassId = 0x030C8000,
    .Factory = MwNew<CGameControlCardCtnReplayRecordInfo>,
    .Members = {
        SHOWS_BY(StrName, GetName),
        SHOWS_BY(Time, GetBestTime),
        FIELD(ShortName),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.ShortName)},
    },
};

static constexpr SGameCardChild kRunChilds[] = {
    { "EntryName", "StrName" },
    { "EntryTime", "Time" },
};
static constexpr u32 kOldGhostInfo = 0x03091000;
CGameControlCardCtnGhost::CGameControlCardCtnGhost() : CGameCardOf(kRunChilds) {}
// The old class has no C++ type that CGameCardOf could take, so this card derives from
// CGameControlCard directly and passes the class id as a number.
CGameControlCardCtnGhostInfo::CGameControlCardCtnGhostInfo() : CGameControlCard(kOldGhostInfo, kRunChilds) {}
CGameControlCardCtnReplayRecordInfo::CGameControlCardCtnReplayRecordInfo() : CGameCardOf(kRunChilds) {}

void CGameControlCardCtnReplayRecordInfo::UpdateFromDisplayedNod()
{
    CGameControlCard::UpdateFromDisplayedNod();
    // The selection is kept in the record info and copied to the card at each update. An empty
    // card keeps the selected state it had.
    if (GetDisplayed()) SetCardSelected(GetDisplayed()->Selected);
}

CFastStringInt CGameControlCardCtnReplayRecordInfo::GetName() const
{
    const CGameCtnReplayRecordInfo* const replay = GetDisplayed();
    if (!replay) return {};
    // With ShortName set, a replay "Run1" driven by "Ann" is shown as "Ann", otherwise as "Run1".
    return ShortName ? replay->Summary.PlayerNickname : replay->Name;
}
