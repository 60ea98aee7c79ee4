/*
 * Moves a block through nested states, attached, installed and active, and calls the matching hook
 * at each change. Each flag is set before its hook runs, so a hook that asks for the same state
 * again changes nothing. For an installed block, DetachContext runs OnSwitchOff, OnUninstall and
 * OnDetach in that order, all while m_Context is still set.
 */
#include "game/clips/block.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlock) = {
    .ClassId = 0x03077000,
    .Members = {
        FIELD(IsInstalled, .Access = kRead),
        FIELD(IsActive, .Access = kRead),
        ACTION(SwitchOn),
        ACTION(SwitchOff),
        VALUE(float, Start, GET(GetStart), SET(SetStart)),
        VALUE(float, End, GET(GetEnd), SET(SetEnd)),
    },
};
// clang-format on

GmIso4 SMediaPlacement::GetLocation() const
{
    const GmMat3 turn = GmMat3().RotateX(Angles.x).RotateY(Angles.y).RotateZ(Angles.z);
    // Moving a point p by t and then turning it gives R(p + t) = Rp + Rt, so in that case the move
    // itself is turned too.
    return { turn, RotatesFirst ? Position : GmVec3(Position).MultMat3(turn) };
}

void CGameCtnMediaBlock::AttachContext(SMediaBlockContext& context)
{
    DetachContext();
    m_Context = &context;
    OnAttach();
}

void CGameCtnMediaBlock::DetachContext()
{
    if (!m_Context) return;
    Uninstall();
    OnDetach();
    m_Context = nullptr;
}

void CGameCtnMediaBlock::Install()
{
    if (IsInstalled) return;
    IsInstalled = true;
    OnInstall();
}

void CGameCtnMediaBlock::Uninstall()
{
    if (!IsInstalled) return;
    SwitchOff();
    IsInstalled = false;
    OnUninstall();
}

void CGameCtnMediaBlock::SwitchOn()
{
    if (IsActive) return;
    IsActive = true;
    OnSwitchOn();
}

void CGameCtnMediaBlock::SwitchOff()
{
    if (!IsActive) return;
    IsActive = false;
    OnSwitchOff();
}

void CGameCtnMediaBlock::SetKeyTime(u32 index, float time)
{
    if (index == 0) SetStart(time);
    if (index == 1) SetEnd(time);
}
