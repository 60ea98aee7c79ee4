/*
 * Runs the life of an application. The constructor makes it the newest one and registers its calls
 * for the frames, Start turns on simulation, sounds, links and overlay, and Shutdown ends them
 * again. Viewport, ports and Resources have to be set before Start, which reads them. SOverlayHost
 * passes requests of dialogs and overlay on to the application, and SFormerState keeps what has to
 * be restored. Several applications can exist at once, so the destructors compare with s_Newest
 * before they stop the simulation or clear the shared settings.
 */
#include "game/application/app.h"

#include "audio/port.h"
#include "control/container.h"
#include "core/chunk_rows.h"
#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "game/application/input_routing.h"
#include "game/application/links.h"
#include "game/application/menu_sounds.h"
#include "game/application/page_host.h"
#include "game/application/translated.h"
#include "game/drovalink/links.h"
#include "game/hud/overlay/script_buddies.h"
#include "game/menus/dialogs.h"
#include "game/menus/load_progress.h"
#include "game/menus/menu.h"
#include "game/menus/system_overlay.h"
#include "game/online/master_server.h"
#include "game/resources.h"
#include "hms/lightmap/light_map.h"
#include "hms/view/viewport.h"
#include "input/port.h"
#include "net/chat/xmpp.h"
#include "plug/engine.h"
#include "plug/file/bitmap.h"
#include "plug/sound/audio_balance.h"
#include "scene/engine.h"
#include "scene/pocs/picker_manager.h"
#include "scene/scene2d.h"
#include "scene/sector.h"
#include "system/config/config.h"
#include "system/fid_nod_ref.h"
#include "system/packed_date_time.h"
#include "system/packs/pack_manager.h"

// clang-format off
#define BY_PATH(name, method, ...) ROW(name, EMwParam::Proc, .Access = kWrite, .Call = CallOf<&Self::method>(&Self::method), \
    .ArgNames = {__VA_ARGS__})
// For an action whose name differs from that of its method. An action passes no arguments, so
// OpenMessenger, for example, runs OpenMessengerWithoutReceiver.
#define ACTION_BY(name, method) ROW(name, EMwParam::Action, .Access = kWrite, .Call = ActionOf<&Self::method>(&Self::method))
// Stands for N texts in a chunk whose values are no longer used. They are read into a temporary
// and dropped, which still moves the archive to the right position for what follows.
template <size_t N> using OldTexts = std::array<CFastString, N>;

// The chunk lists must keep their types and order, because files on disk depend on them. Chunk
// 0x00B is still saved, with empty values: six texts, a number, two texts and two flags of 4 bytes
// each make 11 * 4 = 44 bytes. The old chunks marked kReadOnly are accepted from files but not
// written.
MW_CLASS_TABLE(CGameApp) = {
    .ClassId = 0x03005000,
    .Factory = NewUnlessOneRuns<CGameApp>,
    .Members = {
        ACTION(Start),
        ACTION(TerminateGame),
        NODE(Viewport, CHmsViewport, .Access = kRead),
        NODE(AudioPort, CAudioPort, .Access = kRead),
        NODE(InputPort, CInputPort, .Access = kRead),
        NODE(BasicDialogs, CGameDialogs, .Access = kRead),
        NODE(SystemOverlay, CGameSystemOverlay, .Access = kRead),
        NODE(ActiveMenus, CGameMenu, .Access = kRead),
        BY_PATH(ShowMenu, ShowMenuWithSound, "Menu"),
        BY_PATH(HideMenu, HideMenuWithSound, "Menu"),
        ACTION_BY(OpenMessenger, OpenMessengerWithoutReceiver),
        ACTION(OnGraphicSettings),
        ACTION_BY(UpdatePacksAvailabilityAndUse, UpdatePacksAvailabilityAndUseNow),
        VALUE(CFastString, OSUTCDate, .Access = kRead, GET(GetOSUTCDate)),
        VALUE(CFastString, OSLocalDate, .Access = kRead, GET(GetOSLocalDate)),
        VALUE(CFastString, OSUTCTime, .Access = kRead, GET(GetOSUTCTime)),
        VALUE(CFastString, OSLocalTime, .Access = kRead, GET(GetOSLocalTime)),
        NODE(LoadProgress, CGameLoadProgress, .Access = kRead),
        VALUE(CFastString, CmdLineUrlMptp, GET(GetCmdLineUrl), SET(SetCmdLineUrl)),
        FIELD(BenchLoadingFolderName),
        NODE(ScriptHandlerAppMainLoop, CGameDrovalinkScriptHandler, .Access = kRead),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.BasicDialogs->Dialogs)},
        {0x001, kReadOnly | kSkippable, STORES(OldTexts<3>())},
        {0x002, kReadOnly, RUNS(
            auto overlay = ReadField<CMwNodRef<CScene2d>>(archive);
            if (it.LoadProgress) it.LoadProgress->Overlay = overlay)},
        {0x003, kReadOnly | kSkippable, STORES(OldTexts<4>())},
        {0x004, kReadOnly | kSkippable, STORES(OldTexts<5>())},
        {0x005, kReadOnly | kSkippable, STORES(OldTexts<5>(), bool())},
        {0x006, kReadOnly, STORES(it.SystemOverlay->Overlay)},
        {0x007, kReadOnly, STORES(u32(), OldNod())},
        {0x008, kReadOnly | kSkippable, STORES(OldTexts<6>(), u32(), CFastString(), bool())},
        {0x009, kReadOnly | kSkippable, STORES(OldTexts<6>(), u32(), CFastString(), bool(), bool())},
        {0x00A, kReadOnly},
        {0x00B, kSaved | kSkippable, STORES(OldTexts<6>(), u32(), OldTexts<2>(), bool(), bool())},
        {0x00C, kReadOnly | kSkippable, STORES(FidNodRef<CMwNod>(), FidNodRef<CMwNod>())},
        {0x00D, kSavedExceptR},
    },
};
// clang-format on

