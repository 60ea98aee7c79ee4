/*
 * Runs the dialogs that edit or show the current map. Each opening method finds its frame,
 * connects the controls to members and actions by name, and returns an answer that an action gives
 * later. The difficulty goes straight to the map. Medal times pass through the CreateObjectives
 * fields, which are checked on each edit and applied together on validation, and the password is
 * in LastString, which belongs to the menus. The map is fetched anew in each method and may be
 * null.
 */
#include "game/menus/editing/map_dialogs.h"

#include "control/entry.h"
#include "control/label.h"
#include "game/clips/clip_group.h"
#include "game/current_game.h"
#include "game/map/catalog/article.h"
#include "game/map/catalog/chapter.h"
#include "game/map/document/challenge.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/menus/zone_flags.h"
#include "hms/lightmap/quality.h"
#include "plug/file/bitmap.h"
#include "plug/file/image_codecs.h"
#include "system/packs/pack_desc.h"
#include "system/paths.h"

// clang-format off
MW_PART_TABLE(CMapDialogs, MenusPart<CMapDialogs>) = { 0x0E0, {
    VALUE(EMapDifficulty, ChallengeDifficulty, GET(GetDifficulty), SET(SetDifficulty)),
    FIELD(CreateObjectives_GoldTime, SET(TryToSetMedalTime<0>)),
    FIELD(CreateObjectives_SilverTime, SET(TryToSetMedalTime<1>)),
    FIELD(CreateObjectives_BronzeTime, SET(TryToSetMedalTime<2>)),
    NODE(ModBitmap, CPlugBitmap),
    MENUS_ACTION(DialogSetDifficulty, OpenDifficulty),
    ANSWER_AND_CLOSE(DialogSetDifficulty_OnOk, CDialogLayer::kOk),
    MENUS_ACTION(DialogCreateObjectives, OpenObjectives),
    ACTION(DialogCreateObjectives_OnValidate),
    ANSWER_AND_CLOSE(DialogAskPassword_OnOk, CDialogLayer::kOk),
    ACTION(DialogAskPassword_OnCancel),
    MENUS_ACTION(DialogDisplayChallengeCard, OpenCard),
    ANSWER_AND_CLOSE(DialogDisplayChallengeCard_OnOk, CDialogLayer::kOk),
} };
// clang-format on

static CGameCtnChallenge* GetMap() { return CurrentGame().Map.Get(); }

// The dialog for the difficulty. It changes the map at once, and not only when the player presses "OK".

CGameCtnMenus::CAnswer CMapDialogs::DialogSetDifficulty()
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogEditorSetDifficulty");
    // Opening the dialog already turns an unknown difficulty into Blue, whatever the player does
    // next.
    if (GetMap() && GetMap()->Difficulty == EMapDifficulty::Unknown) GetMap()->Difficulty = EMapDifficulty::Blue;
    BindMenuControls(Menus, frame,
                     { { "EnumDifficulty", "ChallengeDifficulty" }, { "ButtonOk", "DialogSetDifficulty_OnOk" } });
    return Menus.ShowDialog(frame);
}
EMapDifficulty CMapDialogs::GetDifficulty() const { return GetMap() ? GetMap()->Difficulty : EMapDifficulty::Unknown; }
void CMapDialogs::SetDifficulty(EMapDifficulty difficulty)
{
    // The order of the enum matters here: Custom and all values after it are stored as White.
    if (GetMap()) GetMap()->Difficulty = difficulty < EMapDifficulty::Custom ? difficulty : EMapDifficulty::White;
}

// The medals. A time is refused if it would make a medal harder to get than a better one, or if the map has no author
// time.

using CParameters = CGameCtnChallengeParameters;
// Pairs the field of each medal with its setter. The index is also the template argument of
// TryToSetMedalTime, so the order gold, silver, bronze has to match the table of members and the
// arrays below.
static constexpr struct {
    u32 CParameters::*Time;
    bool (CParameters::*Set)(u32, CParameters::EScoring);
} kMedals[] = { { &CParameters::GoldTime, &CParameters::SetGoldTime },
                { &CParameters::SilverTime, &CParameters::SetSilverTime },
                { &CParameters::BronzeTime, &CParameters::SetBronzeTime } };

