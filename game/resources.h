#pragma once

#include "core/fixed_slots.h"
#include "game/sound_table.h"
#include "system/fid_nod_ref.h"

// Names what the application loads for its interface: menus and dialogs, scenes, cards and default pictures, and what
// all of it sounds like. Files in a `FidNodRef` are loaded when they are first needed.
class CGameResources : public CMwNod {
    MW_CLASS(CGameResources, CMwNod)

    ~CGameResources() override { DestroyAudioSounds(); }

    // Keeps sounds ready on the audio port, if there is one, while the application runs.
    void CreateAudioSounds() { CreateReadySounds(Sounds, AudioSounds); }
    void DestroyAudioSounds() { DestroyReadySounds(AudioSounds); }
    CPlugSound* GetSound(u32 index, EAudioBalanceGroup* group) const; // null if there is no such sound

    CMwNodRef<CPlugFileSnd> LoadCreditsMusic() const; // null if there is none

    SFixedSlots<CMwNodRef<CPlugSound>, kGameSoundCount> Sounds;
    SFixedSlots<CMwNodRef<CPlugMusic>, kGameMusicCount> Musics;
    CReadySounds AudioSounds;
    CMwNodRef<CPlugAudioBalance> AudioBalance_Base, AudioBalance_Menus, AudioBalance_Editor;
    FidNodRef<CPlugFileSnd> CreditsMusicFid, EmptyChallengeCustomMusicFid;
    FidNodRef<CPlugSound> DefaultMTBlockSoundFid;

    CMwNodRef<CSystemFids> HymnsFolder, MenuBackgroundsFolder, FolderGlobalEnvBanners, TitleTemplateFolder;

    FidNodRef<CGameMenu> MenusFid, DialogsFid, BasicDialogsFid, SystemDialogsFid;
    FidNodRef<CScene2d> ReplayInterfaceFid, InterfaceEditorFid, InterfacePuzzleFid, InterfaceEditorSimpleFid,
        InterfaceBlockEditorFid, RaceInterfaceFid, RaceNetInterfaceFid, StoryInterfaceFid, ZizuzUzevedaInterfaceFid,
        ProgressOverlayFid, SystemOverlayFid, BulletinBoardFid;
    FidNodRef<CControlFrame> EditorAnimInterfaceFid, CardStationMainFid, CardStationSummaryFid, CardQuenzarMenu1Fid,
        CardQuenzarMenu2Fid, CardQuenzarServerMainFid, CardQuenzarServerSummaryFid, CardQuenzarServerRackSummaryFid;
    FidNodRef<CControlStyleSheet> StyleSheetFid;
    CMwNodRef<CControlStyle> StyleDefaultTitleLogos;
    CMwNodRef<CPlugFont> InterfaceFont;
    CMwNodRef<CPlugShader> InterfaceBg;
    CMwNodRef<CGameControlCardManager> GeneralCardManager;

    FidNodRef<CPlugBitmap> DefaultAvatarBitmapFid, DefaultMTBlockBitmapFid, DefaultLeagueLogoBitmapFid,
        DefaultOnlineNewsIconBitmapFid, DefaultTeamLogoBitmapFid, DefaultTagBitmapFid, EditorModelSpritesBitmapFid;
    FidNodRef<CPlugFileImg> ImageTurboRoulette;

    // Objects, materials and effects of 3D scenes.
    CMwNodRef<CSceneMobil> EditorSpawnHelper;
    CMwNodRef<CPlugBitmap> BitmapCubeMenuDrovaSphere3d;
    CMwNodRef<CPlugMaterial> MaterialSkyDomeMenu;
    FidNodRef<CPlugSolid> BulletinBoardTabletFid, StationGoldFid, StationSilverFid, StationBronzeFid, StationServerFid,
        QuenzarSolidFid;
    CMwNodRef<CPlugGameSkin> StationGameSkin;
    FidNodRef<CGameDudavuvud3uVozuv> MenuDrovalink3dFid;
    FidNodRef<CPlugMaterial> MenuDrovalink3d_MaterialBoxFid, EditorModelDefaultMaterialFid;
    FidNodRef<CPlugSolid2Model> MenuDrovalink3d_Solid2ModelBoxFid;
    FidNodRef<CGameDrovalink3dStyle> MenuDrovalink3d_DefaultStyleFid;
    FidNodRef<CPlugFileImg> MenuDrovalink3d_DefaultSkyGradientV;
    FidNodRef<CSceneFxNod> SceneFxNodRoot;
    FidNodRef<CScene3d> PodiumScene;
    FidNodRef<CPlugShaderApply> OffZoneSurfaceShaderFid, OffZoneLayerShaderFid;

    CMwNodRef<CGameCtnPainterSetting> PainterSetting;
    FidNodRef<CPlugFileTextScript> DefaultSkillScoreComputerFid;
    FidNodRef<CGameCtnMediaClip> DefaultTransitionInClipFid, DefaultTransitionOutClipFid;

private:
    void SetEditorSpawnHelper(CMwNod* nod);
    void ReadOldInterfaceBg(CClassicArchive& archive);
    void ReadOldHymnsFolder(CClassicArchive& archive);
    void ArchiveStationResources(CClassicArchive& archive);
};
