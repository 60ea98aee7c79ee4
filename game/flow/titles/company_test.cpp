// Players with a program and a folder each: one starts a server from the menus, the others find it.
#include "control/entry.h"
#include "core/scoped_value.h"
#include "core/text/encode.h"
#include "core/text/xml_tree.h"
#include "game/application/content/catalog.h"
#include "game/application/links.h"
#include "game/application/maps/load.h"
#include "game/application/menu_sounds.h"
#include "game/cameras/player_camera_set.h"
#include "game/cards/kinds/server.h"
#include "game/hud/hud3d.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/blocks/block_skin.h"
#include "game/map/collection_names.h"
#include "game/map/lists/map_info_cache.h"
#include "game/map/lists/replay_record_info.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map/object_files.h"
#include "game/map/object_info.h"
#include "game/map_editor/selection/selection.h"
#include "game/map_editor/tools/saved_macroblocks.h"
#include "game/menus/in_game/in_game_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/menus/system_overlay.h"
#include "game/players/input_source.h"
#include "game/players/team_profile.h"
#include "game/playground/interface.h"
#include "game/playground/podium.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/scene/stage/map_stage.h"
#include "game/session/drova_sphere_network.h"
#include "game/session/file_transfer.h"
#include "game/session/game_client.h"
#include "game/session/play/round_start.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/rounds/in_game_menu.h"
#include "game/session/rounds/pack_mask.h"
#include "game/session/title_module.h"
#include "game/session/tuning.h"
#include "net/remote/remote_control.h"
#include "net/socket/address.h"
#include "plug/anim/anim_file.h"
#include "plug/container/file_pack.h"
#include "plug/file/bitmap_atlas.h"
#include "plug/file/file_gen.h"
#include "plug/geometry/visuals/visual.h"
#include "plug/skin/game_skin.h"
#include "plug/sound/file_snd.h"
#include "plug/sound/sound_multi.h"
#include "scene/map_coloring.h"
#include "system/packs/pack_manager.h"
#include "tests/cards.h"
#include "tests/fixtures.h"
#include "tests/full_disk.h"
#include "tests/hands.h"
#include "tests/pages.h"
#include "tests/program.h"
#include "tests/shown_mode.h"
#include "tests/tiny_picture.h"
#include "tests/write_fbx.h"

#include <filesystem>
#include <set>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <gtest/gtest.h>

namespace {

// A race that knows how far each car is from its start. Each machine measures this for its own player, and tells the
// others.
class CNetRace : public CTestPlayground {
public:
    // The length of the race, measured in the horizontal plane. The host ends the round once both
    // cars have come this far. The tests compare with much smaller ways before that: at most 1
    // means that a car still stands at its start, and 3 means that it has really begun to drive.
    static constexpr float kLength = 30;
    // Set by CCompanyCore::PlayRound once the machines have synchronized. The playground exists
    // earlier than that, while the map is still being prepared, so SCompany::IsOn looks at this
    // flag before it takes a map as being raced on.
    bool IsStarted = false;

    CMwNodRef<CDriver> NewDriver() override { return new CRacer; }
    void Update() override
    {
        // The base class goes first, so that the cars are measured after its work for this frame.
        // The cast below relies on NewDriver, which makes nothing but CRacer.
        CTestPlayground::Update();
        for (const auto& racer : Drivers) static_cast<CRacer&>(*racer).Measure();
    }
    bool IsAnybodyBeyond(float way) const
    {
        // False while there are no drivers. For the cars of other players, this sees the way that
        // their machines have reported last, which lags a little behind and is cut to whole units.
        return std::ranges::any_of(Drivers, [&](const auto& each) { return GetWay(*each) >= way; });
    }
    bool AreAllBeyond(float way) const
    {
        // The count comes first, because all_of is true for an empty list, and because a host who
        // is still alone must not finish the race on his own. One driver at 40 gives false. Two
        // drivers at 31 and 29 give false for a way of 30, and true once the second one has
        // reached it too.
        return Drivers.size() > 1 &&
               std::ranges::all_of(Drivers, [&](const auto& each) { return GetWay(*each) >= way; });
    }

private:
    // A driver that is its own source of input. What it sends to the other machines as its input
    // is not keys but the way it has covered, squeezed into one byte. On the machine of its
    // player, Measure writes Way. Elsewhere, OnRecordArrived does.
    struct CRacer : CDriver, private CGameInputSource {
        CGameInputSource* GetInputSource() override { return this; }
        bool IsActive() const override
        {
            // Decides who writes Way. Measure computes it where this is true. For a driver where
            // it is false, the value must come from the network, and a measurement here would
            // overwrite it.
            return GetUser() && GetUser()->PlayerType == CGameNetPlayerInfo::EPlayerType::Human;
        }
        bool HasNewInput() const override { return true; }
        u32 GetTime() const override { return CMwCmdBufferCore::s_Instance->GetGameTime(); }
        // The way is capped before the conversion, because a float beyond 255 has no defined value
        // as a u8. The fraction is dropped: a car at 29.9 is sent as 29, so another machine counts
        // it as beyond 30 only once it has really got there. The single byte must agree with
        // GetRecordSize in CCompanyCore.
        std::vector<u8> WriteRecord(u32) override { return { u8(std::min(Way, 255.0f)) }; }
        // Reads the first byte without looking at the size, so a record must have at least one
        // byte, as WriteRecord produces and GetRecordSize announces.
        void OnRecordArrived(u32, std::span<const u8> record) override { Way = record[0]; }
        void ReplayRecord(u32, std::span<const u8>) override {}
        GmVec3 GetPosition() const override { return {}; }
        void Measure()
        {
            if (!Car->GetLocationPtr()) return; // the car is not placed yet
            // The way is the straight distance from the start, not the length of the path, and
            // leaves out the height, so a car that drops onto the ground at the start has not
            // driven. From (10, 5, 10) to (13, 0, 14) it is the root of 9 + 16, which is 5.
            const GmVec3 place = Car->GetLocationPtr()->Transl;
            // Taken once, at the first frame in which the car has a place. Each map gets a new
            // CNetRace with new racers, so the way begins at 0 again there.
            if (!Start) Start = place;
            if (IsActive()) Way = Length(GmVec3{ place.x - Start->x, 0, place.z - Start->z });
        }

        float Way = 0;
        // Optional, because any coordinates, even those of the origin, may be a real starting
        // place.
        std::optional<GmVec3> Start;
    };
    // The static cast is valid because every driver of this playground comes from NewDriver.
    static float GetWay(const CDriver& driver) { return static_cast<const CRacer&>(driver).Way; }
};

// A kind of game in which the next map comes when all players, at least two, are CNetRace::kLength from their starts.
class CCompanyCore : public CGameDrovaTitleCore, SGameTitleModule {
public:
    CMwNodRef<CGamePlaygroundModule> CreatePlaygroundModule() override { return new CNetRace; }
    // The core is its own module. As SGameTitleModule is a private base, the conversion is
    // possible only inside the class, and callers get the module through this method.
    SGameTitleModule* GetTitleModule() override { return this; }

private:
    using ENext = CGameNetwork::ENext;

    CMwRoutineOf<bool> SetUp() override { return {}; }
    CMwRoutine Clean() override { return {}; }
    bool OnGameFormReceived(CGameNetForm&) override { return false; }
    void OnParticipantAdded(CGameNetPlayerInfo&) override {}
    void OnParticipantRemoved(CGameNetPlayerInfo&) override {}
    void RelayRecords(u32) override {}
    void SendLocalRecord(u32) override {}
    // One byte for each record, matching CRacer::WriteRecord. If that record grows, this number
    // has to grow with it.
    u32 GetRecordSize() const override { return 1; }
    u32 GetCaptureSize() const override { return 1; }

    CMwRoutineOf<ENext> PlayRound() override
    {
        // The routine holds references of its own to the session and the playground, because it is
        // suspended between frames and goes on using both after each wait.
        const CMwNodRef<CGameCtnNetwork> session = static_cast<CGameCtnNetwork*>(DrovaSphere->Network.Nod());
        // Waits for the other machines before anything counts as started. If that fails, the
        // player leaves instead of going on to the next map.
        if (!co_await NetLoop_Synchronize(*session)) co_return ENext::Leave;
        const CMwNodRef<CNetRace> race = static_cast<CNetRace*>(DrovaSphere->CurrentPlayground.Nod());
        // From here on, SCompany::IsOn accepts the map. The flag is set after the synchronization,
        // so that a test presses keys and compares ways only when both programs are in the race.
        race->IsStarted = true;
        // The host alone decides when the round ends: either something has asked for it, such as a
        // vote for the next map, or both cars are kLength away from their starts. A guest does not
        // compare ways, but follows what the session says. Otherwise the programs could end the
        // round at different moments, as the ways of remote cars arrive late.
        const auto isOver = [&] {
            return session->IsHosting ? session->RoundMustEnd || race->AreAllBeyond(CNetRace::kLength)
                                      : IsRoundOver(*session);
        };
        // The end is tested before the first wait, so a round that is over at once takes no frame.
        // While the in-game menu is open, the loop stands in RunInGameMenu, and looks at the end
        // of the round again only when the menu has returned. Leaving from the menu ends the whole
        // game, while a finished round leads on to the next map.
        for (; IsPlaying(*session) && !isOver(); co_await NextFrame())
            if (race->TakeQuitRequest() && co_await RunInGameMenu(session) == EInGameAction::Leave)
                co_return ENext::Leave;
        co_return ENext::GoOn;
    }
};

// Keeps two programs in step, so that neither waits for the other in vain, however busy the machine is.
class CProgramSync {
public:
    // Takes over the socket: the destructor closes it. The caller gets the number from CGuest and
    // must not close it as well.
    explicit CProgramSync(int other) : m_Other(other) {}
    // A copy would close the same socket a second time, and the registered command points to this
    // very object.
    CProgramSync(const CProgramSync&) = delete;
    ~CProgramSync()
    {
        // The command is stopped before the socket is closed, so that Step cannot use a closed
        // number. The other program then gets an error or an end of stream in its next Exchange,
        // and runs on by itself from there.
        m_Command->Stop();
        close(m_Other);
    }

    // Stands still, in the middle of whatever this program does, while the other program goes on.
    void Stall()
    {
        char byte = 0;
        // First tells the other program about the stall, in the regular exchange of bytes. Then
        // blocks in recv until one more byte comes. The other program sends it after running its
        // frames alone, so this program rests exactly as long as the other one needs for them,
        // however fast the machine is.
        m_IsThere = Exchange(kStalls) && recv(m_Other, &byte, 1, 0) == 1;
        CMwCmdBufferCore::s_Instance->SetFixedStep(true, kStallTime); // the next frame lasts as long as the stall
    }
    // The two numbers belong together. The program that goes on runs 40000 / 200 = 200 frames of
    // 200 ms, and the stalled one catches up with one frame of 40000 ms. So both game clocks
    // advance by the same time. kStallTime has to stay a multiple of kLongStep.
    static constexpr u32 kStallTime = 40000, kLongStep = 200; // ms

    // Only notes the call. It travels with the next exchange, which is up to five frames away, so
    // a program that calls and then ends at once must run some more frames first. Two calls before
    // that exchange arrive as one.
    void Call() { m_Next = kCalls; } // lets the other program go on, which waits until IsCalled
    // Stays true after the first call until ForgetCall, so a call that comes before the other
    // program begins to wait is not lost.
    bool IsCalled() const { return m_IsCalled; }
    void ForgetCall() { m_IsCalled = false; } // to be called before waiting for the next call

private:
    // The one byte that each side sends in an exchange. It says whether the sender simply goes on,
    // is about to stall, or calls.
    enum : char { kGoesOn, kStalls, kCalls };

    void Step()
    {
        // Runs once in each frame of the game. Both programs advance their clocks by a fixed 10
        // ms, whatever the real time is, and meet after every fifth frame, that is every 50 ms of
        // game time. The faster one waits there for the slower one, so they never drift apart by
        // more than a few frames.
        constexpr u32 kFrames = 5, kStep = 10; // kStep in ms
        // The step is set anew in each frame. This also takes back the single huge step that Stall
        // leaves behind.
        CMwCmdBufferCore::s_Instance->SetFixedStep(true, m_Alone != 0 ? kLongStep : kStep);
        const char goesOn = kGoesOn;
        // While the other program stalls, there is no exchange, since nobody would answer. The
        // counter runs from 200 down to 0, and the byte sent at its end is the one for which Stall
        // waits in recv. The frames run alone do not count in m_Frame.
        if (m_Alone != 0) {
            if (--m_Alone == 0) m_IsThere = send(m_Other, &goesOn, 1, MSG_NOSIGNAL) == 1;
        } else if (++m_Frame % kFrames == 0 && m_IsThere)
            m_IsThere = Exchange(std::exchange(m_Next, kGoesOn));
    }
    bool Exchange(char byte)
    {
        // Both sides send before they receive. A single byte fits into the socket's buffer, so
        // neither blocks in send, and they cannot wait for each other in a circle. MSG_NOSIGNAL
        // turns a closed connection into an error, where a signal would otherwise end the process.
        // After this line, `byte` holds what the other program has sent.
        const bool isThere = send(m_Other, &byte, 1, MSG_NOSIGNAL) == 1 && recv(m_Other, &byte, 1, 0) == 1;
        // The other program is about to stand still, so this one prepares 200 long frames alone.
        // Step counts them.
        if (isThere && byte == kStalls) m_Alone = kStallTime / kLongStep;
        // Joined with "or", so that a later ordinary byte does not wipe out a call that nobody has
        // looked at yet.
        m_IsCalled |= isThere && byte == kCalls;
        return isThere;
    }

    const int m_Other;
    bool m_IsThere = true, m_IsCalled = false;
    char m_Next = kGoesOn;
    u32 m_Frame = 0, m_Alone = 0;
    // Must remain the last member. Members are initialized in the order of their declaration, and
    // this one registers Step for each frame, which uses all the others.
    const CMwNodRef<CMwCmdFastCall> m_Command =
        &CMwCmdBufferCore::s_Instance->GetBuffer(kMomentUpdate).AddFastCall(MwBind<&CProgramSync::Step>(*this));
};

// The program of one player, with the actions a person would take in its menus and on the map.
// Maps, pages, dialogs and hooks are prepared before the program opens. Then OpenNetwork opens it,
// and EnterTitle loads the title and goes to the list of local servers. From there a player makes
// or joins a server, plays, and returns by QuitServer or ComeBack, which end at the main page.
// Most waiting happens in RunUntil, which also keeps CProgramSync running.
struct SCompany : STitleGame {
    SCompany(const char16_t* name, u16 port, CMwNodRef<CGameDrovaTitleCore> core = new CCompanyCore)
        : STitleGame(std::move(core))
    {
        PlayerName = name;
        // Each line names a frame and its controls. Derived types and tests add to these texts
        // before the program opens, partly by searching for "FrameNetworkCreate: ", so that part
        // of the text must keep its form.
        Pages = R"(FrameMain: Button CardBack, Button CardMultiLocal, Button CardMultiplayer
            FrameInternetLeague: Button CardBack, Button CardCreate
            FrameNetworkLan: Button CardBack, Button CardCreate, Button CardRefresh
            FrameNetworkCreate: Button CardBack, Button CardOk
            FramePlayChallenge2: Button CardBack, Button ButtonOk, Button ButtonSelectAll
            FrameLoadingChallengeInfo:)";
        Dialogs = R"(FrameDialogJoin: Button ButtonJoin, Button ButtonSpectator, Button ButtonCancel
            FrameDialogEditorChallengeCard: Button ButtonOk
            FrameDialogInGameMenu: Button ButtonQuit, Button ButtonWatch)";
        // All players of a test share `port`, so that they find one another. With port 13210, the
        // search covers four ports from there on, and the second kind of port begins at 13214,
        // behind them. Both groups fit into the ten ports that ChoosePort sets apart.
        Config->NetworkServerPort = port;
        Config->NetworkP2PServerPort = port + kPorts;
        Config->NetworkServerBroadcastLength = kPorts - 1;
    }

    void OpenNetwork()
    {
        Open();
        // Possible only after Open, which creates the game. It keeps the traffic of the test on
        // this machine.
        Game->Network->Config.BindAddress = { kLoopbackAddress };
        UseModeScript(*this, *Screen);
        // The manager has to be there before the types are added to it. The types supply the cards
        // for the two grids: the servers found, and the maps to choose from. JoinServer reads the
        // first grid, and selecting all maps in MakeServer needs the second.
        Game->Resources->GeneralCardManager = new CGameControlCardManager;
        AddCardType<CGameControlCardCtnNetServerInfo>("Server");
        AddCardType<CGameControlCardGeneric>("ClassicChallengeInfo");
        AddGrid("FrameNetworkLan", "GridServers");
        AddGrid("FramePlayChallenge2", "GridChallenges");
        // Connects the buttons of the in-game dialog with their actions. Without this, pressing
        // "ButtonQuit" or "ButtonWatch" in a test would have no effect.
        BindMenuControls(
            *Game->Menus, Game->Menus->FindDialog("FrameDialogInGameMenu"),
            { { "ButtonQuit", "DialogInGameMenu_OnQuit" }, { "ButtonWatch", "DialogInGameMenu_Spectator" } });
    }
    void OpenTitle()
    {
        OpenNetwork();
        EnterTitle();
    }
    void EnterTitle()
    {
        // An ASSERT leaves only the function in which it stands. So after a failure here the
        // caller goes on, unless it looks for a fatal failure itself, and the message with
        // GetState tells where the program got stuck.
        ASSERT_TRUE(Launch()) << GetState();
        OpenLocalNetwork();
    }
    void OpenLocalNetwork()
    {
        PressButton("CardMultiLocal");
        ASSERT_TRUE(RunUntil([&] { return GetPage() == "FrameNetworkLan"; })) << GetState();
    }
    template <class Card> void AddCardType(const char* name)
    {
        const CMwNodRef<CGameControlDataType> type = new CGameControlDataType;
        type->Name = name;
        // The template has a single control, named as JoinServer and JoinFromRussia look for it on
        // the card of a server.
        type->CardTemplate = NewCardOfClass(ClassIdOf<Card>, { "ButtonSelection" }).Get();
        Game->Resources->GeneralCardManager->DataTypes.push_back(type);
    }
    // Writes the maps into the user's folder. Called before the server is made, and usually before
    // the title opens, so that they can be offered there. The type has to suit the rules in use:
    // "Race" for CCompanyCore, "Duel" for tests with a mode script. The tests rely on Bay being
    // played before Oasis.
    void SaveMaps(const char16_t* type, std::initializer_list<const char16_t*> names = { u"Bay", u"Oasis" },
                  CMwId collection = CMwId("Moon")) const
    {
        for (const char16_t* const name : names) {
            const CMwNodRef<CGameCtnChallenge> map = Environment.NewMap();
            map->MapName = name;
            map->ChallengeParameters->MapType = type;
            map->ChallengeParameters->AuthorTime = 5000; // in ms
            map->ChallengeParameters->IsValidatedForScriptModes = true;
            // The map and its decoration name the same environment. SaveForeignMap thus makes a
            // map that is foreign in both respects.
            map->Identifier.Collection = map->DecorationIdentifier.Collection = collection;
            map->CreateUid();
            CSystemFids* const user = CSystemEngine::s_Instance->GetUserFolder();
            CSystemArchiveNod::SaveNodToFile(CFastStringInt(u"Maps\\") + name + u".Map.Kvz", *map, user);
        }
    }
    // Saves a map of an environment that the title lacks.
    void SaveForeignMap(const char16_t* type) const { SaveMaps(type, { u"Dune" }, FindCollectionIdByName("Pellard")); }
    // Adds the environment of SaveForeignMap to this installation.
    void AddForeignEnvironment()
    {
        // Saves the existing environment a second time under another name. For this, it changes
        // the objects in place for a moment, instead of building new ones: the scoped values put
        // the old names and the old folder back when the function ends.
        CSystemFids& data = *Environment.Files->GetDataFolder();
        CGameCtnCollection& collection = *Environment.Ground.Collection;
        CGameCtnDecoration& decoration = *Environment.Decoration;
        // Remembers the files to which the two objects belong, because saving them elsewhere ties
        // them to the new files. They are attached to the old ones again below, so that the usual
        // environment still works.
        const CMwNodRef<CSystemFid> files[] = { collection.Fid, decoration.Fid };
        const CScopedValue id(collection.CollectionId, FindCollectionIdByName("Pellard"));
        // Comes after the change above on purpose: it copies the new name from the collection into
        // the decoration.
        const CScopedValue idOfDecoration(decoration.Ident.Collection, collection.CollectionId);
        const CScopedValue folder(collection.FolderBlockInfo, &data.GetOrCreateFolderByPath(u"Pellard\\"));
        CSystemArchiveNod::SaveNodToFile(u"Pellard\\Day.Kvz", decoration, &data);
        CSystemArchiveNod::SaveNodToFile(u"Pellard.Collection.Kvz", collection, &data);
        files[0]->AttachNod(collection);
        files[1]->AttachNod(decoration);
        // The game does not exist yet, so its list can only be extended in the hook that runs at
        // its creation. This replaces a hook that was set before. Only the game learns of the
        // collection, not the title, so the map of SaveForeignMap is known here but not part of
        // the title.
        OnCreate = [this, &data] { Game->CollectionFids.emplace_back(data.GetFidByPath(u"Pellard.Collection.Kvz")); };
    }
    void MakeServer()
    {
        // Goes from the list of servers to the page for a new one, accepts its settings, selects
        // all maps and starts. It does not wait for the result: some tests expect a message
        // instead of a map.
        PressButton("CardCreate");
        PressButton("CardOk");
        PressButton("ButtonSelectAll");
        PressButton("ButtonOk");
    }
    // Makes the server, then lets the guest's program go on, which waits for the server.
    void MakeServer(CProgramSync& guest)
    {
        MakeServer();
        // Agrees to messages in each frame until a playground is there. Only then is the guest
        // called, so it never searches for a server that has not got that far.
        ASSERT_TRUE(RunUntil([&] { return Accept(), bool(Game->CurrentPlayground); })) << GetState();
        guest.Call();
    }
    void AwaitCall(const CProgramSync& host)
    {
        // The limit is longer than usual, because the other program may first have to load its
        // title and a map.
        ASSERT_TRUE(RunUntil([&] { return host.IsCalled(); }, 10000)) << GetState();
    }
    void JoinServer()
    {
        auto* const servers = FindNamed<CGameControlGridCard>(Game->Menus->FindPage("FrameNetworkLan"), "GridServers");
        // The host may still be starting, so the list is refreshed up to 50 times, with 100 frames
        // after each time for the answer. The loop ends as soon as a server is listed.
        for (int i = 0; i < 50 && servers->GetItemCount() == 0; ++i) PressButton("CardRefresh"), Frames(100);
        // Exactly one, because the ports of a test differ from those of other tests that may run
        // at the same time. This is also why the first card can be taken below.
        ASSERT_EQ(servers->GetItemCount(), 1u) << GetState();
        CControlBase* const server = FindControlByName(servers->GetCard(0), "ButtonSelection");
        // The action is called directly instead of by a click, so the focus is set first, as a
        // click would do.
        ASSERT_TRUE(server && FocusControl(*server));
        server->OnAction();
        ASSERT_TRUE(RunUntil([&] { return bool(Game->Menus->Dialogs->GetCurrentFrame()); })) << GetState();
        Answer(Game->Menus->Dialogs, "ButtonJoin");
    }
    void OpenMenu()
    {
        // Presses Escape and gives the dialog 300 frames to appear. If it does not, one more try
        // follows, since the first press may have been used up otherwise.
        const auto opens = [&] {
            Press(SDL_SCANCODE_ESCAPE);
            return RunUntil([&] { return bool(Game->Menus->Dialogs->GetCurrentFrame()); }, 300);
        };
        ASSERT_TRUE(opens() || opens()) << GetState(); // the first press may only end the pause before the round
    }
    void LeaveGame() // leaves a game that the player plays alone
    {
        OpenMenu();
        Answer(Game->Menus->Dialogs, "ButtonQuit");
        ASSERT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; })) << GetState();
    }
    void AwaitVisit() // runs until a guest has come and left
    {
        // The list of players contains the host, too: 2 means that one guest is there, and 1 that
        // the host is alone again.
        for (const size_t players : { 2, 1 })
            ASSERT_TRUE(RunUntil([&] { return Game->Network->PlayerInfos.size() == players; }, 10000)) << GetState();
    }
    void QuitServer()
    {
        // Leaves by the menu, then waits until the lists are back and goes on to the main page. A
        // player who wants to join again has to open the list of servers anew. Guests use this as
        // well; when the host has closed the server, ComeBack alone is enough.
        OpenMenu();
        Answer(Game->Menus->Dialogs, "ButtonQuit");
        ComeBack();
    }
    void AddGrid(const char* page, const char* name)
    {
        const CMwNodRef<CGameControlGridCard> grid = CreateControl<CGameControlGridCard>();
        grid->Id = CMwId(name);
        Game->Menus->FindPage(page)->AddControl(*grid);
    }

    void PressButton(const char* button)
    {
        // The frames before and after give the pages time to change, so that several presses can
        // follow one another directly, as in MakeServer.
        Frames(10);
        Answer(Game->Menus->Menus, button);
        Frames(10);
    }
    static void Type(const CFastString& letters)
    {
        SDL_Event text = {};
        text.type = SDL_TEXTINPUT;
        // Copies into the fixed buffer of an SDL text event, which holds 32 bytes with the closing
        // zero. So the text may have at most 31 bytes in UTF-8, where a Japanese letter takes
        // three and a Russian one two. Longer texts have to be typed in parts.
        strcpy(text.text.text, letters.c_str());
        GetSdl()->PushEvent(&text);
    }
    void BeginLine(const CFastString& line)
    {
        // Sends what a keyboard sends for T, both the text and the key, which opens the chat. The
        // line stays open until Return is pressed. JoinMode uses this to carry a half-written line
        // from one map to the next.
        Type("t");
        Press(SDL_SCANCODE_T);
        Type(line);
    }
    void Say(const CFastString& line)
    {
        BeginLine(line);
        Press(SDL_SCANCODE_RETURN);
    }
    bool Hears(const CFastString& line, u32 frames = 3000)
    {
        // Looks for the text anywhere in the chat shown on the screen, so an older line counts as
        // well. Tests therefore use a different sentence for each step. With `frames` at 1, it
        // tells whether the line is there now, as JoinTeams needs it.
        CControlBase* const chat = FindControlByName(
            static_cast<CControlContainer*>(static_cast<CMwNod*>(Screen->GetInterfaceRoot())), "LabelChat");
        return RunUntil([&] { return ToUtf8(static_cast<CControlLabel*>(chat)->Label).find(line) != line.npos; },
                        frames);
    }
    bool ReadsMode(const CFastString& map)
    {
        // The map is compared first, because the screen may still show the same texts from the
        // last map. The result is both reported and returned, so that a caller can stop with an
        // ASSERT.
        const bool isThere = RunUntil([&] {
            return Game->GetChallenge() && ToUtf8(Game->GetChallenge()->MapName) == map &&
                   ReadScreen(*this, *Screen) == kShownTexts;
        });
        EXPECT_TRUE(isThere) << map << ": " << ReadScreen(*this, *Screen) << GetState();
        return isThere;
    }
    void Reads(const CFastString& text)
    {
        // A part of the screen's text is enough. Callers add the ", " that follows an entry where
        // a longer text would match as well: "Keys: 2" would also be found in "Keys: 25".
        const auto isThere = [&] { return ReadScreen(*this, *Screen).find(text) != CFastString::npos; };
        EXPECT_TRUE(RunUntil(isThere)) << text << " in " << ReadScreen(*this, *Screen) << GetState();
    }
    void ReadsNoMore(const CFastString& text)
    {
        EXPECT_TRUE(RunUntil([&] { return ReadScreen(*this, *Screen).find(text) == CFastString::npos; })) << text;
    }
    bool IsPlayedBy(size_t count, u32 frames = 3000) // waits until `count` players play on this machine's map
    {
        // A reference to the game's member, not a copy: the playground is replaced with each map,
        // and the condition has to see the current one in each frame.
        const auto& played = Game->CurrentPlayground;
        return RunUntil([&] { return played && played->Players.size() == count; }, frames);
    }
    // Null while no map is being played, and also for games whose core makes another kind of
    // playground, such as CRuledCore.
    CNetRace* GetRace() const { return dynamic_cast<CNetRace*>(Game->CurrentPlayground.Nod()); }
    bool IsOn(const CFastString& map) const
    {
        // The order matters: the map's name is read only after a race has been found, since there
        // may be no map at other times.
        return GetRace() && GetRace()->IsStarted && ToUtf8(Game->GetChallenge()->MapName) == map;
    }
    // Waits for the start on `map`. Until then all cars stand still, even if a key has been held since the last map.
    void StartsTogether(const CFastString& map)
    {
        ASSERT_TRUE(RunUntil([&] { return IsOn(map); })) << GetState();
        // A way of 1 allows for the car settling at its start. The key is released only after this
        // check, because a key that is still held from the last map is just what the check is
        // about.
        EXPECT_FALSE(GetRace()->IsAnybodyBeyond(1));
        Key(SDL_SCANCODE_UP, false);
    }
    void Accept() // agrees to whatever the game says or asks
    {
        // Does nothing if no message is shown, so it can be called in each frame of a wait. It
        // presses one button at most, and prefers "ButtonOk" to "ButtonYes".
        const CMwNodRef<CGameMenu>& menu = Game->BasicDialogs->Dialogs;
        for (const char* const name : { "ButtonOk", "ButtonYes" })
            if (CControlBase* const button = FindControlByName(menu->GetCurrentFrame(), name))
                if (menu->IsDisplayed && button->GetIsVisible()) return button->OnAction();
    }
    void ComeBack()
    {
        const auto isBack = [&] {
            Accept(); // closes the message that may follow a game
            // Where a game returns to depends on how it was opened: players with an account come
            // from the page for the internet, others from the list of local servers.
            return GetPage() == (Account ? "FrameInternetLeague" : "FrameNetworkLan");
        };
        ASSERT_TRUE(RunUntil(isBack)) << GetState();
        // The race must be gone with the server. Only then does the player go back to the main
        // page, which many tests take as their starting point.
        EXPECT_FALSE(GetRace());
        PressButton("CardBack");
        EXPECT_TRUE(RunUntil([&] { return GetPage() == "FrameMain"; })) << GetState();
    }

    static constexpr u16 kPorts = 4; // on how many ports players look for servers
    const CMwNodRef<CScene2d> Screen = SPlayedGame<>::MakeScreen();
};

