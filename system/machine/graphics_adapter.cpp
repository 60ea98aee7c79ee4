/*
 * Resets the shared adapter record, then stores a translated error in it.
 */
#include "system/machine/graphics_adapter.h"

#include "core/text/i18n.h"

void DetectGraphicsAdapter()
{
    GraphicsAdapter = {};
    GraphicsAdapter.Error = CClassicI18n::s_Instance.Translate(u"Could not find DirectX9");
}
