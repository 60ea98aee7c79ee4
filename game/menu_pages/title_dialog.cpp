#include "game/menu_pages/title_dialog.h"

#include "control/label.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "platform/text.h"
#include "plug/file/bitmap.h"

// clang-format off
MW_PART_TABLE(CTitleDialog, MenusPart<CTitleDialog>) = { 0x1A8, {
    ANSWER_AND_CLOSE(DialogDrovaTitle_OnLoad, CDialogLayer::kOk),
} };
// clang-format on

CFastStringInt FormatLinkText(const CFastStringInt& address)
{
    if (address.size() <= 4) return {};
    if (address.starts_with(u"$l") || address.starts_with(u"$h")) return address;
    for (const std::u16string_view web : { u"http://", u"https://", u"file://" })
        if (EqualsNoCase(std::u16string_view(address).substr(0, web.size()), web)) return u"$l" + address + u"$l";
    return u"$h" + address + u"$h";
}

CGameCtnMenus::CAnswer CTitleDialog::DialogDrovaTitle(const STitleInfo& title, bool offersToLoad)
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogDrovaTitle");
    BindTitleInfoCard(title, FindNamed<CControlContainer>(frame, "CardTitleInfos"));
    const bool hasOk = FindControlByName(frame, "ButtonOk");
    BindMenuControls(Menus, frame,
                     { { "ButtonLoad", "DialogDrovaTitle_OnLoad", { .IsHidden = !offersToLoad } },
                       { "ButtonOk", "Dialog_OnCancel", { .IsHidden = offersToLoad } },
                       { "ButtonCancel", "Dialog_OnCancel", { .IsHidden = !offersToLoad && hasOk } } });
    SetControlVisible(FindControlByName(frame, "FrameQuestion"), offersToLoad);
    return Menus.ShowDialog(frame);
}

void BindTitleInfoCard(const STitleInfo& title, CControlContainer* card)
{
    const std::pair<const char*, CFastStringInt> texts[] = {
        { "EntryName", title.Name },
        { "EntryAuthor", title.Author.empty() ? u"Tavok" : title.Author },
        { "LabelComments", title.Description },
        { "LabelBase", title.Base },
        { "LabelUrl", FormatLinkText(title.Url) },
    };
    for (const auto& [control, text] : texts) SetControlText(FindControlByName(card, control), text);
    SetControlVisible(FindControlByName(card, "LabelBasedOn"), !title.Base.empty());
    if (auto* const icon = FindNamed<CControlLabel>(card, "LabelAuthorZoneIcon")) {
        icon->Bitmap = title.AuthorZoneIcon;
        icon->Draw();
    }
}