void HostCompany(u16 port, int guest)
{
    // Three maps are saved, but the title can play only two of them. The foreign one belongs to an
    // environment that is installed here but not part of the title, which is what the count of
    // maps checks below. All of this has to be on the disk before the title opens.
    SCompany game(u"Ann", port);
    game.SaveMaps(u"Race");
    game.SaveForeignMap(u"Race");
    game.AddForeignEnvironment();
    const CProgramSync pace(guest);
    game.OpenTitle();
    game.MakeServer();
    for (const CFastString map : { "Bay", "Oasis" }) {
        SCOPED_TRACE(map);
        game.StartsTogether(map);
        // The guest greets after checking that no car has moved. The host waits for this before
        // pressing the key, as the host's car might otherwise be seen driving during the guest's
        // check.
        ASSERT_TRUE(game.Hears("Hello " + map)) << game.GetState();
        game.Say("Go " + map);
        // The key stays pressed beyond the end of the map. StartsTogether on the next map then
        // checks that the car stands still all the same, and releases it.
        game.Key(SDL_SCANCODE_UP, true);
        // Both cars must have moved, the guest's too, which proves that the ways travel in both
        // directions.
        ASSERT_TRUE(game.RunUntil([&] { return game.IsOn(map) && game.GetRace()->AreAllBeyond(3); }));
        // After Bay, the host waits until both players have finished and the race is gone. Oasis
        // is the last map and is left early, by quitting below.
        if (map == "Bay") game.RunUntil([&] { return !game.GetRace(); });
    }
    const auto& server = static_cast<const CGameCtnNetwork&>(*game.Game->Network).GetCtnServerInfo();
    // Bay and Oasis only. The foreign map Dune must have been left out when all maps were
    // selected.
    EXPECT_EQ(server.Maps->GetServerMaps().size(), 2u) << "players are not offered a map that is never played";
    game.Key(SDL_SCANCODE_UP, false);
    game.QuitServer();
}

// Mirrors HostCompany step by step. Each wait here answers an action there, so a change in the
// order of one function needs the same change in the other.
void JoinCompany(u16 port, int host)
{
    SCompany game(u"Bob", port);
    const CProgramSync pace(host);
    game.OpenTitle();
    game.JoinServer();
    for (const CFastString map : { "Bay", "Oasis" }) {
        SCOPED_TRACE(map);
        game.StartsTogether(map);
        game.Say("Hello " + map);
        ASSERT_TRUE(game.Hears("Go " + map)) << game.GetState();
        // This player's own key is still up, so a car that is more than 3 away from its start can
        // only be the host's.
        ASSERT_TRUE(game.RunUntil([&] { return game.IsOn(map) && game.GetRace()->IsAnybodyBeyond(3); }));
        game.Key(SDL_SCANCODE_UP, true); // this player drives off only after the other one was seen driving
        // On Bay, the map ends when both cars have come far enough. On Oasis, it ends because the
        // host closes the server.
        EXPECT_TRUE(game.RunUntil([&] { return !game.IsOn(map); })) << game.GetState();
    }
    game.Key(SDL_SCANCODE_UP, false);
    game.ComeBack();
}

// Presses a button with keys ('k'), the mouse ('m') or a pad. For keys and pads, something must always have the focus.
template <class Program> void PressBy(char hand, SHands<Program>& game, const char* button)
{
    game.Frames(10);
    // The pointer rests on the button for three frames before the click, so that the menu has
    // noticed it.
    if (hand == 'm') return game.MoveTo(button), game.Frames(3), game.Click();
    // Moves down until the button has the focus, 20 steps at most. The check inside the loop fails
    // as soon as no control has the focus, since a player without a mouse could not get any
    // further from there.
    for (int i = 0; i < 20 && game.GetFocused() != button; ++i) {
        ASSERT_NE(game.GetFocused(), "") << button;
        if (hand == 'k')
            game.Press(SDL_SCANCODE_DOWN);
        else
            game.PushStick();
    }
    ASSERT_EQ(game.GetFocused(), button);
    if (hand == 'k')
        game.Press(SDL_SCANCODE_RETURN);
    else
        game.PressPad(0);
}

// Gives the files of a program a path with Japanese or Russian letters, as home folders may have.
struct SHome {
    explicit SHome(const char* folder)
    {
        // The folder is created inside Disk, whose constructor has already run at this point. So
        // Disk itself still lies in the usual place, and only temporary folders that are created
        // from now on go below the foreign name.
        std::filesystem::create_directory(Disk.Host / folder);
        setenv("TMPDIR", (Disk.Host / folder).c_str(), 1);
    }
    ~SHome() { unsetenv("TMPDIR"); }
    SHome(const SHome&) = delete;
    const CTemporaryFolder Disk;
};
// The order of the bases is essential. SHome must set TMPDIR before SCompany creates its own
// folders. In reverse, SCompany removes its files first, and SHome's folder goes last.
struct SForeigner : SHome, SCompany {
    SForeigner(const char* folder, const char* name, u16 port) : SHome(folder), SCompany(u"", port)
    {
        const CFastString page = "FrameNetworkCreate: ";
        // Inserts further controls directly behind the name of the frame. The search has to
        // succeed, because the position that it returns is used unchecked.
        Pages.insert(Pages.find(page) + page.size(),
                     "Button CardAdvanced, Entry EntryServerName, Entry EntryPassword, Entry EntryMaxPlayers, ");
        Dialogs += "\nFrameDialogCreateProfile: Entry EntryNickname, Button ButtonOk";
        // Replaces the dialogs for messages by ones that have real labels and entries. The
        // question for the password, "FrameAskString", needs its entry, into which JoinFromRussia
        // types.
        OnCreate = [this] {
            Game->BasicDialogs->Dialogs = NewMenu(R"(FrameMessage: Label LabelMessage, Button ButtonOk
                FrameWaitMessage: Label LabelMessage, Button ButtonAbort
                FrameAskYesNo: Label LabelMessage, Button ButtonYes, Button ButtonNo
                FrameAskString: Label LabelMessage, Entry Entry, Button ButtonOk, Button ButtonCancel)");
        };
        OnStart = [this, name] {
            const CMwNodRef<CGameMenu> dialogs = Game->Menus->Dialogs;
            // Answers the question for a nickname, if the program asks it at its start. If no such
            // dialog is shown, nothing is typed, so starting with a finished profile works as
            // well. The name is kept as a pointer, which is enough for the literals that are
            // passed.
            const CGameMenuFrame* const asked = dialogs->IsDisplayed ? dialogs->GetCurrentFrame() : nullptr;
            if (!asked || asked->GetIdName() != "FrameDialogCreateProfile") return;
            Frames(20); // the game takes keys only some time after its window has got the focus
            Write(*dialogs, "EntryNickname", name);
            Answer(dialogs, "ButtonOk");
            Frames(10);
        };
    }
    void Write(const CGameMenu& menu, const char* field, const char* text)
    {
        auto* const entry = FindNamed<CControlEntry>(menu.GetCurrentFrame(), field);
        ASSERT_TRUE(entry) << field;
        // Set before the entry gets the focus, because it acts at that moment: the old text is
        // selected, and the typed one replaces it instead of being added to it. Return then
        // confirms the entry.
        entry->SelectAllOnFocusGained = true;
        Frames(3);
        ASSERT_TRUE(FocusControl(*entry)) << field;
        Frames(3);
        Type(text);
        Frames(3);
        Press(SDL_SCANCODE_RETURN);
    }
    void SeesBoth()
    {
        // A set, because the order of the players may differ between the machines. The comparison
        // is exact, so a damaged letter or a further name fails the test.
        std::set<std::string> names;
        for (const auto& player : Game->Network->PlayerInfos) names.insert(ToUtf8(player->Name));
        EXPECT_EQ(names, (std::set<std::string>{ "田中", "Дмитрий" }));
    }
};
// The password of the server. HostInJapan enters it when making the server, and JoinFromRussia
// types it when asked.
constexpr const char* kHiddenWord = "ひみつ";

void HostInJapan(u16 port, int guest)
{
    SForeigner game("ゲーム", "田中", port);
    // A single map with a Japanese name. The name becomes part of the file's name, and later of
    // what both programs compare, so it has to survive the disk and the network.
    game.SaveMaps(u"Race", { u"東京" });
    const CProgramSync pace(guest);
    game.OpenTitle();
    game.PressButton("CardCreate");
    game.PressButton("CardAdvanced");
    // The number of players is typed in full-width digits, as a Japanese keyboard may produce
    // them. It must be read as 12, which is checked once the server runs.
    for (const auto& [field, text] : { std::pair("EntryServerName", "田中の部屋"),
                                       std::pair("EntryPassword", kHiddenWord), std::pair("EntryMaxPlayers", "１２") })
        game.Write(*game.Game->Menus->Menus, field, text);
    for (const char* const button : { "CardOk", "ButtonSelectAll", "ButtonOk" }) game.PressButton(button);
    ASSERT_TRUE(game.RunUntil([&] { return game.IsOn("東京"); })) << game.GetState();
    const auto& server = static_cast<const CGameCtnNetwork&>(*game.Game->Network).GetCtnServerInfo();
    EXPECT_EQ(server.ServerName, u"田中の部屋");
    EXPECT_EQ(server.Places.MaxPlayers, 12u);
    // The guest speaks first and the host answers, so each of them has read a foreign script
    // before the race goes on.
    ASSERT_TRUE(game.Hears("Поехали!")) << game.GetState();
    game.SeesBoth();
    game.Say("頑張って！");
    game.Key(SDL_SCANCODE_UP, true);
    // Both cars must drive on this map before the server is closed. The guest's last wait then
    // ends because the race disappears.
    EXPECT_TRUE(game.RunUntil([&] { return game.IsOn("東京") && game.GetRace()->AreAllBeyond(3); }));
    game.Key(SDL_SCANCODE_UP, false);
    game.QuitServer();
}

void JoinFromRussia(u16 port, int host) // this player uses only the keyboard
{
    SHands<SForeigner> game("Игры", "Дмитрий", port);
    const CProgramSync pace(host);
    game.OpenTitle();
    for (const auto& menu : { game.Game->Menus->Menus, game.Game->Menus->Dialogs, game.Game->BasicDialogs->Dialogs })
        game.Spread(menu);
    auto* const servers = FindNamed<CGameControlGridCard>(game.Game->Menus->FindPage("FrameNetworkLan"), "GridServers");
    // The same search as in JoinServer, but with keys: the button has to be reached by moving the
    // focus down.
    for (int i = 0; i < 50 && servers->GetItemCount() == 0; ++i) PressBy('k', game, "CardRefresh"), game.Frames(100);
    PressBy('k', game, "ButtonSelection");
    ASSERT_TRUE(game.RunUntil([&] { return bool(game.Game->Menus->Dialogs->GetCurrentFrame()); })) << game.GetState();
    PressBy('k', game, "ButtonJoin");
    ASSERT_TRUE(game.RunUntil([&] { return game.GetDialog() == "FrameAskString"; })) << game.GetState();
    game.Frames(10);
    // The entry must have the focus as soon as the question appears, because this player has no
    // mouse to click on it. The word is typed without any further step.
    ASSERT_EQ(game.GetFocused(), "Entry");
    SCompany::Type(kHiddenWord);
    game.Frames(3);
    game.Press(SDL_SCANCODE_RETURN);
    // Return may have confirmed the question already. If the dialog is still there, the button is
    // used.
    if (game.GetDialog() == "FrameAskString") PressBy('k', game, "ButtonOk");
    ASSERT_TRUE(game.RunUntil([&] { return game.IsOn("東京"); })) << game.GetState();
    game.Say("Поехали!");
    ASSERT_TRUE(game.Hears("頑張って！")) << game.GetState();
    game.SeesBoth();
    game.Key(SDL_SCANCODE_UP, true);
    EXPECT_TRUE(game.RunUntil([&] { return !game.GetRace(); })) << game.GetState();
    game.Key(SDL_SCANCODE_UP, false);
    game.ComeBack();
}

// A kind of game that only brings cars. The rules are those of a script.
class CRuledCore : public CGameDrovaTitleCore {
public:
    CMwNodRef<CGamePlaygroundModule> CreatePlaygroundModule() override { return new CTestPlayground; }
};

// Runs a request as if a tool of the server's owner had sent it. Returns the answer.
CFastString AskAsTool(const char* method, const CFastString& values = "")
{
    // Calls the server's handler directly, in this thread, so the answer is complete on return and
    // no connection is needed. `values` is put into the request unchanged: callers write their own
    // <param> elements and encode special letters. The tests take "<boolean>1" in the answer as
    // success.
    SRpcUser tool{ .Level = kRpcSuperAdmin, .ApiIndex = 2 };
    CFastString answer;
    RpcProcessRequest(CFastString("<methodCall><methodName>") + method + "</methodName><params>" + values +
                          "</params></methodCall>",
                      &answer, tool);
    return answer;
}

void HostMode(u16 port, int guest)
{
    SCompany game(u"Ann", port, new CRuledCore);
    game.SaveMaps(u"Duel");
    const CProgramSync pace(guest);
    game.OpenTitle();
    game.MakeServer();
    for (const CFastString map : { "Bay", "Oasis" }) {
        ASSERT_TRUE(game.ReadsMode(map));
        ASSERT_TRUE(game.Hears("I see " + map)) << game.GetState();
        game.Frames(50); // on the first map, the guest needs this time to begin another line of chat
        // The guest has to learn of this setting. JoinMode asks for it on the second map, after
        // the first one has been left, and expects it to be switched on there.
        AskAsTool("SetUseChangingValidationSeed", "<param><value><boolean>1</boolean></value></param>");
        // Only Bay is ended by a vote here. Oasis goes on, because the guest's further steps take
        // place there.
        if (map == "Bay") EXPECT_TRUE(game.Game->Network->RunVotableCommand("NextMap", {}));
    }
    // First the guest turns into a spectator, which leaves one player, and then drives again.
    // JoinMode waits for the same two numbers.
    for (const size_t players : { 1, 2 }) EXPECT_TRUE(game.IsPlayedBy(players));
    ASSERT_TRUE(game.Hears("I am back")) << game.GetState();
    game.Frames(100);
    const auto& ghosts = game.Game->CurrentPlayground->ReplayRecord->Ghosts;
    // One run is the host's, and two are the guest's, since watching in between ends the first
    // one. The newer run comes before the older: run 1 starts after run 2 has ended. Run 1 is
    // still being recorded, so it ends at about the same time as the host's run 0, within 100 ms.
    ASSERT_EQ(ghosts.size(), 3u) << "the guest has driven twice";
    EXPECT_GT(ghosts[1]->GetSamples().GetStartTime(), ghosts[2]->GetSamples().GetLastTime());
    EXPECT_NEAR(ghosts[1]->GetSamples().GetLastTime(), ghosts[0]->GetSamples().GetLastTime(), 100);
    // A menu with nothing but the dialog of the settings. It shows that the host can open and
    // cancel this dialog during a game.
    game.Game->Menus->SystemDialogs = NewMenu("FrameDialogSetScriptConstants: Button ButtonCancel");
    game.OpenMenu();
    game.Game->Menus->RunAction("DialogInGameMenu_OnServerSettings");
    ASSERT_TRUE(game.RunUntil([&] { return bool(game.Game->Menus->SystemDialogs->GetCurrentFrame()); }));
    game.Answer(game.Game->Menus->SystemDialogs, "ButtonCancel");
    // The script is sent in a CDATA section, so that its signs need no encoding. The vote below
    // starts the next map, where the new text has to take effect. The list has two maps, so Bay
    // follows Oasis again.
    AskAsTool("SetModeScriptText", Format("<param><value><![CDATA[%s]]></value></param>", kShownMode));
    EXPECT_TRUE(game.Game->Network->RunVotableCommand("NextMap", {}));
    ASSERT_TRUE(game.ReadsMode("Bay"));
    game.QuitServer();
    game.Game->Menus->SelectedChallengeInfo = MapInfoCache().FindByStrippedName(u"Bay");
    game.Choose(EMenuResult::PlayMap);
    EXPECT_TRUE(game.ReadsMode("Bay")) << "who has hosted a game plays alone";
}

void JoinMode(u16 port, int host)
{
    SCompany game(u"Bob", port, new CRuledCore);
    const CProgramSync pace(host);
    game.OpenTitle();
    game.JoinServer();
    ASSERT_TRUE(game.ReadsMode("Bay"));
    EXPECT_EQ(game.Game->CurrentPlayground->Players.size(), 2u);
    game.Say("I see Bay");
    game.BeginLine("I see ");
    // Looks at the name only, not at the mode's texts, so that the typing goes on while the new
    // map is still starting.
    const auto isNext = [&] {
        return game.Game->CurrentPlayground && ToUtf8(game.Game->GetChallenge()->MapName) == "Oasis";
    };
    ASSERT_TRUE(game.RunUntil(isNext)) << game.GetState();
    game.Frames(5);
    game.Type("Oasis");
    game.Press(SDL_SCANCODE_RETURN);
    ASSERT_TRUE(game.ReadsMode("Oasis"));
    EXPECT_EQ(game.Game->CurrentPlayground->Players.size(), 2u);
    // The host has changed this setting on the server. The guest asks its own program, which must
    // have received the new value.
    EXPECT_NE(AskAsTool("GetUseChangingValidationSeed").find("<boolean>1"), CFastString::npos)
        << "the host has switched it on";
    game.OpenMenu();
    game.Game->Menus->RunAction("DialogInGameMenu_OnRestart");
    game.Frames(10);
    EXPECT_EQ(game.GetDialog(), "") << "guests cannot restart the map, so they are not asked about it";
    game.OpenMenu();
    // The previous replay is that of Bay, although Oasis is being played. The saved file is loaded
    // again below, and must contain that map and the runs of both players.
    game.Game->Menus->RunAction("DialogInGameMenuAdvanced_OnSavePrevReplay");
    ASSERT_TRUE(game.RunUntil([&] { return game.GetDialog() == "FrameDialogSaveAs"; })) << game.GetState();
    // Fills in the name directly instead of typing it. The file's name gets the ending for
    // replays, under which it is looked up below.
    game.Game->BasicDialogs->String = u"Last";
    game.Answer(game.Game->BasicDialogs->Dialogs, "ButtonSave");
    ASSERT_TRUE(game.RunUntil([&] { return game.GetMessage() == "Replay saved"; })) << game.GetState();
    game.Answer(game.Game->BasicDialogs->Dialogs, "ButtonOk");
    game.Frames(10);
    const auto last =
        LoadNodRefFromFid<CGameCtnReplayRecord>(*UserFolders().FindFid(kReplaysFolder, u"Last.Replay.Kvz"));
    ASSERT_TRUE(last && last->GetChallenge());
    EXPECT_EQ(last->GetChallenge()->MapName, u"Bay");
    EXPECT_EQ(last->Ghosts.size(), 2u);
    // The same button is used twice: it first turns the driver into a spectator, and then back
    // into a driver.
    for (const bool watches : { true, false }) {
        game.OpenMenu();
        game.Answer(game.Game->Menus->Dialogs, "ButtonWatch");
        ASSERT_TRUE(game.IsPlayedBy(watches ? 1 : 2)) << game.GetState();
        game.Frames(100);
        // While the guest watches, the host is the only player left, and so the first one in the
        // list, and the camera has to follow the host. Afterwards it has to follow the guest's own
        // car again.
        const CGamePlayground& played = *game.Game->CurrentPlayground;
        const CGamePlayer* const shown =
            watches ? played.Players[0].Get() : played.GetLocalPlayerInfo()->PlayerLink.Get();
        ASSERT_TRUE(shown);
        EXPECT_EQ(played.GameTerminals[0]->CameraSet->GetFollowedMobilId(), shown->Mobil->GameMobilId);
        const auto* const run = played.ReplayRecord->FindGhostByLogin(played.GetLocalPlayerInfo()->GetLogin());
        ASSERT_TRUE(run);
        // The run of the guest exists in both cases, but it is recorded only while the guest
        // drives.
        EXPECT_EQ(run->GetIsRecording(), !watches);
    }
    game.Say("I am back");
    // The menu is left open while the host changes the mode and the map. It belongs to the old
    // map, so it must be gone on the new one.
    game.OpenMenu();
    ASSERT_TRUE(game.ReadsMode("Bay"));
    EXPECT_FALSE(game.Game->GetTopMenu()) << "it was that of the last map";
    game.ComeBack();
}

// A game mode that tries to hold the player back: in each frame, its page opens links and a card, begins to type, sends
// messages and changes the player's team.
constexpr const char* kHoldingMode = R"(
main() {
    RequestLoadMap();
    while (!MapLoaded) yield;
    declare Layer <=> UIManager.UILayerCreate();
    Layer.DrovalinkPage = "<entry id='E' posn='0 0 0' sizen='10 5'/><script><![CDATA[main() { while (True) {" ^
        "OpenLink(\"http://127.0.0.1/a\", CYvScript::LinkType::DrovalinkBrowser); ShowCurChallengeCard();" ^
        "(Page.GetFirstChild(\"E\") as CYvEntry).StartEdition(); UI.SendChat(\"I am a fool\");" ^
        "UI.SendNotice(\"Look\", CUIConfig::ENoticeLevel::Default, Null, CUIConfig::EAvatarVariant::Default," ^
        "CUIConfig::EUISound::Silence, 0); JoinTeam2(); UI.ForceSpectator = True; yield; } }]]></script>";
    UIManager.UIAll.UILayers.add(Layer);
    while (!MatchEndRequested) yield;
})";

