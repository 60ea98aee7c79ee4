#pragma once

#include "control/container.h"

#include <unordered_map>

// A container that is drawn as a model. A control in it can be drawn into a part of the model, the one that has the
// control's id.
class CControlForm : public CControlContainer {
    MW_CLASS(CControlForm, CControlContainer)

    // Passed to AddControl as the position, this makes the control draw into the part of the model that has the
    // control's id.
    static constexpr GmVec3 kInModel{ -10, -10, -10 };

    CControlForm() { IsReadOnly = false; }

    using CControlContainer::GetDisplayTree;
    CPlugTree* GetDisplayTree(const CControlBase& displayedControl) override;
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
        CMwId Name; // the name that `Tree` had when it was found; FindPart searches anew if the name has changed
    };
    CPlugTree* FindPart(CPlugTree& model, CMwId id);
    CControlBase* FindChildDrawnInto(const CPlugTree* part) const;

    std::unordered_map<u32, SPart> m_Parts; // the parts, by the ids of their controls
};
