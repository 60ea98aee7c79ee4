/*
 * Presents a map, or a folder of maps, on a card. Most controls are filled through kChilds and the
 * class table, whose getters go through GetMap when a value makes sense only for a map and through
 * GetDisplayed when a folder has it too. BindActions does the work the table can't: it loads
 * pictures, sets entry types and fills records and groups, and DisconnectChilds undoes it.
 * UpdateFromDisplayedNod then follows the map's selection and retries an author logo that had not
 * arrived. Focus and selection changes both end in ShowPlainOrFocusedLook, which swaps the plain
 * controls for the focused ones.
 */
#include "game/cards/kinds/map.h"

#include "control/entry.h"
#include "control/label.h"
#include "control/lookup.h"
#include "control/values/enum.h"
#include "core/chunk_rows.h"
#include "core/text/time_text.h"
#include "game/cards/card_generic.h"
#include "game/cards/grid_card.h"
#include "game/current_game.h"
#include "game/map/catalog/catalog.h"
#include "game/profile/chunks/account_settings.h"
#include "game/resources.h"
#include "game/scores/league_manager.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_img.h"

// clang-format off
MW_CLASS_TABLE(CGameControlCardCtnChallengeInfo) = {
    .ClassId = 0x030BC000,
    .Factory = MwNew<CGameControlCardCtnChallengeInfo>,
    .Members = {
        NODE(Groups, CGameLeague, .Access = kRead),
        FIELD(LeagueNameMaxCharsCount),
        SHOWS_BY(StrFullLeagueName, GetFullLeagueName),
        SHOWS_BY(StrPlayerLeagueRanking, GetRankingText),
        SHOWS_BY(StrChallengeName, GetName),
        SHOWS_BY(StrChallengeAuthor, GetAuthor),
        SHOWS_BY(StrChallengeComments, GetComments),
        SHOWS_BY(StrCollectionName, GetCollection),
        SHOWS_BY(StrCopperPrice, GetPrice),
        SHOWS_BY(StrPlayerName, GetPlayerName),
        SHOWS_BY(StrBronzeScore, GetTimeText<&CGameCtnChallengeInfo::BronzeTime>),
        SHOWS_BY(StrSilverScore, GetTimeText<&CGameCtnChallengeInfo::SilverTime>),
        SHOWS_BY(StrGoldScore, GetTimeText<&CGameCtnChallengeInfo::GoldTime>),
        SHOWS_BY(StrAuthorScore, GetTimeText<&CGameCtnChallengeInfo::AuthorTime>),
        SHOWS_BY(StrPlayerScore, GetBestTimeText),
        SHOWS_BY(StrPlayerOfficialRecord, GetOfficialRecordText),
        SHOWS_BY(StrCopperString, GetPriceAboveOne),
        SHOWS_BY(StrLeagueName, GetLeagueName),
        SHOWS_BY(Medals, GetMedal),
        SHOWS_BY(TrainingMedal, GetMedal),
        SHOWS_BY(OfficialMedal, GetOfficialMedal),
        SHOWS_BY(NextMedalTime, GetNextMedalTime),
        SHOWS_BY(PlayerLeagueRanking, GetRankingOrZero),
        SHOWS_BY(PlayerSkillScore, GetSkillScore),
        SHOWS_BY(BmpLeagueLogo, GetLeagueLogo),
        NODE(BmpMood, CPlugBitmap),
        NODE(BmpMod, CPlugBitmap),
        NODE(BmpBannerGrey, CPlugBitmap),
        NODE(BmpBanner, CPlugBitmap),
        ACTION(OnRemoveChallenge),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.LeagueNameMaxCharsCount)},
    },
};

// Takes the condition as variadic arguments, so that a member template with a comma in its
// argument list would still pass as one condition.
#define SHOWN_IF(name, member, ...) {.Name = name, .CardMember = member, .IsShown = SChild::If(&Self::__VA_ARGS__)}

