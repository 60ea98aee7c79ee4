/*
 * Runs the painter from Start to Stop and exposes it to the menus through the class table. Start
 * builds a scene and a session and keeps them once everything has worked; SetUpSession then fills
 * the session and starts two commands that run in each frame. UpdateCamera moves the scene first,
 * and Update then shows or paints the tool at the pointer, using the key states that the input
 * methods keep. Stop takes this down in reverse and stores colours and time in the profile. The
 * members that need a session are null or idle without one.
 */
#include "game/asset_editors/painter/painter.h"

#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/asset_editors/painter/session.h"
#include "game/cameras/orbital_camera.h"
#include "game/current_game.h"
#include "game/map/catalog/article.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/menu.h"
#include "game/mobils/skinned_mobils.h"
#include "game/profile/chunks/game_stats.h"
#include "game/profile/chunks/interface_settings.h"
#include "game/profile/profile.h"
#include "game/resources.h"
#include "hms/view/viewport.h"
#include "plug/shading/shader.h"
#include "plug/skin/game_skin.h"

// clang-format off
#define MODE(name) VALUE(bool, Button##name##ModeEnabled, GET(IsMode<EPaintMode::name>), SET(SelectMode<EPaintMode::name>))
// The slot is a template argument, so each button gets a method of its own and needs no parameter
// to tell which colour was clicked.
#define CUSTOM_COLOR(slot) ROW(OnButtonCustomColor##slot##Clicked, EMwParam::Action, .Access = kWrite, \
    .Call = ActionOf<&Self::OnCustomColorClicked<slot>>(&Self::OnCustomColorClicked<slot>))

// Entries with SET go through a method, so that a change from a menu has the same effects as one
// from code. Entries that read from the session give null while the painter is stopped.
MW_CLASS_TABLE(CGameCtnPainter) = {
    .ClassId = 0x030B8000,
    .Factory = MwNew<CGameCtnPainter>,
    .Members = {
        VALUE(EPaintMode, PainterMode, GET(GetPainterMode), SET(SetPainterModeUpToLayer)),
        VALUE(CSceneMobil*, PlayerMobil, .Access = kRead, GET(GetPlayerMobil)),
        VALUE(CGameControlCameraOrbital3d*, ControlCameraOrbital3d, .Access = kRead, GET(GetCamera)),
        FIELD_AS(PaintColor, m_Tool.Color),
        VALUE(CPlugShader*, PaintSolidShader, GET(GetPaintSolidShader), SET(SetPaintSolidShader)),
        VALUE(CPlugSolid*, PaintSolid, .Access = kRead, GET(GetPaintSolid)),
        VALUE(CPlugBitmap*, IconSkinBitmap, .Access = kRead, GET(GetIconSkinBitmap)),
        VALUE(float, Scale, .Min = 0, .Max = 1, GET(GetScaleNormalized), SET(SetScaleNormalized)),
        FIELD_AS(Angle, m_Tool.Angle, .Min = -3, .Max = 3),
        FIELD_AS(Shininess, m_Tool.Shininess, .Min = 0, .Max = 1, SET(SetShininess)),
        FIELD_AS(Transparency, m_Tool.Opacity, .Min = 0, .Max = 1),
        MODE(Fill),
        MODE(Brush),
        MODE(Sticker),
        MODE(Layer),
        MODE(Team),
        FIELD_AS(ButtonStickerModeSelected, m_ClickPicksUpSticker, SET(ToggleStickerPickUp)),
        FIELD_AS(ButtonInvertXAxisSelected, m_Tool.IsImageMirrored, SET(ToggleImageMirroring)),
        FIELD_AS(ButtonPaintSymModeSelected, m_Tool.IsSymmetric, SET(ToggleSymmetry)),
        FIELD_AS(ButtonColorPickerModeSelected, m_IsPickingColor, SET(TogglePicker)),
        ACTION(OnOkInHelpFrame),
        ACTION(OnButtonCurrentColorClicked),
        CUSTOM_COLOR(0),
        CUSTOM_COLOR(1),
        CUSTOM_COLOR(2),
        CUSTOM_COLOR(3),
        CUSTOM_COLOR(4),
        ACTION(HasToAlignSticker),
        ACTION(ImageQuarterRotLeft),
        ACTION(ImageQuarterRotRight),
        ACTION(EngageColorChooserMode),
        ACTION(Undo),
        ACTION(Redo),
        ACTION(SaveSkin),
        ACTION(SaveSkinAs),
        ACTION(SaveSkinAs_OnOk),
        ACTION(ReloadSkin),
        ACTION(WantHelpDialog),
        VALUE(bool, ButtonPaintWithTextEnabled, GET(GetIsImageText), SET(CreateTextBitmap)),
        FIELD(TextToCreateBitmap),
        VALUE(CPlugBitmap*, BitmapText, .Access = kRead, GET(GetBitmapText)),
    },
};
// clang-format on