// Gives the dialogs and the system overlay access to the application.
struct CGameApp::SOverlayHost final : SGameMenuContext, SGameOverlayHost {
    // Reads App.Xmpp, so the application has to create Xmpp before its overlay host. The order of
    // the members in CGameApp ensures this.
    explicit SOverlayHost(CGameApp& app) : App(app), Buddies(new CGameScriptBuddiesManager(*app.Xmpp)) {}

    // A `mode` other than 0 plays the menu sound.
    void ShowMenu(CGameMenu& menu, u32 mode) override { App.ShowMenu(&menu, mode != 0); }
    void HideMenu(CGameMenu& menu, u32 mode) override { App.HideMenu(&menu, mode != 0); }

    CMwNod* GetNod() override { return &App; }
    CHmsViewport* GetViewport() override { return App.Viewport.Get(); }
    bool IsSystemDialogShown() const override
    {
        // Looks through the whole stack, because a system dialog may lie under another menu.
        return std::ranges::any_of(App.ActiveMenus, [](const CMwNodRef<CGameMenu>& menu) {
            return menu->MenuOrder == CGameMenu::EMenuOrder::SystemDialog;
        });
    }
    bool IsBasicDialogShown() const override { return App.BasicDialogs->IsDialogShown(); }
    bool HasMessenger() const override { return App.IsMessengerAvailable(); }
    bool IsCurrencyAvailable() const override { return App.IsCurrencyAvailable(); }
    bool IsKeyDown(u32 key) const override { return App.InputPort && App.InputPort->IsKeyDown(key); }
    CFastStringInt GetPluginUrl() const override
    {
        const CGameMasterServer* const server = App.Game.MasterServer.Get();
        // A plugin only runs while the player is signed in. Before that, the plugin's address may come from an answer
        // that was sent without encryption, and may be forged. The script of a forged plugin could send messages in the
        // player's name.
        const bool isTrusted = server && server->IsConnected && App.Game.Profile;
        // `server` is not null here if the condition above holds. Without an entry, the address is
        // empty.
        const SGameNamedValue* const plugin = isTrusted ? server->FindLinkEntry("Vuzavazor") : nullptr;
        return plugin ? FromUtf8(plugin->Text) : CFastStringInt();
    }
    // Forms a pair with EndPluginUpdate: the first brings the buddies up to the current time, the
    // second ends their frame.
    bool BeginPluginUpdate() override
    {
        Buddies->Update(MwGetTime(EMwClock::Computer));
        return true;
    }
    void EndPluginUpdate() override { Buddies->EndFrame(); }
    CGameScriptBuddiesManager* GetBuddies() const override { return Buddies.Get(); }
    std::unique_ptr<SGameOverlayPage> CreatePage(EPage page, CControlContainer& frame) override
    {
        // The input port may be null here, because an application also works without ports.
        return CreateOverlayPage(App.InputPort.Get(), page, frame);
    }

    CGameApp& App;
    const CMwNodRef<CGameScriptBuddiesManager> Buddies;
};