// A name here may be absent from a given card layout, which is why the methods below check what
// GetListedChild returns. The controls marked AsItIs are filled by ShowAuthorZone, ShowThumbnail
// and ShowEnvironment. EnumMedals and EnumMedalsFocus share the member Medals, because they are
// two looks of the same value.
constexpr SGameCardChild CGameControlCardCtnChallengeInfo::kChilds[] = {
    { "EntryName", "StrChallengeName" },
    { "EntryAuthor", "StrChallengeAuthor" },
    { "LabelAuthorZoneIcon", nullptr, SChild::AsItIs },
    { "EntryComments", "StrChallengeComments" },
    { "EntryCollectionName", "StrCollectionName" },
    { "EntryCopperPrice", "StrCopperPrice" },
    { "EntryPlayerRanking", nullptr, SChild::Hidden },
    { "EntryNextMedalTime", "NextMedalTime" },
    { "EntryPlayerName", "StrPlayerName" },
    { "EntryPlayerRecord", "StrPlayerScore" },
    { "EntryPlayerOfficialRecord", "StrPlayerOfficialRecord" },
    SHOWN_IF("EntryPlayerLeagueRanking", "PlayerLeagueRanking", ShowsRanking),
    SHOWN_IF("EntryPlayerSkillScore", "PlayerSkillScore", ShowsSkillScore),
    { "EntryBronzeTime", "StrBronzeScore" },
    { "EntrySilverTime", "StrSilverScore" },
    { "EntryGoldTime", "StrGoldScore" },
    { "EntryAuthorTime", "StrAuthorScore" },
    { "EntryLeagueName", "StrLeagueName" },
    { "EntryCopperString", "StrCopperString" },
    SHOWN_IF("QuadIconChallengePerf", nullptr, HasPriceAboveOne),
    { "EnumMedals", "Medals" },
    { "EnumTrainingMedal", "TrainingMedal" },
    { "EnumOfficialMedal", "OfficialMedal" },
    { "EnumDifficulty", nullptr, SChild::Hidden },
    { "EnumMedalsFocus", "Medals" },
    SHOWN_IF("ButtonLeagueLogo", "BmpLeagueLogo", HasLeagueLogo),
    SHOWN_IF("ButtonMoodIcon", "BmpMood", HasMoodIcon),
    SHOWN_IF("ButtonModIcon", "BmpMod", HasModIcon),
    { "ButtonBannerGrey", "BmpBannerGrey" },
    { "ButtonBanner", "BmpBanner" },
    { .Name = "ButtonDownloadReplay", .IsReadOnly = SChild::If(&Self::HasNoRecordSelected) },
    SHOWN_IF("ButtonRemove", "OnRemoveChallenge", CanBeRemoved),
    { "LabelThumbnail", nullptr, SChild::AsItIs },
    SHOWN_IF("LabelInfo", nullptr, ShowsInfo),
    { "GridAllOfficialRecords" },
    { "GridAllRecords" },
    { .Name = "CardPlayerRecord", .ControlClass = ClassIdOf<CGameControlCardGeneric> },
    { "CardPlayerOfficialRecord" },
    SHOWN_IF("ContainerNotDirectory", nullptr, IsMap),
    { "ContainerMedals" },
    { "ContainerMedalsFocus" },
    { "ContainerOfficialMedals" },
    { "ContainerOfficialMedalsFocus" },
    SHOWN_IF("ContainerPlayModeTime", nullptr, IsTimed),
    // always hidden: it was for a kind of maps that no longer exists
    { "ContainerPlayModeScore", nullptr, SChild::Hidden },
    SHOWN_IF("ContainerSkillScore", nullptr, HasSkillScore),
    { "ContainerGroups1234" },
    { "EnumMedal1", nullptr, SChild::Hidden },
    { "EnumMedal2", nullptr, SChild::Hidden },
    { "EnumMedal3", nullptr, SChild::Hidden },
    { "EnumMedal4", nullptr, SChild::Hidden },
    { "EnumEnvironment", nullptr, SChild::AsItIs },
    SHOWN_IF("FrameNone", nullptr, HasNoMedal),
    SHOWN_IF("FrameBronze", nullptr, IsBestMedal<EMedal::Bronze>),
    SHOWN_IF("FrameSilver", nullptr, IsBestMedal<EMedal::Silver>),
    SHOWN_IF("FrameGold", nullptr, IsBestMedal<EMedal::Gold>),
    SHOWN_IF("FrameAuthor", nullptr, IsBestMedal<EMedal::Author>),
};
// clang-format on

CGameControlCardCtnChallengeInfo::CGameControlCardCtnChallengeInfo() : CGameCardOf(kChilds) {}

// The displayed map.

const CGameCtnChallengeInfo* CGameControlCardCtnChallengeInfo::GetMap() const
{
    // A folder counts as no map, so getters built on this show their empty value for it.
    return GetDisplayed() && !GetDisplayed()->IsFolder() ? GetDisplayed() : nullptr;
}

const CGameCtnChallengeInfo* CGameControlCardCtnChallengeInfo::GetMapWithAuthor() const
{
    // Unlike GetMap, this tests only for an assigned author and does not look at whether the node
    // is a folder.
    return GetDisplayed() && GetDisplayed()->MapIdent.Author.IsAssigned() ? GetDisplayed() : nullptr;
}

