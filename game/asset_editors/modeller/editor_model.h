#pragma once

#include "core/gm/gm_box.h"
#include "game/asset_editors/modeller/helper_look.h"
#include "game/asset_editors/modeller/mesh_selection.h"
#include "game/asset_editors/modeller/mesh_undo.h"
#include "game/editors/edit_view_context.h"
#include "hms/view/picker.h"

class CModellerDisplay;
enum class EGameControlDrag : u32;
struct SCameraOrbitalKey;
struct SInputDesc;
struct SInputValue;

// Edits one mesh in the view of a host. Whatever its user does is one of 115 commands; buttons and keys queue them, and
// the next frame runs them. A tool is an operation that goes on from frame to frame until a command ends it.
class CGameEditorModel : public CMwNod {
    MW_CLASS(CGameEditorModel, CMwNod)

    enum EComponentMode : u32 { kVertices, kEdges, kVerticesAndEdges, kFaces };
    enum class EOperation : u32 {
        None,
        CreateEdge, // a chain of them, with the cursor
        DrawEdge,   // from one vertex to another
        Move,
        SplitEdge,  // where the pointer is
        SplitEdge2, // where the cursor is
        MergePoints,
        Rotate,
        Scale,
        EditTexCoords
    };
    enum class ENavigation : u32 { Edit3d, Freelook };
    enum class EPivot : u32 { Local, UserDefine };

    struct SHost {
        CMwNodLink<CSceneCamera> Camera;
        CMwNodLink<CScene> Scene;
        CMwNodLink<CInputPort> InputPort;
        CMwNodLink<CSystemFid> PointBitmapFid = {}, FaceMaterialFid = {};
    };
    struct SPlace {
        GmIso4 Location; // of the solid
        GmVec3 BlockSize{ 32, 32, 32 };
        float GridStep = 0.05f, LargeStep = 8; // the limits of the cursor's steps
    };
    CGameEditorModel();
    ~CGameEditorModel() override;
    void Init(const SHost& host);
    void InitFromSolid(CPlugSolid& solid, const SPlace& place, const SCameraOrbitalKey* view = nullptr);
    void Update(); // once a frame
    bool OnInputEvent(const SInputValue& event);
    void ReleaseInputs(); // somebody else gets them now
    void SaveToSolid();
    void Stop(); // leaves the scene
    bool TakeExitRequest() { return std::exchange(m_IsExitRequested, false); }

    // By its place in the table, as members from 0x030E4066 on have it.
    static constexpr u32 kCommandCount = 115;
    void QueueCommand(u32 index) { m_Queue.push_back(index); }
    bool IsCommandAllowed(u32 index) const;

    void SetComponentMode(EComponentMode mode);
    CCrystal& GetMesh() const;
    const GmIso4& GetLocation() const { return m_Place.Location; }
    const GmVec3& GetPivot() const { return PivotMode == EPivot::UserDefine ? m_UserPivot : m_ObjectPivot; }
    std::vector<CCrystalVertex*> GetSelectedVertices() const; // as the component mode sees the selection
    bool IsPickable(const CCrystalVertex& vertex) const;
    bool IsPickable(const CCrystalEdge& edge) const;
    CCrystalVertex* PickVertex() const;
    CCrystalEdge* PickEdge(GmVec3* point = nullptr) const; // of the edge, in the mesh's space
    SCrystalFace* PickFace() const;
    CSceneMobil* GetMobilHelper() const; // all that it shows of the mesh

    // Of the mesh's elements.
    static const SCrystalGroup kSelection, kClipBoard;
    static SCrystalGroup GetShortGroup(u32 number);

    ENavigation NavigationMode = {};
    EComponentMode ComponentMode = kVerticesAndEdges;
    EOperation Operation = {};
    EMeshGrowth SelectionMode = EMeshGrowth::Object;
    EPivot PivotMode = {};
    bool IsUndoEnabled = true;
    bool IsShowPivot = false, ShowVertexNormals = false, HelpersShown = true;
    bool IsShowFace = true, IsShowEdge = true, IsShowVertex = true; // as the mode has it
    bool DisplayEditionCrystal = true, DisplayEditedCrystal = false;
    u32 LodLevel = 3;
    GmVec3 AlignTarget;
    SModellerLook Look;
    std::array<u32, 4> ModeSwitchTimes = {}; // in ms
    CMwNodLink<CSceneCamera> Camera;
    CMwNodRef<CGameControlCameraEditorOrbital> ControlCameraOrbital;
    CMwNodRef<CGameEditPos3D> EditPos3D;
    CMwNodRef<CGameEditorTexCoords> GameEditorTexCoords; // while texture coordinates are edited
    CCrystalVertex* ToolVertex = nullptr;                // from which the tool draws or merges
    CMwNodRef<CPlugCrystal> Crystal;
    CFastStringInt CurrentErrorMessage; // what is wrong with the element that was clicked last

private:
    friend struct SModellerCommands;

