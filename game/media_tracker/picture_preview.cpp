/*
 * Lays a picture and a blinking line of help text over the camera's image, and turns the user's
 * next key press into a yes or a no. The coroutine creates the overlay, then in each round fits it
 * to the viewport, waits one frame and reads that frame's input events, until one of them gives an
 * answer. The overlay is a local object of the coroutine, so its destructor takes the scene off
 * the camera however the coroutine ends.
 */
#include "game/media_tracker/picture_preview.h"

#include "control/label.h"
#include "control/style/style.h"
#include "core/commands/clock.h"
#include "game/application/translated.h"
#include "game/cameras/game_camera.h"
#include "game/clips/media_context.h"
#include "game/current_game.h"
#include "game/resources.h"
#include "hms/view/viewport.h"
#include "input/port.h"
#include "plug/file/bitmap.h"
#include "plug/font/font.h"
#include "scene/pocs/camera.h"
#include "scene/scene2d.h"
#include "scene/sector.h"

namespace {

// Shows a picture over that of the camera, as long as the object lives.
class CPictureOverlay {
public:
    CPictureOverlay(CSceneCamera& camera, CPlugBitmap& picture) : m_Camera(&camera), m_Scene(new CScene2d)
    {
        constexpr u32 kPriority = 5;
        m_Scene->OnCreate();
        m_Picture = AddLabel(1);
        m_Picture->Bitmap = &picture;
        // Both labels have the same x and y, so only the depth keeps the text and the picture
        // apart: 0.95 against 1.
        m_Text = AddLabel(0.95f);
        m_Text->SetText(Translated(u"Preview of screenshot HQ: press any key to save, Escape to cancel."));
        m_Text->Draw();
        camera.AddOverlay(*m_Scene, kPriority);
    }
    CPictureOverlay(const CPictureOverlay&) = delete;
    ~CPictureOverlay()
    {
        if (m_Camera) m_Camera->RemoveOverlay(*m_Scene);
    }

    // Makes the picture as large as the view allows, and keeps its proportions.
    void Update(const CHmsViewport& viewport) const
    {
        const SPlugImgLayout layout = m_Picture->Bitmap->Image ? m_Picture->Bitmap->Image->Layout() : SPlugImgLayout();
        const float own = layout.Height > 0 ? float(layout.Width) / float(layout.Height) : 1;
        const float ratio = own / viewport.GetAspect();
        // A size of 2 fills an axis. A 16:9 picture in a 4:3 view gives ratio = 1.78 / 1.33 =
        // 1.33, so the size is min(2.67, 2) = 2 by min(1.5, 2) = 1.5.
        m_Picture->SetSize({ std::min(2 * ratio, 2.f), std::min(2 / ratio, 2.f) });
        m_Picture->Draw();
        constexpr u32 kBlinkMs = 501;
        // The integer division numbers the intervals of 501 ms, and the text shows in the even
        // ones: 400 / 501 = 0 is visible, 600 / 501 = 1 is hidden.
        m_Text->SetIsVisible(MwGetTime(EMwClock::Computer) / kBlinkMs % 2 == 0);
    }

private:
    CMwNodRef<CControlLabel> AddLabel(float depth) const
    {
        const CMwNodRef<CControlStyle> style = new CControlStyle;
        if (const CGameResources* const resources = CurrentGame().Resources.Get())
            style->Font = resources->InterfaceFont;
        style->FontHeight = 0.06f;
        const auto label = CreateControl<CControlLabel>();
        label->SetStyle(style.Get());
        label->AlignHorizontal = EAlignHorizontal::HCenter;
        label->AlignVertical = EAlignVertical::VCenter;
        GmIso4 place;
        place.Transl.z = depth;
        m_Scene->AddObject(*label, { place });
        return label;
    }

    const CMwNodLink<CSceneCamera> m_Camera;
    const CMwNodRef<CScene2d> m_Scene;
    CMwNodRef<CControlLabel> m_Picture, m_Text;
};

enum class EAnswer { None, Save, Cancel };

EAnswer ReadKeys(const CInputPort& port)
{
    EAnswer answer = EAnswer::None;
    SInputEvent event;
    for (SInputEventIterator events = port.GetFrameEvents(); events.Next(&event);) {
        if (event.Input == Input("_Escape") && event.Value != 0) return EAnswer::Cancel;
        // Each pressed key sends _TextChar first, even Escape. So the loop goes on, because _Escape may follow.
        if (event.Input == Input("_TextChar")) answer = EAnswer::Save;
    }
    return answer;
}

} // namespace

// Takes both references by value, so that the coroutine's frame keeps the objects alive while it
// waits.
CMwRoutineOf<bool> PreviewPicture(CMwNodRef<CGameCtnMediaContext> context, CMwNodRef<CPlugBitmap> picture)
{
    const CGameCamera* const camera = context->Camera.Get();
    if (!picture || !camera || !camera->SceneCamera) co_return true;
    const CPictureOverlay overlay(*camera->SceneCamera, *picture);
    EAnswer answer = EAnswer::None;
    while (answer == EAnswer::None && context->InputPort && context->Viewport) {
        overlay.Update(*context->Viewport);
        co_await NextFrame();
        if (context->InputPort) answer = ReadKeys(*context->InputPort);
    }
    // The loop also ends with None, when the input port or the viewport goes away. That counts as
    // consent, like the case above with nothing to show.
    co_return answer != EAnswer::Cancel;
}
