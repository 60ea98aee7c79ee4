#pragma once

#include "hms/solid_vis_cst.h"
#include "plug/file/bitmap_render.h"
#include "plug/geometry/tree.h"

// The kinds of rendered bitmaps that shaders sample: each asks a renderer for a pass of its own.
struct SHmsRenderUses {
    SHmsRenderUses() = default;
    explicit SHmsRenderUses(const CPlugTree& tree) { Add(tree); }

    void Add(const CPlugTree& tree); // its own shader
    bool Has(CPlugBitmapRender::EKind kind) const { return m_Kinds >> kind & 1; }

private:
    u32 m_Kinds = 0;
};

// Of the first tree that samples a bitmap rendered onto its surface. None unless that shows a list of triangles whose
// first one covers some of the texture.
std::optional<SHmsSurfaceMapping> BuildSurfaceMapping(CPlugTree& root);
