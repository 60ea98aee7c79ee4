#pragma once

#include "control/panels/form.h"
#include "core/ref_buffer.h"

// A form that brings styles along. Those that its style sheet knows by their ids are taken from there.
class CControlUiElement : public CControlForm {
    MW_CLASS(CControlUiElement, CControlForm)

    void OnCreate() override;
    void OnAddedToScene() override;

private:
    CMwNodRef<CMwRefBuffer> Resources;
};