void HostHoldingPage(u16 port, int guest)
{
    SCompany game(u"Ann", port, new CRuledCore);
    game.SaveMaps(u"Duel");
    const CProgramSync pace(guest);
    game.OpenTitle();
    // The mode is written after the title has been opened and before the server is made, so the
    // server starts with this text. Many of the tests below exchange the mode in the same way.
    game.Environment.Files.Disk.Write("user/Scripts/Modes/Show.Script.txt", kHoldingMode);
    game.MakeServer();
    const CGameNetwork& session = *game.Game->Network;
    game.AwaitVisit();
    // The page on the guest's screen tries to speak in Bob's name in each frame. No line with his
    // name may have reached the host.
    for (const CFastStringInt& line : session.Chat.Lines) EXPECT_EQ(ToUtf8(line).find("[$<Bob$>]"), std::string::npos);
    game.QuitServer();
}

void JoinHoldingPage(u16 port, int host)
{
    SCompany game(u"Bob", port, new CRuledCore);
    const CProgramSync pace(host);
    // Gives the game a system overlay at its creation, so that the page's attempt to open a link
    // has something that it could open.
    game.OnCreate = [&] { game.Game->SystemOverlay->Overlay = NewOverlay(); };
    game.OpenTitle();
    game.JoinServer();
    // The line appears on the guest's own screen, which proves that the page is running. Only from
    // then on do the checks below mean anything.
    ASSERT_TRUE(game.Hears("I am a fool")) << game.GetState();
    game.Frames(100);
    ASSERT_TRUE(IsPlaying(*game.Game->Network)) << game.GetState();
    // The cast fits, because CRuledCore makes a CTestPlayground. The place is read anew with each
    // call.
    const auto getPlace = [&] {
        return static_cast<CTestPlayground&>(*game.Game->CurrentPlayground.Nod()).Car->GetLocationPtr()->Transl;
    };
    const GmVec3 start = getPlace();
    game.Press(SDL_SCANCODE_PRINTSCREEN);
    game.Key(SDL_SCANCODE_UP, true);
    game.Frames(100);
    game.Key(SDL_SCANCODE_UP, false);
    // The car must obey the key although the page begins to type in each frame. No menu may lie on
    // top either, although the page asks for links and a card.
    EXPECT_GT(Length(getPlace() - start), 1);
    EXPECT_FALSE(game.Game->GetTopMenu());
    // Unlike in OpenMenu, there is one press and no second try: Escape has to open the menu at
    // once, in spite of the page.
    game.Press(SDL_SCANCODE_ESCAPE);
    const CGameMenuFrame* const menu = game.Game->Menus->Dialogs->GetCurrentFrame();
    ASSERT_TRUE(menu) << game.GetState();
    EXPECT_EQ(menu->GetIdName(), "FrameDialogInGameMenu");
    game.Answer(game.Game->Menus->Dialogs, "ButtonQuit");
    game.ComeBack();
}

// The map has a base that belongs to no team. Its usual emblem is 4 pixels wide, that of the mode only one.
struct SEmblemGame : SCompany {
    SEmblemGame(const char16_t* name, u16 port) : SCompany(name, port, new CRuledCore)
    {
        SaveMaps(u"Duel");
        for (const char16_t* const team : { u"Trelm", u"Blue", u"Red" }) {
            // The pictures are made in memory and attached to the names under which the game looks
            // for the teams' emblems. `Usual` keeps them alive for as long as the game may use
            // them.
            Usual.emplace_back(new CPlugFileGen(CPlugFileGen::kPlain, { EPlugImgFormat::Bgra, 4, 4, 4 }));
            Environment.Files->GetDataFolder()
                ->GetOrCreateFidByPath(CFastStringInt(u"Teams\\Emblem_") + team + u".dds")
                ->AttachNod(*Usual.back());
        }
    }
    bool SeesEmblem(u32 width)
    {
        const auto isShown = [&] {
            const CScene3d* const scene = Game->CurrentPlayground ? Game->GameScene->GetScene() : nullptr;
            if (!scene) return false;
            const auto* const colors = scene->GetManager<CSceneMgrMapColoring>();
            // The manager for the colours appears only when a base is shown. If there is none, the
            // scene is told that it has one base, and a later frame finds the result. Until then,
            // there is no emblem, and the wait goes on.
            if (!colors) Game->GameScene->UpdateMapColoringBases(1, {});
            const CPlugBitmap* const emblems = colors ? colors->EmblemBitmap.Get() : nullptr;
            // The width tells which picture is shown: 4 for the title's own, 1 for that of the
            // mode.
            return emblems && emblems->Atlas && emblems->Atlas->Sprites[0].Width == width;
        };
        return RunUntil(isShown, 10000); // guests ask the host for such files at a random time within 20 s
    }

    std::vector<CMwNodRef<CPlugFileGen>> Usual;
};

void HostEmblem(u16 port, int guest)
{
    SEmblemGame game(u"Ann", port);
    // Only the host has this picture on the disk. The mode names it by a path in the host's
    // folder, so a guest who shows it must have got it from the host.
    game.Environment.Files.Disk.Write("user/Media/Images/Emblem.tga", TinyPicture());
    const CProgramSync pace(guest);
    game.OpenTitle();
    game.Environment.Files.Disk.Write("user/Scripts/Modes/Show.Script.txt",
                                      "main() { NeutralEmblemUrl = \"file://Media/Images/Emblem.tga\"; "
                                      "RequestLoadMap(); while (!MatchEndRequested) yield; }");
    game.MakeServer();
    // Waits until the guest has come and gone. The guest leaves after its own check, so the server
    // stays there as long as the file may be needed.
    for (const u32 players : { 2, 1 }) EXPECT_TRUE(game.IsPlayedBy(players, 10000)) << game.GetState();
    EXPECT_TRUE(game.SeesEmblem(1)) << game.GetState();
    game.QuitServer();
}

void JoinEmblem(u16 port, int host)
{
    SEmblemGame game(u"Bob", port);
    const CProgramSync pace(host);
    game.OpenTitle();
    game.JoinServer();
    EXPECT_TRUE(game.SeesEmblem(1)) << game.GetState();
    // After the visit, the guest plays Bay alone. The emblem of the server's mode must be gone,
    // and the title's picture with its width of 4 must be back.
    game.QuitServer();
    game.Game->Menus->SelectedChallengeInfo = MapInfoCache().FindByStrippedName(u"Bay");
    game.Choose(EMenuResult::PlayMap);
    EXPECT_TRUE(game.SeesEmblem(4)) << game.GetState();
}

// The page of this mode counts the keys that it hears.
constexpr const char* kListeningMode = R"(
main() {
    RequestLoadMap();
    while (!MapLoaded) yield;
    declare Layer <=> UIManager.UILayerCreate();
    Layer.DrovalinkPage = "<label id='L'/><script><![CDATA[main() { declare Keys = 0; while (True) {" ^
        "foreach (Event, PendingEvents) if (Event.Type == CYvEvent::Type::KeyPress) Keys += 1;" ^
        "(Page.GetFirstChild(\"L\") as CYvLabel).SetText(\"Keys: \" ^ Keys); yield; } }]]></script>";
    UIManager.UIAll.UILayers.add(Layer);
    while (!MatchEndRequested) yield;
})";

// A player whose program is already in the list of servers when the constructor returns, with the
// counting page as its mode. The checks compare the count on the page with the number of keys that
// the page is allowed to hear.
struct SListener : SCompany {
    SListener(const char16_t* name, u16 port) : SCompany(name, port, new CRuledCore)
    {
        SaveMaps(u"Duel");
        OpenTitle();
        Environment.Files.Disk.Write("user/Scripts/Modes/Show.Script.txt", kListeningMode);
    }
    // The page gets the keys that the player presses, even the one that opens the chat, but none while the player types
    // a text.
    void WriteWithoutThePage()
    {
        // Counts one key for B, and one for the T that opens the chat. All keys after that belong
        // to the line of chat, so the count stays at 2, also after Return. The number is checked
        // after each step, so a failure shows which key was counted wrongly.
        Reads("Keys: 0, ");
        Press(SDL_SCANCODE_B);
        Reads("Keys: 1, ");
        BeginLine("");
        Reads("Keys: 2, ");
        for (const SDL_Scancode key : { SDL_SCANCODE_B, SDL_SCANCODE_BACKSPACE, SDL_SCANCODE_F9 }) Press(key);
        Type("Hello");
        Press(SDL_SCANCODE_RETURN);
        // The text "Keys: 2, " is there already, so Reads would succeed at once. The 20 frames
        // give a key that was passed on wrongly the time to be counted.
        Frames(20);
        Reads("Keys: 2, ");
    }
    // Presses keys while the game asks for the name of a replay. The page must not hear them.
    void NameAReplay()
    {
        OpenMenu();
        // The screen is remembered after the menu has opened, because opening it takes a key as
        // well. After the presses in the dialog, the whole text must be the same.
        const CFastString before = ReadScreen(*this, *Screen);
        Game->Menus->RunAction("DialogInGameMenuAdvanced_OnSaveReplay");
        ASSERT_TRUE(RunUntil([&] { return GetDialog() == "FrameDialogSaveAs"; })) << GetState();
        Frames(10);
        for (const SDL_Scancode key : { SDL_SCANCODE_B, SDL_SCANCODE_BACKSPACE, SDL_SCANCODE_F9 }) Press(key);
        Frames(20);
        EXPECT_EQ(ReadScreen(*this, *Screen), before);
        // Sets the name directly, since the keys pressed before have probably left something in
        // the entry. Then the replay is saved as usual.
        Game->BasicDialogs->String = u"Last";
        Answer(Game->BasicDialogs->Dialogs, "ButtonSave");
        ASSERT_TRUE(RunUntil([&] { return GetMessage() == "Replay saved"; })) << GetState();
        Accept();
        Frames(20);
    }
};

void HostListeners(u16 port, int first, int second)
{
    SListener game(u"Ann", port);
    // The first guest joins on its own, and the second one is called only when the first is there.
    // So the guests arrive one after the other.
    const CProgramSync pace(first);
    CProgramSync last(second);
    game.MakeServer();
    ASSERT_TRUE(game.IsPlayedBy(2)) << game.GetState();
    last.Call();
    ASSERT_TRUE(game.IsPlayedBy(3)) << game.GetState();
    game.WriteWithoutThePage();
    // Both guests have typed "Hello" by now. The signs before it are the end of the sender's name
    // as the chat shows it, so the host's own line does not count.
    ASSERT_TRUE(game.Hears("<Bob$>] Hello") && game.Hears("<Cid$>] Hello")) << game.GetState();
    game.Reads("Keys: 2, ");
    // Only the host is asked for the name of a replay. The guests stay until they read "Good
    // night", which is said afterwards.
    game.NameAReplay();
    game.Say("Good night");
    ASSERT_TRUE(game.IsPlayedBy(1)) << game.GetState();
    game.QuitServer();
}

void JoinListeners(u16 port, int host, bool isCid)
{
    SListener game(isCid ? u"Cid" : u"Bob", port);
    const CProgramSync pace(host);
    if (isCid) game.AwaitCall(pace);
    game.JoinServer();
    // Each player begins to type only when all three are on the map. The greeting of the host is
    // awaited first, so the guests follow the host's test of the keys.
    ASSERT_TRUE(game.IsPlayedBy(3)) << game.GetState();
    ASSERT_TRUE(game.Hears("<Ann$>] Hello")) << game.GetState();
    game.WriteWithoutThePage();
    EXPECT_TRUE(game.Hears("Good night")) << game.GetState();
    game.QuitServer();
}

// One of the two programs stands still for a long time, while the other one goes on. The guest still takes part in the
// race that follows.
struct SStall {
    // Describes one moment at which a program stops. `State` is the network state of its own
    // player, and `IsOnMap` says whether the playground exists already, because the same state
    // lasts from before to after its creation.
    const char* Where;
    bool IsHost;
    u32 State;
    bool IsOnMap;
};
// Both programs go through this table in the same order, one entry for each map from the second
// one on. The entry for the watching host must come after the first one, because HostSlowly
// switches to watching on the second map.
constexpr SStall kStalls[] = {
    { "the host loads a map to play on it", true, kNetRoundStart, true },
    { "the host loads a map to watch there", true, kNetRoundStart, true },
    { "the host takes a map", true, kNetRoundStart, false },
    { "the host waits for others", true, kNetPlaying, true },
    { "the guest loads a map", false, kNetRoundStart, true },
};

bool StallsWhere(SCompany& game, CProgramSync& pace, const SStall& stall, u32 round)
{
    const CGameNetPlayerInfo& player = *game.Game->Network->LocalPlayer;
    // The number of the round is compared as well, since the same state also occurs on the map
    // before. The stall begins in the very frame in which all three conditions hold.
    const bool isThere = game.RunUntil([&] {
        return player.ChallengeSequenceNumber == round && player.State == stall.State &&
               bool(game.Game->CurrentPlayground) == stall.IsOnMap;
    });
    // Blocks here until the other program has run its 200 long frames. If the moment was missed,
    // nothing stalls, and the caller's ASSERT fails instead.
    if (isThere) pace.Stall();
    return isThere;
}

void HostSlowly(u16 port, int guest)
{
    SCompany game(u"Ann", port, new CRuledCore);
    game.SaveMaps(u"Duel");
    CProgramSync pace(guest);
    game.OpenTitle();
    game.MakeServer();
    ASSERT_TRUE(game.Hears("Race 1")) << game.GetState();
    // The first map is played without a stall. Each entry of the table then starts one more map,
    // so the five entries lead to the rounds 2 to 6.
    u32 round = 1;
    for (const SStall& stall : kStalls) {
        SCOPED_TRACE(stall.Where);
        EXPECT_TRUE(game.Game->Network->RunVotableCommand("NextMap", {}));
        ++round;
        if (stall.IsHost) ASSERT_TRUE(StallsWhere(game, pace, stall, round));
        // The guest sends this line only after taking part in the new race. So it proves that the
        // game has recovered from the stall, whichever program stood still.
        ASSERT_TRUE(game.Hears(Format("Race %u", round))) << game.GetState();
        if (round != 2) continue;
        game.OpenMenu();
        game.Answer(game.Game->Menus->Dialogs, "ButtonWatch"); // from now on, the host watches instead of driving
    }
    game.QuitServer();
}

void JoinSlowly(u16 port, int host)
{
    SCompany game(u"Bob", port, new CRuledCore);
    CProgramSync pace(host);
    game.OpenTitle();
    game.JoinServer();
    const CGameNetwork& session = *game.Game->Network;
    const auto sees = [&](u32 round) {
        return game.RunUntil([&] {
            // Presses Space in each frame in which the round has not begun, so that nothing that
            // waits for the player holds it up.
            if (game.Game->CurrentPlayground && session.LocalPlayer->State == kNetRoundStart)
                game.Press(SDL_SCANCODE_SPACE);
            // The guest really takes part only if it is on the right map, is not forced to watch,
            // and the mode's text for the round is on the screen. One of these alone could still
            // come from the last map.
            return session.LocalPlayer->ChallengeSequenceNumber == round && game.Game->CurrentPlayground &&
                   !session.LocalPlayer->ForcedSpectator && ReadScreen(game, *game.Screen).starts_with("Round one");
        });
    };
    u32 round = 1;
    ASSERT_TRUE(sees(round)) << game.GetState();
    game.Say("Race 1");
    for (const SStall& stall : kStalls) {
        SCOPED_TRACE(stall.Where);
        ++round;
        if (!stall.IsHost) ASSERT_TRUE(StallsWhere(game, pace, stall, round));
        ASSERT_TRUE(sees(round)) << game.GetState();
        // Tells the host that this round works. The host does not vote for the next map before it
        // has read this.
        game.Say(Format("Race %u", round));
    }
    game.ComeBack();
}

// In this mode, the host is made a spectator as soon as there is a guest.
constexpr const char* kWatchingMode = R"(main() {
    RequestLoadMap();
    while (!MapLoaded) yield;
    while (Users.count < 2) foreach (User in Users) sleep(1000);
    foreach (User in Users) if (User.Name == "Ann") UIManager.GetUI(User).ForceSpectator = True;
    UIManager.UIAll.StatusMessage = "Watch";
    sleep(5000);
    foreach (User in Users) if (User.Name == "Ann") UIManager.UIAll.SpectatorForcedTarget = UIManager.GetUI(User).Id;
    UIManager.UIAll.StatusMessage = "Watch Ann";
    while (!MatchEndRequested) yield;
})";

void HostWatching(u16 port, int guest)
{
    SCompany game(u"Ann", port, new CRuledCore);
    game.SaveMaps(u"Duel");
    const CProgramSync pace(guest);
    game.OpenTitle();
    game.Environment.Files.Disk.Write("user/Scripts/Modes/Show.Script.txt", kWatchingMode);
    game.MakeServer();
    // The host is a spectator in both cases. At first nothing is forced, so the view must follow
    // Bob, who drives. Then the mode names Ann as the target, and the view must show her.
    // Comparing the end of the screen's text keeps the two steps apart, as "Watch Ann" does not
    // end with "Watch".
    for (const auto& [status, name] : { std::pair("Watch", u"Bob"), { "Watch Ann", u"Ann" } }) {
        ASSERT_TRUE(game.RunUntil([&] { return ReadScreen(game, *game.Screen).ends_with(status); }, 10000))
            << game.GetState();
        // Gives the camera time to change after the text has appeared, because both are set by the
        // mode at the same time.
        game.Frames(50);
        const CGamePlayground& played = *game.Game->CurrentPlayground;
        const CGamePlayer* const seen = played.GetTarget(*played.GameTerminals[0]).ShownPlayer;
        ASSERT_TRUE(seen) << status;
        EXPECT_EQ(seen->GetUser()->Name, name);
        // Converted to a string, so that the letters are compared and not the addresses of two
        // literals. While the host follows Bob, exactly one sign floats in the scene.
        if (status == CFastString("Watch"))
            EXPECT_EQ(game.Game->GameScene->Hud3d->GetShownCount(), 1u) << "the player's name";
    }
    game.QuitServer();
}

void JoinWatched(u16 port, int host)
{
    SCompany game(u"Bob", port, new CRuledCore);
    const CProgramSync pace(host);
    game.OpenTitle();
    game.JoinServer();
    // Waits for the second text, then for the end of the server. If Bob left earlier, the host
    // would have nobody to follow.
    game.Reads("Watch Ann");
    game.ComeBack();
}

void HostWatchers(u16 port, int guest)
{
    SCompany game(u"Ann", port, new CRuledCore);
    game.SaveMaps(u"Duel");
    CProgramSync pace(guest);
    game.OpenTitle();
    game.MakeServer(pace);
    const CGameNetwork& session = *game.Game->Network;
    // A spectator takes no player's place. The host itself has one, so this becomes true only when
    // the guest has joined by a link for spectators.
    const auto isWatched = [&] {
        return std::ranges::any_of(session.PlayerInfos, [](const auto& each) { return !each->HasPlayerPlace; });
    };
    for (int visit = 0; visit < 2; ++visit) {
        ASSERT_TRUE(game.RunUntil(isWatched)) << visit << game.GetState();
        ASSERT_TRUE(game.RunUntil([&] { return session.PlayerInfos.size() == 1; })) << visit << game.GetState();
        // The guest checks in this time that its program does not return to the server by itself.
        // Meanwhile, its clock advances by 40 seconds, and the server must still accept the second
        // link afterwards.
        if (visit == 0) pace.Stall(); // the host's program stands still between the guest's two visits
    }
    game.QuitServer();
}

// Follows two links to a server. The first link is followed before any title is loaded: the server says which title it
// plays.
void FollowLinks(u16 port, int host)
{
    SCompany game(u"Bob", port, new CRuledCore);
    const CProgramSync pace(host);
    // Opens the program without loading a title, as for a player who clicks on a link in a
    // browser. The first link has to bring the title, too. The second one is followed from the
    // menus of this title.
    game.OpenNetwork();
    // The form with "q" joins at once. The other one first shows the dialog of the server, in
    // which the test chooses to watch.
    for (const char* link : { "#qspectate=", "#spectate=" }) {
        SCOPED_TRACE(link);
        game.AwaitCall(pace); // waits until the host's process says that its server runs
        // Builds the link anew with each call, so that opening it twice is the same as clicking
        // twice.
        const auto open = [&] { return game.Game->LinkHandler->SetCmdLineUrl(link + Format("127.0.0.1::%u", port)); };
        ASSERT_TRUE(open());
        game.Frames(5);
        ASSERT_TRUE(open()); // the player clicks again, because nothing is to be seen yet
        if (link == std::string("#spectate=")) {
            ASSERT_TRUE(game.RunUntil([&] { return bool(game.Game->Menus->Dialogs->GetCurrentFrame()); }));
            game.Answer(game.Game->Menus->Dialogs, "ButtonSpectator");
        }
        ASSERT_TRUE(game.RunUntil([&] { return game.Game->Network->IsRoundRunning; })) << game.GetState();
        EXPECT_EQ(game.Game->LoadedDrovaTitle, game.Title);
        // The player watches, so none of the places for players is taken. HostWatchers recognizes
        // the visit by the same value.
        EXPECT_FALSE(game.Game->Network->LocalPlayer->HasPlayerPlace);
        // The link is opened once more while its server is already being visited. The 300 frames
        // show that this neither disturbs the visit nor leads to another one later.
        ASSERT_TRUE(open());
        game.Frames(300);
        game.Game->Network->Client->Disconnect();
        ASSERT_TRUE(game.RunUntil([&] { return game.GetPage() == "FrameNetworkLan"; })) << game.GetState();
        EXPECT_EQ(game.Game->Network->LocalPlayer->GetPlayerId(), 0) << "that of the server is gone with it";
        game.Frames(200);
        EXPECT_FALSE(game.Game->Network->IsInNetworkGame) << "the player has been there";
    }
}

// Players with accounts. The master server has confirmed their logins by its signature, and tells them on which servers
// the others play.
struct SOnlineCompany : SCompany {
    SOnlineCompany(const char16_t* name, u16 port, const CRsaKey& masterKey)
        : SCompany(name, port, new CRuledCore), Own(name)
    {
        // The key is kept as a pointer, so it must outlive the game. Both programs get the same
        // key, because the test creates it before it starts them: otherwise, neither would accept
        // the login that the other one shows.
        Own.Server.Key = &masterKey;
        // Tells the base which account to use, and with this also to which page ComeBack returns.
        // The pointer leads to a member, so this object must stay where it is.
        Account = &Own;
    }
    bool Plays(const CFastString& other)
    {
        // Agrees to messages and looks at the players in each frame. The inner wait is limited to
        // a single frame, so that the messages are not left standing. The other player is found by
        // the login, which is written in small letters, unlike the name.
        return RunUntil([&] {
            Accept();
            return IsPlayedBy(2, 1) && FindPlayerInfoByLogin(*Game->Network, other);
        });
    }
    SAccount Own;
};

void HostOnline(u16 port, int guest, const CRsaKey& masterKey)
{
    SOnlineCompany game(u"Ann", port, masterKey);
    game.SaveMaps(u"Duel");
    CProgramSync pace(guest);
    game.OpenNetwork();
    ASSERT_TRUE(game.Launch()) << game.GetState();
    // The page for the internet, not the list of local servers. Signing in may show messages on
    // the way, which are accepted.
    game.PressButton("CardMultiplayer");
    ASSERT_TRUE(game.RunUntil([&] { return game.Accept(), game.GetPage() == "FrameInternetLeague"; }));
    // The host's account has signed in on another computer, so the master server refuses this request. The host's
    // server must still check that guests use their own logins.
    game.Own.Server.Answers["GetBuddies"] = "<e><v>8</v></e>";
    game.MakeServer();
    ASSERT_TRUE(game.RunUntil([&] { return game.Accept(), bool(game.Game->CurrentPlayground); })) << game.GetState();
    // Asks the master server once, so that the refusal prepared above really arrives while the
    // server is running. The request is a routine, and is resumed once in each frame until it is
    // done.
    CMwRoutineOf<SGameMasterResult> asks = AskMasterServer(game.Game->Game.MasterServer->GetBuddies());
    ASSERT_TRUE(game.RunUntil([&] { return !asks.Resume(); }));
    game.Own.Server.Answers.erase("GetBuddies");
    // The server must still count as one on the internet, as only then are the logins of guests
    // checked. The guest is called after this, so it joins under exactly these conditions.
    EXPECT_TRUE(IsPlayingOnInternet(*game.Game->Network));
    pace.Call();
    ASSERT_TRUE(game.Plays("bob")) << game.GetState();
    ASSERT_TRUE(game.Hears("I like it")) << game.GetState();
    game.QuitServer();
    // Empties the list of requests, so that the comparison below contains only what the program
    // sends while it quits.
    game.Own.Server.TakeRequestNames();
    ASSERT_TRUE(game.Quit()) << game.GetState();
    // The order counts: the statistics and the profile have to be sent while the session still
    // exists, and signing off comes last.
    EXPECT_EQ(game.Own.Server.TakeRequestNames(),
              (std::vector<std::string>{ "SendPlayerStats", "UpdateOnlineProfile", "Disconnect" }));
}

