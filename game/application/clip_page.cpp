/*
 * Puts a page into a 2D scene and ties its life to a handle that the caller holds. The page draws
 * into a frame that is added to the scene, and a command updates it at the update moment of the
 * frame. Releasing the last copy of the handle stops the command and takes the frame out again.
 */
#include "game/application/clip_page.h"

#include "control/style/style_sheet.h"
#include "core/commands/frame_moments.h"
#include "game/current_game.h"
#include "game/drovalink/page_container.h"
#include "game/drovalink/script_handler.h"
#include "game/resources.h"
#include "input/engine.h"
#include "scene/scene2d.h"
#include "scene/sector.h"

namespace {

// The command is bound to `m_Page` inside this very object, which is why the object cannot be
// copied.
class CPageOverClip {
public:
    CPageOverClip(SGameDrovalinkPageParams params, const CFastStringInt& url, CScene2d& scene)
        : m_Page(std::move(params), *m_Frame),
          m_Command(new CMwCmdFastCall(MwBind<&SGameDrovalinkPageContainer::Update>(m_Page)))
    {
        scene.AddObject(*m_Frame);
        m_Page.Load(url);
        m_Command->SelectBuffer(kMomentUpdate);
        m_Command->Start();
    }
    CPageOverClip(const CPageOverClip&) = delete;
    ~CPageOverClip()
    {
        // Stopped first, so that no update can reach the page while it is being destroyed.
        m_Command->Stop();
        // The frame may have left the scene before the handle is released.
        if (m_Frame->Scene) m_Frame->RemoveFromScene();
    }

private:
    // The order of these members matters. The page is built on the frame and the command on the
    // page, and they are destroyed in reverse.
    const CMwNodRef<CControlFrame> m_Frame = CreateControl<CControlFrame>();
    SGameDrovalinkPageContainer m_Page;
    const CMwNodRef<CMwCmdFastCall> m_Command;
};

} // namespace

std::shared_ptr<void> ShowPageOverClip(const CFastStringInt& url, CScene2d& scene)
{
    SGameDrovalinkHost* const host = SGameDrovalinkHost::s_Current;
    if (!host) return nullptr;
    CGameResources* const resources = CurrentGame().Resources.Get();
    CMwNodRef<CGameDrovalinkScriptHandler> handler = host->InGameHandler.Get();
    // Without a handler from the running game, the page gets one of its own.
    if (!handler) handler = new CGameDrovalinkScriptHandler;
    SGameDrovalinkPageParams params{ .StyleSheet = resources ? resources->StyleSheetFid.GetOrLoad() : nullptr,
                                     .Host = host,
                                     .InputPort = CInputEngine::GetPort(),
                                     .ScriptHandler = handler,
                                     .HttpContext = kPageInGame };
    // A `shared_ptr<void>` still remembers how to destroy the real type, so `~CPageOverClip` runs
    // although callers cannot name the class.
    return std::make_shared<CPageOverClip>(std::move(params), url, scene);
}
