#pragma once

#include "core/gm/gm_box.h"
#include "hms/packer/light_map.h"
#include "hms/packer/vertex_lighting.h"

// How a game sets up the packer for a map.
struct SHmsVPackerParams {
    // at the finest level, there are 1 << CellCountExponents.x cells along the x axis
    GmNat3 CellCountExponents;
    GmBoxAligned GridBox; // the box that is divided into the cells
    EHmsVertexLighting VertexLighting = EHmsVertexLighting::None;
    bool KeepsPlainLightingOnNewDevices = false;
    float ColorVertexMin = 0, ColorVertexMax = 1;
    CHmsVPackerLightMap* LightMap = nullptr; // null: the packer keeps its present light map

    // The packer stores these values, but does not use them.
    GmNat3 CellSize = {};
    GmBoxAligned MapBox = {};
    bool BackgroundIsLocallyLighted = false;
};

// How well the grid fits the scenery.
struct SHmsVPackerUsageStats {
    float PercentCellUsed = 0, AverageObjectPerCell = 0, AveragePackPerCell = 0, AverageKVertPerPack = 0;
    float PercentObjectOutside = 0;
    u32 ObjectInside = 0, ObjectOutside = 0, NbUnpackableVSpace = 0;
    u32 BatchCount = 0, PackedVertexCount = 0;
};
