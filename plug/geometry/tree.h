#pragma once

#include "core/buffer.h"
#include "core/gm/gm_frustum.h"
#include "core/gm/gm_real.h"
#include "core/id.h"
#include "plug/plug.h"

#include <algorithm>

// A view in which a tree is about to be drawn.
struct SPlugTreeView {
    GmFrustum Frustum;
    GmIso4 Camera;       // the place of the camera, which looks along its z axis
    bool IsShown = true; // cleared if the tree is not to be drawn
};

// A node of a solid: where it stands, what it shows and with which shading, and the nodes below it.
class CPlugTree : public CPlug {
    MW_CLASS(CPlugTree, CPlug)

    // Files contain these flags as one word.
    struct SFlags {
        u32 Unnamed : 2 = 2;
        bool UseLocation : 1 = false;
        bool IsVisible : 1 = true;
        bool IsLightVolume : 1 = false;
        bool IsPlaneQuads : 1 = false;
        bool IsPickable : 1 = false;
        bool IsCollidable : 1 = false;
        bool IsLightVolumeVisible : 1 = false;
        bool IsFixedRatio2D : 1 = false;
        bool IsPortal : 1 = false;
        bool IsPickableVisual : 1 = true;
        bool UseRenderBefore : 1 = false; // a renderer calls RenderBefore; the mesh is not merged with others
        bool TestBBoxVisibility : 1 = true;
        bool IsShadowCaster : 1 = true;
        bool IsRooted : 1 = true; // false for a generated tree, which other code can make again
        u32 Unstored : 1 = 0;
        bool HasModel : 1 = false;
        u32 Unnamed2 : 1 = 0;
        bool IsCustomBBox : 1 = false;
        u32 Unnamed3 : 12 = 0;
    };
    // Which frames of an animated visual are shown.
    struct SShownFrames {
        u32 SubVisualIndex1 : 12 = 0;
        u32 SubVisualIndex2 : 12 = 0;
        u32 Blend : 8 = 0; // how far the shown frame has gone from SubVisualIndex1 (0) to SubVisualIndex2 (255)
    };

    CPlugTree() = default;
    ~CPlugTree() override;
    CMwId* GetIdPtr() override { return &Name; }

    const CFastBuffer<CMwNodRef<CPlugTree>>& GetChilds() const { return m_Childs; }
    // the children, and other trees such as levels of detail
    virtual std::vector<CPlugTree*> GetTreesDirectlyBelow() const;
    CPlugTree* GetParent() const { return m_Parent; }
    bool IsRooted() const { return !m_Parent || Flags.IsRooted; }
    bool IsAncestorOrSelfOf(const CPlugTree& tree) const;

    bool AddChild(CPlugTree* child); // returns false if `child` has a parent already, or stands above this tree
    CPlugTree* AddVisualChild(CPlugVisual* visual);
    void DeleteChild(CPlugTree* child);
    void DeleteChilds();
    void DeleteNonRootedChildren();

    // Returns this tree and all below it, parents first; levels of detail come after the children.
    std::vector<CPlugTree*> GetHierarchy();
    CPlugTree* FindById(CMwId name); // null for an unassigned name

    // If neither a shader nor a material is given and the tree has none, it gets a new shader. With `adaptsShader`, the
    // visual tells its shader how to colour it: lines and points, for example, by their vertices.
    void SetVisual(CPlugVisual* visual, CPlugShader* shader = nullptr, CPlugMaterial* material = nullptr,
                   bool adaptsShader = false);
    // `shading` is a material or a shader. It decides whether the vertices have colours.
    void SetVisualAndShading(CPlugVisual& visual, CPlug& shading);
    void SetMaterial(CPlugMaterial* material); // replaces the tree's own shader
    // Returns the tree's own shader, or else the one that its material yields now. The shader of a material changes
    // with the device, the time of day and every edit.
    CPlugShader* GetShader() const;

    void SetLocation(const GmIso4& location); // also sets Flags.UseLocation
    // Returns the transform from this tree's content to that of an ancestor, or to the space around the solid if
    // `ancestor` is null. Without `withOwn`, the tree's own location is left out.
    GmIso4 GetLocationToAncestor(const CPlugTree* ancestor = nullptr, bool withOwn = true) const;