void JoinOnline(u16 port, int host, const CRsaKey& masterKey)
{
    SOnlineCompany game(u"Bob", port, masterKey);
    const CProgramSync pace(host);
    // The master server's answer to the question where a player is. It gives the address, the port
    // and the title of Ann's server, which is all that the link "#qjoin=ann" needs to find her by
    // her login.
    game.Own.Server.Answers["Find"] =
        Format("<c><n>1</n><i><i><lo>ann</lo><r>1</r><p>127.0.0.1</p><q>%u</q><ti>Racing</ti></i></i></c>", port);
    game.OpenNetwork();
    // The host calls only when its server is running and its account has been refused, so the
    // guest does not join too early.
    game.AwaitCall(pace);
    ASSERT_TRUE(game.Game->LinkHandler->SetCmdLineUrl("#qjoin=ann"));
    ASSERT_TRUE(game.Plays("ann")) << game.GetState();
    game.Own.Server.Answers["AddFavourite"] = "<c/>";
    // Throws away the requests made while joining. After this, adding the favourite has to cause
    // exactly one request, with the login of the host in it.
    game.Own.Server.TakeRequests();
    game.OpenMenu();
    game.Game->Menus->RunAction("DialogInGameMenu_SwitchFavourite");
    const auto& server = static_cast<const CGameCtnNetwork&>(*game.Game->Network).GetCtnServerInfo();
    EXPECT_TRUE(game.RunUntil([&] { return server.IsFavourite; })) << game.GetState();
    const auto asked = game.Own.Server.TakeRequests();
    ASSERT_EQ(asked.size(), 1u);
    EXPECT_NE(asked[0].Body.find("<name>AddFavourite</name><params><l>ann</l>"), std::string::npos) << asked[0].Body;
    // The master server answers that the guest's account has signed in elsewhere, too. The visit goes on, but
    // afterwards the guest has to sign in again.
    game.Own.Server.Answers["GetBuddies"] = "<e><v>8</v></e>";
    // Makes a request, waits for the answer, and then tells whether the program still counts as
    // signed in.
    const auto hasSession = [&] {
        CMwRoutineOf<SGameMasterResult> asks = AskMasterServer(game.Game->Game.MasterServer->GetBuddies());
        return game.RunUntil([&] { return !asks.Resume(); }) && game.Game->Game.MasterServer->IsConnected;
    };
    // During the visit, the refusal must not end the session. After the return, the same question
    // must do so, and the program has to go back to the main page, where the player can sign in
    // anew.
    EXPECT_TRUE(hasSession());
    game.Say("I like it");
    ASSERT_TRUE(game.RunUntil([&] { return game.Accept(), game.GetPage() == "FrameInternetLeague"; }))
        << game.GetState();
    EXPECT_FALSE(hasSession());
    EXPECT_TRUE(game.RunUntil([&] { return game.Accept(), game.GetPage() == "FrameMain"; })) << game.GetState();
}

// Hosts a game. A tool starts the server, and controls it by the methods that servers offer to tools.
void LeadServer(u16 port)
{
    SCompany game(u"Ann", port);
    game.SaveMaps(u"Race");
    game.OpenTitle();
    // Sends one order and expects success. The method's name is part of the message, since a
    // failure would otherwise not tell which of the orders was refused.
    const auto does = [&](const char* method, const CFastString& values = "") {
        const CFastString answer = AskAsTool(method, values);
        EXPECT_NE(answer.find("<boolean>1</boolean>"), answer.npos) << method << answer;
    };
    const auto value = [](const CFastString& text) { return "<param><value>" + text + "</value></param>"; };
    does("SetMaxPlayers", value("<int>5</int>"));
    does("SetServerName", value("Hall"));
    CFastString teams;
    // Three teams with three values each, sent in a row as nine parameters. The first entry is
    // nobody's team, so number 1 is "Whales", which is checked on the running server.
    for (const char* name : { "", "Whales", "Seals" })
        teams += value(name) + value("<double>0.5</double>") + value("World");
    does("SetTeamInfo", teams);
    does("SetWarmUp", value("<boolean>1</boolean>"));
    does("SetForcedMods",
         value("<boolean>1</boolean>") +
             value("<array><data><value><struct><member><name>Env</name><value>Kyrel</value></member><member><name>Url"
                   "</name><value>http://a.example/a.zip</value></member></struct></value></data></array>"));
    // The server is started twice with the same settings. Most of them must still hold the second
    // time, but the warm-up belongs to one run of the server.
    for (const char* start : { "with all maps", "again" }) {
        SCOPED_TRACE(start);
        does("StartServerLan");
        ASSERT_TRUE(game.RunUntil([&] { return game.GetRace(); })) << game.GetState();
        // Whichever map comes first is skipped, and the other one has to be played. So the test
        // does not depend on the order of the maps.
        const CFastString unwanted = ToUtf8(game.Game->GetChallenge()->MapName);
        // Makes sure that the vote below comes before the round has begun, which is the case to be
        // tested.
        ASSERT_EQ(game.Game->Network->LocalPlayer->State, kNetRoundStart);
        // Skips the current map before its round begins.
        EXPECT_TRUE(game.Game->Network->RunVotableCommand("NextMap", {}));
        ASSERT_TRUE(game.RunUntil([&] { return game.IsOn(unwanted == "Bay" ? "Oasis" : "Bay"); })) << game.GetState();
        const auto& server = static_cast<const CGameCtnNetwork&>(*game.Game->Network).GetCtnServerInfo();
        EXPECT_EQ(server.Places.MaxPlayers, 5u);
        EXPECT_EQ(server.ServerName, u"Hall");
        EXPECT_EQ(server.IsWarmUp, start != CFastString("again")) << "a warm-up ends with its server";
        EXPECT_EQ(server.GetTeamProfile(1).GetName(), u"Whales");
        // The replacements for the environment's look exist while the server runs. After quitting
        // they must be gone, or they would change the player's own games.
        ASSERT_TRUE(game.Game->NetworkGameServices->GetMapOverrides());
        EXPECT_EQ(game.Game->NetworkGameServices->GetMapOverrides()->Mods.size(), 1u);
        // Waits for the start of the race, so that leaving takes the usual way through the in-game
        // menu.
        game.RunUntil([&] { return game.GetRace()->IsStarted; });
        game.QuitServer();
        EXPECT_FALSE(game.Game->NetworkGameServices->GetMapOverrides()) << "which are the server's";
    }
}

// Players who have made things themselves. Models are told apart by their number of vertices.
struct SMaker : SCompany {
    // Opens the program in the constructor, because making items and blocks needs the catalogue of
    // a running game. The title is entered later, by EnterTitle or by a link, so a test can
    // prepare its things in between.
    SMaker(const char16_t* name, u16 port) : SCompany(name, port)
    {
        Dialogs += "\nFrameDialogReplayLoaded: Button ButtonWatch";
        OpenProgram();
    }
    void OpenProgram()
    {
        // Also used to start the program again after it has quit, on the same files, so what it
        // prepares is prepared anew each time.
        OpenNetwork();
        // Adds the environment to the catalogue, which otherwise learns of it only when a title is loaded.
        AddOrRefreshCollectionChapter(*Game, Environment.Chapter->CollectionFid.Get());
        // A house can have a sign: a skin that replaces its model. The look that the title has for its environment,
        // `ModFid`, replaces the models of towers.
        GiveSkin(*Environment.House, *Environment.House, u"Wall.Solid.kvz");
        // The towers take their skin from the decoration, not from themselves, so the look of the
        // whole environment decides about them. Their usual model has 12 vertices and that of the
        // look 39, so the two can be told apart in the text that See returns.
        GiveSkin(*Environment.Tower, *Environment.Decoration, u"Plank.Solid.kvz");
        Title->ModFid.Fid = SaveSolid(u"Look.Solid.kvz", 39, *CSystemEngine::s_Instance->GetDataFolder())->Fid;
        // The skin's file contains nothing but the player's name. See prints this text, so it
        // shows whose skins have arrived on a machine. The checksum is computed from the same
        // text, because it identifies the content to the others.
        const CFastStringInt skin = u"Skins\\" + PlayerName + u".zip";
        User().GetOrCreateFidByPath(skin)->WriteContent(ToUtf8(PlayerName));
        Game->Game.Profile->VehiclesSettings->GetVehicle(Title->VehicleIdent).Skin = {
            .Name = skin, .Checksum = ComputeSha256(ToUtf8(PlayerName))
        };
    }
    static CSystemFids& User() { return *CSystemEngine::s_Instance->GetUserFolder(); }
    // Returns the radius of the sphere that cars collide with in a solid. It follows from the number of vertices, so
    // that the tests notice if cars collide with another model than the one that is seen.
    static float GetRadius(u32 vertexCount) { return float(vertexCount) / 100; }
    static CMwNodRef<CPlugSolid> SaveSolid(const CFastStringInt& path, u32 vertexCount, CSystemFids& folder)
    {
        const CMwNodRef<CPlugSolid> solid = SStagedEnvironment::MakeSolid(vertexCount);
        // Gives the solid a sphere for collisions whose size depends on the model: 30 vertices
        // make a radius of 0.3. ExpectTouchedAsSeen computes the same number from what is shown.
        const auto touched = std::make_shared<GmSurfSphere>();
        touched->Radius = GetRadius(vertexCount);
        solid->GetTree()->Surface->SetGmSurf(touched);
        CSystemArchiveNod::SaveNodToFile(path, *solid, &folder);
        // Returns the solid as it is loaded from the file, and not the one just built, because
        // callers need an object that belongs to a file: they use its `Fid`, or store references
        // to it.
        return LoadNodRefFromFid<CPlugSolid>(*folder.GetFidByPath(path));
    }
    static CSystemPackDesc* GetContent(const CFastStringInt& path)
    {
        // Describes a file of the user's folder in the form in which maps refer to skins and
        // songs. The file must exist already, as the result of the search is used unchecked.
        return &CSystemPackManager::s_Instance->GetPackDescForFid(*User().GetFidByPath(path));
    }
    static void GiveSkin(const CGameCtnBlockInfo& block, CGameCtnCollector& owner, const CFastStringInt& usual)
    {
        // Builds the usual model with 12 vertices, names it in a skin as the part that can be
        // replaced, and saves the owner with this skin. The block then shows a copy of that model.
        // For the house, block and owner are the same. For the tower, the owner is the decoration.
        const auto solid = SaveSolid(usual, 12, *CSystemEngine::s_Instance->GetDataFolder());
        const CMwNodRef<CPlugGameSkin> skin = new CPlugGameSkin;
        skin->AddEntry(solid->Fid, "*Model", ClassIdOf<CPlugSolid>);
        owner.Skin = skin;
        CSystemArchiveNod::SaveNodToFid(*owner.Fid, owner);
        const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
        mobil->SetSolid(CPlugSolid::CreateFromModel(solid.Get()).Get());
        block.VariantBaseGround->SetMobil(0, 0, mobil.Get());
    }

    void Offer(const CFastStringInt& name) const
    {
        // Adds a file that is already on the disk to the catalogue of the running game. The name
        // may contain a folder, as in "Yard\\Gate".
        CSystemFid* const file = User().GetFidByPath(u"Blocks\\Moon\\" + name + u".ObjectInfo.kvz");
        AddCollectors(*Game, { &file, 1 });
    }
    void Make(const char* name, CGameCtnCollector& model) const
    {
        // The identity is set before saving, so that the file, the catalogue and the maps that are
        // made later all use the same one.
        model.Ident = Environment.Ident(CMwId(name));
        CSystemArchiveNod::SaveNodToFile(u"Blocks\\Moon\\" + Widen(name) + u".ObjectInfo.kvz", model, &User());
        Offer(Widen(name));
    }
    void MakeItem(const char* name, u32 vertexCount) const
    {
        // Makes an item of two files: its description, and its mesh beside it. A guest needs both,
        // and JoinWithFullDisk finds both names in its message. A second call with the same name
        // replaces them, which is how versions of an item are made.
        const CMwNodRef<CGameCtnObjectInfo> item = new CGameCtnObjectInfo;
        item->ObjectInfoType = EObjectInfoType::Ornament;
        item->Flags.IsFreelyAnchorable = true;
        item->VisModelStatic = SaveSolid(u"Blocks\\Moon\\" + Widen(name) + u".Solid.kvz", vertexCount, User()).Get();
        Make(name, *item);
    }
    void MakeBlock(const char* name, u32 vertexCount) const
    {
        // Unlike an item, a block carries its model inside its own file. The same model is put
        // into each slot of each variant, so the number of vertices is the same wherever the block
        // stands.
        const CMwNodRef<CGameCtnBlockInfoClassic> block = new CGameCtnBlockInfoClassic;
        block->OnCreate();
        const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
        mobil->SetSolid(SStagedEnvironment::MakeSolid(vertexCount).Get());
        for (CGameCtnBlockInfoVariant* variant : block->GetVariants()) {
            variant->GrowMobilSlots(1);
            for (u32 slot = 0; slot < variant->MobilSlots.size(); ++slot) variant->AddMobil(slot, mobil.Get());
        }
        Make(name, *block);
    }
    void SaveWorld(const char16_t* name, std::initializer_list<const char*> items, const char* block, u32 sign) const
    {
        const CFastStringInt signFile = CFastStringInt(u"Skins\\") + name + u".Solid.kvz",
                             song = CFastStringInt(u"Media\\Musics\\") + name + u".ogg";
        SaveSolid(signFile, sign, User());
        // The map is saved while the song still is a draft, so what the map knows about the file
        // no longer fits the final one. Guests must get the file as it is when they play.
        User().GetOrCreateFidByPath(song)->WriteContent("draft");
        SaveWorld(name, items, block, signFile, song);
        // The author changes the song after saving the map. The other players hear the changed one.
        User().GetFidByPath(song)->WriteContent("song of " + ToUtf8(name));
    }
    void SaveWorld(const char16_t* name, std::initializer_list<const char*> items, const char* block,
                   const CFastStringInt& sign, const CFastStringInt& song) const
    {
        // Builds a map with the things that See lists: the given items, one named block, a tower,
        // and a house with a sign. Each must stand in a cell of its own. SaveMacroblock later
        // selects the cells of the house, at 3, 2, 3, and of the items, at 5, 2, 5, so these
        // places have to agree.
        const CMwNodRef<CGameCtnChallenge> map = Environment.NewMap();
        map->MapName = name;
        map->ChallengeParameters->MapType = u"Race";
        map->ChallengeParameters->AuthorTime = 5000; // in ms
        map->ChallengeParameters->IsValidatedForScriptModes = true;
        for (const char* const item : items) {
            CGameCtnAnchoredObject& placed = *map->AnchoredObjects.emplace_back(new CGameCtnAnchoredObject);
            placed.Identifier = Environment.Ident(CMwId(item));
            placed.BlockUnitCoord = { 5, 2, 5 };
            placed.RelativeOrAbsolutePosition = { 170, 20, 170 };
        }
        Environment.AddBlock(*map, CMwId(block), { 1, 2, 1 });
        Environment.AddBlock(*map, CMwId("Tower"), { 6, 2, 6 });
        CGameCtnBlock& house = Environment.AddBlock(*map, CMwId("House"), { 3, 2, 3 });
        house.Skin = new CGameCtnBlockSkin;
        // The sign and the song are stored as references to files in the user's folder, not as
        // content of the map. So guests have to fetch them, and STrap can name other files here.
        house.Skin->PackDesc = GetContent(sign);
        map->CustomMusicPackDesc = GetContent(song);
        map->CreateUid();
        map->SetAuthorInfo(GetAuthorIdentity(*Game));
        const CFastStringInt file = CFastStringInt(u"Maps\\") + name + u".Map.Kvz";
        CSystemArchiveNod::SaveNodToFile(file, *map, &User());
        // Enters the new file into the list of maps, because the menus and the tests find maps
        // there by their names.
        MapInfoCache().GetOrCreateForFid(*User().GetFidByPath(file));
    }

    static u32 Count(const CPlugTree& tree)
    {
        // Adds up the vertices that are shown in the whole tree. Trees without a visual count as
        // 0, but their children are still looked at.
        u32 count = tree.Visual ? tree.Visual->GetVertexCount() : 0;
        for (const auto& child : tree.GetChilds()) count += Count(*child);
        return count;
    }
    static CFastString Read(const CSystemPackDesc* content)
    {
        // Returns an empty text if there is no content, no file for it, or if the file cannot be
        // opened. So a skin or song that has not arrived yet shows up as an empty entry instead of
        // an error.
        const auto file = content && content->GetFid() ? content->GetFid()->OpenForReading() : nullptr;
        CFastString text(file ? file->GetSize() : 0, ' ');
        if (file) file->ReadAll(text.data(), u32(text.size()));
        return text;
    }
    size_t CountTextures(const SGameCtnIdentifier& item) const
    {
        // Counts the textures among the files that the item's model needs. An item that the
        // catalogue does not know, or that has no file, has none.
        const CMwNodRef<CGameCtnObjectInfo> model = Game->GlobalCatalog->FindObjectInfo(item);
        std::vector<CFastStringInt> missing;
        const auto isTexture = [](const auto& file) { return file->FileName.ends_with(u".dds"); };
        return model && model->Fid
                   ? size_t(std::ranges::count_if(CollectFilesOfModel(*model->Fid, &missing), isTexture))
                   : 0;
    }
    static void ExpectTouchedAsSeen(const CPlugTree& tree)
    {
        // Surfaces of other types are passed over. A sphere must have the radius that follows from
        // the vertices shown in the same tree. If a car touched the player's own model while the
        // host's is shown, the two numbers would differ.
        const GmSurf* const surface = tree.Surface ? tree.Surface->GetGmSurf() : nullptr;
        if (surface && surface->Type == EGmSurfType::Sphere)
            EXPECT_EQ(static_cast<const GmSurfSphere*>(surface)->Radius, GetRadius(Count(tree)));
        for (const auto& child : tree.GetChilds()) ExpectTouchedAsSeen(*child);
    }
    // Lists the map's song, its items and blocks, and the skins of the players, sorted by name.
    CFastString See() const
    {
        const CGameCtnChallenge* const map = Game->GetChallenge();
        // There is nothing to list before the map and its scene exist. The word differs from what
        // any test expects, so the waits go on.
        if (!map || !Game->GameScene || !Game->GameScene->Stage) return "nothing";
        // A set sorts the entries and drops equal ones, so two houses with the same sign appear
        // once, and the result does not depend on the order on the map. Names in capitals come
        // before "song", which therefore stands last, and the names of the players come first.
        // Many tests compare only the end of the text, which leaves the players out.
        std::set<CFastString> seen = { Read(map->CustomMusicPackDesc.Get()) };
        const auto add = [&](const SGameCtnIdentifier& ident, const CSceneMobil* mobil) {
            // A thing that has no model yet is listed with 0 vertices. So the text becomes right
            // only when everything has been loaded.
            seen.insert(Format("%s %u", ident.Id.GetText().c_str(), mobil ? Count(*mobil->GetTree()) : 0));
        };
        for (const auto& item : map->AnchoredObjects) {
            const CSceneMobil* const mobil = Game->GameScene->Stage->GetItemMobil(*item);
            add(item->Identifier, mobil);
            if (mobil) ExpectTouchedAsSeen(*mobil->GetTree());
            if (CountTextures(item->Identifier)) seen.insert(item->Identifier.Id.GetText() + " in colours");
        }
        for (const auto& block : map->Blocks)
            if (!block->IsTerrain() && !block->IsClip()) add(block->Identifier, block->Mobil.Get());
        // Adds the text in each player's skin. A player without a skin adds an empty entry, which
        // is sorted to the front: this is where the leading ", " in SVersionOfTitle::Sees comes
        // from.
        for (const auto& player : Game->Network->PlayerInfos)
            seen.insert(Read(static_cast<CGamePlayerInfo&>(*player).GetSkinPack(Title->VehicleIdent)));
        CFastString text;
        for (const CFastString& each : seen) text += each + ", ";
        return text;
    }
    // Saves a map or a replay by an action of the in-game menu. `answer` is the message that must follow, and `name`
    // the name of the file if the game asks for one.
    void Keep(const char* action, const char* answer, const char16_t* name = u"Kept")
    {
        OpenMenu();
        Game->Menus->RunAction(action);
        // Looks at the dialogs in each frame, because some actions ask for a name and others do
        // not. If the question comes, it is answered. The wait ends with the expected message,
        // which is then closed.
        const auto isDone = [&] {
            if (GetDialog() == "FrameDialogSaveAs") {
                Game->BasicDialogs->String = name;
                Answer(Game->BasicDialogs->Dialogs, "ButtonSave");
            }
            return GetMessage() == answer;
        };
        ASSERT_TRUE(RunUntil(isDone)) << GetState();
        Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
        Frames(10);
    }
    // What everybody must see on Bay, whatever items of the same names they have themselves: the
    // sign with 24 vertices on the house, the host's Hut and Lamp with 18 and 30, the tower with
    // the look's 39, and the two imported items with their textures.
    static constexpr const char* kBay = "House 24, Hut 18, Lamp 30, Moon\\Stone.ObjectInfo.kvz 24, "
                                        "Moon\\Stone.ObjectInfo.kvz in colours, Moon\\Yard\\Gate.ObjectInfo.kvz 24, "
                                        "Moon\\Yard\\Gate.ObjectInfo.kvz in colours, Tower 39, song of Bay, ";
    // Run by both the host and the guest, so both have to see the same things. The names at the
    // front of the text prove that the skins of both have arrived, too.
    void PlayWorlds(bool keepsThem = false)
    {
        for (const auto& [map, seen] :
             { std::pair<CFastString, CFastString>("Bay", CFastString("Ann, Bob, ") + kBay),
               { "Oasis", "Ann, Bob, House 27, Moon\\Stone.ObjectInfo.kvz 24, "
                          "Moon\\Stone.ObjectInfo.kvz in colours, Shed 21, Tower 39, song of Oasis, " } }) {
            SCOPED_TRACE(map);
            ASSERT_TRUE(RunUntil([&] { return IsOn(map); }, 10000)) << GetState();
            // Files may arrive after the race has begun, so the comparison is repeated until it
            // fits. Both players still stand at their starts then, and drive on only after seeing
            // everything.
            ASSERT_TRUE(RunUntil([&] { return See() == seen; }, 10000)) << See();
            // On Bay, the guest saves the map. On Oasis, it saves the previous replay, which is
            // the race on Bay. So OpenKept looks for the things of Bay in both.
            if (keepsThem)
                map == "Bay" ? Keep("DialogInGameMenuAdvanced_OnSaveChallenge", "Map downloaded")
                             : Keep("DialogInGameMenuAdvanced_OnSavePrevReplay", "Replay saved");
            Key(SDL_SCANCODE_UP, true);
            // Bay ends when both players have driven far enough. Oasis does not have to end, since
            // the guest leaves the server there.
            if (map == "Bay") ASSERT_TRUE(RunUntil([&] { return !IsOn(map); }, 10000)) << GetState();
            Key(SDL_SCANCODE_UP, false);
        }
    }
    void OpenKept() // opens the saved map and replay without the server
    {
        // Compares only the end of the text, because the skins at its front depend on who is
        // there. The map is played alone, and the replay is watched. Both must still show the
        // host's things without the server.
        const auto seesBay = [&] { return See().ends_with(kBay); };
        ChooseMap(MapInfoCache().FindByStrippedName(u"Bay"));
        EXPECT_TRUE(RunUntil(seesBay)) << See() << GetState();
        Frames(20);
        LeaveGame();
        OpenFile(*UserFolders().FindFid(kReplaysFolder, u"Kept.Replay.Kvz"));
        ASSERT_TRUE(RunUntil([&] { return bool(Game->Menus->Dialogs->GetCurrentFrame()); })) << GetState();
        Answer(Game->Menus->Dialogs, "ButtonWatch");
        // The viewer of replays must be open as well, so that the race before cannot be mistaken
        // for the replay.
        EXPECT_TRUE(RunUntil([&] { return Game->ClipViewer && seesBay(); })) << See() << GetState();
        Frames(20);
        Press(SDL_SCANCODE_ESCAPE);
        EXPECT_TRUE(RunUntil([&] { return !Game->ClipViewer && Game->Menus->Menus->IsDisplayed; })) << GetState();
    }
    void BuildOnKept()
    {
        Game->Menus->CurrentPage = EMenuPage::Editors;
        // Choosing a map on the page of the editors opens it for editing instead of playing. It is
        // saved under two names in a row, so the second save has to keep the host's things after
        // the first one has written them.
        Game->Menus->SelectedChallengeInfo = MapInfoCache().FindByStrippedName(u"Bay");
        Choose(EMenuResult::PlayMap);
        ASSERT_TRUE(RunUntil([&] { return Game->Editor && See().ends_with(kBay); })) << See() << GetState();
        for (const char16_t* const name : { u"Cup 1", u"Cup 2" }) ASSERT_TRUE(SaveMap(name)) << GetState();
        static_cast<CGameCtnEditorCommon&>(*Game->Editor.Nod()).Press(EMapAction::Menu);
        ASSERT_TRUE(RunUntil([&] { return !Game->Editor; })) << GetState();
        for (const char16_t* const name : { u"Cup 1", u"Cup 2" }) {
            ASSERT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; })) << GetState();
            ChooseMap(MapInfoCache().FindByStrippedName(name));
            const auto seesBay = [&] { return See().ends_with(kBay) && Game->GetChallenge()->MapName == name; };
            EXPECT_TRUE(RunUntil(seesBay)) << See() << GetState();
            Frames(20);
            // Depending on the page from which the map was chosen, it is open in the editor or in
            // a race, and each is left in its own way.
            Game->Editor ? Press(SDL_SCANCODE_ESCAPE) : LeaveGame();
        }
    }
};

