#pragma once

#include "core/gm/gm.h"
#include "plug/physics/gm_surf.h"
#include "plug/physics/surface_id.h"

#include <bitset>

// Draws collision surfaces for helpers. A visual that already has kMaxIndices indices gets no more triangles.
class CSceneSurfaceDrawer {
public:
    static constexpr size_t kMaxIndices = 32000;
    static constexpr u32 kAllSurfaces = u32(kSurfaceNames.size());

    static GmVec4 GetPaletteColor(u32 surfaceId, u32 offset, float alpha);

    void Draw(CPlugVisualIndexedTriangles& triangles, const GmSurf& surf, const GmIso4& location, const GmVec4& color);
    // Draws the surface along its way, from `location` by `displacement`. Shapes of some kinds, such as meshes, are
    // left out.
    void DrawSwept(CPlugVisualIndexedTriangles& triangles, const GmSurf& surf, const GmIso4& location,
                   const GmVec3& displacement, const GmVec4& color);
    static void DrawWire(CPlugVisualIndexedLines& lines, const GmSurf& surf, const GmIso4& location,
                         const GmVec4& color);

    // `Draw` shows all triangles of a mesh, or only those that have this surface id.
    u32 OnlySurfaceId = kAllSurfaces;
    u32 PaletteOffset = 0;
    // True: in a mesh, each material has a colour of its own. False: meshes have the colour of the caller, too.
    bool HasPalette = true;
    std::bitset<kAllSurfaces> DrawnSurfaceIds;
};
