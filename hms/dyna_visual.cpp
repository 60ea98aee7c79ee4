/*
 * Sets up the state of one instance from its model; ResetFromModel, which the constructor calls
 * last, puts the pose and the light places back.
 */
#include "hms/dyna_visual.h"

#include "plug/anim/skel.h"
#include "plug/geometry/solid2_model.h"
#include "plug/light.h"

SHmsDynaVisual::SHmsDynaVisual(CPlugSolid2Model& model)
    : Model(&model), DamageValues(model.DamageZoneCount), Box(model.GetBox())
{
    if (model.Flags.CanHideGeoms)
        for (const CPlugSolid2Model::SShadedGeom& geom : model.ShadedGeoms) GeomVisible.push_back(geom.IsVisible);
    for (const CPlugSolid2Model::SLight& light : model.Lights) {
        SHmsDynaLightRecord& record = LightRecords.emplace_back();
        record.Light = light.Light;
        if (light.Light) record.Projector = light.Light->BitmapProjector;
    }
    // The light records must exist by now, as their locations are filled in here.
    ResetFromModel();
}

void SHmsDynaVisual::ResetFromModel()
{
    if (!Model) return;
    if (Model->Skel) JointData = Model->Skel->RefGlobalJoints;
    // JointData is filled first, since its size sets the number of flags.
    if (Model->Flags.CanHideJoints) JointFlags.assign(JointData.size(), 1);
    for (size_t i = 0; i < std::min(LightRecords.size(), Model->Lights.size()); ++i)
        LightRecords[i].Location = Model->Lights[i].Location;
}
