/*
 * Gives the menus the style sheet, logos, header picture and music of a title, and falls back to
 * the usual ones where the title brings none. ApplyTitleMenuSkin picks the sheet first, because
 * logos and header are changed inside that sheet before the menus get it. What must outlive a call
 * is kept in the app: HeaderStyle and FormerHeaderIcons hold what the next call has to undo.
 */
#include "game/flow/titles/menu_look.h"

#include "control/style/style.h"
#include "control/style/style_sheet.h"
#include "game/application/menu_sounds.h"
#include "game/menus/dialogs.h"
#include "game/menus/menu.h"
#include "game/menus/menu_frame.h"
#include "game/resources.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_img.h"
#include "plug/sound/file_snd.h"
#include "plug/sound/sound_multi.h"

CMwNodRef<CPlugMusic> NewMusic(CGameDrovaTitle::FileRef& file)
{
    auto* const sound = NodAs<CPlugFileSnd>(file.GetOrLoadNod());
    if (!sound) return {};
    const CMwNodRef<CPlugMusic> music = new CPlugMusic;
    music->PlugFile = sound;
    return music;
}

// Loads the nod and passes it on only if it is of the class asked for, so callers need one null
// check for a missing skin, a failed load and a wrong class. The static_cast in ApplyTitleMenuSkin
// relies on this for the title's sheet.
static CMwNodRef<CMwNod> Dress(const CMwNodRef<CGameSkinnedNod>& skinned, u32 classId)
{
    const CMwNodRef<CMwNod> nod = skinned ? skinned->LoadBaseNod() : nullptr;
    return nod && nod->IsKindOf(classId) ? nod : nullptr;
}

// Puts the title's logos into the style sheet or, if the title has none, the usual logos.
static void ReplaceLogos(CControlStyleSheet& sheet, const CGameResources* resources, const CGameDrovaTitle* title)
{
    const CMwNodRef<CControlStyle> usual = resources ? resources->StyleDefaultTitleLogos : nullptr;
    CMwRefBuffer* const styles = sheet.GetBuffer();
    if (!usual || !styles) return;
    const CMwNodRef<CMwNod> own = title ? Dress(title->SkinnedLogosStyle, ClassIdOf<CControlStyle>) : nullptr;
    const CMwId id = usual->GetId();
    for (u32 i = 0; i < styles->GetCount(); ++i)
        if (const CMwNod* const style = styles->GetAt(i); style && style->GetId() == id)
            styles->SetAt(own ? own.Get() : usual.Get(), i);
    // The title's style takes over the usual id, so the loop above finds the same slot again when
    // another title is applied to this sheet.
    if (own && own->GetIdPtr()) *own->GetIdPtr() = id;
}

// Shows the title's picture above the pages. If the title has none, the usual picture comes back, because another title
// may have replaced it in the same style sheet.
static void ReplaceHeader(CGameDrovaSphere& app, CControlStyleSheet& sheet, CGameDrovaTitle* title)
{
    // This has to come before the exchange below, which would otherwise save the picture of the
    // former title as the usual one.
    if (CControlStyle* const former = app.HeaderStyle.Get()) former->ButtonDefaultIcons = app.FormerHeaderIcons;
    app.HeaderStyle = {};
    auto* const image = NodAs<CPlugFileImg>(title ? title->MenuHeaderFid.GetOrLoadNod() : nullptr);
    CControlStyle* const style = sheet.GetStyleById(CMwId("BgMainMenuTitleHeader"));
    if (!style || !image) return;
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    bitmap->SetImage(image);
    const CMwNodRef<CFuncEnum> header = new CFuncEnum;
    header->AddValue(bitmap.Get());
    app.HeaderStyle = style;
    app.FormerHeaderIcons = std::exchange(style->ButtonDefaultIcons, header);
}

void ApplyTitleMenuSkin(CGameDrovaSphere& app, CGameDrovaTitle* title)
{
    CMwNodRef<CMwNod> sheet = title ? Dress(title->SkinnedStyleSheet, ClassIdOf<CControlStyleSheet>) : nullptr;
    if (!sheet) sheet.SetNod(app.TitleMainDefaultStyleSheet.Nod());
    if (sheet && app.Menus) {
        auto& styles = static_cast<CControlStyleSheet&>(*sheet);
        ReplaceLogos(styles, app.Resources.Get(), title);
        ReplaceHeader(app, styles, title);
        for (const auto& menu : { app.Menus->Menus, app.Menus->Dialogs, app.BasicDialogs->Dialogs })
            if (menu) menu->SetStyleSheet(styles);
    }
    const CMwNodRef<CPlugMusic> music = title ? NewMusic(title->MenuMusicFid) : nullptr;
    // With neither new music nor an earlier override there is nothing to change, and the music
    // that plays is not started anew.
    if (!music && !app.Sounds->SlotThreeOverride) return;
    app.Sounds->SlotThreeOverride = music;
    if (app.Sounds->GetSlot() == CGameMenuSounds::Menus) app.Sounds->PlayMenuMusic(CGameMenuSounds::Menus, true);
}