void CGameControlCardCtnChallengeInfo::SetDisplayedNod(CMwNod* nod)
{
    // Keeps the card referenced until the method returns, since it is still used after the base
    // call has changed the displayed node.
    const auto held = Hold(this);
    // Only compared with the new node below and never dereferenced, so it need not keep the former
    // node alive.
    const CMwNod* const former = GetDisplayedNod();
    CGameControlCard::SetDisplayedNod(nod);
    auto* const records = GetListedChild<CGameControlGridCard>("GridAllOfficialRecords");
    // A row selected for the former map means nothing for the new one. Setting the same node again
    // keeps the selection.
    if (GetDisplayedNod() != former && records) records->SetSelectedIndex(kNoPlace);
}

void CGameControlCardCtnChallengeInfo::UpdateFromDisplayedNod()
{
    // Cheap to repeat on each update, because SetCardSelected returns at once when the state is
    // unchanged.
    if (GetDisplayed()) SetCardSelected(GetDisplayed()->Selected);
    // ShowAuthorZone sets the flag again while the logo is still missing, so the attempt repeats
    // on each update until the image is there or is no longer expected.
    if (m_IsAuthorLogoAwaited) ShowAuthorZone();
    CGameControlCard::UpdateFromDisplayedNod();
}

void CGameControlCardCtnChallengeInfo::BindActions(CMwNod* nod)
{
    CGameControlCard::BindActions(nod);
    // Cleared first because ShowEnvironment may not replace them: it is skipped for a folder, and
    // BmpMood is set only if the mood's article is found. Without this, a picture of the former
    // map could stay.
    BmpMood = BmpMod = BmpBanner = BmpBannerGrey = nullptr;
    // These entries hold times, so they are switched to the minutes, seconds and hundredths type.
    // Those missing from the layout are passed over.
    for (const char* name : { "EntryNextMedalTime", "EntryPlayerRecord", "EntryPlayerOfficialRecord", "EntryBronzeTime",
                              "EntrySilverTime", "EntryGoldTime", "EntryAuthorTime" })
        if (auto* const entry = GetListedChild<CControlEntry>(name)) entry->Type = EEntryType::TimeMmSsCc;
    ShowThumbnail();
    ShowAuthorZone();
    if (const CGameCtnChallengeInfo* const map = GetMap()) ShowEnvironment(*map);
    ShowLocalPlayersRecords();
    ShowOfficialRecords();
    ShowGroups();
    // Comes last so that its choice between plain and focused controls stands over what the steps
    // before did to them.
    ShowPlainOrFocusedLook();
}

void CGameControlCardCtnChallengeInfo::DisconnectChilds()
{
    // The grids give up their nodes before the base call, while the children are still connected
    // and can be found by name.
    for (const char* name : { "GridAllOfficialRecords", "GridAllRecords" })
        if (auto* const records = GetListedChild<CGameControlGridCard>(name))
            records->PopNodsToDisplay(CGameControlGrid::kUnknown, true);
    CGameControlCard::DisconnectChilds();
    // Drops what was kept for the former node, so that the card holds on to no group cards,
    // records or pictures after it is disconnected.
    m_GroupCards.clear();
    m_OwnOfficialRecord = m_OwnOfficialRecordAndName = nullptr;
    BmpMood = BmpMod = BmpBanner = BmpBannerGrey = nullptr;
}

// Texts and numbers.

CFastStringInt CGameControlCardCtnChallengeInfo::GetName() const
{
    // Uses GetDisplayed rather than GetMap, so a folder shows its name too. The question marks
    // appear only when nothing is displayed.
    return GetDisplayed() ? GetDisplayed()->Name : u"???";
}

CFastStringInt CGameControlCardCtnChallengeInfo::GetAuthor() const
{
    return GetMap() ? Widen(GetMap()->MapIdent.Author.GetText(true)) : u"";
}

CFastStringInt CGameControlCardCtnChallengeInfo::GetComments() const
{
    return GetMap() ? GetMap()->GetComments() : u"";
}

CFastStringInt CGameControlCardCtnChallengeInfo::GetCollection() const
{
    // Without a map the id stays unassigned, so the one check below covers both a missing map and
    // a map without a collection.
    const CMwId collection = GetMap() ? GetMap()->MapIdent.Collection : CMwId();
    return collection.IsAssigned() ? Widen(GetCollectionName(collection)) : u"";
}

