#pragma once

#include "core/gm/gm_box.h"
#include "game/asset_editors/modeller/helper_look.h"
#include "game/asset_editors/modeller/mesh_selection.h"
#include "game/asset_editors/modeller/mesh_undo.h"
#include "game/editors/edit_view_context.h"
#include "hms/view/picker.h"

class CModellerDisplay;
enum class EGameControlDragPhase : u32;
struct SCameraOrbitalKey;
struct SInputDesc;
struct SInputValue;

// Edits one mesh in the scene of its `SHost`. Buttons and keys queue commands, which the next `Update` runs. A tool is
// an operation that goes on from frame to frame until a command ends it.
class CGameEditorModel : public CMwNod {
    MW_CLASS(CGameEditorModel, CMwNod)

    enum EComponentMode : u32 { kVertices, kEdges, kVerticesAndEdges, kFaces };
    enum class EOperation : u32 {
        None,
        CreateEdge, // the cursor draws a chain of edges
        DrawEdge,   // draws an edge from the selected vertex to a clicked one
        Move,
        SplitEdge,  // splits an edge where the pointer is
        SplitEdge2, // splits an edge where the cursor is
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
        CMwNodLink<CSystemFid> PointBitmapFid = {}, DefaultFaceMaterialFid = {};
    };
    struct SSolidPlace {
        GmIso4 Location; // the place of the solid in the scene
        GmVec3 BlockSize{ 32, 32, 32 };
        float MinStep = 0.05f, MaxStep = 8; // the smallest and the largest step of the cursor
    };
    CGameEditorModel();
    ~CGameEditorModel() override;
    void Init(const SHost& host);
    void InitFromSolid(CPlugSolid& solid, const SSolidPlace& solidPlace, const SCameraOrbitalKey* view = nullptr);
    void Update(); // once a frame
    bool OnInputEvent(const SInputValue& event);
    void ReleaseHeldInputs(); // lets go of held keys and buttons; called when the inputs pass to other code, and back
    void SaveToSolid();
    void Stop(); // ends the editing, and removes from the scene all that the modeller has put there
    bool TakeExitRequest() { return std::exchange(m_IsExitRequested, false); }

    // A command is known by its index in the table in commands.cpp. It is also a member, whose id is 0x030E4066 + this
    // index.
    static constexpr u32 kCommandCount = 115;
    void QueueCommand(u32 index) { m_Queue.push_back(index); }
    bool IsCommandAllowed(u32 index) const;

    void SetComponentMode(EComponentMode mode);
    CCrystal& GetMesh() const;
    const GmIso4& GetLocation() const { return m_SolidPlace.Location; }
    const GmVec3& GetPivot() const { return PivotMode == EPivot::UserDefine ? m_UserPivot : m_SelectionPivot; }
    // Returns the vertices of what is selected. `ComponentMode` says whether selected vertices, edges or faces count.
    std::vector<CCrystalVertex*> GetSelectedVertices() const;
    bool IsPickable(const CCrystalVertex& vertex) const;
    bool IsPickable(const CCrystalEdge& edge) const;
    CCrystalVertex* PickVertex() const;
    CCrystalEdge* PickEdge(GmVec3* point = nullptr) const; // `point`: gets a place on the edge, in the mesh's space
    SCrystalFace* PickFace() const;
    CSceneMobil* GetMobilHelper() const; // shows the mesh and its helpers; null while nothing is edited

    // Groups of elements of the mesh.
    static const SCrystalGroup kSelection, kClipBoard;
    static SCrystalGroup GetShortGroup(u32 number);

