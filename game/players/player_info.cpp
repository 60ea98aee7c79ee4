/*
 * Keeps what is known of a player beyond the basic session data, turns it into texts for scripts,
 * and carries it between machines. NetArchive uses one order of fields for reading and writing,
 * and each higher level appends to the lower one. What arrives is limited, cleaned or replaced:
 * numbers become finite, lists are cut, and vehicle skins pass through StoreReceivedSkin and
 * ResolveReceivedSkin. The zone must be read before the avatar and the skins, because their
 * replacements depend on it. The pack methods later find a skin by its model in Skins.
 */
#include "game/players/player_info.h"

#include "core/archive_fields.h"
#include "core/gm/gm_random.h"
#include "core/members/member_tags.h"
#include "core/text/format.h"
#include "core/text/user_text.h"
#include "game/current_game.h"
#include "game/game_state.h"
#include "game/map/document/challenge.h"
#include "game/player_name.h"
#include "game/players/avatar.h"
#include "game/players/player_services.h"
#include "game/players/player_tags.h"
#include "game/players/shown_pack.h"
#include "game/scores/high_score.h"
#include "net/form/cursor.h"
#include "platform/text.h"
#include "script/traits/storage.h"
#include "system/packs/author_files.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"

#include <algorithm>
#include <cmath>

MW_CLASS_TABLE(CGamePlayerInfo) = {
    .ClassId = 0x0308A000,
    .Factory = MwNew<CGamePlayerInfo>,
    // Scripts may declare plain variables for a player, and the scripts of modes also persistent ones.
    .ScriptDeclareFlags = 0x03,
    .MemberTags = kForScripts | kUserText,
    .Members = {
        FIELD(ZonePath, .Access = kRead),
        FIELD_AS(LadderRank, Ladder.LadderRank, .Access = kRead),
        FIELD_AS(LadderTotal, Ladder.LadderTotal, .Access = kRead),
        NODE(ZoneBitmap, CPlugBitmap, .Access = kRead),
        NODE(ZoneLeague, CGameLeague, .Access = kRead),
        FIELD(WishSpectator, .Access = kRead),
        FIELD(ForcedSpectator, .Access = kRead),
        FIELD(PlaygroundTeamRequested, .Access = kReadWrite),
        VALUE(float, LightTrailLinearHue, .Tags = kForTools, .Min = 0, .Max = 1, GET(GetLightTrailHue), SET(SetLightTrailHue)),
        VALUE(GmColor, LightTrailSrgb, .Access = kRead, GET(GetLightTrailColor)),
        VALUE(CFastStringInt, StrLadderRanking, .Access = kRead, GET(GetRanking)),
        VALUE(CFastStringInt, StrLadderRankingSimple, .Access = kRead, GET(GetRankOnly)),
        VALUE(CFastString, StrLadderScore, .Access = kRead, GET(GetScore)),
        VALUE(CFastString, StrLadderLastPoints, .Access = kRead, GET(GetLastPoints)),
        VALUE(CFastString, StrLadderWins, .Access = kRead, GET(GetWins)),
        VALUE(CFastString, StrLadderDraws, .Access = kRead, GET(GetDraws)),
        VALUE(CFastString, StrLadderLosses, .Access = kRead, GET(GetLosses)),
        VALUE(CFastString, StrLadderTeamName, .Access = kRead, GET(GetLadderTeamName)),
        VALUE(CFastString, StrLadderTeamRanking, .Access = kRead, GET(GetLadderTeamRanking)),
        VALUE(CFastString, StrLadderTeamRankingSimple, .Access = kRead, GET(GetLadderTeamRankOnly)),
        VALUE(CFastString, StrLadderNbrTeams, .Access = kRead, GET(GetRankedPlayerCount)),
        VALUE(CFastString, StrLadderScoreRounded, .Access = kRead, GET(GetScoreRounded)),
        FIELD(PlaygroundRoundNum, .Access = kRead),
        VALUE(CFastString, GameStateName, .Access = kRead, GET(GetStateName)),
    },
};

// The set is made with the record and the pointer is const, so GetScriptTraits never returns null.
CGamePlayerInfo::CGamePlayerInfo() : m_ScriptTraits(std::make_shared<SScriptTraitsSet>()) {}
CGamePlayerInfo::~CGamePlayerInfo() { ReplaceShownPack(TagsPack, nullptr); }

void CGamePlayerInfo::Reset()
{
    CGameNetPlayerInfo::Reset();
    PlaygroundRoundNum = PlaygroundAux = 0;
    RelatedRecord = {};
    HasPlayerPlace = true;
    // The ranks themselves stay. With the flag down, NetArchive accepts the numbers that another
    // machine sends for this player.
    Ladder.IsFromMasterServer = false;
}

