#include "plug/engine.h"

#include "system/fid_parameters.h"

// What these hold never depends on the parameters of a load: images, their fonts, sounds.
void CPlugEngine::OnRegistered()
{
    for (u32 classId : { 0x0904E000, 0x09025000, 0x09030000 })
        CSystemFidParameters::s_BarrierClasses.push_back(classId);
}
