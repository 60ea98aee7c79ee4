/*
 * Turns a request for a box of fog into an entry of `Volumes`, with a copy of its style's values.
 */
#include "hms/mgr_vis_volume.h"

#include "plug/geometry/visuals/vertex_format.h"

#include <algorithm>

static u32 Opaque(const GmColor& color) { return PackColor({ color.r, color.g, color.b, 1 }); }

void CHmsMgrVisVolume::AddVolume(const GmBoxAligned& box, const SSource& source, const GmColor& joinedLowSides,
                                 const GmColor& joinedHighSides)
{
    const SStyle* style = source.Style;
    if (!style) {
        const auto found = std::ranges::find(Styles, source.StyleKey, &SStyle::Key);
        // A style without a key holds kNoStyle, so a search for that value could match one.
        if (source.StyleKey == kNoStyle || found == Styles.end()) return;
        style = &*found;
    }
    Volumes.push_back({ box, Opaque(joinedHighSides), Opaque(joinedLowSides), style->DensityAndColorBits });
}