CFastStringInt CGameControlCardCtnChallengeInfo::GetPrice() const
{
    // A price of 250 reads "250C", and a price of 0 leaves the text empty.
    return GetMap() && GetMap()->CopperPrice != 0 ? Widen(std::to_string(GetMap()->CopperPrice) + 'C') : u"";
}

CFastString CGameControlCardCtnChallengeInfo::GetPriceAboveOne() const
{
    // Differs from GetPrice at 1: that price is left out here, while 2 reads "2C".
    // QuadIconChallengePerf is shown by the matching condition HasPriceAboveOne.
    return GetMap() && GetMap()->CopperPrice > 1 ? std::to_string(GetMap()->CopperPrice) + 'C' : "";
}

CFastStringInt CGameControlCardCtnChallengeInfo::GetPlayerName() const
{
    // This is the nickname of the current account, not anything stored in the map. The map is only
    // needed for the name to be shown at all.
    return GetMap() && GetAccount() ? GetAccount()->NickName : u"???";
}

template <auto Time> CFastStringInt CGameControlCardCtnChallengeInfo::GetTimeText() const
{
    return GetMap() ? Widen(FormatTimeWithHundredths(s32(GetMap()->*Time))) : u"";
}

CFastStringInt CGameControlCardCtnChallengeInfo::GetBestTimeText() const
{
    // Passes true where GetOfficialRecordText passes IsRaceMapType, so the best time is formatted
    // as for a race whatever the map type.
    return GetMap() ? Widen(FormatScoreValue(GetMap()->BestTime, true)) : u"";
}

CFastStringInt CGameControlCardCtnChallengeInfo::GetOfficialRecordText() const
{
    return GetMap() ? Widen(FormatScoreValue(GetMap()->OfficialBestRecord, GetMap()->IsRaceMapType())) : u"";
}

u32 CGameControlCardCtnChallengeInfo::GetNextMedalTime() const
{
    // Asks for the time of the medal after the one already won. With nothing displayed or no
    // author assigned, the result is kNoScore.
    return GetMapWithAuthor() ? GetMapWithAuthor()->GetNextMedalTime(GetMapWithAuthor()->Medal) : kNoScore;
}

bool CGameControlCardCtnChallengeInfo::CanBeRemoved() const
{
    // Folders can be removed as well, since only the kind is tested. Campaign entries stay even
    // when RemoveAllowed is set.
    return GetDisplayed() && GetDisplayed()->Kind != EMapKind::Campaign && RemoveAllowed;
}

// Pictures.

// Shows a picture on a label, or hides the label if the picture is null.
static void ShowPicture(CControlLabel* label, CMwNodRef<CPlugBitmap> picture)
{
    // An unchanged picture only needs its visibility set, without a redraw. MakeBitmap creates a
    // new bitmap on each call, so its results count as changed even for the same image.
    if (!label || label->Bitmap == picture) return SetControlVisible(label, bool(picture));
    label->Bitmap = picture;
    SetControlVisible(label, bool(picture));
    // Drawn last, once both the new bitmap and the visibility are in place.
    label->Draw();
}

static CMwNodRef<CPlugBitmap> MakeBitmap(CMwNodRef<CPlugFileImg> image)
{
    // A null image gives a null bitmap, which ShowPicture takes as the order to hide the label.
    if (!image) return nullptr;
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    bitmap->SetImage(image);
    return bitmap;
}

void CGameControlCardCtnChallengeInfo::ShowThumbnail()
{
    auto* const label = GetListedChild<CControlLabel>("LabelThumbnail");
    // The label is checked first so that no thumbnail is fetched for a layout that can't show it.
    // A folder gives null and the label is hidden.
    if (label) ShowPicture(label, MakeBitmap(GetMap() ? GetDisplayed()->GetThumbnail() : nullptr));
}

void CGameControlCardCtnChallengeInfo::ShowAuthorZone()
{
    auto* const label = GetListedChild<CControlLabel>("LabelAuthorZoneIcon");
    if (!label) return;
    CMwNodRef<CPlugBitmap> icon;
    // Reset before the lookup, so that a node without a zone, or no node at all, ends the waiting.
    m_IsAuthorLogoAwaited = false;
    if (GetDisplayed()) {
        const CGameLeagueManager* const zones = CurrentGame().WorldZones.Get();
        const CGameLeague* const zone = zones ? zones->FindLeagueByZonePath(GetDisplayed()->Author.ZonePath) : nullptr;
        icon = MakeBitmap(zone ? zone->GetLogoImage() : nullptr);
        // Waiting makes sense only if the zone has a logo whose image is not available yet. A zone
        // with no Logo gets the default picture for good.
        m_IsAuthorLogoAwaited = zone && zone->Logo && !icon;
        // The default logo stands in both for a missing zone and for a logo still awaited; in the
        // second case a later update replaces it.
        if (!icon && CurrentGame().Resources) icon = CurrentGame().Resources->DefaultLeagueLogoBitmapFid.GetOrLoad();
    }
    ShowPicture(label, icon);
}

