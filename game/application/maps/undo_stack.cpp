#include "game/application/maps/undo_stack.h"

#include "game/application/ctn_app.h"
#include "game/map/document/challenge.h"
#include "game/user_folders.h"
#include "system/archive_nod.h"

namespace {

class CStateLoader final : public CSystemLoader {
public:
    explicit CStateLoader(const std::vector<u8>& state) : m_State(state) {}
    u64 GetSize() const override { return m_State.size(); }
    std::unique_ptr<CClassicBuffer> Open() const override { return std::make_unique<CClassicBufferMemory>(m_State); }
    CSystemFid* GetContainerFid() const override { return nullptr; }

private:
    const std::vector<u8>& m_State;
};

// What follows from the blocks is worked out anew for whoever undoes: it only makes states large.
class CWithoutBaked {
public:
    explicit CWithoutBaked(CGameCtnChallenge& map)
        : m_Map(map), m_Mode(map.BakedMode), m_Blocks(std::exchange(map.BakedBlocks, {})),
          m_Clips(std::exchange(map.BakedClips, {}))
    {
        if (m_Mode == CGameCtnChallenge::EBaked::Rebuilt) map.BakedMode = CGameCtnChallenge::EBaked::InUse;
    }
    CWithoutBaked(const CWithoutBaked&) = delete;
    ~CWithoutBaked()
    {
        m_Map.BakedMode = m_Mode;
        m_Map.BakedBlocks = std::move(m_Blocks);
        m_Map.BakedClips = std::move(m_Clips);
    }

private:
    CGameCtnChallenge& m_Map;
    const CGameCtnChallenge::EBaked m_Mode;
    CFastBuffer<CMwNodRef<CGameCtnBlock>> m_Blocks;
    std::vector<SGameCtnBakedClips> m_Clips;
};

// Other files are named as seen from there.
CSystemFids* GetMapFolder() { return UserFolders().GetFolder(SSystemStdFolders::kOfUser, kMapsFolder); }

} // namespace

void SGameCtnChallengeUndoStack::Reset()
{
    if (m_App.GetChallenge() != m_Map.Get()) Clear();
    m_Map = m_App.GetChallenge();
    ResetCounts();
}

void SGameCtnChallengeUndoStack::ResetCounts() { m_Position = m_DroppedCount = 0; }

void SGameCtnChallengeUndoStack::Clear()
{
    m_Map = nullptr;
    m_States.clear();
    ResetCounts();
}

bool SGameCtnChallengeUndoStack::PushState(FChanges changes)
{
    if (m_App.GetChallenge() != m_Map.Get()) Reset();
    if (!m_Map) return false;
    m_States.resize(m_Position - m_DroppedCount);
    CClassicBufferMemory state;
    const CWithoutBaked withoutBaked(*m_Map);
    if (!CSystemArchiveNod::SaveNodToBuffer(state, *m_Map, kSaveForReading | kSaveCompressed, GetMapFolder()))
        return false;
    m_States.push_back({ std::move(state.Bytes), std::move(changes) });
    ++m_Position;
    if (m_States.size() > kMaxStates) {
        m_States.pop_front();
        ++m_DroppedCount;
    }
    return true;
}

const SGameCtnChallengeUndoStack::FChanges& SGameCtnChallengeUndoStack::GetChanges(bool back) const
{
    static const FChanges s_None;
    if (back ? !CanUndo() : !CanRedo()) return s_None;
    return m_States[m_Position - m_DroppedCount - (back ? 1 : 0)].Changes;
}

CMwNodRef<CGameCtnChallenge> SGameCtnChallengeUndoStack::LoadState(size_t index) const
{
    const CMwNodRef<CSystemFid> file = new CSystemFidMemory; // some things stand only in the header of a file
    file->FileName = u"Undo.Map.Kvz";
    file->Folder = GetMapFolder();
    file->SetLoader(std::make_unique<CStateLoader>(m_States[index].Bytes));
    const CSystemFidParameters::CPush none;
    return LoadNodRefFromFid<CGameCtnChallenge>(*file);
}

CMwNodRef<CGameCtnChallenge> SGameCtnChallengeUndoStack::RestoreState(bool back)
{
    if (back ? !CanUndo() : !CanRedo()) return nullptr;
    const size_t position = back ? m_Position - 1 : m_Position + 1;
    const CMwNodRef<CGameCtnChallenge> map = LoadState(position - m_DroppedCount - 1);
    if (map) m_Position = position;
    return map;
}
