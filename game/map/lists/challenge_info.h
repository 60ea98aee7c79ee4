#pragma once

#include "core/gm/gm.h"
#include "game/author_info.h"
#include "game/files/game_fid.h"
#include "game/map/document/challenge_parameters.h"
#include "game/map/document/map_kinds.h"
#include "game/scores/map_score.h"

#include <optional>

class CGameChallengeScores;
class CPlugFileImg;

bool IsMapFile(CSystemFid& fid); // also false for a file that was deleted while its map is open

// A map's file in the lists of the game: what its header says, and what the player has reached on it.
class CGameCtnChallengeInfo : public CGameFid, public SMedalTimes {
    MW_CLASS(CGameCtnChallengeInfo, CGameFid)

    CMwId* GetIdPtr() override { return &MapIdent.Id; }

    bool HasUid(std::string_view uid) const { return MapIdent.Id.GetText() == uid; }

    void ReadFromFid(CSystemFid& fid);
    void SetFid(CSystemFid* fid);
    bool IsFileGone() const;      // the map had a file, but that is gone, or is no map any more
    bool IsFileUnchanged() const; // the file has not changed since it was read
    // Tells whether this map was read from the file of `moved`, which now lies elsewhere.
    bool IsMovedFrom(const CGameCtnChallengeInfo& moved) const
    {
        return moved.m_FileStamp == m_FileStamp && moved.IsFileGone();
    }
    // Marks a finished map as one of a campaign; `isInternal` tells whether it came with the game. ReadFromFid keeps
    // this mark.
    void SetCampaignKind(bool isInternal);
    void ResetCampaignKind();               // sets Kind back to what the file says
    CMwNodRef<CPlugFileImg> GetThumbnail(); // the picture beside the file, or else the one in it; null for none
    const CFastStringInt& GetComments() const;
    CSystemFid* GetSideImageFid() const;

    bool IsRaceMapType() const { return ::IsRaceMapType(MapType); }
    EMapTypeCode GetMapTypeCode() const { return IsRaceMapType() ? EMapTypeCode::Race : EMapTypeCode::Script; }
    u32 GetScoreKind() const { return MapTypeCodeToScoreKind(GetMapTypeCode()); }
    EMedal GetMedalForTime(u32 time) const;
    u32 GetNextMedalTime(EMedal medal) const; // the time of the next medal; after the last one, the player's best time

    // Results: the player's own, those that the master server knows, and the best of each player on this machine.
    void SetPlayerRecord(const SGamePlayerMapScore* record); // null if the player has none
    void SetFromScoreRecord(const SGamePlayerMapScore& record);
    // `FormerSkillPoints` and `SkillPoints` are the former and the present skill points of the player on the map.
    // FormerPlace and Place are the player's ranks.
    struct SRanking {
        u32 FormerSkillPoints = kNoScore, FormerPlace = kNoScore, Record = kNoScore, SkillPoints = kNoScore,
            Place = kNoScore;
    };
    EMedal SetOfficialRanking(const SRanking& ranking);
    void SetOfficialRecord(u32 record);
    void UpdateOfficialMedal();
    u32 GetSkillLevel() const;         // 0 to 12, by the player's skill points
    u32 GetLastSkillPointGain() const; // how many skill points the last ranking has added
    // `profile` is the name of the player's profile. It is empty for the author's time, because somebody else may have
    // a profile with the name of the author's login.
    void AddSoloScore(const CFastStringInt& name, u32 time, const CFastString& profile);
    void ReleaseScores() { SoloScores.clear(); }
    void SetIdent(const SGameCtnIdentifier& ident); // drops the results if `ident` is another map's
    void SetGeneralOfficialScores(CGameChallengeScores* scores);

    SGameCtnIdentifier MapIdent, DecorationIdent;
    SGameCtnAuthorInfo Author;
    CMwId TitleId;
    CFastStringInt MapType, MapStyle;
    bool Unlocked = true;
    u32 AuthorScore = 0;
    bool LapRace = false;
    EMapKind Kind = EMapKind::InProgress;
    u32 CopperPrice = 1;
    bool HasOldLightMap = false;
    std::array<u32, 4> PackMask = {};
    bool CreatedWithEditorSimple = false;
    GmVec2 MapCoordOrigin, MapCoordTarget;

    EMedal Medal = EMedal::None;
    u32 BestTime = kNoScore;
    u32 OfficialRecordExtra = kNoScore, OfficialBestRecord = kNoScore, OfficialPrevBestRecord = kNoScore;
    EMedal OfficialMedal = EMedal::None;
    u32 OfficialSkillMedal = 0;
    // The player's former skill points on the map, and the present ones, although the names speak of ranks.
    u32 OfficialRank = kNoScore, OfficialRankCount = kNoScore;
    // The player's former rank on the map, and the present one.
    u32 OfficialSecondRank = kNoScore, OfficialSecondRankCount = kNoScore;
    SPackedDateTime OfficialRankingDate, OfficialRecordDate;
    CFastBuffer<CMwNodRef<CGameHighScore>> SoloScores; // the best first
    CMwNodRef<CGameChallengeScores> GeneralOfficialScores;

private:
    CFastString GetCollectionName() const;
    CFastStringInt GetNameForUi() const;
    CFastString GetCopperString() const;

    bool m_HadFile = false;
    // The comments are only read when needed, because the file holds them together with the map's picture.
    mutable std::optional<CFastStringInt> m_Comments;
    std::pair<u64, u64> m_FileStamp{ ~0ull, 0 }; // size of the file that was read, and when it was last written
};
