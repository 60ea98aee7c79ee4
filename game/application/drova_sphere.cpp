/*
 * Lets the loaded title decide how maps, editors, playgrounds and key bindings work, and describes
 * to the class system what the application's file holds. The methods that depend on the title test
 * LoadedCore: while it is set, the core answers, and while it is null, the base class or a fixed
 * value does. Scene events go to both, ordered so that the core finds a scene that exists. The
 * rest picks the type of new maps, reads older forms of the cover flow chunk, and lets a key hide
 * the content of a menu page.
 */
#include "game/application/drova_sphere.h"

#include "control/lookup.h"
#include "core/chunk_rows.h"
#include "game/application/content/scripts.h"
#include "game/application/module.h"
#include "game/application/switcher.h"
#include "game/application/title_core.h"
#include "game/map/document/challenge_parameters.h"
#include "game/menus/cover_flow_desc.h"
#include "game/menus/menu.h"
#include "game/menus/menu_frame.h"
#include "game/profile/chunks/interface_settings.h"
#include "game/profile/profile.h"
#include "plug/file/file_img.h"

// clang-format off
MW_CLASS_TABLE(CGameDrovaSphere) = {
    .ClassId = 0x03013000,
    .Factory = NewUnlessOneRuns<CGameDrovaSphere>,
    .Members = {
        NODE(DrovaTitlesFolder, CSystemFids),
        NODE(CoverFlowDesc, CGameCoverFlowDesc),
        NODE(TitleMainDefaultBgFid, CPlugFileImg),
        NODE(TitleMainDefaultStyleSheet, CControlStyleSheet),
        ACTION(ScanDiskForDrovaTitles),
        NODE(DrovaTitles, CGameDrovaTitle, .Access = kRead),
        NODE(LoadedDrovaTitle, CGameDrovaTitle, .Access = kRead),
        NODE(LoadedCore, CGameDrovaTitleCore, .Access = kRead),
        VALUE(CFastString, StartupDrovaTitle, GET(GetStartupTitle), SET(SetStartupTitle)),
    },
    .Chunks = {
        {0x000, kSaved, VERSIONED(0, archive.DoFids(&it.DrovaTitlesFolder))},
        {0x001, kSaved, VERSIONED(0, DoFields(archive, bool()))},
        {0x002, kSaved, RUNS(it.ArchiveCoverFlow(archive))},
        {0x003, kSaved, [](Self& app, CClassicArchive& archive) {
            // Version 1 added the style sheet. Data of version 0 ends after the background image,
            // so nothing more is read and the style sheet stays as it was.
            u32 version = 1;
            if (!CheckChunkVersion(archive, &version)) return;
            DoField(archive, app.TitleMainDefaultBgFid);
            if (version >= 1) DoField(archive, app.TitleMainDefaultStyleSheet);
        }},
    },
};
// clang-format on

void CGameDrovaSphere::ArchiveCoverFlow(CClassicArchive& archive)
{
    // Version 2 stores the description as one object. Older data holds its parts one after
    // another: version 0 just the scene's file, version 1 also the skin and then its folder. They
    // go into a new description and must be read in this order.
    u32 version = 2;
    if (!CheckChunkVersion(archive, &version)) return;
    if (version >= 2) return DoField(archive, CoverFlowDesc);
    CoverFlowDesc = new CGameCoverFlowDesc;
    archive.DoFid(&CoverFlowDesc->SceneFid);
    if (version == 0) return;
    DoField(archive, CoverFlowDesc->GameSkin);
    archive.DoFids(&CoverFlowDesc->GameSkinFolder);
}

CGameCoverFlowDesc* CGameDrovaSphere::GetCoverFlowDesc() const { return CoverFlowDesc.Get(); }

// What depends on the loaded title.

CMwNodRef<CGameEditorModule> CGameDrovaSphere::CreateEditorModule(u32 kind)
{
    return LoadedCore ? LoadedCore->CreateEditorModule(kind) : CGameCtnApp::CreateEditorModule(kind);
}
CMwNodRef<CGamePlaygroundModule> CGameDrovaSphere::CreatePlaygroundModule()
{
    return LoadedCore ? LoadedCore->CreatePlaygroundModule() : CGameCtnApp::CreatePlaygroundModule();
}
// Returns the map type that the player chose last, if its script is here, or else that of the title.
CFastStringInt CGameDrovaSphere::GetNewMapType() const
{
    CGamePlayerProfile* const profile = Game.Profile.Get();
    const CFastStringInt recent = profile ? profile->GetInterfaceSettings().RecentMapTypes[0] : CFastStringInt();
    return FindScriptFile(*this, u"MapTypes", recent) ? recent : DefaultMapType;
}