CGameCtnPainter::CGameCtnPainter() = default;
// The commands and the device's callback are bound to this object, so a running session has to end
// before the object goes.
CGameCtnPainter::~CGameCtnPainter() { Stop(); }

CSceneMobil* CGameCtnPainter::GetPlayerMobil() const { return m_Session ? m_Session->Scene->Mobil.Get() : nullptr; }
CGameControlCameraOrbital3d* CGameCtnPainter::GetCamera() const
{
    return m_Session ? m_Session->Scene->Orbit.Get() : nullptr;
}
CPlugShader* CGameCtnPainter::GetPaintSolidShader() const
{
    return m_Session ? m_Session->Canvas.ToolImageShader.Get() : nullptr;
}
// Has no effect without a session. The next CPaintCanvas::Project draws with the new shader.
void CGameCtnPainter::SetPaintSolidShader(CPlugShader* shader)
{
    if (m_Session) m_Session->Canvas.ToolImageShader = shader;
}
CPlugSolid* CGameCtnPainter::GetPaintSolid() const
{
    return m_Session ? m_Session->Canvas.UnwrappedSolid.Get() : nullptr;
}
CPlugBitmap* CGameCtnPainter::GetIconSkinBitmap() const
{
    return m_Session ? m_Session->Icon.GetBitmap().Get() : nullptr;
}
CPlugBitmap* CGameCtnPainter::GetBitmapText() const { return m_Session ? m_Session->Text.GetBitmap().Get() : nullptr; }

// Starting and stopping.

bool CGameCtnPainter::Start(CGameCtnMenus& menus, CControlContainer& page, CGameCtnArticle& article,
                            CSystemPackDesc& skin)
{
    // A running session ends first, while m_Setting and m_Menus still belong to it. Stop needs
    // both to release the materials and to save the profile.
    Stop();
    m_Article = &article;
    m_Skin = &skin;
    CGameCtnApp* const app = menus.App.Get();
    const CGameResources* const resources = app ? app->Resources.Get() : nullptr;
    m_Setting = resources ? resources->PainterSetting : nullptr;
    CHmsViewport* const viewport = app ? app->Viewport.Get() : nullptr;
    auto* const device = dynamic_cast<CHmsPaintDevice*>(viewport);
    // Nothing has been built up to here, so there is nothing to undo. The viewport must also be a
    // paint device, which the cast above finds out.
    if (!m_Setting || !device || !article.GameSkin || !article.GameSkin->CanBePainted()) return false;
    if (!m_Setting->Camera) m_Setting->SetDefaultCameraSettings();
    auto scene = std::make_unique<CPaintScene>(*app, *device, *m_Setting, article);
    if (!scene->Load(article, skin)) return false;
    auto session = std::make_unique<SSession>(*this, std::move(scene), *viewport, *device);
    // Making the session has loaded materials through the setting. They are released here, because
    // Stop returns early while m_Session is null.
    if (!session->CreateSurfaces()) return m_Setting->ReleaseMaterials(), false;
    // From here on the painter counts as started. SetUpSession uses m_Session and m_Menus, so both
    // are set before it.
    m_Session = std::move(session);
    m_Menus = &menus;
    SetUpSession(page);
    return true;
}

void CGameCtnPainter::SetUpSession(CControlContainer& page)
{
    // The painter can be started several times, so what the last session left in the tool and the
    // flags is cleared.
    m_Tool = {};
    m_LastFill.reset();
    m_Image = new CPlugBitmap;
    m_IsModified = m_ClickPicksUpSticker = m_IsCtrlHeld = false;
    m_Wheel = EWheel::Zooms;
    TextToCreateBitmap = Translated(u"Enter Text");
    // The profile stores each colour as a vector, whose bits are taken over unchanged; Stop writes
    // them back the same way. Without a profile, the colours stay as they are.
    if (CGamePlayerProfile* const profile = CurrentGame().Profile.Get())
        for (size_t i = 0; i < m_CustomColors.size(); ++i)
            m_CustomColors[i] = std::bit_cast<GmColor>(profile->GetInterfaceSettings().PainterColors[i]);

    ReadSkinFile();
    m_Session->Surfaces.Load(*m_Session->Scene->OriginalTexture);
    m_Session->Screen = std::make_unique<CPaintScreen>(page, *this);
    m_Session->Screen->ShowSkin(m_Article->GameSkin->GetSkinName(m_Skin.Get()));
    LoadLibraries();
    SetUpImagesAndColors();
    ShowUndo();
    SetPainterMode(EPaintMode::Fill);
    // A skin that is a pack, such as the default one, begins in plain grey, because its colours would show through the
    // paint.
    if (CSystemFid* const file = m_Skin->GetFid(); file && IsPack(*file))
        m_Session->Canvas.Fill({ 0.66f, 0.66f, 0.7f }, m_Tool.Shininess);

    constexpr u32 kMomentPainting = 34; // after the cameras have moved
    // The camera moves first and the tool follows in the later moment, so that the tool meets the
    // view of the same frame. Both commands use m_Session without a check and therefore must not
    // outlive it.
    for (const auto& [call, moment] : { std::pair(MwBind<&CGameCtnPainter::UpdateCamera>(*this), u32(kMomentUpdate)),
                                        { MwBind<&CGameCtnPainter::Update>(*this), kMomentPainting } }) {
        m_Session->Commands.push_back(new CMwCmdFastCall(call));
        m_Session->Commands.back()->SelectBuffer(moment);
        m_Session->Commands.back()->Start();
    }
    m_Session->Device.OnRestored = { *this, &CGameCtnPainter::Restore };
    WatchedMenu = m_Menus->Menus.Get();
    s_Current = this;
    // Stop counts the time spent in the painter from here. A Start that fails never gets this far
    // and adds nothing.
    m_StartTime = MwGetTime(EMwClock::Computer);
}

