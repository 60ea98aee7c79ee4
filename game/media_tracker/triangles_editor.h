#pragma once

#include "game/clips/blocks/triangles.h"
#include "game/editors/gizmos/control_edit.h"
#include "game/media_tracker/block_editor.h"
#include "plug/physics/gm_surf.h"

#include <optional>

// The editor for the shape of a triangle block. Every three corners that the user sets make a triangle. Vertices can be
// moved, coloured and deleted. Each key has its own positions of the vertices, so that moving a vertex changes only the
// selected key.
class CGameCtnMediaBlockEditorTriangles : public CGameCtnMediaBlockEditor {
    MW_CLASS(CGameCtnMediaBlockEditorTriangles, CGameCtnMediaBlockEditor)

    CGameCtnMediaBlockEditorTriangles() { m_PointShape.Radius = 0.01f; }
    ~CGameCtnMediaBlockEditorTriangles() override;
    void Init(CGameCtnZizuzUzeveda& editor) override;
    void BindUi(CControlContainer* frame) override;
    void SetBlock(CGameCtnMediaBlock* block) override;
    void SetCurrentKey(s32 key) override;
    bool OnInputEvent(const SInputValue& event) override;
    void AppendHelpText(CFastStringInt* text) const override;
    void DrawHelpers(const SEditorHelperDrawContext& context) override;
    bool IsBusy() const override { return m_Gizmos && m_Gizmos->IsBusy(); }
    void Undo() override { RestoreShape(m_Undo, m_Redo); }
    void Redo() override { RestoreShape(m_Redo, m_Undo); }

    // AddCorner, AddVertex and DeleteVertices do what a click does, once its vertex or position is known. AddCorner
    // adds a corner to the next triangle. `isNew`: the vertex has just been added for this corner.
    void AddCorner(u32 vertex, bool isNew = false);
    u32 AddVertex(const GmVec3& position);
    void DeleteVertices(std::vector<u32> vertices);             // also deletes the triangles that use them
    CGameControlEdit* Gizmos() const { return m_Gizmos.Get(); } // null while no block is edited

private:
    enum class EMode { MoveVertices, CreateTriangles, DeleteVertices };
    // What undo and redo restore. The keys are part of it, because they hold the positions of the vertices.
    struct SShape {
        CFastBuffer<SMediaShapeKey> Keys;
        CFastBuffer<GmVec4> Colors;
        CFastBuffer<GmNat3> Triangles;
    };
    enum class ESlider { None, Color, Opacity };
    void ModeMoveVertexs() { SetMode(EMode::MoveVertices); }
    void ModeCreateTriangles() { SetMode(EMode::CreateTriangles); }
    void ModeDeleteVertexs() { SetMode(EMode::DeleteVertices); }
    void SetMode(EMode mode);
    GmVec3 GetVertPos() const;
    void SetVertPos(const GmVec3& position);
    GmColor GetVertRGB() const;
    void SetVertRGB(const GmColor& color);
    float GetVertAlpha() const;
    void SetVertAlpha(float alpha);
    void OnColorChosen(GmColor color, bool isSameDrag);

    bool Is2D() const { return m_Block->IsKindOf(ClassIdOf<CGameCtnMediaBlockTriangles2D>); }
    bool HasKey() const { return m_Block && m_Key >= 0 && u32(m_Key) < m_Block->GetKeyCount(); }
    std::vector<GmVec3>& GetPositions() const { return m_Block->Keys.Keys[u32(m_Key)].Positions; }
    const CFastBuffer<u32>& GetSelected() const { return m_Gizmos->Selection.Selected; }
    SShape CopyShape() const { return { m_Block->Keys.Keys, m_Block->VertexColors, m_Block->Triangles }; }
    void RecordUndo(); // must be called before the shape changes
    template <class F> void ChangeColors(ESlider slider, F change);
    void RestoreShape(std::vector<SShape>& from, std::vector<SShape>& to);
    void OnShapeChanged();
    void UpdateSelectables();
    void OnSelectionChanged();
    void OnMove(EGameControlDragPhase phase, const GmVec3& change);

    // the point of the scene under the pointer, or none if nothing is there
    std::optional<GmVec3> FindScenePoint() const;
    std::optional<GmVec3> FindNewPoint(GmVec2 pointer) const;
    u32 FindVertex(GmVec2 pointer) const;
    bool EditPlane(const SInputValue& event);
    bool ChooseLine(const SInputValue& event);
    bool Create(const SInputValue& event, GmVec2 pointer);

    CMwNodLink<CGameCtnZizuzUzeveda> m_Editor;
    CMwNodRef<CGameCtnMediaBlockTriangles> m_Block;
    s32 m_Key = -1;
    EMode m_Mode = EMode::CreateTriangles;
    CMwNodRef<CGameControlEdit> m_Gizmos;
    GmSurfSphere m_PointShape;
    struct SCorner {
        u32 Vertex;
        bool IsNew;
    };
    std::vector<SCorner> m_Corners; // the corners of the triangle that the user is making
    std::vector<GmVec3> m_MoveStart;
    std::optional<GmVec3> m_LineOrigin; // new vertices lie on the line through this point along m_LineAxis
    u32 m_LineAxis = 1;
    std::vector<SShape> m_Undo, m_Redo;
    // The slider that has made the last change, so that the many changes of a drag become one step for undo.
    ESlider m_LastSlider = ESlider::None;
    CMwNodLink<CControlContainer> Frame;
};
