/*
 * Fills an info card with a title's texts, link, logo and the flag of its author's zone, and shows
 * that card in a dialog. DialogDrovaTitle fills the card first, then picks the buttons, then shows
 * the dialog and returns its answer. BindTitleInfoCard and ShowTitleLogo take just a card, so they
 * also work outside the dialog. Both pictures end in ShowPicture, where a null picture hides its
 * label.
 */
#include "game/menu_pages/title_dialog.h"

#include "control/label.h"
#include "game/current_game.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/resources.h"
#include "game/scores/league_manager.h"
#include "game/titles/title.h"
#include "platform/text.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_img.h"

// clang-format off
MW_PART_TABLE(CTitleDialog, MenusPart<CTitleDialog>) = { 0x1A8, {
    ANSWER_AND_CLOSE(DialogDrovaTitle_OnLoad, CDialogLayer::kOk),
} };
// clang-format on

CFastStringInt FormatLinkText(const CFastStringInt& address)
{
    // Four characters are still too few: "abcd" gives an empty text, while "abcde" goes on and
    // becomes "$habcde$h".
    if (address.size() <= 4) return {};
    if (address.starts_with(u"$l") || address.starts_with(u"$h")) return address;
    for (const std::u16string_view web : { u"http://", u"https://", u"file://" })
        if (EqualsNoCase(std::u16string_view(address).substr(0, web.size()), web)) return u"$l" + address + u"$l";
    return u"$h" + address + u"$h";
}

CGameCtnMenus::CAnswer CTitleDialog::DialogDrovaTitle(CGameDrovaTitle& title, bool offersToLoad)
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogDrovaTitle");
    BindTitleInfoCard(title, FindNamed<CControlContainer>(frame, "CardTitleInfos"));
    // A frame may have no ButtonOk. ButtonCancel then stays visible even without an offer to load,
    // so that the player still has a button to close the dialog.
    const bool hasOk = FindControlByName(frame, "ButtonOk");
    BindMenuControls(Menus, frame,
                     { { "ButtonLoad", "DialogDrovaTitle_OnLoad", { .IsHidden = !offersToLoad } },
                       { "ButtonOk", "Dialog_OnCancel", { .IsHidden = offersToLoad } },
                       { "ButtonCancel", "Dialog_OnCancel", { .IsHidden = !offersToLoad && hasOk } } });
    SetControlVisible(FindControlByName(frame, "FrameQuestion"), offersToLoad);
    return Menus.ShowDialog(frame);
}

// Returns the flag of the zone in which the title's author lives, or else the default flag.
static CMwNodRef<CPlugBitmap> GetAuthorZoneIcon(const CGameDrovaTitle& title)
{
    const CGameLeagueManager* const zones = CurrentGame().WorldZones.Get();
    CGameLeague* const zone = zones ? zones->FindLeagueByZonePath(title.Pack.Author.ZonePath) : nullptr;
    // A null zone manager, an unknown zone path and a zone without a logo all end at the default
    // flag below.
    if (const CMwNodRef<CPlugFileImg> flag = zone ? zone->GetLogoImage() : nullptr) {
        const CMwNodRef<CPlugBitmap> icon = new CPlugBitmap;
        icon->SetImage(flag);
        return icon;
    }
    // Without resources the result is null, and ShowPicture hides the label.
    return CurrentGame().Resources ? CurrentGame().Resources->DefaultLeagueLogoBitmapFid.GetOrLoad() : nullptr;
}

static void ShowPicture(CControlContainer* card, const char* name, const CMwNodRef<CPlugBitmap>& picture)
{
    auto* const label = FindNamed<CControlLabel>(card, name);
    if (!label) return;
    label->Bitmap = picture;
    SetControlVisible(label, bool(picture));
    label->Draw();
}

void ShowTitleLogo(CGameDrovaTitle* title, CControlContainer* card)
{
    CMwNodRef<CPlugBitmap> picture;
    // NodAs gives null if the file holds something other than an image. `picture` then stays null,
    // which hides the logo.
    if (auto* const logo = NodAs<CPlugFileImg>(title ? title->LogosFid.GetOrLoadNod() : nullptr)) {
        picture = new CPlugBitmap;
        picture->SetImage(logo);
    }
    ShowPicture(card, "QuadTitleLogo", picture);
}

void BindTitleInfoCard(CGameDrovaTitle& title, CControlContainer* card)
{
    const CFastStringInt base = title.BaseTitle ? title.BaseTitle->Name : u"";
    // Empty texts are written too, so a card that showed another title before keeps none of its
    // words.
    const std::pair<const char*, CFastStringInt> texts[] = {
        { "EntryName", title.Name }, { "EntryAuthor", title.GetAuthorName() },         { "LabelComments", title.Desc },
        { "LabelBase", base },       { "LabelUrl", FormatLinkText(Widen(title.Url)) },
    };
    for (const auto& [control, text] : texts) SetControlText(FindControlByName(card, control), text);
    SetControlVisible(FindControlByName(card, "LabelBasedOn"), !base.empty());
    ShowPicture(card, "LabelAuthorZoneIcon", GetAuthorZoneIcon(title));
    ShowTitleLogo(&title, card);
}
