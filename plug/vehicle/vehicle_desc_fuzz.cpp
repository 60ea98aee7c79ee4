#include "plug/vehicle/vehicle_vis_model.h"

#include <cstdlib>

// The bytes are a whole description of a skin, or the text of one value in it. Whatever they say, the values of the
// hinges must be finite numbers.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    if (size == 0) return 0;
    const std::string given(data + 1, data + size);
    const std::string tag = data[0] & 2 ? "axis" : "minangle";
    const std::string text =
        data[0] & 1 ? given : "<d><part name='Hood'><" + tag + ">" + given + "</" + tag + "></part></d>";
    CClassicBufferMemory file(std::vector<u8>(text.begin(), text.end()));
    SPlugVehicleVisQuality record;
    CFastStringInt log;
    CPlugVehicleVisModel::ReadDescFile(&file, record, log);
    for (const SPlugVehiclePartMotion& hinge : record.PartMotions)
        for (const float value : { hinge.MinAngle, hinge.MaxAngle, hinge.Axis.x, hinge.Axis.y, hinge.Axis.z })
            if (!std::isfinite(value)) std::abort();
    return 0;
}
