#pragma once

class CPlugModelTree;

// The instances of a model within another one all have the same light-map coordinates. This gives each a place of its
// own, at the density of the root's meshes, or a cell of its own where it is lit like a sprite. For a tree from
// CloneModelTreeWithInstances: the meshes are copied before they change.
void LayoutInstanceLightMapUvs(CPlugModelTree& root);
