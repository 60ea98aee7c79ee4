/*
 * Puts a picture and either a frame with tips or a Drovalink page on the progress overlay while a
 * map loads, and takes them off again. ShowForMap does this once per loading: it picks the
 * picture, then the tips, shows the overlay and starts to measure the bytes read against an
 * estimate. Which tip or page comes next depends on counters in the player's profile, so the
 * choice continues from one loading to the next. Finish undoes what ShowForMap has added, and must
 * run before another map's screen can be shown.
 */
#include "game/application/maps/load_screen.h"

#include "control/frame.h"
#include "control/lookup.h"
#include "control/style/style_sheet.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/running_map.h"
#include "game/drovalink/downloader.h"
#include "game/drovalink/page.h"
#include "game/image_overlay.h"
#include "game/map/catalog/catalog.h"
#include "game/map/custom_content.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "game/online/advertising/advertising.h"
#include "game/online/drova_net_resource.h"
#include "game/profile/chunks/interface_settings.h"
#include "game/profile/profile.h"
#include "game/resources.h"
#include "hms/view/viewport.h"
#include "plug/file/bitmap.h"
#include "plug/skin/game_skin.h"
#include "scene/objects/mobil.h"
#include "scene/scene2d.h"
#include "scene/sector.h"
#include "system/engine.h"
#include "system/read_header_chunk.h"
#include "system/redirects.h"

namespace {

// Returns roughly how many bytes are read when a map is loaded.
u64 GetExpectedBytes(CMwId collection)
{
    // The result is the amount at which the progress bar counts as full, so it only has to be near
    // the truth. For example, "Brevik" gives 70 * 1,048,576 = 73,400,320 bytes, and a collection
    // not named here gives 157,286,400.
    constexpr u64 kMebi = 1 << 20;
    const CFastString name = collection.GetText();
    if (name == "Arvenna") return 110 * kMebi;
    if (name == "Vorrit" || name == "Sennit" || name == "Haldune") return 100 * kMebi;
    if (name == "Tharn" || name == "Brevik" || name == "Mostel") return 70 * kMebi;
    return 150 * kMebi;
}

// The header chunk of a decoration that names the textures which its mood, such as night, replaces.
struct SRemapping {
    void Archive(CClassicArchive& archive)
    {
        // The byte goes into a temporary and is dropped. It still has to be read, because the
        // folder and the skin follow it in the chunk.
        DoFields(archive, u8());
        archive.DoFids(&Folder);
        CPlugGameSkin::ArchiveHeader(Skin, archive);
    }
    CMwNodRef<CSystemFids> Folder;
    CMwNodRef<CPlugGameSkin> Skin;
};

// Returns null if the collection has no chapter, the decoration is not in it, or the chapter names
// no picture. The load screen is then shown without one.
CMwNodRef<CPlugBitmap> LoadBackgroundImage(const SGameCtnIdentifier& decoration, CSystemPackDesc* modPack)
{
    const CGameCtnChapter* const chapter = CurrentGame().Catalog->FindChapterByCollection(decoration.Collection);
    const CGameCtnArticle* const article = chapter ? chapter->FindArticle(decoration) : nullptr;
    if (!article || !article->CollectorFid || chapter->Header.LoadScreenPath.empty()) return nullptr;
    // This is a copy, so the decoration's replacements do not change the parameters of the caller.
    // They are in force from the push below until the function returns, which covers both the
    // search for the picture and its loading.
    CSystemFidParameters parameters = CSystemFidParameters::GetCurrent();
    SRemapping remapping;
    if (ReadHeaderChunk(*article->CollectorFid, ClassIdOf<CGameCtnDecoration>, remapping) && remapping.Skin)
        remapping.Skin->ApplyToFolderObject(parameters, remapping.Folder.Get());
    const CSystemFidParameters::CPush pushed(parameters);
    // The scope is optional so that it can begin inside the condition and still last until the
    // picture is loaded. It ends before `pushed`, as locals are destroyed in reverse order.
    std::optional<CPlugGameSkin::CScope> mod;
    if (article->GameSkin && modPack && !IsCustomContentRefused(*modPack)) mod.emplace(*article->GameSkin, modPack);
    CSystemFid* const file = CSystemEngine::s_Instance->GetDataFolder()->GetFidByPath(chapter->Header.LoadScreenPath);
    const CMwNodRef<CMwNod> image = file ? LoadNodFromFidWithRedirects(*file) : nullptr;
    return NodAs<CPlugBitmap>(image.Get());
}

} // namespace