// Without this test, an unknown count would be shown as 4294967295.
static CFastString KnownCount(u32 count) { return count == SPlayerLadderInfo::kUnknown ? "???" : Grouped(count); }

CFastStringInt CGamePlayerInfo::GetRanking() const { return FormatLadderRank(Ladder.LadderRank, Ladder.LadderTotal); }
CFastStringInt CGamePlayerInfo::GetRankOnly() const { return FormatLadderRank(Ladder.LadderRank, 0xFFFFFFFF); }
CFastString CGamePlayerInfo::GetScore() const { return Format("%.2f", Ladder.LadderScore); }
CFastString CGamePlayerInfo::GetLastPoints() const
{
    return Format("%s%.2f", Ladder.LadderLastPoints > 0 ? "+" : "", Ladder.LadderLastPoints);
}
CFastString CGamePlayerInfo::GetWins() const { return KnownCount(Ladder.LadderWins); }
CFastString CGamePlayerInfo::GetDraws() const { return KnownCount(Ladder.LadderDraws); }
CFastString CGamePlayerInfo::GetLosses() const { return KnownCount(Ladder.LadderLosses); }
CFastString CGamePlayerInfo::GetLadderTeamName() const { return ToUtf8(Ladder.LadderTeamName); }
CFastString CGamePlayerInfo::GetLadderTeamRanking() const
{
    return ToUtf8(FormatLadderRank(Ladder.LadderTeamRank, Ladder.LadderTeamCount, true));
}
CFastString CGamePlayerInfo::GetLadderTeamRankOnly() const
{
    return ToUtf8(FormatLadderRank(Ladder.LadderTeamRank, 0xFFFFFFFF, true));
}
CFastString CGamePlayerInfo::GetRankedPlayerCount() const { return Grouped(Ladder.LadderTotal); }
// Rounding first takes a tie away from zero: 2.5 gives "3", while the usual printf rule for ties
// would give "2".
CFastString CGamePlayerInfo::GetScoreRounded() const { return Format("%.0f", std::round(Ladder.LadderScore)); }
CFastString CGamePlayerInfo::GetStateName() const { return GetGameStateName(State); }

void CGamePlayerInfo::SetLightTrailHue(const float& hue)
{
    // std::clamp lets a NaN through, so it is caught first. Infinity becomes 0 too, while 1.5
    // becomes 1.
    m_LightTrailHue = std::isfinite(hue) ? std::clamp(hue, 0.f, 1.f) : 0;
    GmColor linear;
    linear.SetRgbFromHsv({ m_LightTrailHue, 1, 1 });
    m_LightTrailColor.SetSrgbFromLinear(linear);
}

// Keeps the colour exactly as given and derives only the hue from it. Brightness and saturation
// are not in the hue: a dark red of (0.5, 0, 0) has hue 0, and SetLightTrailHue(0) would turn it
// into (1, 0, 0).
void CGamePlayerInfo::SetLightTrailColor(const GmColor& color)
{
    m_LightTrailColor = color;
    GmColor linear;
    linear.SetLinearFromSrgb(color);
    m_LightTrailHue = GmVec3().SetHsvFromRgb(linear).x;
}

// The author of the model is not compared, so models that differ only in it share one entry.
// StoreReceivedSkin relies on this search to keep one skin for each vehicle.
s32 CGamePlayerInfo::FindSkinIndex(const SGameCtnIdentifier& model) const
{
    const auto found = std::ranges::find_if(Skins, [&](const SPlayerSkin& entry) {
        return entry.Model.Id == model.Id && entry.Model.Collection == model.Collection;
    });
    return found == Skins.end() ? -1 : s32(found - Skins.begin());
}

static CSystemPackDesc* FindPack(const CGamePlayerInfo& player, const SGameSkinRef& skin)
{
    constexpr u32 kVehicleSkin = 6;
    // The local player may have painted the skin anew since choosing it. Then the skin has another checksum, and is
    // found by its name.
    std::optional<CAuthorFiles> ownFiles;
    if (&player == CurrentGame().LocalPlayer.Get()) ownFiles.emplace(nullptr, false);
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    CSystemPackDesc* const pack = packs ? packs->ResolvePackDescRef(skin.Checksum, skin.Name, {}) : nullptr;
    if (pack) pack->ContentKind = kVehicleSkin;
    return pack;
}

