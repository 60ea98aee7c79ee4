/*
 * Runs a controller once a frame and applies its answer to an object. The setters start the update
 * command once both are set and stop it when either is missing, so Update can use both without
 * checking them.
 */
#include "scene/pocs/mover.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "scene/pocs/camera.h"
#include "scene/pocs/controller.h"

MW_CLASS_TABLE(CSceneMover) = {
    .ClassId = 0x0A085000,
    .Factory = MwNew<CSceneMover>,
    .Members = {
        NODE(Object, CSceneObject, SET(SetObject)),
        NODE(Controller, CSceneController, SET(SetController)),
    },
};

CSceneMover::CSceneMover() : m_UpdateCmd(new CMwCmdFastCall(MwBind<&CSceneMover::Update>(*this)))
{
    m_UpdateCmd->SelectBuffer(kMomentUpdate);
}

// The command is bound to this object and must not run after it is gone.
CSceneMover::~CSceneMover() { m_UpdateCmd->Stop(); }

void CSceneMover::SetObject(CSceneObject* object)
{
    Object = object;
    StartOrStop();
}

void CSceneMover::SetController(CSceneController* controller)
{
    Controller = controller;
    StartOrStop();
}

void CSceneMover::StartOrStop()
{
    if (Object && Controller)
        m_UpdateCmd->Start();
    else
        m_UpdateCmd->Stop();
}

void CSceneMover::Update()
{
    const CMwNodRef<CSceneObject> object = Object; // held, because the controller may release the object and itself
    const CMwNodRef<CSceneController> controller = Controller;
    const CMwTimer& timer = CMwCmdBufferCore::s_Instance->Timer;
    controller->Update(timer.NowMs, timer.StepSeconds);
    // Values for controllers that fill in only part of the description. Those they leave alone
    // reach the camera as they are here, such as a field of view of 90.
    SHmsCameraDesc desc{ .Fov = 90, .DofFocusZ = 10, .DofLensSize = 0.02f };
    controller->GetCameraDesc(&desc);
    if (auto* const camera = NodAs<CSceneCamera>(object.Get()))
        camera->SetFromCameraDesc(desc, {}, false);
    else
        object->SetLocation(desc.Location, nullptr);
}
