#pragma once

#include "control/panels/form.h"
#include "core/ref_buffer.h"

// A form with styles of its own. Those whose ids are in its style sheet are replaced by the ones from there.
class CControlUiElement : public CControlForm {
    MW_CLASS(CControlUiElement, CControlForm)

    void OnCreate() override;
    void OnAddedToScene() override;

private:
    CMwNodRef<CMwRefBuffer> Resources;
};
