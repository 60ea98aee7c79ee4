#pragma once

#include "core/commands/cmd.h"

// Lets a controller drive an object of a scene once a frame, while both are set. A camera also gets its lens from the
// controller, anything else only its place.
class CSceneMover : public CMwNod {
    MW_CLASS(CSceneMover, CMwNod)

    CSceneMover();
    ~CSceneMover() override;

    void SetObject(CSceneObject* object);
    void SetController(CSceneController* controller);

private:
    void Update();
    void StartOrStop();

    CMwNodRef<CSceneObject> Object;
    CMwNodRef<CSceneController> Controller;
    const CMwNodRef<CMwCmdFastCall> m_UpdateCmd;
};
