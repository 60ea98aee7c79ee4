#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"

// How a line of text looks, and how it is aligned to its point.
struct SSceneDebugTextStyle {
    enum EHAlign : u32 { Left, Centered, Right };
    enum EVAlign : u32 { Below, Middle, Above };

    float TextHeight = 0.03f;
    float RatioXY = 1;   // widens the characters
    float ClipWidth = 0; // if above 0, the part of the text beyond it is cut off
    GmVec4 Color{ 1, 1, 1, 1 };
    EHAlign HAlign = Left;
    EVAlign VAlign = Below;
    bool HasShadow = false;
};

// What a helper can draw with. Lines0, Lines2, Triangles1 and Sprites0 show through what stands before them.
struct SSceneHelperDrawSet {
    CPlugVisualIndexedLines *Lines0, *Lines1, *Lines2, *Lines3;
    CPlugVisualIndexedTriangles *Triangles0, *Triangles1;
    CPlugVisualSprite *Sprites0, *Sprites1;
    CHmsCamera* Camera; // the first camera of the scene, or null
    CPlugFont* Font;    // null: texts are left out
    CPlugTree* TextTree;

    // Returns the width of the text. On the screen, +x is to the left.
    float DrawText(std::u16string_view text, const GmVec3& position, const SSceneDebugTextStyle& style) const;
};

// Shows lines, boxes and texts over a scene or in it, such as those that explain what the scene does. In each frame,
// the code that draws calls TakeDrawSet, adds its shapes, and calls Flush.
class CSceneHelperDrawer {
public:
    explicit CSceneHelperDrawer(CScene& scene); // draws inside the scene, not over the picture
    // Draws over the picture, whose middle is 0 and whose edges are at `extents`.
    explicit CSceneHelperDrawer(u32 overlayPriority, GmVec2 extents = { 1.6f, 0.9f });
    ~CSceneHelperDrawer();
    CSceneHelperDrawer(const CSceneHelperDrawer&) = delete;

    const SSceneHelperDrawSet& TakeDrawSet(); // returns the set without the shapes of the last frame
    void Flush();
    void SetVisible(bool isVisible);
    void SetOverlayRect(GmVec2 min, GmVec2 max); // sets where the picture is on the screen, which reaches from -1 to 1
    void SetFont(CPlugFont* font);
    void LoadConsoleFont();

private:
    void Init(CScene& scene);
    template <class T> T* AddVisual(CPlugShader& shader);

    CMwNodRef<CScene2d> m_OwnScene;
    CMwNodLink<CScene> m_Scene;
    CMwNodRef<CSceneMobil> m_Mobil;
    CMwNodRef<CPlugFont> m_Font;
    std::vector<CPlugTree*> m_Trees; // the node of each visual in the tree of `m_Mobil`
    SSceneHelperDrawSet m_Set = {};
};