// The host imports a stone, and a gate with an animation. The texture lies in a folder beside each of them.
void HostMaker(u16 port, int guest)
{
    // Runs the importer in a folder of its own before the game starts. The results are copied to
    // the player's folder below. "Yard/Gate" lies one folder deeper than "Stone", so paths within
    // the environment's folder are tested, too.
    CImporterProgram importer;
    for (const std::string name : { "Stone", "Yard/Gate" }) {
        const std::string path = "home/DrovaSphere/WorkBlocks/Moon/" + name;
        const SFbxTestNode node = { .Name = "A", .Mesh = MakeFbxCubeMesh(1, 2), .Materials = { "_TDSN_Stone" } };
        importer.Folder.Write(path + ".fbx", WriteFbx(MakeFbxScene({ node }, 7400), {}));
        // the header of a TGA file with 8 x 8 pixels
        const std::string header("\0\0\2\0\0\0\0\0\0\0\0\0\x08\0\x08\0\x18\0", 18);
        // The header is given with its length of 18, because it contains zeros, at which a plain
        // literal would end. It is followed by 8 x 8 pixels of three bytes, which makes 192.
        importer.Folder.Write(path.substr(0, path.rfind('/')) + "/Texture/Stone_D.tga", header + std::string(192, 'x'));
        const std::vector<u8> animation = SaveFile(*CMwNodRef<CPlugAnimFile>(new CPlugAnimFile));
        // Only the gate gets an animation beside its mesh. The content is the same empty animation
        // file each time, which is enough for a further file that has to travel.
        if (name == "Yard/Gate")
            importer.Folder.Write(path + ".Anim.kvz", std::string(animation.begin(), animation.end()));
        ASSERT_EQ(importer.Run({ "Object", ("Moon/" + name + ".fbx").c_str() }), 0) << importer.Output;
    }
    SMaker game(u"Ann", port);
    CProgramSync pace(guest);
    for (const char* const folder : { "Blocks", "WorkBlocks" })
        copy(importer.Folder.Host / "home/DrovaSphere" / folder, game.Environment.Files.Disk.Host / "user" / folder,
             std::filesystem::copy_options::recursive);
    // The files were copied without the engine's knowledge, so it has to read its folders again
    // before they can be offered.
    game.User().Browse(true);
    game.Offer(u"Stone");
    game.Offer(u"Yard\\Gate");
    game.MakeItem("Lamp", 30);
    game.MakeBlock("Hut", 18);
    game.MakeBlock("Shed", 21);
    // The maps are saved last, since they refer to the items, blocks and files made above. Stone
    // stands on both maps, so a guest meets the same item twice.
    game.SaveWorld(u"Bay", { "Lamp", "Moon\\Stone.ObjectInfo.kvz", "Moon\\Yard\\Gate.ObjectInfo.kvz" }, "Hut", 24);
    game.SaveWorld(u"Oasis", { "Moon\\Stone.ObjectInfo.kvz" }, "Shed", 27);
    game.EnterTitle();
    game.MakeServer(pace);
    game.PlayWorlds();
    // Tells the guest that the host has seen everything as well. The guest leaves only after
    // reading this, and the host waits for that before closing the server.
    game.Say("Seen");
    ASSERT_TRUE(game.RunUntil([&] { return game.Game->Network->PlayerInfos.size() == 1; }, 10000)) << game.GetState();
    game.QuitServer();
}

void JoinMaker(u16 port, int host)
{
    SMaker game(u"Bob", port);
    const CProgramSync pace(host);
    game.MakeItem("Lamp", 6); // the guest has other models than the host under these names
    game.MakeBlock("Hut", 9);
    // Returns the file that the catalogue has for a name, or null if the name is unknown. The
    // results are kept from before the visit, and compared with those after it.
    const auto find = [&](const char* name) {
        const CGameCtnArticle* const article =
            game.Game->GlobalCatalog->FindArticle(game.Environment.Ident(CMwId(name)));
        return CMwNodRef<CSystemFid>(article ? article->CollectorFid.Get() : nullptr);
    };
    const CMwNodRef<CSystemFid> lamp = find("Lamp"), hut = find("Hut");
    game.AwaitCall(pace);
    const CFastString link = Format("#qjoin=127.0.0.1::%u", port);
    ASSERT_TRUE(game.Game->LinkHandler->SetCmdLineUrl(link));
    const CMwNodRef<CGameMenu>& dialogs = game.Game->BasicDialogs->Dialogs;
    // True while the message with the button for cancelling is shown and the program is already on
    // the server.
    const auto mayCancel = [&] {
        return IsPlaying(*game.Game->Network) && dialogs->IsDisplayed &&
               FindControlByName(dialogs->GetCurrentFrame(), "ButtonAbort");
    };
    // The guest cancels while the items are still being downloaded, and joins again afterwards.
    ASSERT_TRUE(game.RunUntil(mayCancel)) << game.GetState();
    game.Answer(dialogs, "ButtonAbort");
    game.ComeBack();
    ASSERT_TRUE(game.Game->LinkHandler->SetCmdLineUrl(link));
    // Sees both worlds completely in the second try, and saves the map and the replay for
    // OpenKept. The cancelled download must have left nothing behind that would hinder this.
    game.PlayWorlds(true);
    EXPECT_TRUE(game.Hears("Seen", 10000)) << game.GetState();
    game.Game->Network->Client->Disconnect();
    game.ComeBack();
    // The visit must not change the guest's catalogue: Lamp and Hut still lead to his own files,
    // and Shed, which only the host has, stays unknown.
    EXPECT_TRUE(find("Lamp") == lamp && find("Hut") == hut && !find("Shed"));
    ASSERT_TRUE(game.Quit()) << game.GetState();
    for (auto* const mode : { &game.Title->SoloModeFid, &game.Title->NetModeFid, &game.Title->SplitScreenModeFid })
        mode->Fid = nullptr; // a title cannot be saved while it names a file in the user's folder
    // As if the program had crashed before it could save the index of the cache.
    std::filesystem::remove(game.Environment.Files.Disk.Host / "user/Config/checksum.txt");
    game.Config->FileTransferMaxCacheSize = 1; // makes the next start remove files from the cache
    game.Config->ProposesLargerCache = false;
    // Starts again with a cache that is too small for its content and has lost its index. The
    // saved map and replay must show the host's things all the same, so they cannot depend on
    // files that the cache may remove.
    game.OpenProgram();
    ASSERT_TRUE(game.Launch()) << game.GetState();
    game.OpenKept();
    game.BuildOnKept();
}

// A map and an item from a stranger, which name private files of the host as their parts. Guests must not get these
// files.
struct STrap : SMaker {
    using SMaker::SMaker;
    // The three files in the host's folder that the stranger's map and item name as their parts: a
    // model, a picture and a script.
    static constexpr const char16_t *kKey = u"Config\\Key.Solid.kvz", *kShot = u"ScreenShots\\Shot.tga",
                                    *kRules = u"Scripts\\Modes\\Cup.Script.txt";
    // Only these two files are handed over, the map and the item. The files that they name stay
    // behind, so the host's own files of the same names take their place.
    static constexpr const char* kFiles[] = { "Maps/Bay.Map.Kvz", "Blocks/Moon/Lamp.ObjectInfo.kvz" };
    static constexpr u32 kVertices = 33;

    static void WritePrivateFiles(const char* content)
    {
        // Writes the same names on both machines, but with different texts: "draft" for the
        // stranger, and "secret" for the host. So JoinTrap can recognize the host's content
        // wherever it turns up. The model has no text, and is recognized by its name.
        SaveSolid(kKey, kVertices, User());
        for (const char16_t* const file : { kShot, kRules }) User().GetOrCreateFidByPath(file)->WriteContent(content);
    }
    void Lay(const std::filesystem::path& place) const
    {
        // The files have to exist while the item and the map are made, as references can be saved
        // only to files that are there. The item uses the model as its mesh, and the map uses the
        // picture as a sign and the script as its song.
        WritePrivateFiles("draft");
        const CMwNodRef<CGameCtnObjectInfo> lamp = new CGameCtnObjectInfo;
        lamp->ObjectInfoType = EObjectInfoType::Ornament;
        lamp->VisModelStatic = LoadNodRefFromFid<CPlugSolid>(*User().GetFidByPath(kKey)).Get();
        Make("Lamp", *lamp);
        SaveWorld(u"Bay", { "Lamp" }, "Tower", kShot, kRules);
        Copy(Environment.Files.Disk.Host / "user", place);
    }
    static void Copy(const std::filesystem::path& from, const std::filesystem::path& to)
    {
        for (const std::filesystem::path file : kFiles) {
            // The folders for blocks may not exist yet at the target, so they are created first.
            create_directories((to / file).parent_path());
            copy_file(from / file, to / file);
        }
    }
};

void HostTrap(u16 port, int guest, const std::filesystem::path& trap)
{
    STrap game(u"Ann", port);
    CProgramSync pace(guest);
    // The host's own files are there before the map arrives. The map and the item are then copied
    // over, made known to the engine, and entered into the catalogue and the list of maps, just as
    // if the host had downloaded them.
    STrap::WritePrivateFiles("secret");
    STrap::Copy(trap, game.Environment.Files.Disk.Host / "user");
    game.User().Browse(true);
    game.Offer(u"Lamp");
    MapInfoCache().GetOrCreateForFid(*game.User().GetFidByPath(u"Maps\\Bay.Map.Kvz"));
    game.EnterTitle();
    game.MakeServer(pace);
    game.AwaitVisit();
    game.QuitServer();
}

void JoinTrap(u16 port, int host)
{
    STrap game(u"Bob", port);
    const CProgramSync pace(host);
    game.AwaitCall(pace);
    ASSERT_TRUE(game.Game->LinkHandler->SetCmdLineUrl(Format("#qjoin=127.0.0.1::%u", port)));
    ASSERT_TRUE(game.RunUntil([&] { return IsPlaying(*game.Game->Network); }, 10000)) << game.GetState();
    // The host's skin is not secret, so this player must get it.
    const auto hasSkin = [&] { return game.See().find("Ann, ") != CFastString::npos; };
    // Seeing the skin proves that files do travel between the two programs. Without this, the
    // checks below would also succeed if no transfer worked at all.
    EXPECT_TRUE(game.RunUntil(hasSkin, 5000)) << game.See() << game.GetState();
    game.Frames(300);
    // Goes through all content that this program knows of. The names of the host's files may be
    // known, but none of them may have a file here. The 300 frames before give such a file the
    // time to arrive.
    for (const auto& content : CSystemPackManager::s_Instance->PackDescs)
        if (game.Read(content.Get()) == "secret" || content->Name == game.kKey)
            EXPECT_FALSE(content->GetFid()) << ToUtf8(content->Name);
    game.Game->Network->Client->Disconnect();
    game.ComeBack();
}

void HostLamp(u16 port, int guest)
{
    SMaker game(u"Ann", port);
    CProgramSync pace(guest);
    // The lamp consists of two files, its description and its mesh. These are the names that
    // JoinWithFullDisk expects in the message.
    game.MakeItem("Lamp", 30);
    game.SaveWorld(u"Bay", { "Lamp" }, "Tower", 24);
    game.EnterTitle();
    game.MakeServer(pace);
    game.AwaitVisit();
    game.QuitServer();
}

void JoinWithFullDisk(u16 port, int host)
{
    SMaker game(u"Bob", port);
    const CProgramSync pace(host);
    game.AwaitCall(pace);
    // This changes a global value, but each player runs in a process of its own, so neither the
    // host nor other tests notice it.
    g_GameNetTuning.MapStallTime = 5000;
    {
        // The disk counts as full only within this block. The message is compared afterwards, when
        // the program can write again.
        const CFullDisk full(200);
        ASSERT_TRUE(game.Game->LinkHandler->SetCmdLineUrl(Format("#qjoin=127.0.0.1::%u", port)));
        const auto isTold = [&] { return game.GetMessage().find("Could not load map!") != CFastString::npos; };
        EXPECT_TRUE(game.RunUntil(isTold, 10000)) << game.GetState();
    }
    EXPECT_EQ(game.GetMessage(), "The match was interrupted:\nCould not load map!\nUnable to download data: \n"
                                 " - Lamp.ObjectInfo.kvz\n - Lamp.Solid.kvz\nNothing can be written to the disk.\n"
                                 "Returning to menus.");
    game.ComeBack();
}

// A title in several versions. The file of its lamp is the same in all of them, but the lamp's mesh, the sign, the look
// and the song differ.
struct SVersionOfTitle : SMaker {
    SVersionOfTitle(const char16_t* name, u16 port, u32 version) : SMaker(name, port)
    {
        // Bob is a guest without a skin, so that the host has nothing to fetch from Bob's computer. Bob must get the
        // host's files all the same.
        if (PlayerName == u"Bob") Game->Game.Profile->VehiclesSettings->GetVehicle(Title->VehicleIdent).Skin = {};
        // The sizes follow from the version, so that each thing tells from which one it comes.
        // Version 1 has a lamp of 30 vertices, a sign of 15 and a look of 18. Version 2 has 60, 30
        // and 36.
        MakeItem("Lamp", 30 * version);
        SaveSolid(kSign, 15 * version, User());
        SaveSolid(kLook, 18 * version, User());
        User().GetOrCreateFidByPath(kSong)->WriteContent(Format("song %u", version));
        // Moves the five files into the pack of the title. They are added under their paths in the
        // user's folder, so they are found under the same names there. The loose files are deleted
        // afterwards, because otherwise they could be used instead of those in the pack.
        CPlugFilePack pack;
        Title->Pack.Fid = User().GetOrCreateFidByPath(u"Packs\\Racing.Title.Pack.Kvz");
        EXPECT_TRUE(pack.OpenForWriting(*Title->Pack.Fid));
        const CFastStringInt files[] = { u"Blocks\\Moon\\Lamp.ObjectInfo.kvz", u"Blocks\\Moon\\Lamp.Solid.kvz", kSign,
                                         kLook, kSong };
        for (const CFastStringInt& file : files) EXPECT_TRUE(pack.AddFile(*User().GetFidByPath(file), file));
        EXPECT_TRUE(pack.CloseWriting());
        for (const CFastStringInt& file : files) EXPECT_TRUE(User().GetFidByPath(file)->DeleteOnDisk(true));
        // Refers to the look by its path, where no loose file lies any more. Thus the look can
        // come only from the title's pack.
        Title->ModFid.Fid = User().GetOrCreateFidByPath(kLook);
    }
    static CFastString GetAll(u32 version, u32 look)
    {
        // The version of the towers is given separately, because a saved map brings its own lamp,
        // sign and song, but not the look. GetAll(2, 1) gives "House 30, Lamp 60, Tower 18, song
        // 2, ".
        return Format("House %u, Lamp %u, Tower %u, song %u, ", 15 * version, 30 * version, 18 * look, version);
    }
    void Sees(u32 version)
    {
        ASSERT_TRUE(RunUntil([&] { return IsOn("Bay"); }, 10000)) << GetState();
        // Begins with an empty entry for Bob, who has no skin, followed by Ann's. On the server,
        // the look is that of the host as well, so both arguments are the same.
        EXPECT_TRUE(RunUntil([&] { return See() == ", Ann, " + GetAll(version, version); }, 10000)) << See();
    }
    void SeesAlone(const char16_t* map, const CFastString& all)
    {
        // Plays one of the player's maps without a server, looks at its things, and leaves. The
        // end of the text is compared, so it does not matter what the player's skin adds at the
        // front.
        ChooseMap(MapInfoCache().FindByStrippedName(map));
        EXPECT_TRUE(RunUntil([&] { return See().ends_with(all); })) << ToUtf8(map) << See() << GetState();
        Frames(20);
        LeaveGame();
    }
    static constexpr const char16_t *kSign = u"Skins\\Sign.Solid.kvz", *kLook = u"Skins\\Look.Solid.kvz",
                                    *kSong = u"Media\\Musics\\Song.ogg";
};

void HostVersion(u16 port, int guest, u32 version)
{
    SVersionOfTitle game(u"Ann", port, version);
    CProgramSync pace(guest);
    game.EnterTitle();
    // Saved after the title has been entered, because the sign and the song are now only in its
    // pack.
    game.SaveWorld(u"Bay", { "Lamp" }, "Tower", game.kSign, game.kSong);
    game.MakeServer(pace);
    // The guest comes twice. The line of chat carries the number of the visit, so the guest cannot
    // mistake the first one for the second.
    for (int visit = 0; visit < 2; ++visit) {
        game.Sees(version);
        game.Say(Format("Seen %d", visit));
        const CGameNetwork& session = *game.Game->Network;
        ASSERT_TRUE(game.RunUntil([&] { return session.PlayerInfos.size() == 1; }, 10000)) << game.GetState();
    }
    game.QuitServer();
}

// Joins a server whose title may have another version than this player's title. On the server, things must look as they
// do for the host. On the player's own maps, they must look as in the player's own version. The player joins twice, the
// second time with an empty cache.
void JoinVersion(u16 port, int host, u32 version, u32 hosted)
{
    SVersionOfTitle game(u"Bob", port, version);
    const CProgramSync pace(host);
    game.EnterTitle();
    game.SaveWorld(u"Home", { "Lamp" }, "Tower", game.kSign, game.kSong);
    game.AwaitCall(pace);
    game.JoinServer();
    game.Sees(hosted);
    const CSystemPackManager& packs = *CSystemPackManager::s_Instance;
    // Counts the files of the title that lie in the cache, and so have come from the host. Skins
    // and other content are left out by their names. The five files of the title are the lamp's
    // description, its mesh, the sign, the look and the song.
    const auto isFetched = [&](const auto& content) {
        const bool isOfTitle = content->Name.starts_with(u"Blocks") || content->Name == game.kSign ||
                               content->Name == game.kLook || content->Name == game.kSong;
        return isOfTitle && content->GetFid() && packs.IsInCacheFolder(*content);
    };
    // If the versions differ, four files are fetched. The fifth one, that of the item, is equal in both versions.
    EXPECT_EQ(std::ranges::count_if(packs.PackDescs, isFetched), version == hosted ? 0 : 4);
    // Stays until the host has seen everything, too, and only then leaves.
    EXPECT_TRUE(game.Hears("Seen 0", 10000)) << game.GetState();
    game.Game->Network->Client->Disconnect();
    game.ComeBack();
    // Empties the cache behind the program's back, but leaves its folders. The player's own map
    // must not miss anything, and the second visit has to fetch the files again.
    for (const auto& file :
         std::filesystem::recursive_directory_iterator(game.Environment.Files.Disk.Host / "user/Cache"))
        if (file.is_regular_file()) std::filesystem::remove(file);
    game.SeesAlone(u"Home", game.GetAll(version, version));
    game.OpenLocalNetwork();
    game.JoinServer();
    game.Sees(hosted);
    EXPECT_TRUE(game.Hears("Seen 1", 10000)) << game.GetState();
    // Saved during the second visit, after the cache had been emptied. So the map is put together
    // from files that have just been fetched anew.
    game.Keep("DialogInGameMenuAdvanced_OnSaveChallenge", "Map downloaded");
    game.Game->Network->Client->Disconnect();
    game.ComeBack();
    game.SeesAlone(u"Home", game.GetAll(version, version));
    // The saved map brings the host's version of its files, but the towers wear the look of this player's title.
    game.SeesAlone(u"Bay", game.GetAll(hosted, version));
    game.Game->Menus->CurrentPage = EMenuPage::Editors;
    game.Game->Menus->SelectedChallengeInfo = MapInfoCache().FindByStrippedName(u"Bay");
    game.Choose(EMenuResult::PlayMap);
    // The editor has to show the same mixture as the race: the host's things, and the towers in
    // the look of this player's title.
    const auto isEdited = [&] { return game.Game->Editor && game.See().ends_with(game.GetAll(hosted, version)); };
    EXPECT_TRUE(game.RunUntil(isEdited)) << game.See() << game.GetState();
}

// An evening of two players who have things of the same names. The host changes her things between the guest's visits.
struct SArtist : SMaker {
    // Makes things whose sizes follow from a version, like SVersionOfTitle, but keeps them as
    // loose files of the player. Ann has version 1 in the first half of the evening and version 3
    // in the second, and Bob has version 2, so whatever is seen can be traced to its owner and
    // time.
    SArtist(const char16_t* name, u16 port, u32 version) : SMaker(name, port)
    {
        // Without clips, houses may stand anywhere.
        for (CGameCtnBlockInfoVariant* variant : Environment.House->GetVariants()) {
            variant->BlockUnitInfos[0]->SetClip(kNorth, {});
            variant->UpdateDerived(Environment.House->GetKind());
        }
        MakeAll(version);
    }
    void MakeAll(u32 version) const
    {
        // Can be called again to replace all things by a newer version under the same names. The
        // vase is made by Ann alone, so Bob sees things on the server that he has no counterpart
        // for.
        MakeItem("Lamp", 30 * version);
        if (PlayerName == u"Ann") MakeItem("Vase", 21 * version);
        SaveSolid(kSign, 15 * version, User());
        User().GetOrCreateFidByPath(kSong)->WriteContent(Format("song %u", version));
    }
    // Version 2 is Bob's. It is the one version without a vase, and GetAll leaves it out there.
    static constexpr u32 kBobs = 2;
    static CFastString GetAll(u32 version)
    {
        const CFastString vase = version == kBobs ? "" : Format("Vase %u, ", 21 * version);
        // Version 1 gives "House 15, Lamp 30, Tower 39, Vase 21, song 1, ", and version 2 gives
        // "House 30, Lamp 60, Tower 39, song 2, ". The towers wear the look of the title, which
        // both players share.
        return Format("House %u, Lamp %u, Tower 39, %ssong %u, ", 15 * version, 30 * version, vase.c_str(), version);
    }
    void OpenAgain() // starts the program again after it has quit
    {
        for (auto* const mode : { &Title->SoloModeFid, &Title->NetModeFid, &Title->SplitScreenModeFid })
            mode->Fid = nullptr; // a title cannot be saved while it names a file in the user's folder
        OpenProgram();
    }
    void Sees(const CFastString& map, u32 version)
    {
        ASSERT_TRUE(RunUntil([&] { return IsOn(map); }, 10000)) << GetState();
        // Unlike many other checks, this one compares the whole text, so the skins of both players
        // must be there as well.
        EXPECT_TRUE(RunUntil([&] { return See() == "Ann, Bob, " + GetAll(version); }, 10000)) << map << See();
    }
    void DriveOn()
    {
        // Both players call this. Bay ends only when both cars are far enough from their starts,
        // so neither program can go on alone.
        Key(SDL_SCANCODE_UP, true);
        ASSERT_TRUE(RunUntil([&] { return !IsOn("Bay"); }, 10000)) << GetState();
        Key(SDL_SCANCODE_UP, false);
    }
    void SeesAlone(const char16_t* map, u32 version) { SeesAlone(map, GetAll(version)); }
    void SeesAlone(const char16_t* map, const CFastString& all)
    {
        Game->Menus->CurrentPage = EMenuPage::Main; // as if the player came from the main menu, and not from an editor
        ChooseMap(MapInfoCache().FindByStrippedName(map));
        // Compared completely: Bob is the only player, and nothing of Ann's skin may be left from
        // the server.
        EXPECT_TRUE(RunUntil([&] { return See() == "Bob, " + all; })) << ToUtf8(map) << See() << GetState();
        Frames(20);
        LeaveGame();
    }
    void Watches(const char16_t* replay, u32 version)
    {
        OpenFile(*UserFolders().FindFid(kReplaysFolder, replay));
        ASSERT_TRUE(RunUntil([&] { return bool(Game->Menus->Dialogs->GetCurrentFrame()); })) << GetState();
        Answer(Game->Menus->Dialogs, "ButtonWatch");
        // The viewer has to be open, and the things have to be those of the race when it was
        // recorded, even if the host has changed hers since.
        EXPECT_TRUE(RunUntil([&] { return Game->ClipViewer && See().ends_with(GetAll(version)); }))
            << ToUtf8(replay) << See() << GetState();
        Frames(20);
        Press(SDL_SCANCODE_ESCAPE);
        EXPECT_TRUE(RunUntil([&] { return !Game->ClipViewer && Game->Menus->Menus->IsDisplayed; })) << GetState();
    }
    CGameCtnEditorCommon& Edit(const char16_t* map, u32 version)
    {
        Game->Menus->CurrentPage = EMenuPage::Editors;
        Game->Menus->SelectedChallengeInfo = MapInfoCache().FindByStrippedName(map);
        Choose(EMenuResult::PlayMap);
        // Throws instead of using ASSERT, because ASSERT works only in functions that return
        // nothing, and this one has to return the editor. CGuest catches the exception and reports
        // it as a failure.
        if (!RunUntil([&] { return Game->Editor && See().ends_with(GetAll(version)); }))
            throw std::runtime_error(See() + GetState());
        Frames(10);
        return static_cast<CGameCtnEditorCommon&>(*Game->Editor.Nod());
    }
    void LeaveEditor(CGameCtnEditorCommon& editor)
    {
        editor.Press(EMapAction::Menu);
        ASSERT_TRUE(RunUntil([&] { return !Game->Editor && Game->Menus->Menus->IsDisplayed; })) << GetState();
    }
    void Place(CGameCtnEditorCommon& editor) // places the chosen model at the cursor
    {
        // Comparing the number of blocks shows whether the editor has accepted the place. The
        // blocks are counted before the cursor acts, since the map starts with some.
        const size_t count = Game->GetChallenge()->Blocks.size();
        editor.Press(EMapAction::CursorPlace);
        Frames(10);
        EXPECT_GT(Game->GetChallenge()->Blocks.size(), count) << GetState();
    }
    void SaveMacroblock(CGameCtnEditorCommon& editor)
    {
        editor.SetPlaceMode(EPlaceMode::CopyPaste);
        // The cells of the house and of the items, as SaveWorld places them. So the macroblock
        // contains the house with the host's sign, the lamp and the vase.
        const GmNat3 cells[] = { { 3, 2, 3 }, { 5, 2, 5 } };
        SelectOrDeselectCells(editor, cells, true);
        BeginSavingSelection(editor);
        ASSERT_TRUE(RunUntil([&] { return GetDialog() == "FrameDialogSaveAs"; })) << GetState();
        Game->BasicDialogs->String = u"Yard";
        Answer(Game->BasicDialogs->Dialogs, "ButtonSave");
        // The editor keeps the macroblock until it has been written, so this waits for the end of
        // the saving.
        ASSERT_TRUE(RunUntil([&] { return !editor.MacroBlockInfoToSave; })) << GetState();
        Frames(10);
    }
    void UseMacroblockAtHome()
    {
        CGameCtnEditorCommon& editor = Edit(u"Home", kBobs);
        // The first macroblock of the environment is the one that SaveMacroblock has saved. It
        // comes from Ann's map and is now placed on Bob's own.
        const auto yard = Game->GetChallenge()->Collection->GetMacroBlockInfo(0);
        ASSERT_TRUE(yard);
        editor.SetPlaceMode(EPlaceMode::Macroblock);
        editor.SelectMacroblockModel(yard.Get());
        EXPECT_TRUE(editor.CurrentMacroBlockInfo) << GetState();
        Place(editor);
        EXPECT_TRUE(SaveMap(u"Home 2")) << GetState();
        LeaveEditor(editor);
        // Two houses appear, because the placed one keeps Ann's sign with 15 vertices beside Bob's
        // with 30. The vase of 21 comes along, as Bob has none. The lamp is listed once with 60:
        // the name "Lamp" means Bob's own item on his own map.
        SeesAlone(u"Home 2", "House 15, House 30, Lamp 60, Tower 39, Vase 21, song 2, ");
    }
    void BuildOn(const char16_t* map, u32 version)
    {
        CGameCtnEditorCommon& editor = Edit(map, version);
        const size_t count = Game->GetChallenge()->Blocks.size();
        // Saves three maps from one session: unchanged, with one more tower, and after undoing
        // this. Cup 1 and Cup 3 must therefore look the same, while Cup 2 has a further entry.
        EXPECT_TRUE(SaveMap(u"Cup 1")) << GetState();
        editor.SelectBlockModel(Environment.Tower.Get());
        // The tower stands one level higher, because a tower in the air looks different from those on the ground.
        editor.Press(EMapAction::CursorRaise);
        Place(editor);
        EXPECT_TRUE(SaveMap(u"Cup 2")) << GetState();
        editor.Press(EMapAction::Undo);
        Frames(10);
        // Undo must bring back the exact number of blocks from before. Otherwise Cup 3 would not
        // be what JoinEvening expects.
        EXPECT_EQ(Game->GetChallenge()->Blocks.size(), count);
        EXPECT_TRUE(SaveMap(u"Cup 3")) << GetState();
        SaveMacroblock(editor);
        LeaveEditor(editor);
    }
    static constexpr const char16_t *kSign = u"Skins\\Sign.Solid.kvz", *kSong = u"Media\\Musics\\Song.ogg";
};

