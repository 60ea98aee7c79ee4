#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"

class CCrystalEdge;
class CCrystalVertex;
class CGameEditorModel;
struct SCrystalElement;
struct SCrystalFace;
struct SHelperStateValues;

// Shows the mesh that the modeller edits, and over it vertices, edges and faces in colours that say which are selected,
// under the pointer or faulty. The coloured elements are drawn anew in each frame, the mesh only after a change.
class CModellerDisplay {
public:
    CModellerDisplay(CScene& scene, CPlugBitmap* pointBitmap);
    ~CModellerDisplay();
    CModellerDisplay(const CModellerDisplay&) = delete;

    void Update(CGameEditorModel& model);
    void OnMeshChanged() { m_IsMeshUpToDate = false; }
    void SetSavedForm(CPlugTree& generated); // the mesh as it would be saved, shown while DisplayEditedCrystal is set
    CSceneMobil& GetMobil() const;

private:
    struct SFrame; // the data that the Draw functions share in one frame
    template <class T> T* AddVisual(CPlugShader* shader);
    CPlugVisualIndexedLines& GetLines(); // returns a visual that has room for more lines
    void DrawVertices(const SFrame& frame);
    void DrawEdges(const SFrame& frame);
    void DrawFaces(const SFrame& frame);
    void DrawOtherHelpers(const SFrame& frame);
    void ShowMesh(CGameEditorModel& model);

    CMwNodLink<CScene> m_Scene;
    CMwNodRef<CSceneMobil> m_Mobil;
    CMwNodRef<CPlugMaterial> m_MeshMaterial, m_PortalMaterial;
    bool m_IsMeshUpToDate = false;
    u32 m_ShownLevel = 0;

    // The objects below belong to m_Mobil.
    CPlugTree* m_Root = nullptr;
    CPlugShader* m_LineShader = nullptr;
    // the visuals for lines; a new one begins when the last one is full
    std::vector<CPlugVisualIndexedLines*> m_Lines;
    std::vector<CPlugVisualIndexedTriangles*> m_Faces;
    CPlugVisualIndexedLines* m_Axes = nullptr;
    CPlugVisualSprite* m_Sprites = nullptr;
    CPlugTree *m_EditionTree = nullptr, *m_SavedFormTree = nullptr;
};
