/*
 * Holds the defaults that a core falls back on where it overrides nothing. The functions that
 * create modules return null, and the questions about maps are passed to the application through
 * DrovaSphere, so those work only between Attach and Detach.
 */
#include "game/application/title_core.h"

#include "game/application/drova_sphere.h"
#include "game/application/module.h"
#include "game/map/document/challenge_parameters.h"

MW_CLASS_TABLE(CGameDrovaTitleCore) = {
    .ClassId = 0x03012000,
    .Members = {
        FIELD(DisplayName),
        NODE(DrovaSphere, CGameDrovaSphere, .Access = kRead),
        NODE(CollectionCommonFid, CMwNod),
        FIELD(ModeScriptFolderName),
        FIELD(WithLocalMultiplayer),
    },
};

CGameDrovaTitleCore::CGameDrovaTitleCore() = default;
CGameDrovaTitleCore::~CGameDrovaTitleCore() = default;

void CGameDrovaTitleCore::Attach(CGameDrovaSphere& app) { DrovaSphere = &app; }

// By default, a core changes nothing: the application does the same as without a core.

CMwNodRef<CGameEditorModule> CGameDrovaTitleCore::CreateEditorModule(u32) { return {}; }
CMwNodRef<CGamePlaygroundModule> CGameDrovaTitleCore::CreatePlaygroundModule() { return {}; }
CMwNodRef<CGameCtnChallengeParameters> CGameDrovaTitleCore::NewChallengeParameters() const
{
    return new CGameCtnChallengeParameters;
}
// The call names CGameCtnApp explicitly, which bypasses virtual dispatch. A plain call could reach
// an override in the application that asks the core again, and the two would call each other
// without end.
CFastStringInt CGameDrovaTitleCore::CheckChallengePlayable(const CGameCtnChallenge& map) const
{
    return DrovaSphere->CGameCtnApp::CheckChallengePlayable(map);
}
u32 CGameDrovaTitleCore::GetUnusedMapSceneValue() const { return DrovaSphere->CGameCtnApp::GetMapSceneValue(); }
u32 CGameDrovaTitleCore::GetMapShadowMode() const { return DrovaSphere->CGameCtnApp::GetMapSceneValue2(); }