void HostEvening(u16 port, int guest)
{
    SArtist game(u"Ann", port, 1);
    CProgramSync pace(guest);
    for (const char16_t* const map : { u"Bay", u"Oasis" })
        game.SaveWorld(map, { "Lamp", "Vase" }, "Tower", game.kSign, game.kSong);
    for (const u32 version : { 1, 3 }) {
        game.EnterTitle();
        // The guest edits, plays and restarts in the meantime, which takes many frames, hence the
        // long limit. The second server is made only after the guest's call, with the things of
        // version 3.
        if (version == 3) ASSERT_TRUE(game.RunUntil([&] { return pace.IsCalled(); }, 100000)) << game.GetState();
        game.MakeServer(pace);
        game.Sees("Bay", version);
        game.DriveOn();
        game.Sees("Oasis", version);
        const CGameNetwork& session = *game.Game->Network;
        // Waits for the guest to leave Oasis. The server stays until then, as the guest saves a
        // map and a replay there.
        ASSERT_TRUE(game.RunUntil([&] { return session.PlayerInfos.size() == 1; }, 100000)) << game.GetState();
        game.QuitServer();
        // The second half ends here. The first one continues below: the program quits and starts
        // again, and all things are replaced by version 3 under the same names.
        if (version == 3) break;
        ASSERT_TRUE(game.Quit()) << game.GetState();
        game.OpenAgain();
        game.MakeAll(3);
    }
}

void JoinEvening(u16 port, int host)
{
    SArtist game(u"Bob", port, 2);
    CProgramSync pace(host);
    game.EnterTitle();
    game.SaveWorld(u"Home", { "Lamp" }, "Tower", game.kSign, game.kSong);
    const auto visit = [&](u32 version, bool keepsOasis) {
        game.AwaitCall(pace);
        // The call is forgotten right after it has arrived. The second visit would otherwise take
        // the first call for its own, and search for a server that is not there yet.
        pace.ForgetCall();
        if (version == 3) game.OpenLocalNetwork();
        game.JoinServer();
        game.Sees("Bay", version);
        // On the second visit, Bay has been saved before, and the game says so. Ann's things have
        // changed since, and seesAll checks afterwards that the saved Bay shows the newer ones.
        game.Keep("DialogInGameMenuAdvanced_OnSaveChallenge", keepsOasis ? "Map already downloaded" : "Map downloaded");
        game.DriveOn();
        game.Sees("Oasis", version);
        // Oasis is saved only on the second visit, so it is a map whose things have been of
        // version 3 from the beginning.
        if (keepsOasis) game.Keep("DialogInGameMenuAdvanced_OnSaveChallenge", "Map downloaded");
        game.Frames(100);
        game.Game->Network->Client->Disconnect();
        game.ComeBack();
        // The last race on the server can still be saved from the menu of the next game.
        game.ChooseMap(MapInfoCache().FindByStrippedName(u"Home"));
        ASSERT_TRUE(game.RunUntil([&] { return bool(game.GetRace()); })) << game.GetState();
        // The previous race is the one on Oasis, played on the server before this game at home.
        // The two visits use different names, so both replays can be watched at the end.
        game.Keep("DialogInGameMenuAdvanced_OnSavePrevReplay", "Replay saved", keepsOasis ? u"Second" : u"First");
        game.LeaveGame();
    };
    visit(1, false);
    game.SeesAlone(u"Home", 2);
    game.BuildOn(u"Bay", 1);
    // Checks everything that Bob has kept. `lastSaved` is the version that Bay must have. The
    // copies made in the editor remain at version 1, whatever happens to Bay later.
    const auto seesAll = [&](const char* when, u32 lastSaved = 1) {
        SCOPED_TRACE(when);
        game.SeesAlone(u"Home", 2);
        game.SeesAlone(u"Bay", lastSaved);
        for (const char16_t* const map : { u"Cup 1", u"Cup 3" }) game.SeesAlone(map, 1);
        // Two kinds of towers: the one on the ground wears the look with 39 vertices, and the one
        // in the air, placed in the editor, shows a model of 12.
        game.SeesAlone(u"Cup 2", "House 15, Lamp 30, Tower 12, Tower 39, Vase 21, song 1, ");
        game.Watches(u"First.Replay.Kvz", 1);
    };
    seesAll("after he has built on it");
    ASSERT_TRUE(game.Quit()) << game.GetState();
    // as if the program had crashed before it could save the index of the cache
    std::filesystem::remove(game.Environment.Files.Disk.Host / "user/Config/checksum.txt");
    game.Config->FileTransferMaxCacheSize = 1; // makes the next start remove files from the cache
    game.OpenAgain();
    // The catalogue of the new program does not know the files made before, so the lamp and the
    // macroblock are added again.
    game.Offer(u"Lamp");
    AddMacroblockToCatalog(*game.Game, *game.User().GetFidByPath(u"Blocks\\Moon\\Yard.Macroblock.Kvz"));
    ASSERT_TRUE(game.Launch()) << game.GetState();
    seesAll("after a crash");
    game.UseMacroblockAtHome();
    // Makes the cache large enough again, because files are downloaded only if it has room for them.
    CSystemPackManager::s_Instance->SetCacheMaxBytes(50u << 20);
    // Now the host may open the second server. Everything before this has been checked with the
    // host away.
    pace.Call();
    visit(3, true);
    // Only Bay has moved on to version 3 by being saved again. The copies, the first replay and
    // Bob's own map must look as they did before the visit.
    seesAll("after his second visit", 3);
    game.SeesAlone(u"Oasis", 3);
    game.Watches(u"Second.Replay.Kvz", 3);
}

// This mode gives each player a number, and counts how often the player has got one. All players read the number and
// the count. The mode also counts the maps. After each map, it takes its time, as if it showed a ranking.
constexpr const char* kNumbers = R"(main() {
    declare Last = 0;
    declare Map = 0;
    while (True) {
        RequestLoadMap();
        while (!MapLoaded) yield;
        Map += 1;
        while (!MatchEndRequested) {
            declare All = MapName ^ " " ^ Map ^ ": ";
            foreach (User in Users) {
                declare Integer Number for User;
                declare persistent Integer Count for User;
                if (Number == 0) {
                    Last += 1;
                    Number = Last;
                    Count += 1;
                }
                All = All ^ User.Name ^ " " ^ Number ^ "/" ^ Count ^ ", ";
            }
            foreach (User in Users) UIManager.GetUI(User).StatusMessage = All;
            yield;
        }
        sleep(11000);
        RequestUnloadMap();
        yield;
    }
})";

// Players who have not chosen a name. All have copies of the same profile.
struct SPlayer : SCompany {
    using FProfile = std::vector<u8>;
    static FProfile MakeProfile()
    {
        // Builds a finished profile in memory and returns it as the content of a file. It is made
        // once and given to all three programs, so they start with the same identity and name.
        CGamePlayerProfile profile;
        profile.Init();
        profile.AccountSettings->SetNickName(u"Player");
        return SaveFile(profile);
    }
    SPlayer(u16 port, const FProfile& profile) : SCompany(u"Player", port, new CRuledCore)
    {
        // Written before the title opens, so that the program finds a profile at its start and
        // uses it instead of making a new one.
        Environment.Files.Disk.Write("user/Config/player.Profile.Kvz", std::string(profile.begin(), profile.end()));
        SaveMaps(u"Duel");
        OpenTitle();
        Environment.Files.Disk.Write("user/Scripts/Modes/Show.Script.txt", kNumbers);
    }
    void VoteForOasis()
    {
        const auto isThere = [&] {
            // Presses F1 in each frame until the next map is there. The text also contains the
            // mode's count of maps, so "Oasis 2: " shows that the mode has kept its variables from
            // Bay.
            Press(SDL_SCANCODE_F1);
            return ReadScreen(*this, *Screen).find("Oasis 2: ") != CFastString::npos;
        };
        EXPECT_TRUE(RunUntil(isThere, 2000)) << GetState();
    }
};

void HostPlayers(u16 port, const SPlayer::FProfile& profile, int first, int second)
{
    SPlayer game(port, profile);
    const CProgramSync pace(first);
    CProgramSync last(second);
    game.MakeServer();
    // The last guest is called after the first one has arrived. So the numbers are certain: 1 is
    // the host, 2 the first guest, and 3 the last one.
    ASSERT_TRUE(game.IsPlayedBy(2)) << game.GetState();
    last.Call();
    game.Reads("Bay 1: Player 1/1, Player 2/1, Player 3/1, ");
    game.Say("All there");
    // The last guest has left. Reading "Somebody 3/1" afterwards means that the mode has
    // recognized the player again: the number is still 3, and the count has not gone up, although
    // the name has changed.
    ASSERT_TRUE(game.IsPlayedBy(2)) << game.GetState();
    game.Reads("Somebody 3/1, ");
    game.VoteForOasis();
    EXPECT_EQ(game.Game->Network->PlayerInfos.size(), 3u);
    // Said after the count of players, because the guests leave as soon as they read it.
    game.Say("Good night");
    ASSERT_TRUE(game.IsPlayedBy(1)) << game.GetState();
    game.QuitServer();
}

// Runs the program of a guest. The last guest leaves the server for a while, and comes back.
void JoinPlayers(u16 port, const SPlayer::FProfile& profile, int host, bool isLast)
{
    SPlayer game(port, profile);
    const CProgramSync pace(host);
    if (isLast) game.AwaitCall(pace);
    game.JoinServer();
    // Each guest reads the full count first, so nobody leaves before all three have a number.
    game.Reads("Player 3/1, ");
    EXPECT_TRUE(game.Hears("All there")) << game.GetState();
    if (isLast) {
        // Changes the name by a command in the chat, and leaves after that. The mode must
        // recognize the player after the return by something other than the name.
        game.Say("/nick Somebody");
        game.QuitServer();
        game.PressButton("CardMultiLocal");
        // Stays away for a while, so that the host certainly sees the game with two players.
        game.Frames(300);
        game.JoinServer();
        ASSERT_TRUE(game.IsPlayedBy(3)) << game.GetState();
        game.Frames(100);
        game.OpenMenu();
        // Starts a vote for the next map by the menu. The question that follows is agreed to, and
        // then all players vote with F1.
        game.Game->Menus->Answer(kInGameVoteNextMap);
        ASSERT_TRUE(game.RunUntil([&] { return game.GetDialog() == "FrameAskYesNo"; }, 300)) << game.GetState();
        game.Accept();
    }
    game.VoteForOasis();
    // The host says "Good night" after counting the players, so the guests stay until then.
    EXPECT_TRUE(game.Hears("Good night")) << game.GetState();
    game.QuitServer();
}

// This mode remembers players and their screens in variables, and greets players with functions from libraries.
constexpr const char* kMemory = R"(main() {
    declare CGamePlayerInfo Leader;
    declare Integer[CGamePlayerInfo] Numbers;
    declare CGamePlaygroundUIConfig[CGamePlayerInfo] Screens;
    RequestLoadMap();
    while (!MapLoaded) yield;
    declare Layer <=> UIManager.UILayerCreate();
    Layer.DrovalinkPage = "<label id='L'/><script><![CDATA[#Extends \"Libs/Board.Script.txt\"\n" ^
        "***Write***\n***\n (Page.GetFirstChild(\"L\") as CYvLabel).SetText(Words::Greet());\n***\n]]></script>";
    UIManager.UIAll.UILayers.add(Layer);
    while (!MatchEndRequested) {
        foreach (User in Users) {
            if (!Numbers.existskey(User)) Numbers[User] = Numbers.count + 1;
            if (!Screens.existskey(User) && UIManager.GetUI(User) != Null) Screens[User] = UIManager.GetUI(User);
        }
        if (Users.count == 3 && Leader == Null) Leader <=> Users[2];
        declare All = MapName ^ ":";
        foreach (User => Number in Numbers) {
            if (User == Null) All = All ^ " -" ^ Number;
            else All = All ^ " " ^ User.Name ^ Number;
        }
        if (Leader != Null) All = All ^ " behind " ^ Leader.Name;
        foreach (User => Screen in Screens) if (Screen != Null) Screen.StatusMessage = All ^ " for " ^ User.Name;
        yield;
    }
})";
// A page that a tool sends to the screens, outside the mode. It includes a library, which has to
// be found on the host and reach the guests, and it contains the end tag of a script inside a
// comment, which must not end the script.
constexpr const char* kToolsPage = R"(<drovalink><label id="T"/><script><![CDATA[
    #Include "Libs/Deep.Script.txt" as Deep
    // </script> is no end here
    main() { (Page.GetFirstChild("T") as CYvLabel).SetText("Tool: " ^ Deep::All()); }]]></script></drovalink>)";
// Comes to 1,728,000,000 and fits into 32 bits without a sign. The suffix makes the whole product
// unsigned.
constexpr u32 kTwentyDays = 20u * 24 * 60 * 60 * 1000; // in ms

u32 GetGameTime() { return CMwCmdBufferCore::s_Instance->GetGameTime(); }

void HostMemory(u16 port, int first, int second)
{
    SCompany game(u"Ann", port, new CRuledCore);
    game.SaveMaps(u"Duel");
    const CProgramSync pace(first);
    CProgramSync last(second);
    game.OpenTitle();
    const auto& disk = game.Environment.Files.Disk;
    disk.Write("user/Scripts/Modes/Show.Script.txt", kMemory);
    // A chain of libraries: the page extends Board, Board includes Words, and Words includes Deep.
    // The guests have none of these files, so reading "Hello all" on their screens shows that the
    // whole chain works there.
    disk.Write("user/Scripts/Libs/Board.Script.txt",
               "#Include \"Libs/Words.Script.txt\" as Words\nmain() {\n+++Write+++\n}");
    disk.Write("user/Scripts/Libs/Words.Script.txt",
               "#Include \"Libs/Deep.Script.txt\" as Deep\nText Greet() { return \"Hello \" ^ Deep::All(); }");
    // Begins with the mark that some editors put at the start of UTF-8 files, and ends in a
    // comment without a line break. Neither may disturb the script that includes this file.
    disk.Write("user/Scripts/Libs/Deep.Script.txt",
               "\xEF\xBB\xBFText All() { declare A = [0]; if (A[A[0]]>0) return \"one\"; return \"all\"; } // of them");
    // The files were written directly to the disk, so the engine has to read the folder again to
    // find them.
    UserFolders().Refresh(kScriptsFolder);
    // As if the host had been running for almost twenty days. After twenty days, the game's clock starts anew between
    // two maps.
    CMwCmdBufferCore::s_Instance->InitSimulationSchedule(kTwentyDays - 10000);
    game.MakeServer();
    ASSERT_TRUE(game.IsPlayedBy(2)) << game.GetState();
    last.Call();
    game.Reads("Hello all");
    // Cid has joined as the third player and becomes the leader. While Bob is away, his entry
    // remains without a player and is shown as "-2". When he comes back, the same entry has to
    // belong to him again.
    game.Reads("Bay: Ann1 Bob2 Cid3 behind Cid");
    game.Reads("Bay: Ann1 -2 Cid3 behind Cid");
    game.Reads("Bay: Ann1 Bob2 Cid3 behind Cid");
    CFastString page;
    // The page is itself XML and travels inside an XML request, so its signs have to be encoded.
    // The two values behind it belong to the same order.
    XmlAppendEncoded(page, kToolsPage);
    AskAsTool("SendDisplayDrovalinkPage", "<param><value>" + page +
                                              "</value></param><param><value><int>20000</int>"
                                              "</value></param><param><value><boolean>0</boolean></value></param>");
    game.Reads("Tool: all");
    // The clock was set to 10 seconds before this moment, so at 10 ms for each frame it is reached
    // within about 1000 frames of play.
    ASSERT_TRUE(game.RunUntil([] { return GetGameTime() > kTwentyDays; }));
    EXPECT_TRUE(game.Game->Network->RunVotableCommand("NextMap", {}));
    // With the next map, the mode has begun anew, and numbers the players anew.
    game.Reads("Oasis: Ann1 Cid2 Bob3 behind Bob for Ann");
    // The change of maps has started the clock anew, so it must now show a small number. The page
    // of the tool has gone with the old map.
    EXPECT_LT(GetGameTime(), 100'000u);
    game.ReadsNoMore("Tool");
    game.Say("Good night");
    ASSERT_TRUE(game.IsPlayedBy(1)) << game.GetState();
    game.QuitServer();
}

// Runs the program of Cid or of Bob. Bob leaves for a while, and comes back.
void JoinMemory(u16 port, int host, bool isCid)
{
    SCompany game(isCid ? u"Cid" : u"Bob", port, new CRuledCore);
    const CProgramSync pace(host);
    game.OpenTitle();
    if (isCid) game.AwaitCall(pace);
    game.JoinServer();
    game.Reads("Hello all");
    // Both guests wait for the complete list before Bob leaves, so each of the three lists has
    // been on the screens in its turn.
    game.Reads("Bay: Ann1 Bob2 Cid3 behind Cid");
    if (isCid)
        game.Reads("Bay: Ann1 -2 Cid3 behind Cid");
    else {
        game.QuitServer();
        game.PressButton("CardMultiLocal");
        // The break must be long enough for the host and Cid to read the list without Bob.
        game.Frames(300);
        game.JoinServer();
    }
    game.Reads("Tool: all");
    game.Reads(isCid ? "Oasis: Ann1 Cid2 Bob3 behind Bob for Cid" : "Oasis: Ann1 Cid2 Bob3 behind Bob for Bob");
    // The clocks of guests follow that of the host, so they have to jump back as well when it
    // starts anew.
    EXPECT_TRUE(game.RunUntil([] { return GetGameTime() < 100'000; })) << GetGameTime();
    game.ReadsNoMore("Tool");
    EXPECT_TRUE(game.Hears("Good night")) << game.GetState();
    game.QuitServer();
}

// The page of this mode counts down, lists the players, and tells the mode the time on each player's machine. The mode
// itself puts Bob and Cid into their teams.
constexpr const char* kTeams = R"(main() {
    IsTeamMode = True;
    RequestLoadMap();
    while (!MapLoaded) yield;
    declare Layer <=> UIManager.UILayerCreate();
    Layer.DrovalinkPage = """<playerlist lines="3" columns="1"/><label id="L"/><script>main() {
        declare netwrite Integer Net_Second for UI;
        while (True) {
            Net_Second = Now / 1000;
            (Page.GetFirstChild("L") as CYvLabel).SetText(
                (UI.CountdownEndTime - Now) / 3600000 ^ " hour left for teams: " ^ IsTeamMode);
            yield;
        }
    }</script>""";
    UIManager.UIAll.UILayers.add(Layer);
    UIManager.UIAll.CountdownEndTime = Now + 2 * 3600000;
    while (!MatchEndRequested) {
        declare InTime = "In time:";
        foreach (User in Users) {
            if (User.Name == "Bob") User.PlaygroundTeamRequested = 1;
            if (User.Name == "Cid") User.PlaygroundTeamRequested = 2;
            declare UI <=> UIManager.GetUI(User);
            if (UI == Null) continue;
            declare netread Integer Net_Second for UI;
            if (Now / 1000 - Net_Second <= 2) InTime = InTime ^ " " ^ User.Name ^ User.PlaygroundTeamRequested;
        }
        UIManager.UIAll.StatusMessage = InTime;
        yield;
    }
})";

struct STeamPlayer : SCompany {
    STeamPlayer(const char16_t* name, u16 port) : SCompany(name, port, new CRuledCore) {}

    // Returns the names on the visible cards below a frame. Behind a name, '+' stands for a red stripe of the team, and
    // '-' for a blue one.
    CFastString ReadPlayers(const char* frame) const
    {
        auto& root = static_cast<CControlContainer&>(*Screen->GetInterfaceRoot());
        // Looks for the names below one frame only, since the page of the mode and the table of
        // scores list the same players. A hidden frame gives an empty text.
        auto* const shown = FindNamed<CControlContainer>(&root, frame);
        std::vector<CControlBase*> labels;
        if (shown->GetIsVisible()) shown->CollectDescendantsOfClass(ClassIdOf<CControlLabel>, labels);
        CFastString players;
        for (CControlBase* const name : labels) {
            // A list may have more cards than players. Names on hidden cards are left-overs and do
            // not count.
            if (name->GetIdName() != "LabelPlayerName" || !name->GetParent()->GetIsVisible()) continue;
            const auto* const stripe = FindNamed<CControlQuad>(name->GetParent(), "QuadTeam");
            players += ToUtf8(static_cast<CControlLabel*>(name)->Label);
            // The stripe counts only if it is really drawn, not just present. Its colour decides
            // about the team: more red than blue gives '+', otherwise '-'. So "Ann-Bob+" means Ann
            // in blue and Bob in red.
            if (stripe && stripe->GetIsVisible() && stripe->GetTreesForEffects()[0])
                players += stripe->IconVertexColors.x > stripe->IconVertexColors.z ? '+' : '-';
        }
        return players;
    }
    void SeesPlayers(const char* frame, const CFastString& players)
    {
        // The text is read again for the message, so a failure shows what was on the screen in the
        // end.
        EXPECT_TRUE(RunUntil([&] { return ReadPlayers(frame) == players; }))
            << players << " are " << ReadPlayers(frame) << " in " << frame;
    }
    void SeesTeams(const char* inTime, const char* list, const char* scores)
    {
        // The countdown ends two hours after the start of the map, and the whole hours are shown.
        // As soon as a moment has passed, less than two hours are left, so the division gives 1 on
        // each machine whose clock agrees with the host's.
        Reads("1 hour left for teams: True");
        Reads(inTime);
        SeesPlayers("FrameDrovalinkPageContainer", list);
        SeesPlayers("FrameScores", "");
        // The table of scores is shown only while Tab is held. It is checked before, during and
        // after, so a table that stays open is noticed.
        Key(SDL_SCANCODE_TAB, true);
        SeesPlayers("FrameScores", scores);
        Key(SDL_SCANCODE_TAB, false);
        SeesPlayers("FrameScores", "");
    }
    void SeesMap(const CFastString& map, const char* players)
    {
        SCOPED_TRACE(map + players);
        // Among the maps used here, only Bay is played in teams. The page must show the same on
        // each machine.
        const CFastString teams = CFastString("Teams: ") + (map == "Bay" ? "True" : "False");
        const auto isThere = [&] {
            const CFastString screen = ReadScreen(*this, *Screen);
            // The mode writes the map's name last on the screen, so comparing the end makes sure
            // that the text is not from the map before.
            return screen.find(teams) != screen.npos && screen.ends_with(map);
        };
        EXPECT_TRUE(RunUntil(isThere)) << ReadScreen(*this, *Screen) << GetState();
        SeesPlayers("FrameDrovalinkPageContainer", players);
    }
    void SayToTeam(const char* line)
    {
        // Return opens the chat of the team, while T, as in BeginLine, opens that for all.
        Press(SDL_SCANCODE_RETURN);
        Type(line);
        Press(SDL_SCANCODE_RETURN);
    }
};

void HostTeams(u16 port, int first, int second)
{
    STeamPlayer game(u"Ann", port);
    game.SaveMaps(u"Duel");
    const CProgramSync pace(first);
    CProgramSync last(second);
    game.OpenTitle();
    game.Environment.Files.Disk.Write("user/Scripts/Modes/Show.Script.txt", kTeams);
    CMwCmdBufferCore::s_Instance->InitSimulationSchedule(3600000); // as if the host's program had run for an hour
    game.MakeServer();
    ASSERT_TRUE(game.IsPlayedBy(2)) << game.GetState();
    last.Call();
    // The page tells the mode each machine's time in seconds, and the mode lists those that are at
    // most 2 seconds behind. The host's clock is an hour ahead of the time at which the guests
    // start, so they are listed only if they follow the host's clock.
    game.SeesTeams("In time: Ann1 Bob1 Cid2", "Ann-Bob-Cid+", "AnnBobCid");
    for (const char* name : { "Bob", "Cid" })
        EXPECT_TRUE(game.Hears(CFastString(name) + " is here")) << game.GetState();
    // Ann and Bob are in the same team, so Bob must read this and Cid must not. "Good night" is
    // sent to all after it, and tells the guests that the first line would have arrived by now.
    game.SayToTeam("We two");
    game.Say("Good night");
    game.Frames(100);
    game.QuitServer();

    // Afterwards the host plays alone with the same mode, without the teams of the guests.
    game.Game->Menus->SelectedChallengeInfo = MapInfoCache().FindByStrippedName(u"Bay");
    game.Choose(EMenuResult::PlayMap);
    game.SeesTeams("In time: Ann1", "Ann-", "Ann");
    // The game is paused for 1000 frames. Afterwards, the time that the page reports and the time
    // of the mode have to agree again, and the countdown must not be disturbed.
    game.Press(SDL_SCANCODE_PAUSE);
    game.Frames(1000);
    game.Press(SDL_SCANCODE_PAUSE);
    game.Frames(200);
    game.SeesTeams("In time: Ann1", "Ann-", "Ann");
}

void JoinTeams(u16 port, int host, bool isCid)
{
    STeamPlayer game(isCid ? u"Cid" : u"Bob", port);
    const CProgramSync pace(host);
    game.OpenTitle();
    if (isCid) game.AwaitCall(pace);
    game.JoinServer();
    game.SeesTeams("In time: Ann1 Bob1 Cid2", "Ann-Bob-Cid+", "AnnBobCid");
    game.Say(isCid ? "Cid is here" : "Bob is here");
    EXPECT_TRUE(game.Hears("Good night")) << game.GetState();
    // Looks for one frame only, because "Good night" was sent later and is already there. So a
    // line that is missing now has not been sent to this player.
    EXPECT_EQ(game.Hears("We two", 1), !isCid);
    game.ComeBack();
}

// This mode goes on from map to map. Some maps are played in teams.
constexpr const char* kSides = R"(main() {
    declare Layer <=> UIManager.UILayerCreate();
    Layer.DrovalinkPage = """<playerlist lines="3" columns="1"/><label id="L"/><script>main() {
        while (True) {
            (Page.GetFirstChild("L") as CYvLabel).SetText("Teams: " ^ IsTeamMode);
            yield;
        }
    }</script>""";
    UIManager.UIAll.UILayers.add(Layer);
    while (True) {
        RequestLoadMap();
        while (!MapLoaded) yield;
        if (MapName == "Bay") IsTeamMode = True;
        if (MapName == "Oasis") IsTeamMode = False;
        UIManager.UIAll.StatusMessage = MapName;
        while (!MatchEndRequested) yield;
        RequestUnloadMap();
        while (MapLoaded) yield;
    }
})";

