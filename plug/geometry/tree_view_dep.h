#pragma once

#include "plug/geometry/tree.h"

#include <functional>

// A tree that its owner can bring up to date for each view, just before it is drawn.
class CPlugTreeViewDep : public CPlugTree {
    MW_CLASS(CPlugTreeViewDep, CPlugTree)

    using FCallback = std::function<void(CPlugTreeViewDep&, SPlugTreeView&)>;
    void SetRenderCallback(FCallback callback)
    {
        m_Callback = std::move(callback);
        Flags.UseRenderBefore = bool(m_Callback);
    }
    void RenderBefore(SPlugTreeView& view) override
    {
        if (m_Callback) m_Callback(*this, view);
    }

private:
    FCallback m_Callback;
};