CSystemPackDesc* CGamePlayerInfo::GetSkinPack(const SGameCtnIdentifier& model) const
{
    const s32 index = FindSkinIndex(model);
    return index < 0 ? nullptr : FindPack(*this, Skins[index].Skin);
}

void CGamePlayerInfo::CollectSkinPacks(std::vector<CSystemPackDesc*>& packs, const SGameCtnIdentifier& model) const
{
    for (CSystemPackDesc* pack : { GetSkinPack(model), Horn.Name.empty() ? nullptr : FindPack(*this, Horn) })
        if (pack) packs.push_back(pack);
}

CSystemPackDesc* CGamePlayerInfo::GetSkinPackForMap(const CGameCtnChallenge* map) const
{
    return map ? GetSkinPack(map->GetEffectiveVehicle()) : nullptr;
}

void CGamePlayerInfo::CollectSkinPacksForMap(std::vector<CSystemPackDesc*>& packs, const CGameCtnChallenge* map) const
{
    if (map) CollectSkinPacks(packs, map->GetEffectiveVehicle());
}

const CGamePlayerTagData* CGamePlayerInfo::GetShownTag(size_t place) const
{
    const std::vector<u32>& shown = TagSelection.Shown;
    // Goes from place to index to tag and checks both steps: with Shown = { 4, 1 } and three tags
    // loaded, place 0 gives null and place 1 gives Tags[1].
    return TagsLoaded && place < shown.size() && shown[place] < Tags.size() ? Tags[shown[place]].Get() : nullptr;
}

// Archives a number. A number that is not finite becomes 0, because other machines may send anything.
static void DoFinite(CClassicArchive& archive, float& value)
{
    archive.DoReal(&value);
    if (!std::isfinite(value)) value = 0;
}

static void DoSkin(CClassicArchive& archive, SGameSkinRef& skin)
{
    skin.Archive(archive);
    if (!archive.IsWriting) skin.Name = PathSanitize(skin.Name, kPathSeparators | kPathQuestion | kPathLong);
}

void CGamePlayerInfo::NetArchive(CClassicArchive& archive, u32 level, bool unusedBit)
{
    CGameNetPlayerInfo::NetArchive(archive, level, unusedBit);
    // Bits 0 to 2 hold the team and bits 3 to 7 hold PlaygroundAux: team 2 and aux 5 give 2 | 40 =
    // 42, which reads back as 42 & 7 = 2 and 42 >> 3 = 5. PlaygroundAux survives only up to 31.
    u8 team = u8((PlaygroundTeamRequested & 7) | PlaygroundAux << 3);
    DoFields(archive, PlaygroundRoundNum, team);
    if (!archive.IsWriting) {
        PlaygroundTeamRequested = team & 7;
        PlaygroundAux = team >> 3;
    }
    if (level == kPlayerState) return;
    // Reads into a copy, because the numbers must be taken from the archive even if they are then
    // dropped in favour of those from the master server.
    SPlayerLadderInfo ladder = Ladder;
    DoFinite(archive, ladder.LadderScore);
    DoFinite(archive, ladder.LadderLastPoints);
    DoFields(archive, ladder.LadderWins, ladder.LadderDraws, ladder.LadderLosses, ladder.LadderRank);
    if (!Ladder.IsFromMasterServer) Ladder = ladder;
    if (level == kPlayerAll) ArchiveRestOfRecord(archive);
}

// Limits the tags that another player sends. The entries that stay keep their places in the list, because `Shown`
// refers to them by these places.
static void CutTags(SPlayerTagSelection& tags)
{
    // kLongestNames: how many bytes the names of all tags may have together
    constexpr size_t kMaxTags = 256, kMaxShown = 16, kLongestNames = 2000;
    tags.Entries.resize(std::min(tags.Entries.size(), kMaxTags));
    // Done after Entries has been cut and before Shown is, so that places without a tag do not use
    // up the sixteen that may stay.
    std::erase_if(tags.Shown, [&](u32 place) { return place >= tags.Entries.size(); });
    tags.Shown.resize(std::min(tags.Shown.size(), kMaxShown));
    // The sum goes on counting cleared names: with names of 1500, 600 and 10 bytes, the second
    // brings it to 2100, and the third is emptied too, although it would have fitted.
    size_t size = 0;
    for (SPlayerTagSelection::SEntry& entry : tags.Entries)
        if ((size += entry.Name.size()) > kLongestNames) entry.Name.clear();
}

