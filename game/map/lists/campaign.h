#pragma once

#include "game/map/lists/challenge_group.h"

class CGameCampaignPlayerScores;
class CGameCampaignScores;

// Groups of maps, such as those that a title offers. The medals of all groups count together.
class CGameCtnCampaign : public CMwNod, public SMedalCounts {
    MW_CLASS(CGameCtnCampaign, CMwNod)

    enum class EType : u32 { None, Race, Puzzle, Survival, Platform, Stunts, Training };
    enum class EUnlock : u32 { ByRow, ByColumn, Custom, Default };
    enum class EPlayers : u32 { SoloOnly, MultiOnly, DuoOnly, TrioOnly, QuatuorOnly, All };

    CGameCtnCampaign();
    // Makes a group for each subfolder that holds maps. Returns null if `folder` is null.
    static CMwNodRef<CGameCtnCampaign> CreateFromFolder(CSystemFids* folder, const CFastStringInt& modeScriptName,
                                                        CMwId campaignId);

    // Returns false if some maps are missing. Later calls load nothing and return true, unless `force` is set.
    bool LoadMaps(bool force = false);
    void AddChallengeGroup();
    CGameCtnChallengeGroup* GetGroup(u32 index) const; // null beyond the last
    void UpdateMedals();
    SMedalCounts CountMedalsForMapType(EMapTypeCode type) const;

    // The global index of a map is its place in the whole campaign: the maps of the groups before its own count, too.
    u32 GetMapCount() const;
    s32 GetMapGlobalIndex(const CGameCtnChallengeInfo* map) const;
    CGameCtnChallengeInfo* GetMapByGlobalIndex(u32 index) const;
    s32 FindGroupOfMap(const CGameCtnChallengeInfo* map) const;
    CGameCtnChallengeInfo* FindMapByIdentifier(const SGameCtnIdentifier& map) const;
    static CGameCtnChallengeInfo* FindMapByName(std::span<const CMwNodRef<CGameCtnCampaign>> campaigns,
                                                std::u16string_view name);
    bool RemoveMap(CGameCtnChallengeInfo& map);

    CFastBuffer<CMwNodRef<CGameCtnChallengeGroup>> ChallengeGroups;
    CFastStringInt Name;
    EType Type = EType::None;
    CMwId CampaignId; // the name under which the campaign's scores are kept
    CMwId CollectionId, IconId;
    u8 CollectionIdVersion = 0; // 0: ScanCampaigns leaves the campaign out
    bool LastLoadResult = false, MapsLoaded = false;
    u32 Index = 100; // lower numbers are listed first, but official campaigns before all others
    EPlayers RequiredPlayersCount = EPlayers::SoloOnly;
    CFastStringInt UnlockedByCampaign;
    u32 UnlockParam = 0;
    EUnlock UnlockType = EUnlock::Default;
    bool IsInternal = false; // the campaign came with the game
    CFastStringInt ModeScriptName;
    CMwNodRef<CGameCampaignScores> CampaignScores;
    CMwNodRef<CGameCampaignPlayerScores> CampaignPlayerScores;

    EMedal Medal = EMedal::None; // the player has at least this medal on each map
};

// Returns the EMapTypeCode under which the scores of a campaign of this type are kept; 7 for types without a code.
u32 CampaignTypeToMapTypeCode(CGameCtnCampaign::EType type);
