#pragma once

#include "game/clips/block.h"

// Kinds of blocks that do nothing any more. Files that hold them are loaded, and saved as they were.

class CGameCtnMediaBlockBulletFx_Deprecated : public CGameCtnMediaBlockRange<> {
    MW_CLASS(CGameCtnMediaBlockBulletFx_Deprecated, CGameCtnMediaBlock)

    void OnCreate() override { EndTime = 3; }

private:
    CMwNodRef<CMwNod> m_Target;
};

class CGameCtnMediaBlockCharVis_Deprecated : public CGameCtnMediaBlockRange<> {
    MW_CLASS(CGameCtnMediaBlockCharVis_Deprecated, CGameCtnMediaBlock)

    void OnCreate() override { EndTime = 3; }

private:
    CMwNodRef<CMwNod> m_Target;
};
