#pragma once

#include "plug/shading/decals/decal_model.h"

// One part of a decal model that can be placed: a sprite of its pictures, or a body of its solid.
struct SDecalTemplate {
    CMwNodRef<CPlugDecalModel> Model;
    CMwId Id, GroupId;
};
// Returns the sprites of `group`, or of every group if it is unassigned, and the bodies of the model.
std::vector<SDecalTemplate> GetDecalTemplates(CPlugDecalModel& model, CMwId group = {});