CGameCtnMenus::CAnswer CMapDialogs::DialogCreateObjectives()
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogEditorCreateObjectives");
    CGameCtnChallenge* const map = GetMap();
    CParameters* const objectives = map ? map->ChallengeParameters.Get() : nullptr;
    // The entries work on copies in this object. Without a map or its parameters they hold kNone,
    // which also replaces times left from another map.
    CreateObjectives_GoldTime = objectives ? objectives->GoldTime : CParameters::kNone;
    CreateObjectives_SilverTime = objectives ? objectives->SilverTime : CParameters::kNone;
    CreateObjectives_BronzeTime = objectives ? objectives->BronzeTime : CParameters::kNone;
    // Removes what an earlier dialog left here, such as a password.
    Menus.LastString.clear();
    // Medal times can only be edited once the map is validated. Until then the entries are shown
    // but disabled.
    const SControlAvailability state{ .IsDisabled = !map || !map->IsValidated() };
    BindMenuControls(Menus, frame,
                     { { "EntryBronze", "CreateObjectives_BronzeTime", state },
                       { "EntrySilver", "CreateObjectives_SilverTime", state },
                       { "EntryGold", "CreateObjectives_GoldTime", state },
                       { "ButtonOk", "DialogCreateObjectives_OnValidate" } });
    // The author time is bound directly to the parameters of the map and is always disabled, so it
    // needs no copy and no setter.
    BindControlMemberAndState(FindControlByName(frame, "EntryAuthor"), objectives, "AuthorTime",
                              { .IsDisabled = true });
    const bool isRace = map && map->IsRaceMapType();
    if (isRace) SetControlText(FindControlByName(frame, "LabelObjectives"), u"Target Time");
    for (const char* name : { "EntryAuthor", "EntryGold", "EntrySilver", "EntryBronze" }) {
        auto* const entry = FindNamed<CControlEntry>(frame, name);
        // The type is set before the refresh, so that the entry shows its value in the new format.
        if (entry && isRace) entry->Type = EEntryType::TimeMmSsCc;
        RefreshControl(entry);
    }
    return Menus.ShowDialog(frame);
}

// Runs when the player edits a time. The setter of the map decides, and the copy changes only if
// it accepts, so the field keeps the last accepted time.
template <u32 Medal> void CMapDialogs::TryToSetMedalTime(u32 time)
{
    CParameters* const objectives = GetMap() ? GetMap()->ChallengeParameters.Get() : nullptr;
    u32* const shown[] = { &CreateObjectives_GoldTime, &CreateObjectives_SilverTime, &CreateObjectives_BronzeTime };
    if (objectives && (objectives->*kMedals[Medal].Set)(time, CParameters::EScoring::Race)) *shown[Medal] = time;
}

// Sets the times of all medals, the hardest first, because each is only compared with those set before it. A medal
// whose new time is refused keeps the former one.
void CMapDialogs::DialogCreateObjectives_OnValidate()
{
    if (CParameters* const objectives = GetMap() ? GetMap()->ChallengeParameters.Get() : nullptr) {
        // The wanted times come from the copies, so clearing the times of the map below does not
        // lose them.
        const u32 wanted[] = { CreateObjectives_GoldTime, CreateObjectives_SilverTime, CreateObjectives_BronzeTime };
        u32 kept[std::size(kMedals)];
        // All times are emptied before any is set, so that no new time is compared with an old
        // one. If gold goes from 30 to 50 seconds and silver from 40 to 60, the old silver would
        // otherwise stand in the way of the new gold.
        for (size_t i = 0; i < std::size(kMedals); ++i)
            kept[i] = std::exchange(objectives->*kMedals[i].Time, CParameters::kNone);
        // The former time is written straight to the field, without the setter and its comparison.
        // This happens before the next medal has its turn, so bronze is compared with the silver
        // time that the map really keeps.
        for (size_t i = 0; i < std::size(kMedals); ++i)
            if (!(objectives->*kMedals[i].Set)(wanted[i], CParameters::EScoring::Race))
                objectives->*kMedals[i].Time = kept[i];
    }
    // The dialog closes with kOk even if a time was refused or there is no map.
    Menus.AnswerAndClose(CDialogLayer::kOk);
}

// The password.

CGameCtnMenus::CAnswer CMapDialogs::DialogAskPassword(const CFastStringInt& initialPassword)
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogEditorAskPassword");
    // The entry is bound to LastString, so the text has to be there before the dialog is shown.
    Menus.LastString = initialPassword;
    BindMenuControls(Menus, frame,
                     { { "EntryPassword", "LastString" },
                       { "ButtonOk", "DialogAskPassword_OnOk" },
                       { "ButtonCancel", "DialogAskPassword_OnCancel" } });
    return Menus.ShowDialog(frame);
}
void CMapDialogs::DialogAskPassword_OnCancel()
{
    // Empties the string before the answer is given, so that nobody who reacts to the answer finds
    // the typed text. This is why the button does not use the general cancel action.
    Menus.LastString.clear();
    Menus.AnswerAndClose(CDialogLayer::kCancel);
}

// The card that shows a map.

CGameCtnMenus::CAnswer CMapDialogs::DialogDisplayChallengeCard()
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogEditorChallengeCard");
    BindMenuControls(Menus, frame, { { "ButtonOk", "DialogDisplayChallengeCard_OnOk" } });
    // The card is filled before the dialog appears. A frame without this container gives null,
    // which FillChallengeCard ignores.
    FillChallengeCard(FindNamed<CControlContainer>(frame, "CardChallengeComplete"));
    return Menus.ShowDialog(frame);
}