void CGamePlayerInfo::ArchiveRestOfRecord(CClassicArchive& archive)
{
    DoFields(archive, ZonePath);
    if (archive.IsWriting)
        WriteSkins(archive);
    else {
        MakeOneLine(ZonePath);
        LimitSharedText(ZonePath);
        // ZonePath must be final at this point, since the avatar and the skins may fall back to
        // those of the zone.
        CheckAvatar();
        ReadSkins(archive);
    }
    ArchiveLightTrail(archive);
    DoFields(archive, DateTime, Ladder.LadderTeamName, Ladder.LadderTeamRank, Ladder.LadderTotal);
    if (!archive.IsWriting) {
        MakeOneLine(Ladder.LadderTeamName);
        LimitSharedText(Ladder.LadderTeamName);
    }
    // Both records take the higher total: 5000 received and 4800 known locally leave 5000 in both,
    // and a received 0 leaves 4800.
    if (CGamePlayerInfo* const local = CurrentGame().LocalPlayer.Get(); local && !archive.IsWriting)
        Ladder.LadderTotal = local->Ladder.LadderTotal = std::max(Ladder.LadderTotal, local->Ladder.LadderTotal);
    DoFields(archive, MachineWord, CpuVendorCode, OsVersionCode, TagsSignatureIndex, TagsSignature);
    ArchiveTagsPack(archive);
    TagSelection.Archive(archive);
    if (archive.IsWriting) return;
    LimitSharedText(TagsSignature, 2000);
    CutTags(TagSelection);
}

constexpr u32 kMaxSkinsSent = SGamePlayerServices::kMaxSkinsSent, kMaxSkins = 256;

static void DoModels(CClassicArchive& archive, std::vector<SGameCtnIdentifier>& models)
{
    u8 count = u8(std::min<size_t>(models.size(), kMaxSkinsSent));
    DoFields(archive, count);
    if (count > kMaxSkinsSent) archive.ThrowCorrupted("A player has too many skins");
    // When writing, this cuts the caller's list too. WriteSkins then goes through the same list,
    // so the number of skins that follow matches the count.
    models.resize(count);
    SNetFormCursor ids(archive);
    for (SGameCtnIdentifier& model : models)
        for (CMwId* id : { &model.Id, &model.Author, &model.Collection }) ids.DoMwId(id);
}

void CGamePlayerInfo::WriteSkins(CClassicArchive& archive) const
{
    const bool isOwn = CurrentGame().LocalPlayer.Get() == this;
    std::vector<SGameCtnIdentifier> models;
    // If there is no room for all skins of the local player, those that the other players see now come first.
    if (!isOwn || Skins.size() > kMaxSkinsSent) models = g_PlayerServices.GetVehiclesOfThisAndNextMap();
    if (isOwn)
        for (const SPlayerSkin& entry : Skins) models.push_back(entry.Model);
    // An empty list still writes its count of 0, and the horn follows, so ReadSkins needs no
    // special case.
    if (!g_PlayerServices.SendsSkins()) models.clear();
    DoModels(archive, models);
    for (const SGameCtnIdentifier& model : models) {
        // A model without a skin to send gets an empty one, because the reader expects one skin
        // for each model.
        const s32 index = CustomDataDeactivated ? -1 : FindSkinIndex(model);
        SGameSkinRef skin = index < 0 ? SGameSkinRef() : Skins[index].Skin;
        DoSkin(archive, skin);
    }
    SGameSkinRef horn = CustomDataDeactivated ? SGameSkinRef() : Horn;
    DoSkin(archive, horn);
}

bool CGamePlayerInfo::StoreReceivedSkin(const SGameCtnIdentifier& model, SGameSkinRef skin)
{
    const s32 index = FindSkinIndex(model);
    if (index < 0 && Skins.size() >= kMaxSkins) return false;
    SPlayerSkin& entry = index < 0 ? Skins.emplace_back() : Skins[index];
    // The entry is filled first, because ResolveReceivedSkin may replace the skin in place, going
    // by the model and the name received.
    entry = { model, std::move(skin) };
    ResolveReceivedSkin(entry);
    return true;
}

void CGamePlayerInfo::ReadSkins(CClassicArchive& archive)
{
    std::vector<SGameCtnIdentifier> models;
    DoModels(archive, models);
    for (const SGameCtnIdentifier& model : models) {
        SGameSkinRef skin;
        DoSkin(archive, skin);
        if (!StoreReceivedSkin(model, std::move(skin))) archive.ThrowCorrupted("A player has too many vehicles");
    }
    DoSkin(archive, Horn);
    if (IsCustomDataHidden() || !HasNeededSignature(Horn)) Horn = {};
}