    void UpdateBBox(); // updates the boxes of this tree and all below it, from the leaves up
    // updates only this tree's box, from its visual and from the boxes that the children have
    void UpdateOnlyThisBBox();

    // Clears IsVisible of trees that show nothing, and IsShadowCaster of trees that cast no shadow. Clears both flags
    // of a tree whose visual has no vertices, even if trees below it have some.
    void PruneVisibilityFlags();

    // Trees whose content depends on the view override these functions. A renderer is to call them before it draws a
    // tree: RenderBefore last, and only if UseRenderBefore is set.
    virtual void UpdateForView(SPlugTreeView&) {}
    virtual void RenderBefore(SPlugTreeView&) {}

    // Runs the generators of this tree and of those below it. Without `force`, runs only those whose content is
    // missing, or may need a correction because it comes from an older file.
    void Generate(bool force);
    CPlugTreeGenerator* GetGenerator() const;
    // If `generator` is null and `generateNow` is false, what the old generator made stays as the tree's own content.
    // Otherwise this content is removed. A generator that would put the tree into itself is ignored.
    void SetGenerator(CPlugTreeGenerator* generator, bool generateNow);
    // Takes over the visual, the shader, the surface and the generator of `contentSource`. With a generator, also
    // copies the children that it has made; without one, also takes over the material.
    void CopyFrom(const CPlugTree& contentSource);

    // Returns a copy of this tree and those below it, the generated ones only if `withGenerated` is set. The copies
    // share the visuals, shadings and surfaces, except for the grids of a CPlugTreeFrustum. A tree whose class has no
    // Copy of its own is copied as a plain CPlugTree.
    virtual CMwNodRef<CPlugTree> Copy(bool withGenerated) const { return CopyAs(*this, withGenerated); }
    // Copies the tree and those below it as Copy does. Generated trees are not copied: their generators make them
    // again.
    CMwNodRef<CPlugTree> DeepCopy() const;

    CMwId Name;
    SFlags Flags;
    GmIso4 Location;
    GmBoxAligned BBox; // in the parent's space; empty: nothing to see
    CMwNodRef<CPlugVisual> Visual;
    SShownFrames ShownFrames;
    u32 SplitVisualIndex = 0, SplitVisualCount = 0;
    CMwNodRef<CPlugShader> Shader; // the tree's own shader, which is used in place of the material's
    CMwNodRef<CPlugMaterial> Material;
    CMwNodRef<CPlugSurface> Surface;
    CMwNodRef<CFuncTree> FuncTree;

protected:
    CPlugTree(const CPlugTree& source); // copies the tree without those below it
    template <class T> static CMwNodRef<T> CopyAs(const T& source, bool withGenerated)
    {
        const CMwNodRef<T> copy = new T(source);
        copy->AddCopiesOf(source.GetChilds(), withGenerated);
        return copy;
    }
    bool BecomeParentOf(CPlugTree* tree);
    static void ClearParentOf(CPlugTree& tree) { tree.m_Parent = nullptr; }

private:
    void AddCopiesOf(const CFastBuffer<CMwNodRef<CPlugTree>>& childs, bool withGenerated);
    bool RunGenerators(bool force);
    void RunOwnGenerator();
    void UpdateBBoxesAbove();
    void ArchiveContent(CClassicArchive& archive);
    void SetShader(CPlugShader* shader);
    void GenerateAll() { Generate(true); }
    void ReplaceGenerator(CPlugTreeGenerator* generator) { SetGenerator(generator, true); }
    float GetShownFramesBlend() const { return float(ShownFrames.Blend) / 255; }
    void SetShownFramesBlend(float blend) { ShownFrames.Blend = UnitToByte(blend); }
    GmVec3 GetBBoxMin() const { return BBox.Min(); }
    GmVec3 GetBBoxMax() const { return BBox.Max(); }

    CPlugTree* m_Parent = nullptr;
    CFastBuffer<CMwNodRef<CPlugTree>> m_Childs;
    CMwNodRef<CPlugTreeGenerator> m_Generator;
};
