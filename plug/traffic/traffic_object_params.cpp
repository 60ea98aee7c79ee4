/*
 * Describes the traffic settings of an object to tools and to files. The lists of names follow the
 * order of the enums, so a name's place is its value: "A* Follow" is 6, as AStarFollow is.
 * DefaultSpeed and TrafficPathType stand in both chunks, and the chunk read later decides.
 */
#include "plug/traffic/traffic_object_params.h"

#include "plug/physics/strict_version.h"

// clang-format off
MW_CLASS_TABLE(CPlugTrafficObjectParams) = {
    .ClassId = 0x090D1000,
    .Factory = MwNew<CPlugTrafficObjectParams>,
    .Members = {
        FIELD(DefaultSpeed),
        FIELD(DefaultAcceleration),
        FIELD(DefaultDecceleration),
        FIELD(TrafficPathType, .Values = {"Spline Path", "Squares Path", "Squares Zone"}),
        FIELD(TrafficModel, .Values = {"Linear Constant", "Linear Follow", "Zone Random Bounce", "Zone Follow",
                                       "Direction Follow", "Wait for pickup", "A* Follow", "A* Constant Air",
                                       "Linear Stop and Rotate", "A* Constant Ground"}),
        FIELD(BaseOffset),
        FIELD(PointDelay),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.DefaultSpeed, it.TrafficPathType)},
        {0x001, kSaved, [](Self& params, CClassicArchive& archive) {
            // Fields that a file lacks keep their values. In a new object, version 3 thus leaves
            // PointDelay at 0 and the accelerations at 15 and 30.
            const u32 version = DoKnownVersion(archive, 6);
            DoFields(archive, params.DefaultSpeed, params.TrafficPathType, params.TrafficModel);
            if (version >= 1) DoFields(archive, params.BaseOffset);
            // Only version 2 has this number; it must be read past to reach the end of the chunk.
            if (version == 2) DoFields(archive, u32());
            if (version >= 4) DoFields(archive, params.PointDelay);
            if (version >= 5) DoFields(archive, params.DefaultAcceleration);
            if (version >= 6) DoFields(archive, params.DefaultDecceleration);
        }},
    },
};
// clang-format on
