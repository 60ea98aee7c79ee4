#pragma once

// How much polygons, vertices and corners may differ and still count as one.
struct SPlugModelMeshTolerances {
    float PositionTolerance = 1e-5f;
    float UvTolerance = 1.f / 4096;
    float AreaTolerance = 1e-10f;   // of twice a triangle's area
    float NormalAngleTolerance = 5; // percent of half a turn
    float ColorTolerance = 5;       // percent
};

// What a conversion makes of an imported model.
struct SPlugModelConvertParams {
    bool IsPrepareTree = false;   // the model's own tree as it is, or one with fewer nodes and meshes
    char DamagePartPrefix = 0;    // a prepared tree shows "_Door" as the damaged "Door"; 0: there are no such pairs
    bool IsMergeLodMeshes = true; // in a prepared tree
    bool IsRooted = true;         // the trees made for nodes and meshes
    bool IsSurfacesOnly = false;
    bool IsSingleMeshInNode = true;    // a node's only mesh goes into the node's own tree
    bool IsBakeMeshLocations = true;   // the vertices are moved in place of a tree
    bool IsOptimizeVertexOrder = true; // for the caches of graphics cards
    bool IsNameTreeAfterMaterial = false;
    bool IsModelUsedUp = false; // nobody needs it afterwards: its meshes change in place of copies
    SPlugModelMeshTolerances Tolerances = {};
};