    // editor_model.cpp
    void RunCommands();
    void SetOperation(EOperation operation);
    void UpdatePivot();
    void Restore(std::unique_ptr<CCrystal> mesh);
    void Undo(CMeshUndo& undo);
    void Redo(CMeshUndo& undo);
    // An edit is one state to go back to, if it changed anything. All that happens during a tool is one.
    template <class F> void Edit(CMeshUndo& undo, F change)
    {
        if (!m_Display || !Camera) return;
        if (m_ToolStart && &undo == &m_Undo) return change();
        auto before = undo.Keep(GetMesh());
        change();
        EndEdit(undo, std::move(before));
    }
    bool EndEdit(CMeshUndo& undo, std::unique_ptr<CCrystalState> before); // false: nothing has changed
    void BeginTool(EOperation operation);
    void FinishTool();
    void CancelTool();
    bool QueueCommandsOf(const SInputValue& event, u32 modifiers);
    void ReleaseCamera();

    // selecting.cpp
    void SimpleSelect();
    void QuickSelect(EMeshGrowth growth);
    template <class T> void Click(T* element, bool isToggled);
    void ClearSelection();
    void InvertSelection();
    void FindFacesFromEdge();
    std::vector<SCrystalFace*> GetSelectedFaces() const { return GetMesh().Faces.GetGroup(kSelection); }
    std::vector<CCrystalEdge*> GetSelectedEdges() const { return GetMesh().Edges.GetGroup(kSelection); }
    void SelectGroup(u32 number);
    void SetCursorToPickedVertex();
    void SnapCursor();

    // tools.cpp
    CCrystalVertex* FindVertexAtCursor() const;
    void StartCreateEdge();
    void DrawEdgeToCursor();
    void EndCreateEdge();
    void CancelCreateEdge();
    void StartFromVertex(EOperation operation);
    void DrawEdgeToVertex();
    void MergeWithVertex();
    void StartSplitEdge2();
    void SplitEdge();
    void SplitEdge2();
    void EndSplitEdge2();
    bool GoToSelection(); // false: there is none
    void StartMove();
    void UpdateMove();
    void StartTransform(EOperation operation);
    void RotateStep(u32 axis, s32 way, bool isRightAngle);
    enum class EScaleStep { Increase, Decrease, Double, Halve };
    void ScaleStep(u32 axis, EScaleStep step); // axis 3: all
    bool IsOutsideLimit(CCrystalVertices vertices) const;
    void SnapNearGrid(CCrystalVertices vertices) const;
    void Translate(CCrystalVertices vertices, const GmVec3& offset);

    // shaping.cpp
    void AddFaces(CCrystalFaces faces); // new ones get a material and are selected
    void CreateFaceFromEdges(u32 minCount, u32 maxCount);
    void Delete();
    void Extrude();
    void Paste();
    void Copy();
    void Mirror();
    void SnapToCursorGrid();
    void Align(bool wholeObject);
    void SwitchSmooth();
    void CreatePortalFromFaces();
    void ReplaceFaces(CCrystal::CNewFaces (CCrystal::*convert)(CCrystalFaces));
    void CurveObject();
    void CreatePolygon();
    void CreateGuide();
    void CleanGuide();
    GmVec3 GetViewDirection() const; // in the mesh's space

    // texture_commands.cpp
    void StartEditTexCoords();
    void StopEditTexCoords();
    void ShowTexCoords();
    void OnTexCoordsDrag(EGameControlDrag phase);
    void CopyMaterialAndUvs();
    void RotateUvs(s32 places);
    void StepMaterial(s32 way);