    ENavigation NavigationMode = {};
    EComponentMode ComponentMode = kVerticesAndEdges;
    EOperation Operation = {};
    EMeshGrowth SelectionMode = EMeshGrowth::Object;
    EPivot PivotMode = {};
    bool IsUndoEnabled = true;
    bool IsShowPivot = false, ShowVertexNormals = false, HelpersShown = true;
    bool IsShowFace = true, IsShowEdge = true, IsShowVertex = true; // follow from `ComponentMode` and `HelpersShown`
    bool DisplayEditionCrystal = true, DisplayEditedCrystal = false;
    u32 LodLevel = 3;
    GmVec3 AlignTarget;
    SModellerLook Look;
    std::array<u32, 4> ModeSwitchTimes = {}; // when each EComponentMode was last chosen, in ms
    CMwNodLink<CSceneCamera> Camera;
    CMwNodRef<CGameControlCameraEditorOrbital> ControlCameraOrbital;
    CMwNodRef<CGameEditPos3D> EditPos3D;
    CMwNodRef<CGameEditorTexCoords> GameEditorTexCoords; // null unless texture coordinates are edited
    CCrystalVertex* ToolStartVertex = nullptr;           // the vertex from which the tool draws or merges
    CMwNodRef<CPlugCrystal> Crystal;
    // What is wrong with the element that was clicked last; empty after a click with Ctrl.
    CFastStringInt CurrentErrorMessage;

private:
    friend struct SModellerCommands;

    // Functions that are defined in editor_model.cpp. Only RunCommands and QueueCommandsOf are in commands.cpp.
    void RunCommands();
    void SetOperation(EOperation operation);
    void UpdatePivot();
    void Restore(std::unique_ptr<CCrystal> mesh);
    void Undo(CMeshUndo& undo);
    void Redo(CMeshUndo& undo);
    // Runs `change` as one step that the user can undo, unless it changes nothing. While `m_MeshBeforeTool` is set,
    // changes for `m_Undo` belong to the one step of the tool.
    template <class F> void Edit(CMeshUndo& undo, F change)
    {
        if (!m_Display || !Camera) return;
        if (m_MeshBeforeTool && &undo == &m_Undo) return change();
        auto before = undo.Keep(GetMesh());
        change();
        EndEdit(undo, std::move(before));
    }
    bool EndEdit(CMeshUndo& undo, std::unique_ptr<CCrystalState> before); // returns false if nothing has changed
    void BeginTool(EOperation operation);
    void FinishTool();
    void CancelTool();
    bool QueueCommandsOf(const SInputValue& event, u32 modifiers);
    void ReleaseCameraButtons();

    // Selecting: selecting.cpp
    void SimpleSelect();
    void QuickSelect(EMeshGrowth growth);
    template <class T> void Click(T* element, bool isToggled);
    void ClearSelection();
    void InvertSelectionOfMode();
    void FindFacesFromEdge();
    std::vector<SCrystalFace*> GetSelectedFaces() const { return GetMesh().Faces.GetGroup(kSelection); }
    std::vector<CCrystalEdge*> GetSelectedEdges() const { return GetMesh().Edges.GetGroup(kSelection); }
    void SelectOrFillGroup(u32 number);
    void SetCursorToPickedVertex();
    void SnapCursorToGrid();

    // Defined in tools.cpp.
    CCrystalVertex* FindVertexAtCursor() const;
    void StartCreateEdge();
    void AddEdgeToCursor();
    void EndCreateEdge();
    void CancelCreateEdge();
    void StartFromSelectedVertex(EOperation operation);
    void AddEdgeToPickedVertex();
    void MergeWithPickedVertex();
    void StartSplitSelectedEdge();
    void SplitEdge();
    void SplitEdgeAtCursor();
    void EndSplitAtCursor();
    bool GoToSelection(); // moves the cursor to the selection; returns false if nothing is selected
    void StartMove();
    void UpdateMove();
    void StartTransformBySteps(EOperation operation);
    void RotateStep(u32 axis, s32 way, bool toNextRightAngle);
    enum class EScaleStep { Increase, Decrease, Double, Halve };
    void ScaleStep(u32 axis, EScaleStep step); // axis 3 stands for all three
    bool IsOutsideLimit(CCrystalVertices vertices) const;
    void SnapNearGrid(CCrystalVertices vertices) const;
    void Translate(CCrystalVertices vertices, const GmVec3& offset);

