#pragma once

#include "core/gm/gm_box.h"
#include "core/nod_link.h"
#include "hms/view/camera.h"
#include "plug/geometry/tree.h"
#include "plug/shading/effects/particle_models.h"
#include "plug/weapon/shield_emitter_model.h"
#include "scene/particles/emitter.h"
#include "scene/particles/strip_mesh.h"

// Beams of light and shields. The code that shows a beam or a shield holds it, and updates it in each frame.
struct SSceneBeam {
    bool IsActive = false;
    u32 StartTime = kNoTime;
    GmVec3 Start, End;
    GmVec4 ColorOrHueCode; // for a shot, x is the code of its hue, from ParticleGetHueCode, and w its strength
};
struct SSceneShield {
    bool IsActive = false;
    GmVec3 Position, Offset; // the middle of the shield is at Position + Offset
    GmVec3 Direction{ 0, 0, 1 };
    GmVec4 Color;
};

// All beams or all shields of one model in a scene. They share a mesh, which is built anew in each frame.
template <class TModel, class TShape> class SSceneShapeGroup {
public:
    using CModel = TModel;
    using SShape = TShape;

    SSceneShapeGroup(TModel& model, CPlugTree& parent) : m_Model(&model), m_Tree(new CPlugTree)
    {
        m_Tree->Flags.IsVisible = false;
        parent.AddChild(m_Tree.Get());
    }
    SSceneShapeGroup(const SSceneShapeGroup&) = delete;
    ~SSceneShapeGroup()
    {
        if (m_Tree->GetParent()) m_Tree->GetParent()->DeleteChild(m_Tree.Get());
    }

    const TModel& GetModel() const { return *m_Model; }
    const CPlugTree& GetTree() const { return *m_Tree; }
    std::shared_ptr<TShape> Add()
    {
        auto shape = std::make_shared<TShape>();
        m_Shapes.push_back(shape);
        return shape;
    }
    std::vector<std::shared_ptr<const TShape>> GetActive() const
    {
        std::vector<std::shared_ptr<const TShape>> active;
        for (const auto& each : m_Shapes)
            if (const auto shape = each.lock(); shape && shape->IsActive) active.push_back(shape);
        return active;
    }
    size_t GetCount() const
    {
        return size_t(std::ranges::count_if(m_Shapes, [](const auto& each) { return !each.expired(); }));
    }

    u32 AcquireCount = 0; // how many users have acquired the model

protected:
    void DropReleased()
    {
        std::erase_if(m_Shapes, [](const auto& each) { return each.expired(); });
    }

    const CMwNodRef<TModel> m_Model;
    const CMwNodRef<CPlugTree> m_Tree;

private:
    std::vector<std::weak_ptr<TShape>> m_Shapes;
};

class SSceneBeamGroup : public SSceneShapeGroup<CPlugBeamEmitterModel, SSceneBeam> {
public:
    SSceneBeamGroup(CPlugBeamEmitterModel& model, CPlugTree& parent);
    void Update(u32 time, std::span<const SHmsCameraLodInfo> views);

private:
    struct SDrawnBeam;
    void CreateEmptyVisuals();
    void DrawLines(std::span<const SDrawnBeam> beams);
    void DrawTexturedCylinder(const SDrawnBeam& beam, u32 time);
    void DrawCylinder(const SDrawnBeam& beam);
    void DrawRings(const SDrawnBeam& beam);
    void DrawHelix(const SDrawnBeam& beam, float startAngle, bool isClockwise, float detail);
    void DrawHelixBeams(std::vector<SDrawnBeam>& beams);

    CPlugBeamEmitterModel::EDisplayType m_DisplayTypeOfVisuals; // the type for which the visuals were made
    // m_DoubleSidedHelices: the helices of HelixWithCylinder, which are drawn from both sides
    SSceneParticleMesh m_Mesh, m_DoubleSidedHelices;
    CMwNodRef<CPlugTree> m_DoubleSidedHelixTree;
};

class SSceneShieldGroup : public SSceneShapeGroup<CPlugShieldEmitterModel, SSceneShield> {
public:
    SSceneShieldGroup(CPlugShieldEmitterModel& model, CPlugTree& parent);
    void Update(u32 time);

private:
    GmRect GetAtlasCell(u32 time) const;
};

// All groups of beams in a scene, or all groups of shields. Each group exists for as long as its model has users.
template <class TGroup> class SSceneShapeGroups {
public:
    using CModel = typename TGroup::CModel;

    TGroup* Find(const CModel& model) const
    {
        const auto found = std::ranges::find(m_Groups, &model, [](const auto& group) { return &group->GetModel(); });
        return found == m_Groups.end() ? nullptr : found->get();
    }
    void Acquire(CModel& model, CPlugTree& parent)
    {
        TGroup* group = Find(model);
        if (!group) group = m_Groups.emplace_back(std::make_unique<TGroup>(model, parent)).get();
        ++group->AcquireCount;
    }
    void Release(const CModel& model)
    {
        if (TGroup* group = Find(model); group && --group->AcquireCount == 0)
            std::erase_if(m_Groups, [group](const auto& each) { return each.get() == group; });
    }
    // Returns null for a model without users. When the last user releases the model, its shapes are no longer shown.
    std::shared_ptr<typename TGroup::SShape> Add(const CModel& model) const
    {
        TGroup* const group = Find(model);
        return group ? group->Add() : nullptr;
    }
    std::span<const std::unique_ptr<TGroup>> Get() const { return m_Groups; }
    void Clear() { m_Groups.clear(); }

private:
    std::vector<std::unique_ptr<TGroup>> m_Groups;
};
