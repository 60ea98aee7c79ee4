#pragma once

#include "core/nod.h"
#include "core/text/text.h"

// The 3D scene of the platform's menus: titles stand in a row (Linear), stations in a grid (Grid), and the boards of
// pages anywhere (Free). Each arrangement has its own speeds, angles and sounds.
class CGameCoverFlowDesc : public CMwNod {
    MW_CLASS(CGameCoverFlowDesc, CMwNod)

    CGameCoverFlowDesc();

    // Files also hold the layouts and sounds of the arrangements 1, 3 and 4, which have no names here.
    enum EArrangement : u32 { Linear = 0, Grid = 2, Free = 5, ArrangementCount = 6 };
    struct SLayout {
        bool AutoSnapFocus = true;
        float StepX = 0.333f, StepY = 1, StepZ0 = 1, StepZ1 = 0.5f;
        float AngleMax0 = 1.1f, AngleMax1 = 0.5f;
        float SpeedMove = 4, SpeedFocus = 10;
        float OffsetX = 0, OffsetY = -0.6f, OffsetZ = 2;
        float BumpY = 0.05f;
        float ZoomDistance = 1.5f;
        // How long an item flies back to its place, jumps, and flies towards the camera, in ms.
        u32 TransitionDuration0 = 1300, TransitionDuration1 = 300, TransitionDuration2 = 750;
    };
    struct SSounds {
        CMwNodRef<CPlugSound> FocusGained, FocusLoop, FocusLost, Select, Edit, Clear, GroupEnter, GroupLoop, GroupLeave,
            TransitionBump, TransitionZoomIn, TransitionZoomOut;

        void Archive(CClassicArchive& archive);
    };

    CMwNodRef<CSystemFid> SceneFid;
    CMwNodRef<CMwNod> GameSkin;
    CMwNodRef<CSystemFids> GameSkinFolder;
    float TimeRemapped = 0.644f;
    CMwNodRef<CGameDrovalink3dStyle> Style;
    float SpeedChangeGroup = 3, SpeedZ = 15;
    float TransitionRotateAngleDegPrev = 0, TransitionRotateAngleDegNext = 0;
    SLayout Layouts[ArrangementCount];
    SSounds Sounds[ArrangementCount];

private:
    void SetScene(CMwNod* sceneOrFile);
    void ArchiveScene(CClassicArchive& archive);
    void ReadOldMood(CClassicArchive& archive, u32 version);
    void ReadOldLayouts(CClassicArchive& archive);
    void ArchiveLayouts(CClassicArchive& archive);
    void ArchiveSounds(CClassicArchive& archive);

    CFastString Separator = "-------------------------"; // tools show this line between groups of members
};
