#pragma once

#include "game/editors/gizmos/control_edit.h"
#include "plug/physics/gm_surf.h"

#include <optional>

class CSceneHelperDrawer;
struct SInputDesc;

// Shows the texture coordinates of some faces over their texture, in a panel beside the edited object, and lets the
// user drag them. They belong to whoever opened it, who is told of each change.
class CGameEditorTexCoords : public CMwNod {
    MW_CLASS(CGameEditorTexCoords, CMwNod)

    using CTriangle = std::array<u16, 3>;

    CGameEditorTexCoords();
    ~CGameEditorTexCoords() override;
    void Init(CInputPort* port, CPlugBitmap* pointBitmap);

    void SetBitmap(CPlugBitmap* bitmap);
    void SetUvs(std::vector<GmVec2*> points, std::span<const CTriangle> triangles); // with nothing selected

    bool OnInputEvent(const SInputValue& event); // true: it was meant for the panel
    void Update();                               // once a frame
    bool IsBusy() const { return m_Pan || (m_Gizmos && m_Gizmos->IsBusy()); }
    bool IsPointerOverPanel() const;

    void UpdateSelectables();
    void ResetView();
    void CenterViewOnSelection();

    CMwNodCall<EGameControlDrag> OnDrag; // before it begins, and after each step
    GmColor ColorSelected{ 1, 1, 0 }, ColorSelectable{ 0, 1, 0 };
    bool SnapToGrid = true;
    u32 GridPixelStep = 1; // in texels

private:
    struct SRect {
        GmVec2 GetSize() const { return Max - Min; }
        bool IsUsable() const; // neither empty nor so large that reals fail
        GmVec2 Min, Max;
    };
    static GmVec2 Map(GmVec2 point, const SRect& from, const SRect& to);
    GmVec3 ToPanel(GmVec2 uv, float depth) const;
    void SetTcRect(const SRect& rect);
    template <GmVec2 SRect::*End> void SetTcRectEnd(GmVec2 end);
    template <GmVec2 SRect::*End> void SetVisualRectEnd(GmVec2 end);
    void Frame(std::span<GmVec2* const> points);
    void Zoom(float factor);
    void UpdatePan();

    void OnSelectionChanged();
    void OnMove(EGameControlDrag phase, const GmVec3& change);
    GmVec2 Snap(GmVec2 uv) const;

    template <class T> T* AddVisual(CPlugShader* shader, float depth);
    void DrawTexture();
    void DrawPoints();

    CMwNodRef<CScene2d> Overlay;
    float Alpha = 0.5f, DrawTcRectMargin = 0.05f, DrawTcRectMinSize = 0.02f;
    SRect m_TcRect{ { -0.05f, -0.05f }, { 1.05f, 1.05f } }, m_VisualRect{ { -1, -1 }, { 1, 1 } }; // what is shown where

    struct SPan {
        SRect TcRect;
        GmVec2 Start; // in that rectangle
    };
    std::optional<SPan> m_Pan;
    CMwNodRef<CGameControlEdit> m_Gizmos;
    std::unique_ptr<CSceneHelperDrawer> m_Drawer; // of the gizmos
    GmSurfSphere m_PointShape;
    CMwNodRef<CPlugBitmap> m_Bitmap;
    std::vector<GmVec2*> m_Points;
    std::vector<GmVec2> m_StartUvs; // of those that are dragged

    // These belong to the scene.
    CPlugVisualQuads* m_Texture = nullptr;
    CPlugTree* m_TextureTree = nullptr;
    CPlugVisualIndexedLines *m_UnitSquare = nullptr, *m_Lines = nullptr;
    CPlugVisualSprite* m_Sprites = nullptr;
};
