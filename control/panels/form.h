#pragma once

#include "control/container.h"

#include <unordered_map>

// A container that looks like a model: each control in it is the part of the model that has its id.
class CControlForm : public CControlContainer {
    MW_CLASS(CControlForm, CControlContainer)

    static constexpr GmVec3 kInModel{ -10, -10, -10 }; // a control that is added here draws into its part

    CControlForm() { IsReadOnly = false; }

    using CControlContainer::GetDisplayTree;
    CPlugTree* GetDisplayTree(const CControlBase& requester) override;
    void ClearCache() { m_Parts.clear(); }

    u32 AddControl(CControlBase& control, const GmVec3& position = {}) override;
    GmIso4 ComputeChildRelativeLocation(u32 index, const GmBoxAligned* box = nullptr) override;
    void UpdateChildren() override;
    void SetSolid(CPlugSolid* solid) override;
    void OnRemovedFromScene() override;

    void OnPickMove(const SScenePickInfo& info) override;
    void SetHoveredTree(CPlugTree* tree) override;
    bool OnInputEvent(const SInputValue& event) override;

private:
    struct SPart {
        CMwNodLink<CPlugTree> Tree;
        CMwId Name; // that it had
    };
    CPlugTree* FindPart(CPlugTree& model, CMwId id);
    CControlBase* FindChildOf(const CPlugTree* part) const;

    std::unordered_map<u32, SPart> m_Parts; // by the controls' ids
};
