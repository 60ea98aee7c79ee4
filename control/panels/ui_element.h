#pragma once

#include "control/panels/form.h"
#include "core/ref_buffer.h"

// A form with a list of resources, such as styles. When it comes into a scene, the style sheet replaces the styles
// whose ids it knows.
class CControlUiElement : public CControlForm {
    MW_CLASS(CControlUiElement, CControlForm)

    void OnCreate() override;
    void OnAddedToScene() override;

private:
    CMwNodRef<CMwRefBuffer> Resources;
};
