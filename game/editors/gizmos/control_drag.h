#pragma once

#include "game/editors/edit_view_context.h"

struct SInputValue;

enum class EGameControlDragPhase : u32 { Begin, Update, End, Cancel };

// The base of gizmos that are dragged with a mouse button. A gizmo changes nothing itself: it tells its owner how far
// the drag has come since it began. Escape cancels the drag, and so does disabling the gizmo.
class CGameControlDrag {
public:
    CGameControlDrag(const CGameControlDrag&) = delete;

    void SetEnabled(bool isEnabled);
    bool IsEnabled() const { return m_IsEnabled; }
    bool IsDragging() const { return m_IsDragging; }
    // Returns true if the event began, ended or cancelled a drag. The Escape key sends two events, first a character,
    // then the key: the character cancels the drag, and OnInput returns true for both.
    bool OnInput(const SInputValue& event);

    CMwNodCall<EGameControlDragPhase, const GmVec3&> OnDrag;

protected:
    explicit CGameControlDrag(const SGameEditViewContext& view) : m_View(view) {}
    ~CGameControlDrag() = default;
    virtual bool Begin(GmVec2 pointer) = 0; // false where there is nothing to drag
    virtual GmVec3 GetChange(GmVec2 pointer) = 0;
    virtual void OnDropped() {}

    const SGameEditViewContext& m_View;
    GmVec3 m_Change; // how far the drag has come since it began

private:
    void Cancel();

    bool m_IsEnabled = false, m_IsDragging = false;
    // True: the character of Escape has ended a drag; the key event that follows does nothing.
    bool m_IsEscapeUsed = false;
    // True: a drag was cancelled, and its button may still be held. The next drag then needs a new press.
    bool m_NeedsPress = false;
};
