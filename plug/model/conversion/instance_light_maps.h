#pragma once

class CPlugModelTree;

// The instances of a model within another one all have the same light-map coordinates. Gives each instance a place of
// its own, at the density of the root's meshes, or a cell of its own if it is lit like a sprite. If the root's own
// meshes have no such coordinates, only gives the cells. `root` must come from CloneModelTreeWithInstances. Meshes are
// copied before they change.
void LayoutInstanceLightMapUvs(CPlugModelTree& root);