void CGamePlayerInfo::ArchiveLightTrail(CClassicArchive& archive)
{
    GmColor color = m_LightTrailColor;
    for (float* part : { &color.r, &color.g, &color.b }) DoFinite(archive, *part);
    // These places in the format carry nothing: zeros are written, and what is read is dropped.
    DoFields(archive, 0.f, 0.f, 0.f);
    if (!archive.IsWriting) SetLightTrailColor(color);
}

void CGamePlayerInfo::ArchiveTagsPack(CClassicArchive& archive)
{
    // The absence of a pack is sent as an empty name with an empty checksum. Reading takes a pack
    // only if both are present.
    CFastStringInt name = TagsPack ? TagsPack->Name : CFastStringInt();
    SSha256 checksum = TagsPack ? TagsPack->Checksum : SSha256();
    DoFields(archive, name, checksum);
    if (archive.IsWriting) return;
    LimitSharedText(name);
    name = PathSanitize(name, kPathSeparators | kPathQuestion | kPathLong);
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    const bool isNamed = packs && !name.empty() && checksum != SSha256();
    SetTagsPack(isNamed ? packs->GetOrCreatePackDesc(checksum, name) : nullptr);
}

void CGamePlayerInfo::ForgetRanksAndAwards()
{
    // This also lowers IsFromMasterServer, so the next reading can fill in the numbers again.
    Ladder = {};
    SetTagsPack(nullptr);
    Tags.clear();
    TagSelection = {};
    TagsSignature.clear();
}

// The first flag belongs to the player, the second to this machine. WriteSkins asks for the first
// alone.
bool CGamePlayerInfo::IsCustomDataHidden() const { return CustomDataDeactivated || CurrentGame().RefusesCustomData; }

bool CGamePlayerInfo::HasNeededSignature(const SGameSkinRef& skin) const
{
    // A key index of 0 counts as unsigned. Where signatures are required, a player who is not on
    // the internet fails even with one.
    return !SGameSkinRef::MustBeSigned() || (PlaysOnInternet && skin.SignatureKeyIndex != 0);
}

void CGamePlayerInfo::CheckAvatar()
{
    // The avatar is kept only if it may be shown, has a checksum and meets the signature rule. If
    // the zone has no picture, it stays as ResetImage left it.
    if (!Avatar ||
        (!IsCustomDataHidden() && Avatar->GetSkin().Checksum != SSha256() && HasNeededSignature(Avatar->GetSkin())))
        return;
    Avatar->ResetImage();
    if (CSystemPackDesc* const picture = g_PlayerServices.FindZoneAvatar(ZonePath)) Avatar->SetFromPack(picture);
}

// Works in two steps. A hidden or missing skin first becomes the built-in one of that name, else
// that of the zone, else an empty one. Then, on a server, the outcome may be exchanged for a
// forced skin, matched by the name that the first step left.
void CGamePlayerInfo::ResolveReceivedSkin(SPlayerSkin& skinToShow) const
{
    SGameSkinRef& skin = skinToShow.Skin;
    if (IsCustomDataHidden() || skin.Checksum == SSha256()) {
        const SGameSkinRef* usual = g_PlayerServices.FindBuiltInSkin(skinToShow.Model, skin.Name);
        if (!usual) usual = g_PlayerServices.FindZoneSkin(skinToShow.Model, ZonePath);
        skin = usual ? *usual : SGameSkinRef();
    }
    using SSkinRemap = SGamePlayerServices::SSkinRemap;
    const auto& [remaps, others] = std::tie(g_PlayerServices.SkinRemaps, g_PlayerServices.RandomForcedSkins);
    const auto remap = std::ranges::find_if(remaps, [&](const SSkinRemap& candidate) {
        // tools may have written '/' instead of '\'
        return EqualsNoCase(PathSanitize(candidate.Name, kPathSeparators | kPathQuestion | kPathLong), skin.Name);
    });
    // A remap with this name wins even if its Skin is null, which leaves the skin as it is.
    // Otherwise one of the random skins is drawn anew on each call; with three of them, the bounds
    // are 0 and 2.
    const CSystemPackDesc* const forced = remap != remaps.end() ? remap->Skin.Get()
                                          : others.empty()      ? nullptr
                                                                : others[GmRandInt(0, s32(others.size()) - 1)].Get();
    const CGamePlayerInfo* const local = CurrentGame().LocalPlayer.Get();
    if (!forced || !(local && local->IsServer)) return; // only a server replaces the skins of its players
    skin.Name = forced->Name;
    skin.Checksum = forced->Checksum;
    // It belonged to the skin that has just been replaced.
    skin.SignedChecksum.clear();
}
