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

bool IsMapFile(CSystemFid& fid); // false also for what is not there, even if it is open

// A map's file in the lists of the game: what its header says, and what the player has reached on it.
class CGameCtnChallengeInfo : public CGameFid, public SMedalTimes {
    MW_CLASS(CGameCtnChallengeInfo, CGameFid)

    CMwId* GetIdPtr() override { return &MapIdent.Id; }

    bool HasUid(std::string_view uid) const { return MapIdent.Id.GetText() == uid; } // as texts name it

    void ReadFromFid(CSystemFid& fid);
    void SetFid(CSystemFid* fid);
    bool IsFileGone() const;                // it had one, and no map is there now
    bool IsAsInFile() const;                // that has not changed since it was read
    void SetCampaignKind(bool isInternal);  // of a campaign's map, for as long as it is one
    void LeaveCampaign();                   // it is again what its file says
    CMwNodRef<CPlugFileImg> GetThumbnail(); // the picture beside the file, or else the one in it; null for none
    const CFastStringInt& GetComments() const;
    CSystemFid* GetSideImageFid() const;

    bool IsRaceMapType() const { return ::IsRaceMapType(MapType); }
    EMapTypeCode GetMapTypeCode() const { return IsRaceMapType() ? EMapTypeCode::Race : EMapTypeCode::Script; }
    u32 GetScoreKind() const { return MapTypeCodeToScoreKind(GetMapTypeCode()); }
    EMedal GetMedalForTime(u32 time) const;
    u32 GetNextMedalTime(EMedal medal) const; // that is to be beaten next

    // The player's results: his own, those that the master server knows, and the best of all players here.
    void SetPlayerRecord(const SGamePlayerMapScore* record); // null: he has none
    void SetFromScoreRecord(const SGamePlayerMapScore& record);
    struct SRanking {
        u32 Rank = kNoScore, SecondRank = kNoScore, Record = kNoScore, Count = kNoScore, SecondCount = kNoScore;
    };
    EMedal SetOfficialRanking(const SRanking& ranking);
    void SetOfficialRecord(u32 record);
    void UpdateOfficialMedal();
    u32 GetSkillLevel() const;            // 0 to 12, by his skill points
    u32 GetOfficialPlayersBehind() const; // the points that he has gained
    void AddSoloScore(const CFastStringInt& name, u32 time, const CFastString& login);
    void ReleaseScores() { SoloScores.clear(); }
    void SetIdent(const SGameCtnIdentifier& ident); // the results on another map were none on this one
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
    u32 OfficialRank = kNoScore, OfficialRankCount = kNoScore;             // his skill points, the former ones first
    u32 OfficialSecondRank = kNoScore, OfficialSecondRankCount = kNoScore; // likewise his place
    SPackedDateTime OfficialRankingDate, OfficialRecordDate;
    CFastBuffer<CMwNodRef<CGameHighScore>> SoloScores; // the best first
    CMwNodRef<CGameChallengeScores> GeneralOfficialScores;

private:
    CFastString GetCollectionName() const;
    CFastStringInt GetNameForUi() const;
    CFastString GetCopperString() const;

    bool m_HadFile = false;
    mutable std::optional<CFastStringInt> m_Comments; // once somebody has asked: they lie beside the picture
    std::pair<u64, u64> m_FileStamp{ ~0ull, 0 };      // of the file that was read
};
