#pragma once

// How much vertices and corners may differ and still count as one, and how small a triangle counts as nothing.
struct SPlugModelMeshTolerances {
    float PositionTolerance = 1e-5f;
    float UvTolerance = 1.f / 4096;
    float AreaTolerance = 1e-10f;   // triangles with less than half of this area are removed
    float NormalAngleTolerance = 5; // percent of half a turn
    float ColorTolerance = 5;       // percent of the greatest possible squared difference
};

// How an imported model is converted.
struct SPlugModelConvertParams {
    bool IsPrepareTree = false; // first flattens the model's tree, so that it has fewer nodes
    // The prefix of damaged parts in a prepared tree: with '_', "_Door" is the damaged form of "Door". 0 if there are
    // none.
    char DamagePartPrefix = 0;
    bool IsMergeLodMeshes = true; // has an effect only with IsPrepareTree
    bool IsRooted = true;         // whether the trees made for nodes get the flag IsRooted
    bool IsSurfacesOnly = false;
    bool IsSingleMeshInNode = true;    // a node's only mesh goes into the node's own tree if it needs only one visual
    bool IsBakeMeshLocations = true;   // with one level of detail, a mesh's location moves its vertices, not its tree
    bool IsOptimizeVertexOrder = true; // orders triangles and vertices for the caches of graphics cards
    bool IsNameTreeAfterMaterial = false;
    bool IsModelUsedUp = false; // the model is not needed afterwards, so its meshes may be changed without a copy
    SPlugModelMeshTolerances Tolerances = {};
};
