/*
 * Turns what lies under the pointer into enter, move and leave calls on mobils. SetInput stores
 * the pointer, drawing fills in Picker->Result, and ProcessHover compares that result with the
 * mobil told last. A hover ends through EndHover, whatever ended it.
 */
#include "scene/pocs/picker_manager.h"

#include "hms/item.h"
#include "hms/zone.h"
#include "scene/objects/mobil.h"
#include "scene/sector.h"

#include <cmath>

MW_CLASS_TABLE(CScenePickerManager) = {
    .ClassId = 0x0A017000,
    .Members = {
        NODE(Picker, CHmsPicker, .Access = kRead),
    },
};

CScenePickerManager::CScenePickerManager() : m_Mobil(MwBind<&CScenePickerManager::OnMobilEnds, CMwNod*>(*this)) {}
CScenePickerManager::~CScenePickerManager() = default;
CSceneMobil* CScenePickerManager::GetHoveredMobil() const { return m_Mobil.Get(); }
CPlugTree* CScenePickerManager::GetHoveredTree() const { return m_Mobil ? Picker->Result.Tree.Get() : nullptr; }

void CScenePickerManager::SetInput(const SInput& input)
{
    CHmsPicker::SPick& pick = Picker->Result;
    pick.IsEnable = input.IsEnabled && std::fabs(input.Position.x) < 1 && std::fabs(input.Position.y) < 1;
    pick.InputPos = input.Position;
    m_Extras = input.Extras;
    m_HasPointerMoved = input.HasPointerMoved;
    // With picking off, an old result would keep the hover alive, so it is cleared and
    // ProcessHover ends the hover.
    if (pick.IsEnable) return;
    pick.Corpus = nullptr;
    pick.Tree = nullptr;
}

static CSceneMobil* FindMobil(const CHmsPicker::SPick& pick)
{
    const CHmsCorpus* const corpus = pick.Corpus.Get();
    return corpus && corpus->Item && pick.Tree ? corpus->Item->SceneMobil : nullptr;
}

void CScenePickerManager::RepeatLeaveAfterMove()
{
    const CMwNodRef<CSceneMobil> left = m_LeftWithoutMove.Get();
    const bool isBack = left && FindMobil(Picker->Result) == left.Get();
    if (!left || !(m_HasPointerMoved || isBack)) return;
    // Cleared before the call, so that a Reset made inside OnPickLeave can note a mobil here
    // without losing it.
    m_LeftWithoutMove = nullptr;
    if (!isBack)
        left->OnPickLeave({ .Pick = Picker->Result, .Sector = {}, .Extras = m_Extras, .HasPointerMoved = true });
}

void CScenePickerManager::ProcessHover()
{
    RepeatLeaveAfterMove();
    const CHmsPicker::SPick& pick = Picker->Result;
    const CHmsCorpus* const corpus = pick.Corpus.Get();
    // Held, because the OnPickLeave of the former mobil may release this one.
    const CMwNodRef<CSceneMobil> mobil = FindMobil(pick);
    const bool stays = mobil && m_Mobil.Get() == mobil.Get();
    if (!stays) {
        // Must come before EndHover, which clears m_Mobil. If a dialog covers the mobil in one
        // frame and the pointer moves three frames later, the mobil gets a leave without movement
        // now and one with movement then.
        if (!m_HasPointerMoved && m_Mobil) m_LeftWithoutMove = m_Mobil.Get();
        EndHover(m_Mobil.Get(), m_HasPointerMoved);
        if (!mobil || pick.Corpus.Get() != corpus || !pick.Tree) return; // OnPickLeave may have removed this mobil
        m_Mobil.SetNod(mobil.Get());
    }
    m_Info = { pick, corpus->Zone ? corpus->Zone->UserData.Get() : nullptr, m_Extras, m_HasPointerMoved };
    if (stays)
        mobil->OnPickMove(m_Info);
    else
        mobil->OnPickEnter(m_Info);
}

void CScenePickerManager::Reset(bool isSilent)
{
    if (!isSilent && m_Mobil) m_LeftWithoutMove = m_Mobil.Get();
    // With null, EndHover forgets the mobil without telling it.
    EndHover(isSilent ? nullptr : m_Mobil.Get());
    Picker->Result.Corpus = nullptr;
    Picker->Result.Tree = nullptr;
}

void CScenePickerManager::OnMobilEnds(CMwNod* released) { EndHover(static_cast<CSceneMobil*>(released)); }

void CScenePickerManager::EndHover(CSceneMobil* mobil, bool hasMoved)
{
    // The hover is cleared before OnPickLeave runs, so code called from there finds no mobil under
    // the pointer and cannot end the same hover twice.
    m_Mobil.SetNod(nullptr);
    SScenePickInfo info = std::exchange(m_Info, {});
    // The mobil gets the pick it was told last, but with the pointer's present position.
    info.Pick.InputPos = Picker->Result.InputPos;
    info.Extras = m_Extras;
    info.HasPointerMoved = hasMoved;
    if (mobil) mobil->OnPickLeave(info);
}
