/*
 * Keeps a loading screen alive while a load blocks the normal frames. FollowLoading registers two
 * callbacks: reads from files move the bar, and a frequent call from the command buffer redraws
 * the viewport when a picture is due. The state decides what DrawIfDue does: pictures while
 * loading, a blinking label otherwise. Both callbacks are bound to the object, so Uninstall must
 * run before it ends, which the destructor sees to.
 */
#include "game/menus/load_progress.h"

#include "control/lookup.h"
#include "control/values/ui_range.h"
#include "core/commands/cmd_buffer_core.h"
#include "hms/view/viewport.h"
#include "plug/geometry/visuals/visual_2d.h"
#include "scene/scene2d.h"
#include "scene/sector.h"

// clang-format off
MW_CLASS_TABLE(CGameLoadProgress) = {
    .ClassId = 0x030EB000,
    .Factory = MwNew<CGameLoadProgress>,
    .Members = {
        NODE(Overlay, CScene2d, .Access = kRead),
    },
};
// clang-format on

CGameLoadProgress::CGameLoadProgress() = default;
CGameLoadProgress::~CGameLoadProgress() { Uninstall(); }

CControlContainer* CGameLoadProgress::GetCard() const { return m_Card.Get(); }
CControlBase* CGameLoadProgress::GetTipsFrame() const { return m_TipsFrame.Get(); }

// Overlay must be set before this call, because the lookup starts at its interface root.
void CGameLoadProgress::BindControls()
{
    m_Card = NodAs<CControlContainer>(Overlay ? Overlay->GetInterfaceRoot() : nullptr);
    m_Bar = FindNamed<CControlUiRange>(m_Card.Get(), "UiRangeLoadingProgress");
    m_PressKeyLabel = FindControlByName(m_Card.Get(), "LabelPressKey");
    m_TipsFrame = FindControlByName(m_Card.Get(), "FrameTips");
}

void CGameLoadProgress::Show()
{
    // The bar and the label are reset before the overlay appears, so that nothing from an earlier
    // load is seen.
    SetProgress(0);
    SetControlVisible(m_PressKeyLabel.Get(), false);
    if (!Overlay) return;
    Overlay->SetVisible(true);
    if (!Viewport) return;
    Viewport->RemoveOverlayZone(*Overlay->GetZone()); // the overlay may still be there from an earlier load
    Viewport->AddOverlayZone(*Overlay->GetZone(), 10);
    if (!Viewport->IsDrawing()) Viewport->Update();
}

void CGameLoadProgress::Hide()
{
    // Ends the timed pictures, but the callbacks stay installed until Uninstall.
    m_State = EState::Idle;
    if (!Overlay) return;
    Overlay->SetVisible(false);
    if (Viewport) Viewport->RemoveOverlayZone(*Overlay->GetZone());
}

void CGameLoadProgress::FollowLoading(u64 expectedBytes)
{
    // May be called again for a further load: the state and the expected size change, while
    // Install adds nothing twice.
    m_State = EState::Loading;
    m_ExpectedBytes = expectedBytes;
    Install();
}

void CGameLoadProgress::EndLoading()
{
    // Without a load to follow, the bar keeps its value.
    if (m_State != EState::Loading) return;
    m_State = EState::Loaded;
    SetProgress(1);
}

void CGameLoadProgress::Install()
{
    constexpr u32 kStep = 1 << 20;
    if (std::exchange(m_AreCallbacksInstalled, true)) return;
    if (CMwCmdBufferCore* core = CMwCmdBufferCore::s_Instance)
        core->AddHighFreqFastCall(MwBind<&CGameLoadProgress::DrawIfDueNow>(*this));
    CSystemFile::SetReadCallback(this, kStep);
}

void CGameLoadProgress::Uninstall()
{
    if (!std::exchange(m_AreCallbacksInstalled, false)) return;
    if (CMwCmdBufferCore* core = CMwCmdBufferCore::s_Instance)
        core->RemoveHighFreqFastCall(MwBind<&CGameLoadProgress::DrawIfDueNow>(*this));
    CSystemFile::RemoveReadCallback(*this);
}

