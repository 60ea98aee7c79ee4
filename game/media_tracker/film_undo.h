#pragma once

#include "game/clips/cameras/effect_tracking.h"
#include "game/media_tracker/block_editor.h"
#include "game/media_tracker/editor.h"
#include "game/replays/race_ghost.h"
#include "system/packs/copied_contents.h"

// Undo and redo in the editor of cut scenes. Most changes are only known when they have happened, so this class always
// keeps a copy of the film, which becomes the next step.
class CFilmUndo {
public:
    explicit CFilmUndo(CGameCtnZizuzUzeveda& editor) : m_Editor(editor) {}

    void Begin(); // must be called when a film was opened; forgets the steps of the last one
    void OnChange() { m_Change = EChange::Now; } // must be called after each change of the film
    void Update();                               // must be called at the end of each frame
    // Must be called before commands and tasks, and when the user stops typing, because these are steps of their own.
    void EndStep();
    void Undo() { Step(m_Undo, m_Redo, &CGameCtnMediaBlockEditor::Undo); }
    void Redo() { Step(m_Redo, m_Undo, &CGameCtnMediaBlockEditor::Redo); }

private:
    // A copy of the edited clip or, if this clip is one of a group, of the whole group with its triggers.
    struct SFilm {
        std::vector<u8> Bytes; // packed
        // The ghosts, the objects of other files, and the files that players share are not copied.
        std::vector<CMwNodRef<CMwNod>> Objects;
        std::vector<SGhostDriver> Drivers; // what the user can change of the ghosts: their names, skins and colours
        CMemoryCopyContents::FContents Files;
        bool operator==(const SFilm&) const = default;
    };
    struct SState {
        SFilm Film;
        CGameCtnZizuzUzeveda::SSelection Selection;
        float Time = 0;
    };
    CMwNod* GetRoot() const;
    SFilm Copy() const;
    void Restore();
    void Step(std::vector<SState>& from, std::vector<SState>& to, void (CGameCtnMediaBlockEditor::*stepOfBlock)());

    CGameCtnZizuzUzeveda& m_Editor;
    std::vector<SState> m_Undo, m_Redo; // the next state to return to is the last one
    SState m_State;                     // the present state or, while a change is going on, the state before it
    // Whether the film has changed in this frame, or before it, since the last step ended.
    enum class EChange { None, Now, Before } m_Change = EChange::None;
    // True during Undo and Redo, which may end the typing in an entry. EndStep must not change `m_State` then.
    bool m_IsStepping = false;

    using CTracking = CGameCtnMediaBlockCameraEffectInertialTracking;
    CMwNodRef<CTracking> m_Tracking; // the selected block when EndStep was last called, if it is a tracking effect
    decltype(CTracking().GetSettings()) m_TrackingSettings;
};