void CGameControlCardCtnChallengeInfo::ShowEnvironment(const CGameCtnChallengeInfo& map)
{
    // The banners come from a static call, so they are set before the catalog check and appear
    // even when there is no catalog.
    const CGameCtnCatalog::SMapBanners banners = CGameCtnCatalog::GetMapBanners(map.MapIdent.Collection);
    BmpBanner = LoadImageForControl(GetListedChild("ButtonBanner"), banners.Banner);
    BmpBannerGrey = LoadImageForControl(GetListedChild("ButtonBannerGrey"), banners.BannerGrey);
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    if (!catalog) return;
    // The article is looked up only if the layout has the button, as nothing else here uses it.
    CGameCtnArticle* const mood =
        GetListedChild("ButtonMoodIcon") ? catalog->FindArticle(map.DecorationIdent) : nullptr;
    if (mood) BmpMood = mood->GetIconBitmap();
    auto* const environment = GetListedChild<CControlEnum>("EnumEnvironment");
    const CGameCtnChapter* const chapter = catalog->FindChapterByCollection(map.MapIdent.Collection);
    // The enum shows the chapter's sort index, so its values must be in the same order as the
    // chapters. A collection without a chapter selects none.
    if (environment) environment->SetEnumIndex(chapter ? u32(chapter->Header.SortIndex) : CControlEnum::kNone);
}

// Some controls are replaced by others while the card has the focus or is selected.
void CGameControlCardCtnChallengeInfo::ShowPlainOrFocusedLook()
{
    // NeedsBoth marks pairs that are swapped only if the layout has both controls. A card with
    // just ContainerMedals keeps it visible under focus, whereas a lone EnumMedals is hidden then.
    constexpr struct {
        const char *Plain, *Focused;
        bool NeedsBoth;
    } kLooks[] = {
        { "EnumMedals", "EnumMedalsFocus", false },
        { "ButtonBannerGrey", "ButtonBanner", false },
        { "ContainerMedals", "ContainerMedalsFocus", true },
        { "ContainerOfficialMedals", "ContainerOfficialMedalsFocus", true },
    };
    // Selection counts as focus here, so a selected card keeps the focused look after the focus
    // moves away.
    const bool isFocused = IsCardFocused() || IsCardSelected();
    for (const auto& [plainName, focusedName, needsBoth] : kLooks) {
        CControlBase *const plain = GetListedChild(plainName), *const focused = GetListedChild(focusedName);
        if (needsBoth && !(plain && focused)) continue;
        SetControlVisible(plain, !isFocused);
        SetControlVisible(focused, isFocused);
    }
    // Passes the card's selection on to the controls inside the medal frames, including frames
    // that are hidden now. Only children whose state differs are redrawn.
    for (const char* name : { "FrameNone", "FrameBronze", "FrameSilver", "FrameGold", "FrameAuthor" })
        if (auto* const frame = GetListedChild<CControlFrame>(name))
            for (const CMwNodRef<CControlBase>& child : frame->GetChilds())
                if (child->IsSelected != IsCardSelected()) SetControlSelectedAndDraw(child.Get(), IsCardSelected());
}

void CGameControlCardCtnChallengeInfo::OnCardFocusGained()
{
    CGameControlCard::OnCardFocusGained();
    // Must follow the base call, because it reads the focus state that the base call updates.
    ShowPlainOrFocusedLook();
}

void CGameControlCardCtnChallengeInfo::OnCardFocusLost()
{
    CGameControlCard::OnCardFocusLost();
    // A card that is still selected keeps its focused look here, as only the focus has gone.
    ShowPlainOrFocusedLook();
}

void CGameControlCardCtnChallengeInfo::SetCardSelected(bool isSelected)
{
    // Avoids the swap and the redraws when nothing changes, which is the usual case when called
    // from UpdateFromDisplayedNod.
    if (isSelected == IsCardSelected()) return;
    CGameControlCard::SetCardSelected(isSelected);
    // Runs after the base call because both the look and the frames' children are set from
    // IsCardSelected.
    ShowPlainOrFocusedLook();
}
