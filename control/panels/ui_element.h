#pragma once

#include "control/panels/form.h"
#include "core/ref_buffer.h"

// A form with a list of resources, such as styles. When the form comes into a scene, it replaces each style in the list
// by the style with the same id in the style sheet, if there is one.
class CControlUiElement : public CControlForm {
    MW_CLASS(CControlUiElement, CControlForm)

    void OnCreate() override;
    void OnAddedToScene() override;

private:
    CMwNodRef<CMwRefBuffer> Resources;
};
