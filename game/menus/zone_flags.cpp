/*
 * Fills the labels of a frame with the logos of the leagues along a zone path, and hides the
 * labels left over.
 */
#include "game/menus/zone_flags.h"

#include "control/label.h"
#include "control/lookup.h"
#include "game/current_game.h"
#include "game/scores/league_manager.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_img.h"

static void ShowFlag(CControlLabel& label, const CMwNodRef<CPlugFileImg>& flag)
{
    // Keeps a bitmap that already shows this image, so that repeated calls do not build and draw
    // it again.
    if (flag && (!label.Bitmap || label.Bitmap->Image != flag)) {
        label.Bitmap = new CPlugBitmap;
        label.Bitmap->SetImage(flag);
        label.Draw();
    }
    label.SetIsVisible(bool(flag));
}

void ShowZoneFlags(CControlContainer* frame, std::u16string_view zonePath)
{
    SetControlVisible(frame, !zonePath.empty());
    if (!frame || zonePath.empty()) return;
    const CGameLeagueManager* const zones = CurrentGame().WorldZones.Get();
    const auto leagues = zones ? zones->GetLeaguesOfZonePath(zonePath, true) : CGameLeagueManager::FLeagues();
    // Runs on across the labels. If only the first and third of three leagues have an image, two
    // labels are filled and a third is hidden.
    size_t shown = 0;
    for (const auto& child : frame->GetChilds()) {
        auto* const label = NodAs<CControlLabel>(child.Get());
        if (!label) continue;
        CMwNodRef<CPlugFileImg> flag;
        while (!flag && shown < leagues.size()) flag = leagues[shown++]->GetLogoImage();
        ShowFlag(*label, flag);
    }
}