void CGameLoadProgress::SetProgress(float progress)
{
    if (m_Bar) m_Bar->SetRatio(progress);
}

void CGameLoadProgress::OnFileRead(u64 total)
{
    // A total at or above the expected size gives 1, which also keeps an expected size of 0 out of
    // the division. 250,000 of 1,000,000 bytes give 0.25.
    SetProgress(total < m_ExpectedBytes ? float(double(total) / double(m_ExpectedBytes)) : 1);
}

bool CGameLoadProgress::OnInputEvent(const SInputValue& event)
{
    // Only the first child of the card gets the event. The reference keeps it alive while it
    // handles the event.
    const CMwNodRef<CControlBase> first = m_Card && !m_Card->GetChilds().empty() ? m_Card->GetChilds()[0] : nullptr;
    return first && first->OnInputEvent(event);
}

// Drawing.

// Draws the next picture if it is due. The time to the picture after that counts from the end of the drawing, so that
// loading goes on between slow pictures.
void CGameLoadProgress::DrawIfDueNow()
{
    const CMwTimer& timer = CMwCmdBufferCore::s_Instance->Timer;
    if (DrawIfDue(timer.GetClockTimeMs())) s_LastDrawMs = timer.GetClockTimeMs();
}

bool CGameLoadProgress::DrawIfDue(u32 nowMs)
{
    constexpr u32 kDrawMs = 50, kBlinkMs = 500;
    if (Viewport && Viewport->IsDrawing()) return false;
    if (m_State == EState::Loading) {
        // The unsigned difference stays right when the clock wraps: from 0xFFFFFFF0 to 0x22 it is
        // 50, so a picture is due.
        if (nowMs - s_LastDrawMs < kDrawMs) return false;
        // DrawIfDueNow replaces this with the time after the drawing.
        s_LastDrawMs = nowMs;
        Draw(nowMs);
        return true;
    }
    if (!m_PressKeyLabel) return false;
    // The last loading picture may have left the bar half faded.
    SetBarColor(1);
    if (nowMs - s_LastBlinkMs <= kBlinkMs) return false;
    s_LastBlinkMs = nowMs;
    m_PressKeyLabel->SetIsVisible(!m_PressKeyLabel->GetIsVisible());
    return false;
}

// The bar fades to half in each second and then shines fully again, so that it looks alive.
void CGameLoadProgress::Draw(u32 nowMs)
{
    RefreshControl(m_Bar.Get());
    // Alpha is 1 at 0 ms, 0.75 at 500 ms and almost 0.5 at 999 ms.
    SetBarColor(1 - 0.5f * float(nowMs % 1000) / 1000);
    if (!Viewport || !Overlay) return;
    SHmsLayerSet layers;
    // The pushed set holds this overlay alone, so a menu in the same viewport is left out of the
    // picture.
    layers.Overlays.emplace_back(Overlay->GetZone());
    Viewport->PushLayerSet(layers);
    Viewport->Update();
    Viewport->PopLayerSet(layers);
}

void CGameLoadProgress::SetBarColor(float alpha)
{
    CPlugTree* const bar = m_Bar ? m_Bar->GetDisplayTree() : nullptr;
    if (!bar) return;
    const GmVec4 color{ 1, 1, 1, alpha };
    for (const CPlugTree* tree : bar->GetHierarchy()) {
        CPlugVisual* const visual = tree->Visual.Get();
        if (!visual) continue;
        if (auto* const flat = NodAs<CPlugVisual2D>(visual))
            for (SPlugVertex2D& vertex : flat->GetVertexArray()) vertex.Color = color;
        else if (auto* const mesh = NodAs<CPlugVisual3D>(visual))
            mesh->FillVertexColor(color);
        visual->MarkChanged();
    }
}