// May be called at any time, even twice or before Start. Without a session, it does no more than
// abort a save.
void CGameCtnPainter::Stop()
{
    m_Saving.Abort();
    if (!m_Session) return;
    if (s_Current == this) s_Current = nullptr;
    // The commands stop before the session goes, because their next call would use it.
    for (const auto& command : m_Session->Commands) command->Stop();
    // This destroys the canvas, which gives the model its own texture back. The materials are
    // released afterwards, when the canvas no longer holds their shaders.
    m_Session = nullptr;
    m_Setting->ReleaseMaterials();
    m_Tool.SetMode(EPaintMode::None);
    m_Stickers = m_Stencils = m_Layers = m_Masks = {};

    CGameCtnApp* const app = m_Menus ? m_Menus->App.Get() : nullptr;
    // Removes looks that no object wears any more, such as that of a skin before it was changed and saved.
    if (app) app->MobilFactory->Looks.RemoveUnused();
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    if (!profile) return;
    // The clock counts milliseconds and the statistics count seconds: 90000 becomes 90.
    if (profile->GameStats)
        profile->GameStats->TotalTimeInEditSkin += (MwGetTime(EMwClock::Computer) - m_StartTime) / 1000;
    for (size_t i = 0; i < m_CustomColors.size(); ++i)
        profile->GetInterfaceSettings().PainterColors[i] = std::bit_cast<GmVec3>(m_CustomColors[i]);
    // Saved last, so that both the time and the colours are included.
    if (app) app->SaveCurrentProfile();
}

void CGameCtnPainter::Restore()
{
    // The call may come from the device or from the Alt key, and there may be no session at that
    // moment.
    if (!m_Session) return;
    m_Session->Surfaces.Restore();
    m_Session->Text.Restore();
    ShowUndo();
}

// Updates in each frame.

void CGameCtnPainter::UpdateCamera()
{
    m_Session->Scene->Update(MwGetTime(EMwClock::Computer), CMwCmdBufferCore::s_Instance->Timer.StepSeconds);
}

void CGameCtnPainter::Update()
{
    m_Session->Screen->ShowToolTip();
    // If the left button was released while a dialog got the events, m_IsStroking would still be
    // true, and UpdateTool would go on painting.
    DropReleasedKeys();
    // While a colour is being picked, the tool is not updated, so the brush does not paint either.
    if (m_IsPickingColor)
        PickColor();
    else
        UpdateTool();
}

// Shows what a brush or a sticker would paint where the pointer is. A brush goes on painting while the left button is
// held.
void CGameCtnPainter::UpdateTool()
{
    CPaintStrokes& strokes = m_Session->Strokes;
    const std::optional<CPaintStrokes::SHit> hit = strokes.FindHit();
    // Set before the brush is drawn below. If the pointer is not on the model, the magnification
    // of the last hit stays in force.
    if (hit && m_Tool.Mode == EPaintMode::Brush) m_Tool.SetMagnification(strokes.GetMagnification(*hit));
    // Takes away the preview of an earlier frame, which would otherwise stay on the model.
    if (IsPointerOverInterface() || !HasImage()) return m_Session->Surfaces.ShowWithoutTool();
    // UseToolAtPointer stores the undo step when the button goes down, and this goes on without
    // storing more, so a whole stroke is undone at once. A picked-up sticker needs no hit, but one
    // that is not picked up does. The false makes both stickers mere previews; the click paints
    // them.
    if (m_Tool.Mode == EPaintMode::Brush)
        strokes.PaintBrush(m_IsStroking);
    else if (strokes.IsStickerPickedUp())
        strokes.PaintPickedUpSticker(false);
    else if (hit)
        strokes.PaintSticker(*hit, false);
    else
        m_Session->Surfaces.ShowWithoutTool();
}
