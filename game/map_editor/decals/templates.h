#pragma once

#include "plug/shading/decals/decal_model.h"

// One part of a decal model that can be placed: a sprite of its pictures, or a body of its solid.
struct SDecalTemplate {
    CMwNodRef<CPlugDecalModel> Model;
    CMwId Id, GroupId;
};
// Returns templates for the model's sprites of `group`, or for all sprites of the model if `group` is unassigned. Adds
// templates for the model's bodies, but none for a body whose id already has a template.
std::vector<SDecalTemplate> GetDecalTemplates(CPlugDecalModel& model, CMwId group = {});
