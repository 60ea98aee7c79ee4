#pragma once

#include "game/editors/gizmos/control_edit.h"
#include "plug/physics/gm_surf.h"

#include <optional>

class CSceneHelperDrawer;
struct SInputDesc;

// Shows the texture coordinates of some faces over their texture, in a panel beside the edited object, and lets the
// user drag them. The coordinates belong to the code that opened the panel. `OnDrag` tells this code of each change.
class CGameEditorTexCoords : public CMwNod {
    MW_CLASS(CGameEditorTexCoords, CMwNod)

    using CTriangle = std::array<u16, 3>;

    CGameEditorTexCoords();
    ~CGameEditorTexCoords() override;
    void Init(CInputPort* port, CPlugBitmap* pointBitmap);

    void SetBitmap(CPlugBitmap* bitmap);
    void SetUvs(std::vector<GmVec2*> points, std::span<const CTriangle> triangles); // clears the selection

    bool OnInputEvent(const SInputValue& event); // returns true if no other code should get the event
    void Update();                               // called once in each frame
    bool IsBusy() const { return m_Pan || (m_Gizmos && m_Gizmos->IsBusy()); }
    bool IsPointerOverPanel() const;

    void UpdateSelectables();
    void ResetView();
    void CenterViewOnSelection();

    CMwNodCall<EGameControlDragPhase> OnDrag; // called before a drag begins, after each step of it, and after its end
    GmColor ColorSelected{ 1, 1, 0 }, ColorSelectable{ 0, 1, 0 };
    bool SnapToGrid = true;
    u32 GridPixelStep = 1; // how far apart the places are to which points snap, in texels

private:
    struct SRect {
        GmVec2 GetSize() const { return Max - Min; }
        bool IsUsable() const; // returns false if the rectangle is too small or too large to be shown
        GmVec2 Min, Max;
    };
    static GmVec2 Map(GmVec2 point, const SRect& from, const SRect& to);
    // Returns m_VisualRect with the ends of x exchanged, because x grows to the left, but u to the right.
    SRect GetPlaceOfTexture() const;
    GmVec3 ToPanel(GmVec2 uv, float depth) const;
    void SetTcRect(const SRect& rect);
    template <GmVec2 SRect::*End> void SetTcRectEnd(GmVec2 end);
    template <GmVec2 SRect::*End> void SetVisualRectEnd(GmVec2 endInPanel);
    void Frame(std::span<GmVec2* const> points);
    void ScaleTcRect(float factor);
    void UpdatePan();

    void OnSelectionChanged();
    void OnMove(EGameControlDragPhase phase, const GmVec3& change);
    GmVec2 Snap(GmVec2 uv) const;

    template <class T> T* AddVisual(CPlugShader* shader, float depth);
    void DrawTexture();
    void DrawPoints();

    CMwNodRef<CScene2d> Overlay;
    float Alpha = 0.5f, DrawTcRectMargin = 0.05f, DrawTcRectMinSize = 0.02f;
    // The part of the texture that is shown, and where in the panel it is shown.
    SRect m_TcRect{ { -0.05f, -0.05f }, { 1.05f, 1.05f } }, m_VisualRect{ { -1, -1 }, { 1, 1 } };

    struct SPan {
        SRect TcRect;
        GmVec2 Start; // the point at which the user drags the view, in texture coordinates
    };
    std::optional<SPan> m_Pan;
    CMwNodRef<CGameControlEdit> m_Gizmos;
    std::unique_ptr<CSceneHelperDrawer> m_Drawer; // draws the gizmos
    GmSurfSphere m_PointShape;
    CMwNodRef<CPlugBitmap> m_Bitmap;
    std::vector<GmVec2*> m_Points;
    std::vector<GmVec2> m_StartUvs; // the dragged points before the drag

    // The following visuals and trees belong to `Overlay`.
    CPlugVisualQuads* m_Texture = nullptr;
    CPlugTree* m_TextureTree = nullptr;
    CPlugVisualIndexedLines *m_UnitSquare = nullptr, *m_Lines = nullptr;
    CPlugVisualSprite* m_Sprites = nullptr;
};
