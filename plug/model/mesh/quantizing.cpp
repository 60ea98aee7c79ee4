/*
 * Rounds vertices in the space of the model, stores them back in the space of the mesh, and logs a
 * message if floats are too coarse for the grid.
 */
#include "plug/model/mesh/quantizing.h"

#include "core/log.h"
#include "core/text/format.h"
#include "plug/model/model_mesh.h"

#include <algorithm>

void QuantizeMeshVertices(CPlugModelMesh& mesh, float step, const GmIso4& locationInModel)
{
    GmIso4 inverse = locationInModel;
    // A location without an inverse, such as one with zero scale, leaves the mesh unchanged.
    if (!inverse.InvertAffine()) return;
    const float stepsPerLength = 1 / step;
    const auto quantize = [&](float x) {
        const float steps = std::nearbyint(x * stepsPerLength);
        // With step 0.5, 0.8 becomes 1.6 steps, rounds to 2 and gives 1. From 2^31 steps on, the
        // coordinate stays as it is.
        return std::fabs(steps) < 0x1p31f ? steps * step : x;
    };

    float farthest = 0;
    for (GmVec3& position : mesh.Positions) {
        const GmVec3 inScene = GmVec3(position).MultIso4(locationInModel);
        const GmVec3 quantized{ quantize(inScene.x), quantize(inScene.y), quantize(inScene.z) };
        position = (quantized - locationInModel.Transl).MultMat3(inverse);
        farthest = std::max({ farthest, std::fabs(inScene.x), std::fabs(inScene.y), std::fabs(inScene.z) });
    }

    // Floats have 24 significant bits. Beyond this limit, they can miss a point of the grid by more than a tenth of
    // `step`.
    const float limit = step / (10 * 0x1p-24f);
    if (farthest > limit)
        Log(Format("World vertex positions are too big (MaxVal = %.3g > %.3g) for the quantize step (%.3g). "
                   "Quantization may not work.",
                   farthest, limit, step));
}
