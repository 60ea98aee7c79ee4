// Loads the menus, dialogs and overlays that the application's resources name.
#include "game/application/ctn_app.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/dialogs.h"
#include "game/menus/load_progress.h"
#include "game/menus/menu.h"
#include "game/menus/system_overlay.h"
#include "game/resources.h"
#include "plug/sound/file_snd.h"
#include "scene/scene2d.h"
#include "scene/sector.h"

// Loads `file` into `target`. If the file cannot be loaded, `target` stays as it is.
template <class T> static void LoadTo(CMwNodRef<T>& target, FidNodRef<T>& file)
{
    if (T* const nod = file.GetOrLoad()) target = nod;
}

void CGameCtnApp::LoadInterfaceResources()
{
    if (!Resources) return;
    CGameResources& resources = *Resources;
    if (Menus) {
        LoadTo(Menus->Menus, resources.MenusFid);
        LoadTo(Menus->Dialogs, resources.DialogsFid);
        LoadTo(Menus->SystemDialogs, resources.SystemDialogsFid);
    }
    LoadTo(BasicDialogs->Dialogs, resources.BasicDialogsFid);
    LoadTo(LoadProgress->Overlay, resources.ProgressOverlayFid);
    LoadTo(SystemOverlay->Overlay, resources.SystemOverlayFid);
    LoadTo(SystemOverlay->BulletinScene, resources.BulletinBoardFid);
    Game.PlaceholderMusic = resources.EmptyChallengeCustomMusicFid.Fid.Get();
    for (const auto& folder : { resources.HymnsFolder, resources.MenuBackgroundsFolder })
        if (folder) folder->Browse(true);
}

// In older files, the application itself refers to its basic dialogs and overlays, so that they are loaded with it.
// Releases them, and notes their files in `Resources`, from where LoadInterfaceResources loads them again.
void CGameCtnApp::OnArchiveRead()
{
    CGameApp::OnArchiveRead();
    if (!Resources) return;
    const auto moveTo = [](auto& file, auto& held) {
        if (!held || !held->Fid) return;
        file.Fid = held->Fid;
        held = {};
    };
    moveTo(Resources->BasicDialogsFid, BasicDialogs->Dialogs);
    moveTo(Resources->ProgressOverlayFid, LoadProgress->Overlay);
    moveTo(Resources->SystemOverlayFid, SystemOverlay->Overlay);
}