void HostSides(u16 port, int first, int second)
{
    STeamPlayer game(u"Ann", port);
    game.SaveMaps(u"Duel");
    const CProgramSync pace(first);
    CProgramSync last(second);
    game.OpenTitle();
    game.Environment.Files.Disk.Write("user/Scripts/Modes/Show.Script.txt", kSides);
    game.MakeServer();
    // The map in teams shows stripes, and the next one without teams must not keep them. Bob
    // reports when he has seen Bay, and only then does the host go on.
    game.SeesMap("Bay", "Ann-Bob+");
    ASSERT_TRUE(game.Hears("Bob is ready")) << game.GetState();
    EXPECT_TRUE(game.Game->Network->RunVotableCommand("NextMap", {}));
    game.SeesMap("Oasis", "AnnBob");
    // Tab stays pressed while Cid comes and goes, so the open table itself has to change, and not
    // just a table that is opened anew.
    game.Key(SDL_SCANCODE_TAB, true);
    game.SeesPlayers("FrameScores", "AnnBob");
    last.Call();
    for (const char* const players : { "AnnBobCid", "AnnBob" }) game.SeesPlayers("FrameScores", players);
    game.Key(SDL_SCANCODE_TAB, false);
    EXPECT_TRUE(game.Game->Network->RunVotableCommand("NextMap", {}));
    // On the last map, Bob is there at first and then leaves, so the list must shrink while the
    // colours stay right.
    for (const char* const players : { "Ann-Bob+", "Ann-" }) game.SeesMap("Bay", players);
    game.QuitServer();
}

// Runs the program of Cid, who visits the server for a moment, or of Bob, who afterwards plays alone, without teams.
void JoinSides(u16 port, int host, bool isCid)
{
    STeamPlayer game(isCid ? u"Cid" : u"Bob", port);
    // Home is neither of the two maps for which the mode decides about teams, so there the mode
    // leaves the setting as it finds it.
    game.SaveMaps(u"Race", { u"Home" });
    const CProgramSync pace(host);
    game.OpenTitle();
    if (isCid) {
        game.AwaitCall(pace);
        game.JoinServer();
        game.SeesMap("Oasis", "AnnBobCid");
        // Cid comes only for a moment, after being called, and causes the two lists with and
        // without him on Oasis.
        return game.QuitServer();
    }
    game.JoinServer();
    game.SeesMap("Bay", "Ann-Bob+");
    game.Say("Bob is ready");
    for (const char* const players : { "AnnBobCid", "AnnBob" }) game.SeesMap("Oasis", players);
    game.SeesMap("Bay", "Ann-Bob+");
    game.QuitServer();
    // The server's mode was not on this player's disk, so it is written here for the game alone.
    game.Environment.Files.Disk.Write("user/Scripts/Modes/Show.Script.txt", kSides);
    game.Game->Menus->SelectedChallengeInfo = MapInfoCache().FindByStrippedName(u"Home");
    game.Choose(EMenuResult::PlayMap);
    // Without a stripe: the teams of Bay on the server must not pass into the player's own game.
    game.SeesMap("Home", "Bob");
}

void HostVelkan(u16 port, int first, int second)
{
    SCompany game(u"Ann", port);
    // Makes the map belong to the environment pack "Velkan" by writing the pack's mark into the
    // collection before the map is saved again. The reference to the collection is taken away
    // afterwards, as it was needed only for saving.
    const CMwNodRef<CGameCtnChallenge> map = game.Environment.SaveRaceMap(u"Bay");
    map->Collection = game.Environment.Ground.Collection;
    map->Collection->CollectionPackMask.First = PackMaskFromName("Velkan")[0];
    CSystemArchiveNod::SaveNodToFile(u"Maps\\Bay.Map.Kvz", *map, CSystemEngine::s_Instance->GetUserFolder());
    map->Collection = nullptr;
    // The foreign environment is not added to the host's installation, so its server does not play
    // this map. This matters for the second guest, who has just that environment and still must
    // not be offered the server.
    game.SaveForeignMap(u"Race");
    CProgramSync pace(first), last(second);
    game.OpenTitle();
    game.MakeServer(pace);
    last.Call();
    // The server stays until both guests have finished their search and called.
    EXPECT_TRUE(game.RunUntil([&] { return pace.IsCalled() && last.IsCalled(); })) << game.GetState();
    game.QuitServer();
}

// The title of both guests is the host's, but it has one environment on each of their machines. The second guest cannot
// play the host's map.
void SearchVelkan(u16 port, int host, bool isLast)
{
    SCompany game(isLast ? u"Cid" : u"Bob", port);
    CProgramSync pace(host);
    // An environment with nothing but a name is enough to decide which maps can be played. It
    // becomes the only one in this player's title.
    const CMwNodRef<CGameCtnCollection> environment = new CGameCtnCollection;
    environment->CollectionId = FindCollectionIdByName(isLast ? "Pellard" : "Velkan");
    CSystemFids* const data = CSystemEngine::s_Instance->GetDataFolder();
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Only.Collection.Kvz", *environment, data));
    game.Title->CollectionFids.resize(1);
    game.Title->CollectionFids[0].Fid = data->GetFidByPath(u"Only.Collection.Kvz");
    game.OpenTitle();
    game.AwaitCall(pace);
    const CGameNetwork& session = *game.Game->Network;
    const auto hasAnswered = [&] { // other players in their menus answer, too
        // Waits for the answer of a server, so an empty list of playable servers below means that
        // the server was rejected, and not that it was never heard.
        return std::ranges::any_of(session.OnlinePlayers, [](const auto& each) { return each->IsServer(); });
    };
    // Asks anew each time and gives the answers 100 frames. The outer wait repeats this, because
    // the host may answer late.
    const auto refresh = [&] {
        game.PressButton("CardRefresh");
        return game.RunUntil(hasAnswered, 100);
    };
    ASSERT_TRUE(game.RunUntil(refresh)) << game.GetState();
    // The server is known to both guests, but it is listed only for the one whose environment fits
    // its map.
    EXPECT_EQ(session.OnlineServers.size(), isLast ? 0u : 1u);
    pace.Call();
    // A call is sent with the next exchange, which comes after every fifth frame. Without these
    // frames, the program could end before the call has left.
    game.Frames(10);
}

// This mode leaves a map while its podium is shown. On the next map, some time passes until the mode ends the podium.
constexpr const char* kPodiums = R"(main() {
    while (True) {
        RequestLoadMap();
        while (!MapLoaded || Users.count < 2) yield;
        sleep(3000);
        UIManager.UIAll.UISequence = CGamePlaygroundUIConfig::EUISequence::Playing;
        sleep(1000);
        UIManager.UIAll.UISequence = CGamePlaygroundUIConfig::EUISequence::Podium;
        sleep(3000);
        RequestUnloadMap();
        while (MapLoaded) yield;
    }
})";

struct SWinner : SCompany {
    SWinner(const char16_t* name, u16 port) : SCompany(name, port, new CRuledCore) {}

    void SeesOnePodiumOnEachMap()
    {
        std::vector<CFastString> seen;
        // Writes down what is shown, but adds an entry only when it differs from the last one. A
        // correct game gives exactly four entries. A podium that is still there at the start of
        // the second map would bring "Oasis: podium" before "Oasis", and one that comes twice
        // would add entries as well.
        const auto look = [&] {
            if (!Game->CurrentPlayground || !Game->GetChallenge()) return false;
            // Reads a member of the interface that is not accessible otherwise, by its name.
            const bool isShown(Member<CMwNodRef<CGamePodium>>(*Game->CurrentPlayground->GetInterface(), "Podium"));
            const CFastString now = ToUtf8(Game->GetChallenge()->MapName) + (isShown ? ": podium" : "");
            if (seen.empty() || seen.back() != now) seen.push_back(now);
            return seen.size() == 4;
        };
        EXPECT_TRUE(RunUntil(look)) << GetState();
        EXPECT_EQ(seen, (std::vector<CFastString>{ "Bay", "Bay: podium", "Oasis", "Oasis: podium" }));
    }
};

void HostPodiums(u16 port, int guest)
{
    SWinner game(u"Ann", port);
    game.SaveMaps(u"Duel");
    const CProgramSync pace(guest);
    game.OpenTitle();
    game.Environment.Files.Disk.Write("user/Scripts/Modes/Show.Script.txt", kPodiums);
    game.MakeServer();
    game.SeesOnePodiumOnEachMap();
    // The guest says this after its own check. The server is closed only then, so the guest can
    // see both podiums.
    ASSERT_TRUE(game.Hears("Bravo")) << game.GetState();
    game.QuitServer();
}

void JoinPodiums(u16 port, int host)
{
    SWinner game(u"Bob", port);
    const CProgramSync pace(host);
    game.OpenTitle();
    game.JoinServer();
    game.SeesOnePodiumOnEachMap();
    game.Say("Bravo");
    game.ComeBack();
}

// Runs `join` in a new process, such as that of a guest. The destructor waits for its end, and fails the test if the
// process has failed.
class CGuest {
public:
    CGuest(u16 port, const std::function<void(u16 port, int host)>& join)
    {
        int ends[2];
        // Two connected sockets, one for each process. After the fork, each process closes the end
        // that it does not use, so the end of one program is noticed by the other.
        if (socketpair(AF_UNIX, SOCK_STREAM, 0, ends) != 0) throw std::runtime_error("no line to the guest");
        m_Program = fork();
        close(ends[m_Program == 0 ? 0 : 1]);
        // Comes after the fork, so it is set in both processes, but only the parent ever uses it:
        // the child does not return from this constructor.
        Line = ends[0];
        if (m_Program != 0) return;
        // An exception must not leave this block. It would unwind into the code of the parent's
        // test, which the child has inherited, and run the rest of it a second time.
        try {
            join(port, ends[1]);
        } catch (const std::exception& error) {
            ADD_FAILURE() << error.what();
        }
        // _exit ends the process without flushing, so the messages of failed checks would be lost.
        // It is used because the normal way out would run the destructors and the exit handlers
        // that belong to the parent. The result is 0 if no check has failed, and 1 otherwise.
        fflush(nullptr);
        _exit(testing::Test::HasFailure());
    }
    // A copy would wait for the same process twice.
    CGuest(const CGuest&) = delete;
    ~CGuest()
    {
        int result = -1;
        // A child that was ended by a signal gives a result other than 0 as well, so crashes of
        // the program are noticed, too. The value -1 remains if the waiting itself fails.
        waitpid(m_Program, &result, 0);
        EXPECT_EQ(result, 0) << "the guest has failed";
    }

    int Line; // the socket to the guest's program, for a CProgramSync, which keeps both programs in step

private:
    pid_t m_Program;
};

// Gives ports from 10000 to 29990 in steps of ten, so that test processes with different numbers
// rarely meet, and each has ten ports to itself. Process 4321 gets 4321 % 2000 = 321, times 10,
// plus 10000, which is 13210.
u16 ChoosePort() { return u16(10000 + getpid() % 2000 * 10); }

// Starts all players in new programs. A copy of a program that already runs would lack its threads, and could not read
// files.
void PlayTogether(const std::function<void(u16 port, int guest)>& host,
                  const std::function<void(u16 port, int host)>& join)
{
    // The outer process runs the host, and starts the guest from there. At the end of the block,
    // it waits for the guest, and a failure of the guest makes the host's process fail, which in
    // turn fails the test. The line to the outer process itself is not used.
    const CGuest both(ChoosePort(), [&](u16 port, int) {
        const CGuest guest(port, join);
        host(port, guest.Line);
    });
}

void PlayInThree(const std::function<void(u16 port, int first, int second)>& host,
                 const std::function<void(u16 port, int host, bool isLast)>& join)
{
    // Starts both guests from the host's process, which gives it a separate line to each of them.
    // The guests have no line between them, so whatever they have to do in turn is arranged by the
    // host.
    const CGuest all(ChoosePort(), [&](u16 port, int) {
        const CGuest first(port, [&](u16 port, int host) { join(port, host, false); });
        const CGuest second(port, [&](u16 port, int host) {
            // Closes this process's copy of the host's socket to the first guest. While the copy is open, the first
            // guest would not notice that the host has gone.
            close(first.Line);
            // The second guest is the one for which `isLast` is true. In most of these tests, it
            // waits for the host's call before it joins.
            join(port, host, true);
        });
        host(port, first.Line, second.Line);
    });
}

} // namespace

TEST(Company, PlaysOnTheInternet)
{
    // Created before the processes are started, so that both inherit the same key.
    CRsaKey masterKey;
    ASSERT_TRUE(masterKey.Generate(1024));
    PlayTogether([&](u16 port, int guest) { HostOnline(port, guest, masterKey); },
                 [&](u16 port, int host) { JoinOnline(port, host, masterKey); });
}

TEST(Company, AToolStartsAndConfiguresTheServer) { LeadServer(ChoosePort()); }
TEST(Company, ChatsAndRacesOnALocalNetwork) { PlayTogether(HostCompany, JoinCompany); }
TEST(Company, PlaysWithJapaneseAndRussianTexts) { PlayTogether(HostInJapan, JoinFromRussia); }
TEST(Company, PlayersWithTheSameNameAreToldApart)
{
    // One profile for all three programs, made before they start. If each made its own, the
    // players would differ from the beginning.
    const SPlayer::FProfile profile = SPlayer::MakeProfile();
    PlayInThree([&](u16 port, int first, int second) { HostPlayers(port, profile, first, second); },
                [&](u16 port, int host, bool isLast) { JoinPlayers(port, profile, host, isLast); });
}
TEST(Company, FindsOnlyServersWithMapsOfItsEnvironments) { PlayInThree(HostVelkan, SearchVelkan); }
TEST(Company, PlaysInTeams) { PlayInThree(HostTeams, JoinTeams); }
TEST(Company, PlaysInTeamsOnSomeMaps) { PlayInThree(HostSides, JoinSides); }
TEST(Company, SeesOnePodiumOnEachMap) { PlayTogether(HostPodiums, JoinPodiums); }
TEST(Company, TheModeRemembersAPlayerWhoLeavesAndReturns) { PlayInThree(HostMemory, JoinMemory); }
// The guest must not be told to look for an item that only the host has.
TEST(Company, GuestsLearnThatTheirDiskIsFull) { PlayTogether(HostLamp, JoinWithFullDisk); }

TEST(Company, GuestsSeeTheItemsAndBlocksOfTheHost) { PlayTogether(HostMaker, JoinMaker); }
TEST(Company, GuestsGetNoPrivateFilesOfTheHost)
{
    const CTemporaryFolder trap;
    {
        // The stranger's program ends with this block, because the destructor waits for it. So the
        // files are complete in `trap` before the host's program starts.
        const CGuest stranger(ChoosePort(), [&](u16 port, int) { STrap(u"Eve", port).Lay(trap.Host); });
    }
    PlayTogether([&](u16 port, int guest) { HostTrap(port, guest, trap.Host); }, JoinTrap);
}
TEST(Company, SavedMapsAndReplaysKeepTheItemsOfTheHost) { PlayTogether(HostEvening, JoinEvening); }
TEST(Company, SeesTheHostsVersionOfATitle)
{
    // A newer server with an older guest, the reverse, and two equal versions, for which nothing
    // of the title has to be fetched.
    for (const auto& [host, guest] : { std::pair(2u, 1u), { 1, 2 }, { 2, 2 } }) {
        SCOPED_TRACE(Format("%u at %u", guest, host));
        PlayTogether([&](u16 port, int line) { HostVersion(port, line, host); },
                     [&](u16 port, int line) { JoinVersion(port, line, guest, host); });
    }
}
TEST(Company, ALinkJoinsAServerAsSpectator) { PlayTogether(HostWatchers, FollowLinks); }
TEST(Company, TheGuestStillRacesAfterEitherProgramStalls) { PlayTogether(HostSlowly, JoinSlowly); }
TEST(Company, SpectatorsFollowTheRacerOrTheForcedTarget) { PlayTogether(HostWatching, JoinWatched); }
TEST(Company, HostAndGuestSeeTheTextsOfTheMode) { PlayTogether(HostMode, JoinMode); }
TEST(Company, GuestsGetTheEmblemOfTheMode) { PlayTogether(HostEmblem, JoinEmblem); }
TEST(Company, APageCannotKeepAPlayerFromDrivingOrLeaving) { PlayTogether(HostHoldingPage, JoinHoldingPage); }
TEST(Company, PagesGetNoKeysWhileThePlayerTypes) { PlayInThree(HostListeners, JoinListeners); }

// Before a server closes, its mode can end what it has begun, even if the whole program ends.
TEST(Company, TheModeLearnsThatItsServerCloses)
{
    SCompany game(u"Ann", ChoosePort(), new CRuledCore);
    game.SaveMaps(u"Duel");
    // Starts a server with a mode that counts how often it has been told to end, and keeps this
    // number with the player. The mode is written before each start, since opening the program
    // again may have replaced it.
    const auto host = [&](const char* text) {
        game.Environment.Files.Disk.Write("user/Scripts/Modes/Show.Script.txt", R"(main() {
            RequestLoadMap();
            while (!MapLoaded) yield;
            declare persistent Integer Ends for Users[0];
            UIManager.UIAll.StatusMessage = "Ends: " ^ Ends;
            while (!ServerShutdownRequested) yield;
            Ends += 1;
        })");
        game.MakeServer();
        game.Reads(text);
    };
    game.OpenTitle();
    host("Ends: 0");
    game.QuitServer();
    // QuitServer ends at the main page, so the list of servers has to be opened again for the next
    // server.
    game.OpenLocalNetwork();
    host("Ends: 1");
    // Closes the whole program while the server is running. The mode must still get the time to
    // count this end, so the third start reads 2.
    game.Close();
    // The title is prepared anew when it is opened again. The references to the mode are removed
    // first, as a title cannot be saved while it names files of the user.
    game.Title->SoloModeFid = game.Title->NetModeFid = game.Title->SplitScreenModeFid = {};
    game.OpenTitle();
    host("Ends: 2");
}

// When its server closes, a mode sends the results of a ranked match to the master server, and others to a site of its
// own. They arrive even though the host is soon back in the menus, and the host gets the points.
TEST(Company, ResultsArriveEvenIfTheHostLeaves)
{
    CRsaKey masterKey;
    ASSERT_TRUE(masterKey.Generate(1024));
    // Accepts whatever the mode sends to its own site, and keeps the requests for the count at the
    // end.
    CScriptedWebServer site([](const std::string&) { return WebAnswer("200 OK", ""); });
    SOnlineCompany game(u"Ann", ChoosePort(), masterKey);
    // The master server lets this player host ranked matches.
    game.Own.Server.Answers["Connect"] =
        "<c><l>%login</l><s>S1</s><ls>1</ls><nv><i><n>LadderMatchCreate</n><v>1</v></i></nv></c>";
    // The answers for opening the match and for its results. The second one contains the points of
    // the host's login, which have to reach the profile.
    game.Own.Server.Answers["NewOpenMatch"] = "<c/>";
    game.Own.Server.Answers["NewAddResults"] = "<c><r><i><l>ann</l><v>12.5</v></i></r></c>";
    game.SaveMaps(u"Duel");
    game.OpenNetwork();
    ASSERT_TRUE(game.Launch()) << game.GetState();
    game.PressButton("CardMultiplayer");
    ASSERT_TRUE(game.RunUntil([&] { return game.Accept(), game.GetPage() == "FrameInternetLeague"; }));
    game.Environment.Files.Disk.Write("user/Scripts/Modes/Show.Script.txt", R"(main() {
        RequestLoadMap();
        while (!MapLoaded) yield;
        Ladder_OpenMatch_Request();
        while (Ladder_RequestInProgress) yield;
        foreach (Score in Scores) {
            Ladder_AddPlayer(Score);
            Score.LadderRankSortValue = 1;
        }
        UIManager.UIAll.StatusMessage = "Ranked";
        while (!ServerShutdownRequested) yield;
        Ladder_CloseMatchRequest();
        Http.CreatePost(")" + site.GetUrl() + R"(/results", "Ann");
    })");
    game.MakeServer();
    ASSERT_TRUE(game.RunUntil([&] { return game.Accept(), bool(game.Game->CurrentPlayground); })) << game.GetState();
    // The match has been opened and the player entered at this point. Only then does quitting lead
    // to results.
    game.Reads("Ranked");
    game.QuitServer();
    const auto& results = game.Game->Game.Profile->EnsureAccountSettings().LadderResults;
    size_t posts = 0;
    // TakeRequests empties the list each time, so the numbers are added up over the frames. The
    // wait ends when both the site and the profile have got their part, in whatever order.
    EXPECT_TRUE(game.RunUntil([&] { return (posts += site.TakeRequests().size()) != 0 && !results.empty(); }))
        << game.GetState();
    // One request, not more: the closing server must not send its results twice.
    EXPECT_EQ(posts, 1u);
}

// Before the round begins, the host waits for players who are still on their way. The host can leave meanwhile.
TEST(Company, TheHostCanLeaveWhileWaitingForPlayers)
{
    SCompany game(u"Ann", ChoosePort(), new CRuledCore);
    game.SaveMaps(u"Duel");
    game.OpenTitle();
    game.MakeServer();
    // While the host waits for others, the mode's player is made a spectator. The same value is
    // checked again with the menu open, to prove that the host leaves during the wait and not
    // after it.
    const auto isWaiting = [&] { return game.Game->Network->LocalPlayer->ForcedSpectator; };
    ASSERT_TRUE(game.RunUntil(isWaiting)) << game.GetState();
    game.Frames(20);
    const auto& car = *static_cast<CTestPlayground&>(*game.Game->CurrentPlayground.Nod()).Car;
    const GmVec3 start = car.GetLocationPtr()->Transl;
    game.Key(SDL_SCANCODE_UP, true), game.Frames(100), game.Key(SDL_SCANCODE_UP, false);
    // The key was held for 100 frames. The car may settle by a small way, but must not drive off.
    EXPECT_LT(Length(car.GetLocationPtr()->Transl - start), 1.5f) << "nobody has a lead";
    game.OpenMenu();
    EXPECT_TRUE(isWaiting());
    game.Answer(game.Game->Menus->Dialogs, "ButtonQuit");
    game.ComeBack();
}

TEST(Company, IsToldThatItsMapCannotBeShown)
{
    SCompany game(u"Ann", ChoosePort(), new CRuledCore);
    game.SaveMaps(u"Duel");
    // Damages a file of the decoration that has been installed before the program opens, so the
    // map is found but its scene cannot be loaded.
    game.Environment.Files->GetDataFolder()->GetFidByPath(u"Day.Scene3d.Kvz")->WriteContent("damaged");
    game.OpenTitle();
    game.MakeServer();
    const auto isTold = [&] { return game.GetMessage().find("Could not load map!") != CFastString::npos; };
    // The player is told about it, and ComeBack accepts the message and returns to the menus
    // instead of trying map after map.
    EXPECT_TRUE(game.RunUntil(isTold)) << game.GetState();
    game.ComeBack();
}

// One of the server's maps has a mood that is not installed here.
TEST(Company, PassesOverAMapThatCannotBeShown)
{
    SCompany game(u"Ann", ChoosePort(), new CRuledCore);
    game.SaveMaps(u"Duel", { u"Aurora", u"Oasis" });
    CSystemFid& file = *CSystemEngine::s_Instance->GetUserFolder()->GetFidByPath(u"Maps\\Aurora.Map.Kvz");
    // Changes the map to a mood that this installation does not have, and writes it back to the
    // same file. It comes first in the list, before Oasis.
    const auto map = LoadNodRefFromFid<CGameCtnChallenge>(file);
    map->DecorationIdentifier.Id = CMwId("Night");
    file.UnlinkNod();
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(file, *map));
    const CMwNodRef<CGameCtnChallenge> behindMenus = game.Environment.NewMap();
    // A map lies behind the menus, too. It uses the same decoration as Oasis, so the check below
    // makes sure that leaving it and failing with Aurora do not leave Oasis with a decoration that
    // is not in use.
    game.Title->MenuBgReplayFid = game.Attach(*behindMenus, u"Behind.Map.Kvz");
    game.OpenTitle();
    game.MakeServer();
    // Oasis has to come both times. After the vote, Aurora would be next and must be passed over
    // again, so the second round tests the way from a running map.
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(game.RunUntil([&] { return game.Game->CurrentPlayground && game.Game->GetChallenge(); }))
            << game.GetState();
        EXPECT_EQ(game.Game->GetChallenge()->MapName, u"Oasis");
        EXPECT_TRUE(game.Game->GetChallenge()->Decoration->IsCurrent());
        game.Frames(50);
        EXPECT_TRUE(game.Game->Network->RunVotableCommand("NextMap", {}));
        EXPECT_TRUE(game.RunUntil([&] { return !game.Game->CurrentPlayground; })) << game.GetState();
    }
}

