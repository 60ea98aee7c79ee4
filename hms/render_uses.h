#pragma once

#include "hms/solid_vis_cst.h"
#include "plug/file/bitmap_render.h"
#include "plug/geometry/tree.h"

// The kinds of rendered bitmaps that shaders sample: each asks a renderer for a pass of its own.
struct SHmsSampledRenderKinds {
    SHmsSampledRenderKinds() = default;
    explicit SHmsSampledRenderKinds(const CPlugTree& tree) { AddFromOwnShader(tree); }

    void AddFromOwnShader(const CPlugTree& tree);
    bool Has(CPlugBitmapRender::EKind kind) const { return m_Kinds >> kind & 1; }

private:
    u32 m_Kinds = 0;
};

// Finds the first tree that shows a bitmap of the kind SurfaceMapped, which a renderer draws for one flat surface.
// Returns how the bitmap lies on this surface. Returns nothing if the tree does not show a list of triangles, or if its
// first triangle covers nothing of the texture.
std::optional<SHmsSurfaceMapping> BuildSurfaceMapping(CPlugTree& root);