    // Functions that are defined in shaping.cpp.
    void AddNewFacesToSelection(CCrystalFaces faces); // also gives a material to faces without one
    void CreateFaceFromEdges(u32 minCount, u32 maxCount);
    void Delete();
    void Extrude();
    void Paste();
    void Copy();
    void AddMirroredFaces();
    void SnapSelectionToGrid();
    void MoveToAlignTarget(bool movesSelectedFaces);
    void SwitchSmooth();
    void TogglePortalOfFaces();
    void ReplaceFaces(CCrystal::CNewFaces (CCrystal::*convert)(CCrystalFaces));
    void CurveObject();
    void CreatePolygon();
    void CreateGuide();
    void CleanGuide();
    GmVec3 GetViewDirection() const; // in the mesh's space

    // The following functions are defined in texture_commands.cpp.
    void StartEditTexCoords();
    void StopEditTexCoords();
    void ShowTexCoords();
    void OnTexCoordsDrag(EGameControlDragPhase phase);
    void CopyMaterialAndUvsToPickedFace();
    void RotateUvs(s32 places);
    void StepMaterial(s32 way);

    // Functions that are defined in members.cpp. Only UpdateEditedCrystal is in editor_model.cpp.
    u32 GetVertexCount() const;
    u32 GetEdgeCount() const;
    u32 GetFaceCount() const;
    GmVec3 GetCursor() const; // in the mesh's space
    float GetShownCursorX() const;
    float GetShownCursorY() const { return GetCursor().y; }
    float GetShownCursorZ() const { return GetCursor().z; }
    float GetGridStep() const;
    void SetUpperLimit();
    void SetLowerLimit();
    u32 GetBaseVisualLevel() const;
    void SetBaseVisualLevel(u32 subdivisionLevel);
    void AddVisualLevel();
    void RemoveVisualLevel();
    u32 GetVisualLevelCount() const;
    void SetVisualLevelIndex(u32 index);
    SCrystalVisualLevel* FindVisualLevel() const;
    u32 GetVisualLevelValue() const;
    void SetVisualLevelValue(u32 subdivisionLevel);
    float GetVisualLevelDistance() const;
    void SetVisualLevelDistance(float maxDistance);
    float GetSmoothFactor() const;
    void SetSmoothFactor(float factorForWholeMesh);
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
    GmVec3 Translation; // how far the last MoveToAlignTarget has moved the selected faces
    u32 VisualLevelIndex = 0;
    CMwNodLink<CScene> Scene;
    CMwNodRef<CHmsPicker> Picker; // only holds the place of the pointer; the editor itself finds what lies there
    bool AllPickable = true;
    float PickMinScreenDist = 0.02f;

    SSolidPlace m_SolidPlace;
    CMwNodLink<CInputPort> m_InputPort;
    CMwNodRef<CPlugSolid> m_Solid;
    CMwNodRef<CPlugBitmap> m_PointBitmap;
    CMwNodRef<CPlugMaterial> m_DefaultFaceMaterial;
    std::unique_ptr<CModellerDisplay> m_Display;
    std::vector<u32> m_Queue;
    bool m_IsExitRequested = false;

    CMeshUndo m_Undo, m_UvUndo;
    std::unique_ptr<CCrystalState> m_MeshBeforeTool, m_MeshBeforeUvDrag;
    GmVec3 m_SelectionPivot, m_UserPivot, m_ToolCentre;
    GmVec3 m_CursorAtLastMove;        // where the cursor was at the last step of a move
    std::array<s32, 3> m_Angles = {}; // how far the rotation has come about x, y and z, in degrees
    GmVec3 m_Factors;
    bool m_IsToolStartVertexNew = false;
    float m_VertexReach = 0; // up to this distance, a vertex counts as at the cursor
    CCrystalEdge* m_ToolEdge = nullptr;
    struct SLoops {
        CCrystalEdge* Edge = nullptr; // the clicked edge, through which all `Loops` lead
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