// A server does not start with a mode that does not compile. Otherwise, it would go from map to map with nothing to
// play, and nobody could leave it.
TEST(Company, AServerDoesNotStartWithABrokenMode)
{
    SCompany game(u"Ann", ChoosePort(), new CRuledCore);
    game.SaveMaps(u"Duel");
    game.OpenTitle();
    const CTemporaryFolder& disk = game.Environment.Files.Disk;
    // The bracket makes the script invalid, so the server must not start. ComeBack then finds the
    // list of servers, and closes the message on the way.
    disk.Write("user/Scripts/Modes/Show.Script.txt", "main() { RequestLoadMap(; }");
    game.MakeServer();
    game.ComeBack();
    CFastString log;
    // The log is kept in files by day, so all of them are read, in case the test runs over
    // midnight.
    for (const auto& day : std::filesystem::directory_iterator(disk.Host / "user/Logs"))
        log += disk.Read("user/Logs/" + day.path().filename().string());
    EXPECT_NE(log.find("The mode does not compile: "), log.npos) << log;
}

// A tool can start the server again although the program shows a message, because nobody may be there to press "OK".
TEST(Company, AToolCanRestartTheServerDespiteAMessage)
{
    SCompany game(u"Ann", u16(10000 + getpid() % 2000 * 10), new CRuledCore);
    game.SaveMaps(u"Duel");
    game.OpenTitle();
    // This mode compiles, but fails when it runs, after the map has been loaded. So the server
    // starts, and ends by itself with a message.
    game.Environment.Files.Disk.Write("user/Scripts/Modes/Show.Script.txt",
                                      "main() { RequestLoadMap(); while (!MapLoaded) yield; declare Zero = 0; "
                                      "declare Fault = 1 / Zero; }");
    game.MakeServer();
    const auto hasFailed = [&] { return game.GetMessage().find("ivision by zero") != CFastString::npos; };
    ASSERT_TRUE(game.RunUntil(hasFailed)) << game.GetState();
    game.Frames(100);
    // The server has ended, but its message is still on the screen. The tool's order has to work
    // in this state, without anybody pressing a button.
    EXPECT_FALSE(game.Game->Network->IsHosting);
    EXPECT_NE(AskAsTool("StartServerLan").find("<boolean>1</boolean>"), CFastString::npos);
    EXPECT_TRUE(game.RunUntil([&] { return bool(game.Game->CurrentPlayground); })) << game.GetState();
    // The second server runs into the same fault, which proves that the mode has really been
    // started again.
    ASSERT_TRUE(game.RunUntil(hasFailed)) << game.GetState();
    game.ComeBack();
}

// Most of what tools have set stays until it is set anew, whoever starts the server, and however the program has ended.
TEST(Company, ServerSettingsOfToolsSurviveACrash)
{
    constexpr const char* kYes = "<boolean>1</boolean>";
    const u16 port = ChoosePort();
    SCompany game(u"Ann", port, new CRuledCore);
    game.SaveMaps(u"Duel");
    const auto open = [&] {
        game.OpenTitle();
        game.Environment.Files.Disk.Write("user/Scripts/Modes/Show.Script.txt",
                                          "#Setting Laps 3\nmain() { RequestLoadMap(); while (True) yield; }");
    };
    // Returns a result that carries the whole answer, so a failed check prints what the tool was
    // told. The value is wrapped as a parameter even if it is empty.
    const auto answers = [](const char* method, const char* text, const CFastString& value = "") {
        const CFastString answer = AskAsTool(method, "<param><value>" + value + "</value></param>");
        return answer.find(text) != answer.npos ? testing::AssertionSuccess() : testing::AssertionFailure() << answer;
    };
    // Waits for the play to begin, and then compares the password and the number of laps. The
    // password has to be there with each server of this test.
    const auto plays = [&](const char* laps) {
        ASSERT_TRUE(game.RunUntil([&] { return game.Game->Network->LocalPlayer->State == kNetPlaying; }))
            << game.GetState();
        EXPECT_TRUE(answers("GetServerPassword", ">secret<"));
        EXPECT_TRUE(answers("GetModeScriptSettings", laps));
        game.Frames(50);
    };
    // Runs in a process of its own, which begins with a copy of `game`. Both processes use the
    // same folders on the disk, so whatever the first one has saved is found by the second, while
    // nothing in memory passes over.
    const auto lead = [&](u16, int) {
        open();
        const CFastString folder = AskAsTool("GetMapsDirectory"), tag = "<string>";
        // Cuts the path out of the answer, from behind "<string>" up to the next tag. The name of
        // a map is added directly, so the path has to end with a separator.
        const size_t path = folder.find(tag) + tag.size();
        EXPECT_TRUE(std::filesystem::exists(folder.substr(path, folder.find('<', path) - path) + "Bay.Map.Kvz"))
            << folder;
        EXPECT_TRUE(answers("SetServerPassword", kYes, "secret"));
        game.MakeServer();
        plays("<i4>3<");
        // Changes the laps of the running server from the mode's own 3 to 7. The next server must
        // start with 7.
        EXPECT_TRUE(answers("SetModeScriptSettings", kYes,
                            "<struct><member><name>Laps</name><value><int>7</int></value></member></struct>"));
        game.QuitServer();
        EXPECT_TRUE(answers("StartServerLan", kYes));
        plays("<i4>7<");
        game.QuitServer();
        game.Game->Menus->SelectedChallengeInfo = MapInfoCache().FindByStrippedName(u"Bay");
        game.Choose(EMenuResult::PlayMap);
        // In a game alone, the mode's own value counts, because the tool has set the laps for the
        // server. The mode needs some time to start, so the question is repeated.
        EXPECT_TRUE(game.RunUntil([&] { return bool(answers("GetModeScriptSettings", "<i4>3<")); })) << "alone";
        EXPECT_TRUE(answers("SetServerComment", kYes, "Welcome"));
        fflush(nullptr);
        // Leaves without any destructor, so the program saves nothing at its end and the folders
        // stay for the parent. What the parent finds was written at the time of each order.
        _exit(testing::Test::HasFailure()); // as if somebody had killed the program
    };
    {
        // The block makes the parent wait for the end of this process before it opens the program
        // itself.
        const CGuest killed(port, lead);
    }
    game.Config->FileTransferEnableUpload = false; // the player has switched uploads off since the killed program ran
    open();
    EXPECT_TRUE(answers("IsP2PUpload", "<boolean>0"));
    game.MakeServer();
    plays("<i4>7<");
    // Quitting is refused while a server runs, and allowed once it is gone. At the end, the
    // program has to stop by this order.
    EXPECT_TRUE(answers("QuitGame", "You must stop server first."));
    game.QuitServer();
    game.PressButton("CardMultiLocal");
    ASSERT_TRUE(game.RunUntil([&] { return game.GetPage() == "FrameNetworkLan"; })) << game.GetState();
    EXPECT_TRUE(answers("QuitGame", kYes)) << "no server is there";
    EXPECT_TRUE(game.RunUntil([&] { return game.HasEnded->IsSet; }));
}

// Nobody sits at a dedicated server, so its owner uploads the maps and starts the server by a tool, also after a
// restart. The server plays the maps that suit its mode.
TEST(Company, AToolUploadsAMapAndStartsADedicatedServer)
{
    SCompany game(u"Ann", ChoosePort(), new CRuledCore);
    const CTemporaryFolder& disk = game.Environment.Files.Disk;
    const CMwNodRef<CSystemFid> mode =
        game.Environment.Files->GetDataFolder()->GetOrCreateFidByPath(u"Scripts\\Modes\\Duel.Script.txt");
    mode->WriteContent("#Setting CompatibleMapTypes \"Duel\"\n"
                       "main() { RequestLoadMap(); while (!MatchEndRequested) yield; }");
    // Replaces the title's mode for servers by one in the title's own folder. It names the type of
    // maps that it can play, which decides about the list of maps below.
    game.Title->NetModeFid.Fid = mode;
    game.SaveMaps(u"Race", { u"Bay" });
    game.SaveMaps(u"Duel", { u"Cove", u"Oasis" });
    // Bay stays on the server, but is of the wrong type. The two suitable maps are moved out of
    // the way, as files that only the owner has, until they are uploaded.
    for (const char* const map : { "Cove.Map.Kvz", "Oasis.Map.Kvz" })
        std::filesystem::rename(disk.Host / "user/Maps" / map, disk.Host / map);
    // The title is chosen on the command line, because nobody is there to choose it in a menu.
    game.OnCreate = [&] {
        game.Game->Game.IsDedicatedServer = true;
        game.Game->CommandLine.Options.push_back({ "/title", u"Racing" });
    };
    const auto answers = [](const char* method, const char* text, const CFastString& values = "") {
        const CFastString answer = AskAsTool(method, values);
        return answer.find(text) != answer.npos ? testing::AssertionSuccess() : testing::AssertionFailure() << answer;
    };
    // Sends the file as text in Base64, to a folder that does not exist yet and has a space in its
    // name.
    const auto uploads = [&](const CFastString& map) {
        return answers("WriteFile", "<boolean>1",
                       "<param><value>My Maps/" + map + "</value></param><param><value><base64>" +
                           Base64Encode(disk.Read(map)) + "</base64></value></param>");
    };
    const auto plays = [&](const char16_t* name) {
        return game.RunUntil([&] {
            return game.Game->Network->LocalPlayer->State == kNetPlaying && game.Game->GetChallenge()->MapName == name;
        });
    };
    game.Open();
    EXPECT_EQ(game.Lines.Text.find("...OK"), CFastString::npos) << "there is no master server";
    // Bay alone does not make a list, since its type does not suit the mode. So the server refuses
    // to start although there is a map.
    EXPECT_TRUE(answers("StartServerLan", "There must be at least one challenge to start server"));
    EXPECT_TRUE(uploads("Oasis.Map.Kvz"));
    EXPECT_TRUE(answers("StartServerLan", "<boolean>1"));
    ASSERT_TRUE(plays(u"Oasis")) << game.GetState();
    // Uploaded while the server is running. The map has to join the list at once, and comes next
    // after the vote.
    EXPECT_TRUE(uploads("Cove.Map.Kvz"));
    EXPECT_TRUE(game.Game->Network->RunVotableCommand("NextMap", {}));
    EXPECT_TRUE(plays(u"Cove")) << game.GetState();
    // The owner's tool brings another mode, for which other maps are made.
    EXPECT_TRUE(answers("SetModeScriptText", "<boolean>1",
                        "<param><value>#Setting CompatibleMapTypes \"Race\"\n"
                        "main() { RequestLoadMap(); while (!MatchEndRequested) yield; }</value></param>"));
    // The list changes to the maps for "Race" only after one more map. The first vote still leads
    // to Oasis, and the second one to Bay, the only map of the new type.
    for (const char16_t* const map : { u"Oasis", u"Bay" }) {
        ASSERT_TRUE(game.Game->Network->RunVotableCommand("NextMap", {}));
        EXPECT_TRUE(plays(map)) << game.GetState();
    }
    // The same map under a second name, put there without a tool. After the new start, the title's
    // own mode counts again, so Cove and Oasis are played. The copy must not come as a third map
    // between them.
    std::filesystem::copy_file(disk.Host / "Cove.Map.Kvz", disk.Host / "user/Maps/Cove 2.Map.Kvz");
    game.Open();
    EXPECT_TRUE(answers("StartServerLan", "<boolean>1"));
    EXPECT_TRUE(plays(u"Cove")) << game.GetState();
    EXPECT_TRUE(answers("StartServerLan", "It must end first.")); // this leaves the list of maps as it is
    EXPECT_TRUE(game.Game->Network->RunVotableCommand("NextMap", {}));
    EXPECT_TRUE(plays(u"Oasis")) << "a map is played once, however often it lies on the disk: " << game.GetState();
}

// The owner of a dedicated server plays on it from the same machine, with the same folders. The server keeps what its
// mode has counted, and leaves the owner's settings alone.
TEST(Company, ADedicatedServerAndItsOwnerKeepTheirOwnData)
{
    const u16 port = ChoosePort();
    SCompany game(u"Ann", port, new CRuledCore);
    game.SaveMaps(u"Duel");
    game.SaveForeignMap(u"Duel");
    const auto play = [&](u16, int server) {
        char byte = 0;
        // Waits for the first byte of the server's program without taking it, so that it is still
        // there for the exchange of CProgramSync. The server opens before it begins to keep in
        // step, and the owner's program must not start earlier.
        recv(server, &byte, 1, MSG_PEEK); // the server is there first
        CProgramSync pace(server);
        // Returns the setting itself, so it can be both written and read. The profile may be
        // another object after the program has been opened again.
        const auto getName = [&]() -> CFastStringInt& { return game.Game->Game.Profile->GetGameSettings().ServerName; };
        game.OpenTitle();
        // the server's program ends during its second map, so that only the first one counts
        for (const char* const visits : { "Bay: Ann 1", "Bay: Ann 2" }) {
            game.AwaitCall(pace);
            pace.ForgetCall();
            game.JoinServer();
            game.Reads(visits);
            // The owner changes a setting while the server uses the same folders, and saves it.
            // The server's own saving must not overwrite this, which is checked after the owner's
            // program has been started again.
            getName() = Widen(visits);
            game.Game->SaveCurrentProfile();
            // Tells the server to go on to Oasis. The second call, after the restart, tells it
            // that the owner has finished this visit.
            pace.Call();
            game.Reads("Oasis: Ann");
            game.QuitServer();
            game.Close();
            game.Title->SoloModeFid = game.Title->NetModeFid = game.Title->SplitScreenModeFid = {};
            game.OpenTitle();
            EXPECT_EQ(ToUtf8(getName()), visits);
            EXPECT_EQ(game.Game->PlayerProfiles.size(), 1u) << "the server is no player";
            pace.Call();
            // Lets the call leave with the next exchange before the program ends or waits again.
            game.Frames(10);
        }
    };
    // The owner's process is started here, before the lines below turn this program into a
    // dedicated server. So the owner's copy of `game` remains an ordinary player, with the same
    // folders.
    const CGuest owner(port, play);
    const CMwNodRef<CSystemFid> mode =
        game.Environment.Files->GetDataFolder()->GetOrCreateFidByPath(u"Scripts\\Modes\\Duel.Script.txt");
    mode->WriteContent(R"(main() {
        RequestLoadMap();
        while (!MapLoaded) yield;
        while (!MatchEndRequested) {
            foreach (User in Users) {
                declare Boolean IsKnown for User;
                declare persistent Integer Visits for User;
                if (!IsKnown) Visits += 1;
                IsKnown = True;
                if (User.Name == "Ann") UIManager.UIAll.StatusMessage = MapName ^ ": Ann " ^ Visits;
            }
            yield;
        }
    })");
    game.Title->NetModeFid.Fid = mode;
    game.OnCreate = [&] {
        game.Game->Game.IsDedicatedServer = true;
        game.Game->CommandLine.Options = { { "/title", u"Racing" } };
    };
    // Opens the program and starts the server by a tool. It is used twice, so the visits that the
    // mode has counted must survive the end of the first program, and the owner then reads 2.
    const auto open = [&] {
        game.Open();
        game.Game->Network->Config.BindAddress = { kLoopbackAddress };
        EXPECT_NE(AskAsTool("StartServerLan").find("<boolean>1"), CFastString::npos);
        EXPECT_TRUE(game.RunUntil([&] { return game.Game->Network->LocalPlayer->State == kNetPlaying; }))
            << game.GetState();
    };
    open();
    CProgramSync pace(owner.Line);
    // Each round has two calls in each direction. The owner is first let in, and reports the
    // number of visits. After the vote, the server waits until the owner has left and checked the
    // settings, and then starts again, except in the last round.
    for (const bool isLast : { false, true }) {
        pace.Call();
        game.AwaitCall(pace);
        pace.ForgetCall();
        EXPECT_TRUE(game.Game->Network->RunVotableCommand("NextMap", {}));
        game.AwaitCall(pace);
        pace.ForgetCall();
        if (!isLast) open();
    }
    EXPECT_EQ(game.Config->ProfileName, "") << "the owner's game uses this setting, too";
}

// A program that the command line gives a new profile fills this profile for its title. A player who uses the profile
// in another program meanwhile keeps the settings.
TEST(Company, AProgramKeepsTheSettingsOfWhoeverSharesItsProfile)
{
    SCompany game(u"Hall", ChoosePort());
    // Names both the title and a profile that does not exist yet, so the program has to create it
    // under this name and fill in what the title needs.
    game.OnCreate = [&] { game.Game->CommandLine.Options = { { "/title", u"Racing" }, { "/profile", u"Hall" } }; };
    game.Open();
    ASSERT_TRUE(game.RunUntil([&] { return game.Game->LoadedDrovaTitle == game.Title; })) << game.GetState();
    game.Frames(10);
    CSystemFid& file = *UserFolders().FindFid(kConfigFolder, u"hall.Profile.Kvz");
    // Loads the profile from the bytes on the disk, and not through the engine's file object,
    // which may still hold the one that the running program uses. The settings of a title are
    // reached only after this title has been bound.
    const auto read = [&] {
        const CMwNodRef<CMwNod> nod = CSystemArchiveNod::LoadNodFromBuffer(*file.OpenForReading());
        const CMwNodRef<CGamePlayerProfile> profile = static_cast<CGamePlayerProfile*>(nod.Get());
        profile->BindTitle("Racing");
        return profile;
    };
    // Plays the part of the other program: it loads the file, changes a server's name and a skin,
    // and writes it back.
    const auto player = read();
    player->GetGameSettings().ServerName = u"Den";
    player->VehiclesSettings->GetVehicle(game.Car->Ident).Skin.Name = u"Red";
    CClassicBufferMemory saved;
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToBuffer(saved, *player) && file.WriteContent(saved.Bytes));
    // The running program knows nothing of the change, and has other values in memory. Its saving
    // must leave the values on the disk as the other program has written them.
    ASSERT_TRUE(game.Game->SaveCurrentProfile());
    EXPECT_EQ(read()->GetGameSettings().ServerName, u"Den");
    EXPECT_EQ(read()->VehiclesSettings->GetVehicle(game.Car->Ident).Skin.Name, u"Red");
}

// A link that comes during a race is followed after it, in the menus. A tool that asks for a server meanwhile is told
// that the race must end first.
TEST(Company, LinksOpenedDuringARaceWaitForItsEnd)
{
    SCompany game(u"Ann", ChoosePort());
    game.SaveMaps(u"Race");
    game.OpenTitle();
    const auto openLink = [&](const char* link) {
        EXPECT_TRUE(game.Game->LinkHandler->SetCmdLineUrl(link));
        game.Frames(3);
    };
    const auto isTold = [&] {
        return game.GetDialog() == "FrameMessage" && game.GetMessage() == "Could not determine the title to use.";
    };
    // Expects exactly as many messages as `links` says. Each link ends in one message, which is
    // closed to let the next one come. After the last one, 300 frames must pass without a further
    // message, and the player must be on the main page.
    const auto endsInMenus = [&](int links) {
        for (; links > 0 && game.RunUntil(isTold); --links) game.Accept();
        return links == 0 && !game.RunUntil(isTold, 300) && game.GetPage() == "FrameMain";
    };
    constexpr const char *kFirst = "#score=a:b:1:1", *kSecond = "#score=a:b:2:1"; // they name no title
    openLink(kFirst);
    EXPECT_TRUE(endsInMenus(1)) << "from the list of servers" << game.GetState();
    const auto isLoading = [&] { return bool(game.GetRace()); };
    const auto isRacing = [&] { return game.GetRace() && game.GetRace()->IsStarted; };
    // The links are opened at three times: once while the race is being loaded, and twice while it
    // runs, so that a second game also works after links have been followed.
    for (const std::function<bool()>& moment : { std::function<bool()>(isLoading), { isRacing }, { isRacing } }) {
        game.PressButton("CardMultiLocal");
        ASSERT_TRUE(game.RunUntil([&] { return game.GetPage() == "FrameNetworkLan"; })) << game.GetState();
        game.MakeServer();
        ASSERT_TRUE(game.RunUntil(moment)) << game.GetState();
        // Three links are opened, but the second one twice, so only two messages are expected
        // afterwards.
        for (const char* const link : { kFirst, kSecond, kSecond }) openLink(link);
        EXPECT_NE(game.GetPage(), "FrameMain");
        // Both orders would need the program to leave the race. The same parameters are sent with
        // both of them, and both must be refused with the same reason.
        for (const char* method : { "StartServerLan", "JoinServerLan" }) {
            const CFastString answer = AskAsTool(method, "<param><value><struct><member><name>Server</name><value>a"
                                                         "</value></member><member><name>ServerPassword</name><value>"
                                                         "</value></member></struct></value></param>");
            EXPECT_NE(answer.find("It must end first."), answer.npos) << answer;
        }
        ASSERT_TRUE(game.RunUntil(isRacing)) << game.GetState();
        game.OpenMenu();
        game.Answer(game.Game->Menus->Dialogs, "ButtonQuit");
        // The links are followed now, in the menus. None of them may have been lost, and nothing
        // may start another game.
        EXPECT_TRUE(endsInMenus(2)) << game.GetState();
        EXPECT_FALSE(game.Game->Network->IsInNetworkGame) << "nobody has asked for another one";
    }
}

TEST(Company, TheSongOfARaceEndsInTheListOfServers)
{
    SCompany game(u"Ann", ChoosePort());
    game.SaveMaps(u"Race");
    game.OpenTitle();
    const CMwNodRef<CPlugMusic> song = new CPlugMusic;
    song->PlugFile = new CPlugFileSndGen;
    CGameMenuSounds& sounds = *game.Game->Sounds;
    // The same song is put into two of the lists, so the test depends only on which slot is
    // chosen, and not on the songs.
    sounds.SlotZeroList.Musics = sounds.SlotThreeList.Musics = { song };
    game.MakeServer();
    ASSERT_TRUE(game.RunUntil([&] { return game.IsOn("Bay"); })) << game.GetState();
    EXPECT_EQ(sounds.GetSlot(), CGameMenuSounds::Race);
    game.OpenMenu();
    game.Answer(game.Game->Menus->Dialogs, "ButtonQuit");
    ASSERT_TRUE(game.RunUntil([&] { return game.GetPage() == "FrameNetworkLan"; })) << game.GetState();
    // The slot has to change as soon as the list of servers is back, although the player has not
    // reached the main page yet.
    EXPECT_EQ(sounds.GetSlot(), CGameMenuSounds::Menus);
}

TEST(Company, AServerDoesNotStartIfTheTitleHasNoMode)
{
    SCompany game(u"Ann", ChoosePort(), new CRuledCore);
    game.SaveMaps(u"Duel");
    // OpenNetwork gives the title its mode, so the mode can be taken away only after it, and
    // before the title is entered.
    game.OpenNetwork();
    game.Title->NetModeFid.Fid = nullptr;
    game.EnterTitle();
    game.MakeServer();
    // The server must be refused with a reason. Without a mode, nothing would decide when a map is
    // loaded or ends.
    EXPECT_TRUE(game.RunUntil([&] { return game.GetMessage() == "This title has no mode for servers."; }, 300));
    game.ComeBack();
}

// All buttons on the way from the menus to a race and back can be pressed with keys, the mouse or a pad alone.
TEST(Company, MenusWorkWithKeysMouseOrPadAlone)
{
    SHands<SCompany> game(u"Ann", u16(10000 + getpid() % 2000 * 10));
    const CFastString row = "FrameNetworkCreate: Button CardBack, ";
    // Adds an entry to the page for new servers. It stands in the way of the focus, so moving on
    // from a field for text is tested with each of the three kinds of input as well.
    game.Pages.insert(game.Pages.find(row) + row.size(), "Entry EntryServerName, ");
    game.SaveMaps(u"Race");
    game.OpenTitle();
    for (const auto& menu : { game.Game->Menus->Menus, game.Game->Menus->Dialogs }) game.Spread(menu);
    // The title opens in the list of servers. Each round below begins at the main page instead,
    // and ends there.
    game.PressButton("CardBack");
    // Only the first letter of the word is used: 'k' for keys, 'm' for the mouse, and anything
    // else for a pad.
    const auto press = [&](const char* hand, const char* button) { PressBy(*hand, game, button); };
    for (const char* const hand : { "keys", "mouse", "pad" }) {
        SCOPED_TRACE(hand);
        for (const char* const button :
             { "CardMultiLocal", "CardCreate", "EntryServerName", "CardOk", "ButtonSelectAll", "ButtonOk" }) {
            press(hand, button);
            // The checks in PressBy leave only that function. Without this line, the remaining
            // buttons would be tried after a failure, each with its own long wait.
            if (testing::Test::HasFatalFailure()) return;
        }
        ASSERT_TRUE(game.RunUntil([&] { return game.IsOn("Bay"); })) << game.GetState();
        // Opening the menu uses Escape for all three kinds of input. What is tested here is
        // whether its button can then be reached and pressed.
        game.OpenMenu();
        press(hand, "ButtonQuit");
        const auto isBack = [&] { return game.GetPage() == "FrameNetworkLan"; };
        ASSERT_TRUE(game.RunUntil(isBack)) << game.GetState();
        press(hand, "CardBack");
        ASSERT_TRUE(game.RunUntil([&] { return game.GetPage() == "FrameMain"; })) << game.GetState();
    }
}
