#pragma once

#include "control/lists/list_item.h"
#include "core/buffer.h"
#include "game/cards/kinds/league.h"
#include "game/map/lists/challenge_info.h"
#include "game/scores/known_scores.h"

class CGamePlayerProfileChunk_AccountSettings;

// Shows a map or a folder of maps: what it is, what the player has reached on it, and the records of the map. The page
// with the card chooses the league whose records are shown, and may let the player choose another one.
class CGameControlCardCtnChallengeInfo : public CGameCardOf<CGameCtnChallengeInfo> {
    MW_CLASS(CGameControlCardCtnChallengeInfo, CGameControlCard)

    CGameControlCardCtnChallengeInfo();
    void SetDisplayedNod(CMwNod* nod) override;
    void ConnectChilds() override;
    void DisconnectChilds() override;
    void BindActions(CMwNod* nod) override;
    void OnCardFocusGained() override;
    void OnCardFocusLost() override;
    void SetCardSelected(bool isSelected) override;

    // Chooses the league whose records are shown. With null, the card shows the records of the first league that the
    // map has records for, and names no league.
    void SetLeague(CGameLeague* league);
    void SetGroups(std::span<const CMwNodRef<CGameLeague>> leagues, u32 first = 0);
    void ClearGroups() { SetGroups({}); }
    void SelectGroup(u32 cardToMark);

    CMwNodCall<u32> GroupSelectedHook;
    CMwNodCall<> RemoveHook;
    bool RemoveAllowed = true, ShowInfo = true;

protected:
    void UpdateFromDisplayedNod() override;

private:
    static const SChild kChilds[];
    const CGameCtnChallengeInfo* GetMap() const;           // null if the card shows a folder or nothing
    const CGameCtnChallengeInfo* GetMapWithAuthor() const; // null if the card shows no map with an author

    static const CGamePlayerProfileChunk_AccountSettings* GetAccount(); // the player's account; null without a profile

    // What the card shows of the map.
    CFastStringInt GetName() const;
    CFastStringInt GetAuthor() const;
    CFastStringInt GetComments() const;
    CFastStringInt GetCollection() const;
    CFastStringInt GetPrice() const;
    CFastString GetPriceAboveOne() const;
    CFastStringInt GetPlayerName() const;
    template <auto Time> CFastStringInt GetTimeText() const;
    CFastStringInt GetBestTimeText() const;
    CFastStringInt GetOfficialRecordText() const;
    u32 GetMedal() const { return GetMapWithAuthor() ? u32(GetMapWithAuthor()->Medal) : 0; }
    u32 GetOfficialMedal() const { return GetMapWithAuthor() ? GetMapWithAuthor()->OfficialSkillMedal : 0; }
    u32 GetNextMedalTime() const;
    u32 GetRankingOrNoScore() const;
    u32 GetRankingOrZero() const;
    CFastStringInt GetRankingText() const;
    u32 GetSkillScore() const;
    CFastStringInt GetFullLeagueName() const { return League ? MakeDisplayablePath(League->Name) : u""; }
    CFastStringInt GetLeagueName() const;
    CPlugFileImg* GetLeagueLogo() const { return League ? League->GetLogoImage() : nullptr; }

    template <EMedal Medal> bool IsBestMedal() const { return GetDisplayed() && GetDisplayed()->Medal == Medal; }
    bool HasNoMedal() const { return !GetDisplayed() || GetDisplayed()->Medal < EMedal::Bronze; }
    bool HasPriceAboveOne() const { return !GetPriceAboveOne().empty(); }
    bool HasLeagueLogo() const { return GetLeagueLogo(); }
    bool HasMoodIcon() const { return bool(BmpMood); }
    bool HasModIcon() const { return bool(BmpMod); }
    bool IsMap() const { return GetMap(); }
    bool IsTimed() const { return !GetDisplayed() || GetDisplayed()->IsRaceMapType(); }
    bool IsRanked() const { return KnownScore(GetRankingOrNoScore()).has_value(); }
    bool ShowsRanking() const { return !GetDisplayed() || IsRanked(); }
    bool ShowsSkillScore() const { return !GetDisplayed() || HasSkillScore(); }
    bool HasSkillScore() const { return GetDisplayed() && GetSkillScore() != kNoScore; }
    bool CanBeRemoved() const;
    bool ShowsInfo() const { return ShowInfo; }
    bool HasNoRecordSelected() const;

    void ShowThumbnail();
    void ShowAuthorZone();
    void ShowEnvironment(const CGameCtnChallengeInfo& map);
    void ShowPlainOrFocusedLook();
    void OnRemoveChallenge() { RemoveHook(); }

    // Records and leagues: map_records.cpp.
    void ShowLocalPlayersRecords();
    void ShowOfficialRecords();
    void ShowOwnOfficialRecord();
    void ShowGroups();
    void OnOfficialRecordSelected();
    void OnGroupCardSelected();

    CMwNodRef<CPlugBitmap> BmpMood, BmpMod, BmpBannerGrey, BmpBanner;
    static constexpr u32 kNoLengthLimit = 0xFFFFFFFF;
    u32 LeagueNameMaxCharsCount = kNoLengthLimit;
    CMwNodRef<CGameLeague> League;
    CFastBuffer<CMwNodRef<CGameLeague>> Groups;
    std::vector<CMwNodLink<CGameControlCardLeague>> m_GroupCards;
    bool m_IsAuthorLogoAwaited = false; // the author's zone is known, but its logo has not been loaded yet
    CMwNodRef<CControlListItem> m_OwnOfficialRecord, m_OwnOfficialRecordAndName;
};