// Starts the simulation, and sets the viewport's picker and the audio balance, for as long as the application runs. The
// destructor restores what was there before, but does not stop the simulation if a newer application uses it.
struct CGameApp::SFormerState {
    // Reads Viewport, AudioPort and Resources once. Devices that are set after Start are not
    // covered by what is changed and restored here.
    explicit SFormerState(CGameApp& app)
        : App(app), Viewport(app.Viewport),
          Balance(app.AudioPort.Get(), app.Resources ? app.Resources->AudioBalance_Base.Get() : nullptr)
    {
        // Both flags are stored before StartSimulation, so that the destructor gets the values
        // from before the start and not those set here.
        if (CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance) {
            IsEnabled = std::exchange(core->IsEnabled, true);
            IsSimulationEnabled = core->IsSimulationEnabled;
            core->StartSimulation(true);
            core->IsSimulationEnabled = true;
        }
        // The viewport writes into the scene's picker from now on, and not into its own, because the scene's picker
        // tells controls what is under the pointer.
        CScenePickerManager* const picker = CSceneEngine::FindPickerManager();
        // Without a viewport or a scene picker nothing is exchanged. Picker then stays null, and
        // the destructor leaves the viewport as it is.
        if (Viewport && picker) Picker = std::exchange(Viewport->Picker, picker->Picker);
    }
    SFormerState(const SFormerState&) = delete;
    ~SFormerState()
    {
        if (Viewport && Picker) Viewport->Picker = Picker;
        CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance;
        // Returns early if, for example, A was started, B was created later, and A now ends:
        // s_Newest is B. If s_Newest is null or A itself, the simulation goes back to its former
        // state. Balance is a member, so it is released after this body in both cases.
        if (!core || (s_Newest && s_Newest != &App)) return; // a newer application still needs the simulation
        core->IsSimulationEnabled = IsSimulationEnabled;
        // A simulation that was already enabled before the start goes on running.
        if (!IsSimulationEnabled) core->StopSimulation();
        core->IsEnabled = IsEnabled;
    }

    const CGameApp& App;
    const CMwNodLink<CHmsViewport> Viewport;
    const CScopedAudioBalance Balance;
    // Holds a reference, so that the former picker survives while the viewport uses another one.
    CMwNodRef<CHmsPicker> Picker;
    bool IsEnabled = false, IsSimulationEnabled = false;
};

// m_OverlayHost is declared last but one in the class and so is created after Xmpp, which its
// constructor needs. The application counts as the newest from here on, even before Start.
CGameApp::CGameApp()
    : BasicDialogs(new CGameDialogs), SystemOverlay(new CGameSystemOverlay), Xmpp(new CNetXmpp),
      InputRouting(new CGameInputRouting(*this)), LinkHandler(new CGameLinkHandler(*this)),
      Sounds(new CGameMenuSounds(*this)), m_OverlayHost(new SOverlayHost(*this))
{
    s_Newest = this;
    Game.MakeCurrent();
    Game.IsDedicatedServer = CPlugEngine::s_IsDedicatedServer;
    Game.Dialogs = BasicDialogs.Get();
    BasicDialogs->MenuContext = m_OverlayHost.get();
    // These calls are registered once for the life of the application. Start and Shutdown switch
    // them on and off with EnableCommands and DisableCommands, so a restart does not add them
    // twice.
    AddFastCall(MwBind<&CGameInputRouting::Update>(*InputRouting), kMomentInputRouting);
    AddFastCall(MwBind<&CGameLinkHandler::Update>(*LinkHandler), kMomentInputRouting);
    AddFastCall(MwBind<&CGameInputRouting::UpdatePicking>(*InputRouting), kMomentUpdate);
    AddFastCall(MwBind<&CGameApp::UpdateSystemOverlay>(*this), kMomentUpdate);
}

CGameApp::~CGameApp()
{
    // The parts of derived classes are already destroyed at this point, so just the base version
    // can run. After an earlier Shutdown it has little left to do, because m_StateBeforeStart is
    // null.
    CGameApp::Shutdown();
    // Others may hold a reference to the dialogs and keep them longer than the application. Their
    // pointer to m_OverlayHost would then dangle.
    BasicDialogs->MenuContext = nullptr;
    if (AudioPort) AudioPort->DestroyOneShotSounds(true);
    // Resets the values that all applications share, unless a newer application uses them now.
    if (s_Newest == this) s_Newest = nullptr;
    // s_Newest can now only be another application. The shared settings stay if they belong to a
    // different Config, or if that newer application has the same Config.
    if (!Config || CSystemConfig::s_Instance != Config.Get() || (s_Newest && s_Newest->Config == Config)) return;
    CSystemConfig::s_Instance = nullptr;
    CHmsLightMap::s_Display = nullptr;
}

