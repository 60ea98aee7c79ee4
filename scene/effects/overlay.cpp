/*
 * Lets the input draw straight to the current destination, then covers it with the shader.
 */
#include "scene/effects/overlay.h"

#include "core/chunk_rows.h"
#include "plug/shading/shader.h"
#include "scene/effects/fx_nod.h"

MW_CLASS_TABLE(CSceneFxOverlay) = {
    .ClassId = 0x0A074000,
    .Factory = MwNew<CSceneFxOverlay>,
    .Members = {
        NODE(Shader, CPlugShader),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.Shader)},
    },
};

void CSceneFxOverlay::Render(CSceneFxNod& nod, CHmsTextureTarget& target)
{
    nod.PassInputOn(target);
    // Shader can become null while the node is on; the picture then stays unchanged.
    if (Shader && target.AreEffectsDrawn) target.DrawFullScreen(target.CurrentEffectDestination, *Shader, 0);
}
