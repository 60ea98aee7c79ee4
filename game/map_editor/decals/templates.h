#pragma once

#include "plug/shading/decals/decal_model.h"

// A picture or a body of a model: what one can place of it.
struct SDecalTemplate {
    CMwNodRef<CPlugDecalModel> Model;
    CMwId Id, GroupId;
};
std::vector<SDecalTemplate> GetDecalTemplates(CPlugDecalModel& model, CMwId group = {}); // unassigned: of any
