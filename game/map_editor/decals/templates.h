#pragma once

#include "plug/shading/decals/decal_model.h"

// One part of a decal model that can be placed: a sprite of its pictures, or a body of its solid.
struct SDecalTemplate {
    CMwNodRef<CPlugDecalModel> Model;
    CMwId Id, GroupId;
};
// Returns templates for the model's sprites of `group`, or for all its sprites if `group` is unassigned, and for those
// of its bodies whose ids are not among them yet.
std::vector<SDecalTemplate> GetDecalTemplates(CPlugDecalModel& model, CMwId group = {});
