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
    GmIso4 Camera;       // where it stands, looking along z
    bool IsShown = true; // a tree may leave itself out
};

// A node of a solid: where it stands, what it shows and with which shading, and the nodes below it.
class CPlugTree : public CPlug {
    MW_CLASS(CPlugTree, CPlug)

    // The word that files hold.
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
        bool UseRenderBefore : 1 = false; // drawn on its own, and never packed with others
        bool TestBBoxVisibility : 1 = true;
        bool IsShadowCaster : 1 = true;
        bool IsRooted : 1 = true; // not made by the parent's generator
        u32 Unstored : 1 = 0;
        bool HasModel : 1 = false;
        u32 Unnamed2 : 1 = 0;
        bool IsCustomBBox : 1 = false;
        u32 Unnamed3 : 12 = 0;
    };
    // Which frames of an animated visual are shown.
    struct SSubVisual {
        u32 SubVisualIndex1 : 12 = 0;
        u32 SubVisualIndex2 : 12 = 0;
        u32 Blend : 8 = 0; // from the first to the second
    };

    CPlugTree() = default;
    ~CPlugTree() override;
    CMwId* GetIdPtr() override { return &Name; }

    const CFastBuffer<CMwNodRef<CPlugTree>>& GetChilds() const { return m_Childs; }
    virtual std::vector<CPlugTree*> GetSubTrees() const; // the children, and whatever else stands below
    CPlugTree* GetParent() const { return m_Parent; }
    bool IsRooted() const { return !m_Parent || Flags.IsRooted; }
    bool IsAncestorOrSelfOf(const CPlugTree& tree) const;

    bool AddChild(CPlugTree* child); // false for one that has a parent, or stands above this one
    CPlugTree* AddVisualChild(CPlugVisual* visual);
    void DeleteChild(CPlugTree* child);
    void DeleteChilds();
    void DeleteNonRootedChildren();

    // This one and all below it, parents first; levels of detail come after the children.
    std::vector<CPlugTree*> GetHierarchy();
    CPlugTree* FindById(CMwId name); // null for an unassigned one

    // Without shader and material, a visual gets a shader of its own, unless the tree has one. With the hint the visual
    // says how its shader is to colour it: lines and points by their vertices.
    void SetVisual(CPlugVisual* visual, CPlugShader* shader = nullptr, CPlugMaterial* material = nullptr,
                   bool givesHint = false);
    // With a material or a shader, which decides whether the vertices have colours.
    void SetVisualAndShading(CPlugVisual& visual, CPlug& shading);
    void SetMaterial(CPlugMaterial* material); // in place of a shader
    // Its own, or else what the material yields now: that changes with the device, the time of day and every edit.
    CPlugShader* GetShader() const;

    void SetLocation(const GmIso4& location); // and uses it
    // Places what this tree shows in the space of an ancestor's content; null: in that around the solid.
    GmIso4 GetLocationToAncestor(const CPlugTree* ancestor = nullptr, bool withOwn = true) const;

    void UpdateBBox();    // from the leaves up
    void UpdateOwnBBox(); // from the boxes that the children have

    // Trees that show nothing are no longer visible and cast no shadow.
    void PruneVisibilityFlags();

    // For trees whose content depends on who looks. The second is called for those with UseRenderBefore, last.
    virtual void UpdateForView(SPlugTreeView&) {}
    virtual void RenderBefore(SPlugTreeView&) {}

    // Runs the generators whose content is missing, or all.
    void Generate(bool force);
    CPlugTreeGenerator* GetGenerator() const;
    // Without generating, what the old generator made stays as the tree's own content. Refuses one that would put the
    // tree into itself.
    void SetGenerator(CPlugTreeGenerator* generator, bool generateNow);
    void CopyFrom(const CPlugTree& source); // what it shows; its children only as far as they are generated

    // Visuals, shadings and surfaces are shared. What only an owner makes is copied as the tree that it extends.
    virtual CMwNodRef<CPlugTree> Copy(bool withGenerated) const { return CopyAs(*this, withGenerated); }
    CMwNodRef<CPlugTree> DeepCopy() const; // generators make their part again

    CMwId Name;
    SFlags Flags;
    GmIso4 Location;
    GmBoxAligned BBox; // in the parent's space; empty: nothing to see
    CMwNodRef<CPlugVisual> Visual;
    SSubVisual SubVisual;
    u32 SplitVisualIndex = 0, SplitVisualCount = 0;
    CMwNodRef<CPlugShader> Shader; // its own
    CMwNodRef<CPlugMaterial> Material;
    CMwNodRef<CPlugSurface> Surface;
    CMwNodRef<CFuncTree> FuncTree;

protected:
    CPlugTree(const CPlugTree& source); // without the trees below
    template <class T> static CMwNodRef<T> CopyAs(const T& source, bool withGenerated)
    {
        const CMwNodRef<T> copy = new T(source);
        copy->AddCopiesOf(source.GetChilds(), withGenerated);
        return copy;
    }
    bool Adopt(CPlugTree* tree);
    static void Abandon(CPlugTree& tree) { tree.m_Parent = nullptr; }

private:
    void AddCopiesOf(const CFastBuffer<CMwNodRef<CPlugTree>>& childs, bool withGenerated);
    bool RunGenerators(bool force);
    void RunOwnGenerator();
    void UpdateBBoxesAbove();
    void ArchiveContent(CClassicArchive& archive);
    void SetShader(CPlugShader* shader);
    void GenerateAll() { Generate(true); }
    void ReplaceGenerator(CPlugTreeGenerator* generator) { SetGenerator(generator, true); }
    float GetSubVisualBlend() const { return float(SubVisual.Blend) / 255; }
    void SetSubVisualBlend(float blend) { SubVisual.Blend = UnitToByte(blend); }
    GmVec3 GetBBoxMin() const { return BBox.Min(); }
    GmVec3 GetBBoxMax() const { return BBox.Max(); }

    CPlugTree* m_Parent = nullptr;
    CFastBuffer<CMwNodRef<CPlugTree>> m_Childs;
    CMwNodRef<CPlugTreeGenerator> m_Generator;
};