    // members.cpp
    u32 GetVertexCount() const;
    u32 GetEdgeCount() const;
    u32 GetFaceCount() const;
    GmVec3 GetCursor() const; // in the mesh's space
    float GetCursorX() const;
    float GetCursorY() const { return GetCursor().y; }
    float GetCursorZ() const { return GetCursor().z; }
    float GetGridStep() const;
    void SetUpperLimit();
    void SetLowerLimit();
    u32 GetBaseVisualLevel() const;
    void SetBaseVisualLevel(u32 level);
    void AddVisualLevel();
    void RemoveVisualLevel();
    u32 GetVisualLevelCount() const;
    void SetVisualLevelIndex(u32 index);
    SCrystalVisualLevel* FindVisualLevel() const;
    u32 GetVisualLevelValue() const;
    void SetVisualLevelValue(u32 value);
    float GetVisualLevelDistance() const;
    void SetVisualLevelDistance(float distance);
    float GetSmoothFactor() const;
    void SetSmoothFactor(float factor);
    void UpdateEditedCrystal();

    enum class EErrorMode : u32 {} ErrorMode = {}; // nothing reads it
    bool ScaleX = true, ScaleY = true, ScaleZ = true;
    float DeltaScale = 0.1f, ScaleValue = 1, Angle = 45;
    bool AlignX = true, AlignY = true, AlignZ = true;
    bool IsKeepInfo = false, IsKeepTexCoordOrientation = false;
    u32 LastSize = 0, LastRawSize = 0, TotalUpdate = 0;
    float WeldDist = 0.001f;
    u32 PolyNbEdge = 4;
    float PolyRadius = 1;
    bool FillPolygon = true;
    bool m_LimitSelection = false;
    GmBoxAligned m_LimitBox;
    GmVec3 Translation; // by which an object was last aligned
    u32 VisualLevelIndex = 0;
    CMwNodLink<CScene> Scene;
    CMwNodRef<CHmsPicker> Picker; // has the pointer
    bool AllPickable = true;
    float PickMinScreenDist = 0.02f;

    SPlace m_Place;
    CMwNodLink<CInputPort> m_InputPort;
    CMwNodRef<CPlugSolid> m_Solid;
    CMwNodRef<CPlugBitmap> m_PointBitmap;
    CMwNodRef<CPlugMaterial> m_FaceMaterial;
    std::unique_ptr<CModellerDisplay> m_Display;
    std::vector<u32> m_Queue;
    bool m_IsExitRequested = false;

    CMeshUndo m_Undo, m_UvUndo;
    std::unique_ptr<CCrystalState> m_ToolStart, m_UvDragStart; // the mesh as it was
    GmVec3 m_ObjectPivot, m_UserPivot, m_ToolCentre;
    GmVec3 m_MoveReference;           // where the cursor was
    std::array<s32, 3> m_Angles = {}; // of the rotation so far, in degrees
    GmVec3 m_Factors;
    bool m_IsToolVertexNew = false;
    float m_VertexReach = 0; // how near to the cursor a vertex counts as there
    CCrystalEdge* m_ToolEdge = nullptr;
    struct SLoops {
        CCrystalEdge* Edge = nullptr; // through which they lead
        std::vector<std::vector<CCrystalEdge*>> Loops = {};
        size_t Shown = 0;
    } m_Loops;
};
template <>
inline constexpr SMwEnum EnumOf<CGameEditorModel::EComponentMode> = { "EComponentMode",
                                                                      { "Vertex", "Edge", "Vertex+Edge", "Face" } };
template <>
inline constexpr SMwEnum EnumOf<CGameEditorModel::EOperation> = {
    "EOperation", { "None", "Draw", "Move", "Split Edge", "Merge Points", "Rotate", "UV Mapping" }
};
template <>
inline constexpr SMwEnum EnumOf<CGameEditorModel::ENavigation> = { "ENavigationMode", { "Edit3d", "Freelook" } };
template <>
inline constexpr SMwEnum EnumOf<CGameEditorModel::EErrorMode> = {
    "EErrorMode", { "No Error", "Errors on Raw", "Errors on Equi", "Errors on Edges", "All Errors" }
};
template <> inline constexpr SMwEnum EnumOf<CGameEditorModel::EPivot> = { "EPivotMode", { "Local", "UserDefine" } };
