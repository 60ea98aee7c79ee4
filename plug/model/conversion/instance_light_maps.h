#pragma once

class CPlugModelTree;

// The instances of a model within another one all have the same light-map coordinates. Gives each instance an area of
// its own in the light map, with as many texels per square metre as the root's meshes have. Surfaces whose shader has
// the sampler PreLightGenSprite instead of a light map get a cell for each instance. If the root's own meshes have no
// light-map coordinates, only gives the cells. `root` must come from CloneModelTreeWithInstances. Meshes are copied
// before they change.
void LayoutInstanceLightMapUvs(CPlugModelTree& root);
