#include "game/media_tracker/film_undo.h"

#include "core/scoped_value.h"
#include "game/cameras/user_input.h"
#include "system/archive_nod.h"

constexpr size_t kMaxSteps = 500; // beyond this number, the oldest step is removed

namespace {

// Copies a film into memory, and back. Ghosts are not copied, because they are large, and neither are the objects of
// other files: `objects` holds them.
class CFilmArchive : public CSystemArchiveNod {
public:
    CFilmArchive(CClassicBuffer& buffer, EDirection direction, std::vector<CMwNodRef<CMwNod>>& objects)
        : CSystemArchiveNod(buffer, direction, E), m_Objects(objects)
    {
        Budget = &m_Unlimited;
    }
    void DoNodPtr(CMwNod** nod, u32 expectedClass) override
    {
        bool isReference = IsWriting && *nod && ((*nod)->Fid || (*nod)->IsKindOf(ClassIdOf<CGameGhost>));
        DoBool(&isReference);
        if (!isReference) return CSystemArchiveNod::DoNodPtr(nod, expectedClass);
        if (IsWriting)
            m_Objects.emplace_back(*nod);
        else
            *nod = m_Objects[m_Next++].Get();
    }

private:
    std::vector<CMwNodRef<CMwNod>>& m_Objects;
    size_t m_Next = 0;
    CFileBudget m_Unlimited = CFileBudget::Unlimited();
};

} // namespace

void CFilmUndo::Begin()
{
    m_Undo.clear(), m_Redo.clear();
    m_State.Film = Copy();
    m_Change = EChange::None;
}

CMwNod* CFilmUndo::GetRoot() const
{
    if (m_Editor.EditedClipGroup) return m_Editor.EditedClipGroup.Get();
    return m_Editor.EditedClip.Get();
}

CFilmUndo::SFilm CFilmUndo::Copy() const
{
    SFilm film;
    if (!GetRoot()) return film;
    const CMemoryCopyContents ofFilm(&film.Files);
    CClassicBufferMemory bytes;
    CFilmArchive(bytes, CClassicArchive::Writes, film.Objects).DoRoot(*GetRoot());
    film.Bytes = CompressLzoBlock(bytes.Bytes);
    for (const auto& object : film.Objects)
        if (const auto* const ghost = NodAs<CGameCtnGhost>(object.Get())) film.Drivers.push_back(ghost->Driver);
    return film;
}

static bool IsUserDragging()
{
    const SCameraUser user;
    for (const SInputDesc* const button : { Input("_MouseButLeft"), Input("_MouseButRight"), Input("_MouseButMiddle") })
        if (user.IsDown(button)) return true;
    return false;
}

void CFilmUndo::Update()
{
    // A drag or a flight of the camera is one step, so the step ends only when nothing goes on any more.
    if (m_Change == EChange::Now || (m_Change == EChange::Before && IsUserDragging())) {
        m_Change = EChange::Before;
        return;
    }
    EndStep();
}

void CFilmUndo::EndStep()
{
    if (m_IsStepping) return;
    // The controls of a tracking effect write to the block itself, because SelBlockCamFxTracking leads to it.
    if (m_Tracking && m_Tracking->GetSettings() != m_TrackingSettings) m_Editor.MarkMapAsModified();
    m_Tracking = m_Editor.GetSelectedBlockOfKind<CTracking>();
    if (m_Tracking) m_TrackingSettings = m_Tracking->GetSettings();
    if (std::exchange(m_Change, EChange::None) != EChange::None)
        if (SFilm film = Copy(); film != m_State.Film) {
            m_Undo.push_back({ std::exchange(m_State.Film, std::move(film)), m_State.Selection, m_State.Time });
            m_Redo.clear();
            if (m_Undo.size() > kMaxSteps) m_Undo.erase(m_Undo.begin());
        }
    m_State.Selection = m_Editor.GetSelection();
    m_State.Time = m_Editor.GetTime();
}

void CFilmUndo::Step(std::vector<SState>& from, std::vector<SState>& to,
                     void (CGameCtnMediaBlockEditor::*stepOfBlock)())
{
    EndStep();
    if (from.empty()) return;
    const CScopedValue stepping(m_IsStepping, true);
    to.push_back(std::exchange(m_State, std::move(from.back())));
    from.pop_back();
    // The editor of the selected block tries the step first, because it then keeps its mode. If this does not
    // lead to `m_State`, the step was another change, and the whole film is restored.
    const CMwNodRef<CGameCtnMediaBlockEditor> ofBlock = m_Editor.BlockEditor;
    if (ofBlock) (ofBlock.Get()->*stepOfBlock)();
    if (!ofBlock || Copy() != m_State.Film)
        Restore();
    else
        m_Editor.SetSelection(m_State.Selection); // shows the key that has changed
    m_Change = EChange::None;
}

void CFilmUndo::Restore()
{
    CClassicBufferMemory packed(m_State.Film.Bytes);
    const std::unique_ptr<CClassicBufferMemory> bytes = ReadLzoBlock(packed);
    if (!bytes) return;
    const CGameCtnMediaClipGroup* const group = m_Editor.EditedClipGroup.Get();
    const auto clips = group ? group->Clips : CFastBuffer<CMwNodRef<CGameCtnMediaClip>>{ m_Editor.EditedClip };
    m_Editor.SetSelection({ -1 });
    m_Editor.MediaClipPlayer->UninstallAll();
    // Takes the ghosts out of the scene, because the clips get new blocks.
    for (const auto& clip : clips) m_Editor.MediaClipPlayer->DetachContextFromClip(*clip);
    {
        const CMemoryCopyContents ofFilm(&m_State.Film.Files);
        CFilmArchive(*bytes, CClassicArchive::Reads, m_State.Film.Objects).DoRoot(*GetRoot());
    }
    auto driver = m_State.Film.Drivers.begin();
    for (const auto& object : m_State.Film.Objects)
        if (auto* const ghost = NodAs<CGameCtnGhost>(object.Get())) ghost->Driver = *driver++;
    m_Editor.ShowAgain(m_State.Selection, m_State.Time);
    m_Editor.MarkMapAsModified();
}
