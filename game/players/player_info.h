#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"
#include "game/identifier.h"
#include "game/players/net_player_info.h"
#include "game/skin_ref.h"
#include "game/tag_selection.h"
#include "system/packed_date_time.h"

class CGameCtnChallenge;
class CGameLeague;
class CGamePlayer;
class CGamePlayerProfile;
class CGamePlayerTagData;
class CPlugBitmap;
class CRsaKey;
class CSystemPackDesc;
class CZipReader;

struct SPlayerLadderInfo {
    static constexpr u32 kUnknown = 0xFFFFFFFF;

    u32 LadderWins = 0, LadderDraws = 0, LadderLosses = 0;
    u32 LadderRank = kUnknown, LadderTotal = 0;
    float LadderScore = 0, LadderLastPoints = 0;
    CFastStringInt LadderTeamName;
    u32 LadderTeamRank = kUnknown, LadderTeamCount = 0;
    SPackedDateTime LadderDate;
    bool IsFromMasterServer = false; // rank and points come from the master server, not from the player's own record
};

// All that is known of a player, also vehicles and skins, awards, the zone and the ranks.
class CGamePlayerInfo : public CGameNetPlayerInfo {
    MW_CLASS(CGamePlayerInfo, CGameNetPlayerInfo)

    struct SPlayerSkin {
        SGameCtnIdentifier Model;
        SGameSkinRef Skin;
    };

    CGamePlayerInfo();
    ~CGamePlayerInfo() override;
    void Reset() override;
    SScriptTraitsSet* GetScriptTraits() override { return m_ScriptTraits.get(); }
    void NetArchive(CClassicArchive& archive, u32 level, bool unusedBit = false) override;
    void FillFromProfile(CGamePlayerProfile& profile); // for the local player: see game/profile/local_player.cpp
    void ForgetRanksAndAwards();                       // forgets ranks and awards, which the master server has told

    // Returns null if the player has no skin for `model`.
    CSystemPackDesc* GetSkinPack(const SGameCtnIdentifier& model) const;
    // Adds the packs of the player's skin for `model` and of the player's horn.
    void CollectSkinPacks(std::vector<CSystemPackDesc*>& packs, const SGameCtnIdentifier& model) const;
    // Like GetSkinPack and CollectSkinPacks, for the vehicle of the map. Without a map, the two functions find nothing.
    CSystemPackDesc* GetSkinPackForMap(const CGameCtnChallenge* map) const;
    void CollectSkinPacksForMap(std::vector<CSystemPackDesc*>& packs, const CGameCtnChallenge* map) const;
    s32 FindSkinIndex(const SGameCtnIdentifier& model) const;
    // Stores the skin that another machine has sent for `model`, or a replacement, for example if this machine does not
    // show other players' own skins. Returns false if the player has too many skins.
    bool StoreReceivedSkin(const SGameCtnIdentifier& model, SGameSkinRef skin);

    void SetTagsPack(CSystemPackDesc* pack);
    CSystemPackDesc* GetTagsPack() const; // null for none
    // Reads the tags from their pack if `verifier` confirms its signature. Without `verifier`, reads them only while no
    // master server is connected. With `fillTagSelection`, also lists their names in TagSelection.
    void LoadTags(const CRsaKey* verifier, bool fillTagSelection);
    const std::vector<CMwNodRef<CGamePlayerTagData>>& GetTags() const { return Tags; }
    const CGamePlayerTagData* GetShownTag(size_t place) const; // null if no tag is shown at this place

    void SetLightTrailHue(const float& hue);
    void SetLightTrailColor(const GmColor& color);
    const GmColor& GetLightTrailColor() const { return m_LightTrailColor; }

    std::vector<SPlayerSkin> Skins; // one at most for each vehicle
    SGameSkinRef Horn;
    SPlayerLadderInfo Ladder;
    u32 PlaygroundTeamRequested = 1; // the number of the player's team; only numbers up to 7 can be sent
    u32 PlaygroundRoundNum = 0, PlaygroundAux = 0;
    CFastStringInt ZonePath;
    SPackedDateTime DateTime;
    CMwNodRef<CGameLeague> ZoneLeague;
    CMwNodRef<CPlugBitmap> ZoneBitmap;
    CMwNodLink<CGamePlayer> PlayerLink; // the player in the game who has this record
    CMwNodLink<CGamePlayerInfo> RelatedRecord;

    bool TagsLoaded = true; // false from SetTagsPack until LoadTags
    SPlayerTagSelection TagSelection;
    u8 TagsSignatureIndex = 0;
    CFastString TagsSignature; // encoded in Base64

private:
    void ArchiveRestOfRecord(CClassicArchive& archive);
    void WriteSkins(CClassicArchive& archive) const;
    void ReadSkins(CClassicArchive& archive);
    void ArchiveLightTrail(CClassicArchive& archive);
    void ArchiveTagsPack(CClassicArchive& archive);
    bool IsCustomDataHidden() const;
    bool HasNeededSignature(const SGameSkinRef& skin) const;
    void CheckAvatar();
    void ResolveReceivedSkin(SPlayerSkin& skinToShow) const;
    void ReadTags(CZipReader& pack, u64 packSize, bool fillTagSelection);

    const float& GetLightTrailHue() const { return m_LightTrailHue; }
    CFastStringInt GetRanking() const;
    CFastStringInt GetRankOnly() const;
    CFastString GetScore() const;
    CFastString GetLastPoints() const;
    CFastString GetWins() const;
    CFastString GetDraws() const;
    CFastString GetLosses() const;
    CFastString GetLadderTeamName() const;
    CFastString GetLadderTeamRanking() const;
    CFastString GetLadderTeamRankOnly() const;
    CFastString GetRankedPlayerCount() const;
    CFastString GetScoreRounded() const;
    CFastString GetStateName() const;

    const std::shared_ptr<SScriptTraitsSet> m_ScriptTraits;
    GmColor m_LightTrailColor{ 1, 0, 0 };
    float m_LightTrailHue = 0;
    std::vector<CMwNodRef<CGamePlayerTagData>> Tags;
    CMwNodRef<CSystemPackDesc> TagsPack;
};