static void ShowThumbnail(CControlLabel* label, std::span<const u8> jpeg)
{
    if (!label) return;
    label->Bitmap = {}; // removes the picture of the map that the card has shown before
    // If the data gives no image, the label stays without a picture, and it is still drawn so that
    // the former one disappears.
    if (const CMwNodRef<CPlugFileImg> image = DecodeImage(EImageCodec::Jpeg, jpeg)) {
        label->Bitmap = new CPlugBitmap;
        label->Bitmap->SetImage(image.Get());
    }
    label->Draw();
}

static CFastStringInt GetBaseName(const CSystemPackDesc* pack)
{
    // Without a pack the name is empty, which also clears the name that another map left on the
    // card.
    return pack ? PathGetFileNameNoExt(pack->Name) : CFastStringInt();
}

void CMapDialogs::FillChallengeCard(CControlContainer* card)
{
    CGameCtnChallenge* const map = GetMap();
    // Without a map the card keeps what it shows.
    if (!card || !map) return;
    ShowThumbnail(FindNamed<CControlLabel>(card, "LabelThumbnail"), map->ThumbnailJpeg);
    const CGameCtnChapter* const chapter = map->GetChapter();
    // The icon is found from the chapter of the map, through the article of its decoration, and a
    // missing chapter or article gives a null bitmap.
    CGameCtnArticle* const mood = chapter ? chapter->FindArticle(map->GetDecorationIdentifier()) : nullptr;
    // The button is bound to this member by name, so the bitmap is held here and not in a local
    // variable. Clean releases it.
    ModBitmap = mood ? mood->GetIconBitmap() : CMwNodRef<CPlugBitmap>();
    BindMenuControls(Menus, card, { { "ButtonMoodIcon", "ModBitmap" } });

    const std::pair<const char*, const char*> members[] = {
        { "EntryName", "MapName" },
        { "EntryAuthor", "AuthorLogin" },
        { "EntryMapType", "MapTypeOrLegacyMode" },
        { "EnumDifficulty", "Difficulty" },
        { "EntryDisplayCost", "CopperPrice" },
        { "EntryComments", "Comments" },
    };
    // All of these controls are disabled, because the card only shows the map and must not edit it
    // through the bindings.
    for (const auto& [control, member] : members)
        BindControlMemberAndState(FindControlByName(card, control), map, member, { .IsDisabled = true });
    ShowZoneFlags(FindNamed<CControlContainer>(card, "FrameZone"), map->Author.ZonePath);

    // The quality can be absent, and then neither shadow mark is set. Otherwise exactly one is,
    // and High itself counts as HQ.
    const auto quality = map->GetLightMapQuality();
    const std::pair<const char*, bool> marks[] = {
        { "ButtonCheckComment", !map->Comments.empty() },
        { "ButtonCheckValidated", map->IsValidated() },
        { "ButtonCheckHasIntro", map->ClipIntro && !map->ClipIntro->Tracks.empty() },
        { "ButtonCheckHasOutro", map->ClipGroupEndRace && map->ClipGroupEndRace->HasTracks() },
        { "ButtonCheckHasHQShadows", quality && *quality >= EHmsLightMapQuality::High },
        { "ButtonCheckHasLQShadows", quality && *quality < EHmsLightMapQuality::High },
        { "ButtonCheckHasCustomMusic", bool(map->CustomMusicPackDesc) },
        { "ButtonCheckHasCustomMod", bool(map->ModPackDesc) },
        { "ButtonCheckHasPassword", map->HashedPassword != SMd5() },
    };
    // Marks that are not set are written too, because the card can still show those of another
    // map. An intro or outro counts only if it has tracks, and a password only if its hash differs
    // from a default SMd5.
    for (const auto& [control, isSet] : marks) SetControlSelectedAndDraw(FindControlByName(card, control), isSet);
    SetControlText(FindControlByName(card, "EntryMusicName"), GetBaseName(map->CustomMusicPackDesc.Get()));
    SetControlText(FindControlByName(card, "EntryModName"), GetBaseName(map->ModPackDesc.Get()));

    const std::pair<const char*, EMedal> scores[] = { { "EntryAuthorScore", EMedal::Author },
                                                      { "EntryGoldScore", EMedal::Gold },
                                                      { "EntrySilverScore", EMedal::Silver },
                                                      { "EntryBronzeScore", EMedal::Bronze } };
    for (const auto& [control, medal] : scores) {
        // These texts stay only while the map is not validated: a sentence for the author and "x"
        // for the medals. A validated map passes the text on to be filled with its times.
        CFastStringInt text = medal == EMedal::Author ? u"No author record yet" : u"x";
        if (map->IsValidated()) map->GetTitleTimesText(&text, medal);
        SetControlText(FindControlByName(card, control), text);
    }
}
