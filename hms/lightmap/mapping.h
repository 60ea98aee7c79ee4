#pragma once

#include "core/buffer.h"
#include "hms/solid_vis_cst.h"

struct SPlugPreLight;

// A corpus that gets baked light.
struct SHmsLightMapReceiver {
    // Returns the rectangle that the solid uses in the given set of texture coordinates.
    GmRect GetSolidUvRect(EHmsLightMapSet set) const;
    // The area of the rectangle that the solid uses in its first set of texture coordinates, in square metres.
    float GetArea() const;

    CHmsSolidVisCst_Static* Constants;
    const SPlugPreLight* PreLight; // how baked light lies on the solid; null if the solid is not prepared for it
    GmVec3 Position;
};

// Remembers where each receiver lay in the atlas, by its position in the world. This way a stored light map can be used
// again after the objects of the scene were loaded in another order or moved a little.
struct SHmsLightMapMapping {
    using SPosition = std::array<u16, 3>; // in steps along the axes of the box around the receivers
    struct SEntry {
        SPosition Position{};
        // The receiver's area, which tells apart entries at the same position. `Build` leaves 0 in an entry that is
        // alone at its position.
        float ReceiverArea = 0;
        std::array<u16, 2> RectPosition{}, RectSize{};
    };

    bool IsUsable() const { return Atlas.Width != 0 && Atlas.Height != 0 && !Entries.empty(); }
    void Build(std::span<const SHmsLightMapReceiver> receivers, SHmsAtlasSize atlas);
    // Gives the receivers their rectangles. Receivers that are new or have moved may get rectangles that are left over
    // nearby. Returns false if a receiver is new or has moved, or if there are no receivers.
    bool Apply(std::span<const SHmsLightMapReceiver> receivers, EHmsLightMapSet set = EHmsLightMapSet::First) const;
    void Archive(CClassicArchive& archive);

    u32 Version = 0;
    SHmsAtlasSize Atlas;
    GmVec3 BoxMin, BoxMax; // a box around the positions of all receivers
    std::vector<SEntry> Entries;
    // for SHmsLightMapCacheSmall: the highest colour value in the rectangle of each entry
    CFastBuffer<u8> BrightestValues;
};