CMwNodRef<CGameCtnChallengeParameters> CGameDrovaSphere::NewChallengeParameters() const
{
    const auto parameters = LoadedCore ? LoadedCore->NewChallengeParameters() : CGameCtnApp::NewChallengeParameters();
    const CFastStringInt type = GetNewMapType();
    // The type is empty if the player's last choice has no script here and the title has no
    // default. The parameters then keep the type that the core or the base class gave them.
    if (!type.empty()) parameters->MapType = type;
    return parameters;
}
CFastStringInt CGameDrovaSphere::CheckChallengePlayable(const CGameCtnChallenge& map) const
{
    return LoadedCore ? LoadedCore->CheckChallengePlayable(map) : CGameCtnApp::CheckChallengePlayable(map);
}
CFastStringInt CGameDrovaSphere::GetTitleScriptFolder() const
{
    return LoadedCore ? LoadedCore->ModeScriptFolderName : u"None\\";
}
const char* CGameDrovaSphere::GetPlayBindingSet() const
{
    return LoadedCore ? LoadedCore->GetPlayBindingSet() : CGameCtnApp::GetPlayBindingSet();
}
u32 CGameDrovaSphere::GetMapSceneValue() const
{
    return LoadedCore ? LoadedCore->GetUnusedMapSceneValue() : CGameCtnApp::GetMapSceneValue();
}
u32 CGameDrovaSphere::GetMapSceneValue2() const
{
    return LoadedCore ? LoadedCore->GetMapShadowMode() : CGameCtnApp::GetMapSceneValue2();
}
bool CGameDrovaSphere::OffersMapsOfAllKinds() const { return !LoadedCore || LoadedCore->OffersMapsOfAllKinds(); }

void CGameDrovaSphere::CreateChallengeScene()
{
    CGameCtnApp::CreateChallengeScene();
    // Told afterwards, so that the core can work on the new scene, and not at all if the base
    // class has left GameScene null.
    if (LoadedCore && GameScene) LoadedCore->OnChallengeSceneCreated();
}
void CGameDrovaSphere::DestroyChallengeScene()
{
    // The core must hear of this first, while GameScene still exists for it to clean up.
    if (LoadedCore && GameScene) LoadedCore->OnChallengeSceneDestroyed();
    CGameCtnApp::DestroyChallengeScene();
}
void CGameDrovaSphere::OnChallengeEntered()
{
    CGameCtnApp::OnChallengeEntered();
    if (LoadedCore) LoadedCore->OnChallengeEntered();
}

// Hides the content of the current page, so that the player can see what lies behind it, or shows it again. Only does
// so on a title's main page and on the results of a race.
static void ShowOrHideContent(const CGameMenu& menu)
{
    CGameMenuFrame* const frame = menu.GetCurrentFrame();
    if (!frame) return;
    const auto flip = [](CControlBase* control) { SetControlVisible(control, !control->GetIsVisible()); };
    // On the main page, one named control holds the content, and the rest of the page stays. On
    // the results, each direct child is flipped by itself, from a copy of the list, so that
    // changes to the frame cannot disturb the loop.
    if (frame->Id == CMwId("FrameDrovaTitleMain")) {
        if (CControlBase* const content = FindControlByName(frame, "FrameContent")) flip(content);
    } else if (frame->Id == CMwId("FrameDialogChallengeResult"))
        for (const CMwNodRef<CControlBase>& child : std::vector(frame->GetChilds().begin(), frame->GetChilds().end()))
            flip(child.Get());
}

bool CGameDrovaSphere::FilterInputEvent(const SInputValue& event, CGameMenu& menu)
{
    // Keeps the menu alive: the event may close it in the base class, and it is still used below.
    const auto held = Hold(&menu);
    // The base class comes first, so that an asterisk typed into a text field stays text and hides
    // nothing.
    if (CGameCtnApp::FilterInputEvent(event, menu)) return true;
    // The event does not count as used even if it has flipped the content, so the caller still
    // offers it to others.
    if (event.Input == Input("_TextChar") && event.Value == u'*') ShowOrHideContent(menu);
    return false;
}