void CGameCtnLoadProgress::ShowForMap(const CGameCtnChallenge& map, ETips tips, CMwNod* background,
                                      const CFastString& tipsFrameSuffix)
{
    if (!Overlay && m_App.Resources) Overlay = m_App.Resources->ProgressOverlayFid.GetOrLoad();
    // A screen that is already shown stays as it is: a second call changes neither its picture nor
    // its tips, and does not count a tip as seen again.
    if (!Overlay || IsShown() || !m_App.Viewport || CHmsViewport::s_IsDrawingDisabled) return;
    Viewport = m_App.Viewport;
    BindControls();
    const SGameCtnIdentifier& decoration = map.GetDecorationIdentifier();
    CMwNodRef<CMwNod> image = background;
    if (!image) image.SetNod(LoadBackgroundImage(decoration, map.GetModPack(GetMapOverrides(m_App))).Get());
    if (image) SetBackgroundImage(*image);
    ShowTips(tips, tipsFrameSuffix);
    if (m_App.Advertising && GetCard()) m_App.Advertising->RegisterDynamicAdvertLabels(*GetCard());
    Show();
    FollowLoading(GetExpectedBytes(decoration.Collection));
}

// Also runs from the destructor, and does nothing if the screen is not shown, so it can be called
// repeatedly. Each member is emptied first, and the local reference keeps the object until it has
// been removed.
void CGameCtnLoadProgress::Finish()
{
    if (!IsShown()) return;
    Uninstall();
    if (const auto mobil = std::exchange(m_Background, {})) mobil->RemoveFromScene();
    if (const auto page = std::exchange(m_PageInsteadOfTips, {})) page->DetachFromFrame();
    Hide();
}

void CGameCtnLoadProgress::SetBackgroundImage(CMwNod& image)
{
    if (m_Background) m_Background->RemoveFromScene();
    m_Background = CreateScene2dImageMobil(*Overlay, image);
}

// Shows a frame with tips. If the player has already seen this frame `kMaxTimes` times, shows a Drovalink page instead.
void CGameCtnLoadProgress::ShowTips(ETips tips, const CFastString& tipsFrameSuffix)
{
    constexpr u32 kMaxTimes = 5;
    CControlBase* const frames = GetTipsFrame();
    // Hiding comes before the return for None, so that a frame from an earlier loading does not
    // stay visible.
    if (frames && frames->IsContainer()) HideAllChildren(static_cast<CControlContainer*>(frames));
    if (tips >= ETips::None) return;
    const CFastString name = tips == ETips::Solo     ? "FrameTipsSolo" + tipsFrameSuffix
                             : tips == ETips::Editor ? "FrameTipsEditor"
                             : tips == ETips::Multi  ? "FrameTipsMulti" + tipsFrameSuffix
                                                     : CFastString();
    CControlBase* const frame = name.empty() ? nullptr : FindControlByName(frames, name);
    CGamePlayerProfile* const profile = m_App.Game.Profile.Get();
    auto* const settings = profile ? &profile->GetInterfaceSettings() : nullptr;
    // A page also replaces the tips if there is no frame of that name, which includes the empty
    // name for OnlyPages. Each frame has its own count: at counts 0 to 4 it is shown and counted,
    // and from 5 on a page appears.
    if (!frame || !settings || settings->GetTipCount(CMwId(name)) >= kMaxTimes) return ShowDrovalinkPage();
    ++settings->GetTipCount(CMwId(name));
    SetControlVisible(frame, true);
}

// Shows the next page of a series, which begins again after the last one.
void CGameCtnLoadProgress::ShowDrovalinkPage()
{
    auto* const container = FindNamed<CControlFrame>(GetCard(), "FrameDrovalinkPageContainer");
    CGamePlayerProfile* const profile = m_App.Game.Profile.Get();
    const SGameDrovalinkWeb* const web = SGameDrovalinkWeb::s_Web;
    if (!web || !container || !profile) return;
    // A reference into the profile's settings: `find` reads the present value at each call, and
    // the next loading goes on from the number stored here.
    u32& index = profile->GetInterfaceSettings().DynamicLoadScreenIndex;
    const auto find = [&] {
        return web->FindResourceByUrl(Format("file://Media/Drovalinks/loadscreens/loadscreen%u.xml", index));
    };
    const CGameDrovaNetResource* document = find();
    // With pages 1 to 3, an index of 4 finds nothing, so page 1 is taken and the index becomes 2.
    // If page 1 is missing too, nothing is shown and the index stays at 1.
    if (!document) {
        index = 1;
        document = find();
    }
    if (!document) return;
    ++index;
    m_PageInsteadOfTips = new CGameDrovalinkPage({ .Url = document->Content.Url,
                                                   .StyleSheet = container->GetStyleSheet(),
                                                   .Host = SGameDrovalinkHost::s_Current,
                                                   .RefreshTime = document->Content.ExpiryTime });
    m_PageInsteadOfTips->LoadFromXml(FindPageElement(*document));
    m_PageInsteadOfTips->AttachToFrame(*container);
    container->Draw();
}
