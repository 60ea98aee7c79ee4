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

CScenePickerManager::CScenePickerManager()
    : m_Mobil(MwBind<&CScenePickerManager::OnMobilEnds, CMwNod*>(*this)),
      m_Corpus(MwBind<&CScenePickerManager::OnPartEnds, CMwNod*>(*this)),
      m_Tree(MwBind<&CScenePickerManager::OnPartEnds, CMwNod*>(*this))
{
}
CScenePickerManager::~CScenePickerManager() = default;
CSceneMobil* CScenePickerManager::GetHoveredMobil() const { return m_Mobil.Get(); }
CPlugTree* CScenePickerManager::GetHoveredTree() const { return m_Tree.Get(); }

void CScenePickerManager::SetInput(GmVec2 position, bool isEnabled, const std::array<u32, 3>& extras)
{
    CHmsPicker::SResult& pick = Picker->Result;
    pick.IsEnable = isEnabled && std::fabs(position.x) < 1 && std::fabs(position.y) < 1;
    pick.InputPos = position;
    m_Extras = extras;
    if (pick.IsEnable) return;
    pick.Corpus = nullptr;
    pick.Tree = nullptr;
}

void CScenePickerManager::ProcessHover()
{
    const CHmsPicker::SResult& pick = Picker->Result;
    const CHmsCorpus* const corpus = pick.Corpus.Get();
    const CMwNodRef<CSceneMobil> mobil = corpus && corpus->Item && pick.Tree ? corpus->Item->SceneMobil : nullptr;
    const bool stays =
        mobil && m_Mobil.Get() == mobil.Get() && m_Corpus.Get() == corpus && m_Tree.Get() == pick.Tree.Get();
    if (!stays) {
        EndHover(m_Mobil.Get());
        if (!mobil || pick.Corpus.Get() != corpus || !pick.Tree) return; // the one that was left may have ended it
        m_Mobil.SetNod(mobil.Get());
        m_Corpus.SetNod(pick.Corpus.Nod());
        m_Tree.SetNod(pick.Tree.Nod());
    }
    m_Info = { pick, corpus->Zone ? corpus->Zone->UserData.Get() : nullptr, m_Extras };
    if (stays)
        mobil->OnPickMove(m_Info);
    else
        mobil->OnPickEnter(m_Info);
}

void CScenePickerManager::Reset(bool isSilent)
{
    EndHover(isSilent ? nullptr : m_Mobil.Get());
    Picker->Result.Corpus = nullptr;
    Picker->Result.Tree = nullptr;
}

void CScenePickerManager::OnMobilEnds(CMwNod* released) { EndHover(static_cast<CSceneMobil*>(released)); }
void CScenePickerManager::OnPartEnds(CMwNod*) { EndHover(m_Mobil.Get()); }

void CScenePickerManager::EndHover(CSceneMobil* mobil)
{
    m_Mobil.SetNod(nullptr);
    m_Corpus.SetNod(nullptr);
    m_Tree.SetNod(nullptr);
    SScenePickInfo info = std::exchange(m_Info, {});
    info.Pick.InputPos = Picker->Result.InputPos;
    info.Extras = m_Extras;
    if (mobil) mobil->OnPickLeave(info);
}