void CGameApp::Start()
{
    // A second call without a Shutdown between does nothing. It would otherwise store the state of
    // the running application as the former one.
    if (m_StateBeforeStart) return;
    m_StateBeforeStart = std::make_unique<SFormerState>(*this);
    if (Resources) {
        Game.DefaultAvatar = Resources->DefaultAvatarBitmapFid.GetOrLoad();
        Resources->CreateAudioSounds();
    }
    InputRouting->Start();
    LinkHandler->Start();
    SystemOverlay->Init(*m_OverlayHost);
    // Without a command buffer, the connection is not started. Shutdown calls Stop nevertheless.
    if (CMwCmdBufferCore::s_Instance) Xmpp->Start();
    // Comes last, so that the calls registered in the constructor find everything started.
    EnableCommands();
}

void CGameApp::Shutdown()
{
    // HideMenu takes menus out of ActiveMenus, so the loop goes over a copy, whose references also
    // keep the menus alive. This happens even if the application was not started, because menus
    // can be shown before.
    for (const CMwNodRef<CGameMenu>& menu : CFastBuffer(ActiveMenus)) HideMenu(menu.Get(), false);
    if (!m_StateBeforeStart) return;
    // Comes before the parts below are stopped, so that no call of a frame meets a half-stopped
    // application.
    DisableCommands();
    // The buddies work with Xmpp and therefore end before it.
    m_OverlayHost->Buddies->Shutdown();
    Xmpp->Stop();
    SystemOverlay->Shutdown();
    LinkHandler->Stop();
    InputRouting->Stop();
    Sounds->StopMenuMusic();
    if (Resources) Resources->DestroyAudioSounds();
    Game.DefaultAvatar = {};
    Game.PlaceholderMusic = {};
    // Runs the destructor of SFormerState, which restores picker, audio balance and simulation.
    // From here on IsStarted returns false, and Start can run again.
    m_StateBeforeStart = nullptr;
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    // The pack manager is shared. An older application that ends must not remove the requests of a
    // newer one.
    if (!packs || s_Newest != this) return;
    packs->RemoveAllRequests();
    UpdatePacksAvailabilityAndUse(true);
}

// Returns the tool tip of the control under the pointer, or else that of the nearest control around it that has one.
static CFastStringInt GetPointedToolTip(const CGameInputRouting& input)
{
    // If the object under the pointer is not a control, or there is none, the result is empty. A
    // label without a tool tip inside a button with the tool tip "Save" gives the translated
    // "Save".
    const auto* control = NodAs<CControlBase>(input.GetPointedControl());
    while (control && control->ToolTip.empty()) control = control->GetParent();
    return control ? Translated(control->ToolTip) : CFastStringInt();
}

void CGameApp::UpdateSystemOverlay()
{
    // The address of a link goes before the tool tip of a control. It is assigned in each update,
    // even when empty, so that an old text disappears once the pointer has moved on.
    SystemOverlay->ToolTip = LinkHandler->PointedAddress;
    // Editors, which are open without menus, show the tool tips of their buttons themselves.
    if (SystemOverlay->ToolTip.empty() && GetTopMenu()) SystemOverlay->ToolTip = GetPointedToolTip(*InputRouting);
    SystemOverlay->Update(MwGetTime(EMwClock::Computer));
}

void CGameApp::UpdatePacksAvailabilityAndUse(bool releaseUnused)
{
    if (CSystemPackManager* const packs = CSystemPackManager::s_Instance) packs->UpdateRequests(releaseUnused);
}

void CGameApp::ResolveLink(const SUrlLinkInfo& clicked, SUrlLinkInfo* link) { *link = DrovalinkResolveLink(clicked); }
const CFastString& CGameApp::GetCmdLineUrl() const { return LinkHandler->GetCmdLineUrl(); }
void CGameApp::SetCmdLineUrl(const CFastString& link) { LinkHandler->SetCmdLineUrl(link); }

// The date and time of the computer, as texts.

static SPackedDateTime GetUtcNow()
{
    SPackedDateTime now;
    SetPackedTimeUtcNow(now);
    return now;
}
static SPackedDateTime GetLocalNow()
{
    SPackedDateTime now;
    SetPackedTimeLocalNow(now);
    return now;
}
// Despite their names, the two dates also contain the time of day, 19 characters in all.
CFastString CGameApp::GetOSUTCDate() const { return FormatPackedTimeYmdHms(GetUtcNow(), false); }
CFastString CGameApp::GetOSLocalDate() const { return FormatPackedTimeYmdHms(GetLocalNow(), false); }
CFastString CGameApp::GetOSUTCTime() const { return FormatPackedTimeHmsSeparated(GetUtcNow(), ":"); }
CFastString CGameApp::GetOSLocalTime() const { return FormatPackedTimeHmsSeparated(GetLocalNow(), ":"); }
