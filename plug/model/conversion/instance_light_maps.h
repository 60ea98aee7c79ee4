#pragma once

class CPlugModelTree;

// Gives each instance of a model within another one an area of its own in the light map, because all instances have the
// same light-map coordinates at first. The areas have as many texels per square metre as the root's meshes. For shaders
// that have the sampler PreLightGenSprite instead of a light map, each instance gets a cell: the texture coordinates
// for this sampler become the column and the row of the cell. If the root's own meshes have no light-map coordinates,
// only gives the cells. `root` must come from CloneModelTreeWithInstances. Meshes are copied before they change.
void LayoutInstanceLightMapUvs(CPlugModelTree& root);
