/*
 * Carries two questions from a player to the server, one for its list of maps and one for its
 * script settings, and brings the answers back. GetMapList and AskForScriptSettings use local data
 * if this machine is the server; otherwise they wait in AskServer until the answer lies in the
 * session's ServerAnswers. OnServerQuestionForm handles both directions: the server turns a
 * request into a long answer, and the asking machine stores an answer if the matching wait flag is
 * set.
 */
#include "game/session/rounds/questions.h"

#include "game/application/translated.h"
#include "game/map/lists/challenge_info.h"
#include "game/session/ctn_network.h"
#include "game/session/game_server.h"
#include "game/session/role.h"
#include "game/session/rounds/dialogs.h"
#include "game/session/rounds/map_list.h"
#include "game/session/sending.h"
#include "game/session/tools/mode_settings.h"
#include "game/session/wait.h"

static std::vector<CGameNetFormCallVote::SMapInServerList> ListMaps(const CGameCtnNetwork& session)
{
    std::vector<CGameNetFormCallVote::SMapInServerList> maps;
    for (const CGameServerMaps::SMap& map : session.Maps->Get()) {
        const SGameCtnIdentifier& ident = map.Info->MapIdent;
        maps.push_back({ map.Info->Name, ident.Id.GetText(), ident.Collection.GetText(), ident.Author.GetText() });
    }
    return maps;
}

// Asks the server, and waits for the answer. Returns no value if none comes in time.
template <class T>
static CMwRoutineOf<std::optional<T>> AskServer(CMwNodRef<CGameCtnNetwork> session, CGameNetFormCallVote::EKind kind,
                                                std::optional<T> SGameServerAnswers::*answer,
                                                bool SGameServerAnswers::*waits)
{
    constexpr u32 kPatience = 10000; // how long to wait for the answer, in ms
    // Lowers the flag on every way out, also when the routine is destroyed while it waits, so that
    // an answer that comes too late is dropped.
    struct SWaiting {
        ~SWaiting() { IsWaiting = false; }
        bool& IsWaiting;
    };
    SGameServerAnswers& answers = *session->ServerAnswers;
    const CMwNodRef<CGameDialogs> dialogs = GetDialogs();
    const CShownDialog shown(*dialogs, dialogs->DoMessage(Translated(u"Please wait..."), {}));
    answers.*waits = true;
    // Clears the place before the form is sent, so that the wait below cannot end with something
    // left by an earlier question.
    answers.*answer = {};
    const SWaiting waiting{ answers.*waits };
    CGameNetFormCallVote question(kind);
    SendGameFormToServer(*session, question);
    // Ends with the answer, with the end of the game, or after kPatience. In the last two cases,
    // the place is normally still empty, and the caller gets no value.
    co_await WaitUntil([&] { return answers.*answer || !IsPlaying(*session); }, kPatience);
    // Moves the answer out and leaves the place empty, so that a long list does not stay in the
    // session.
    co_return std::exchange(answers.*answer, {});
}

CMwRoutineOf<std::optional<std::vector<SServerMap>>> GetMapList(CMwNodRef<CGameCtnNetwork> session)
{
    std::optional<std::vector<CGameNetFormCallVote::SMapInServerList>> maps;
    if (session->IsServer)
        maps = ListMaps(*session);
    else
        maps = co_await AskServer(session, CGameNetFormCallVote::MapsRequest, &SGameServerAnswers::Maps,
                                  &SGameServerAnswers::WaitsForMaps);
    if (!maps) co_return std::nullopt;
    std::vector<SServerMap> shown;
    for (const CGameNetFormCallVote::SMapInServerList& map : *maps) shown.push_back({ map.Name, map.Author });
    co_return shown;
}

CMwRoutineOf<SGameServerScriptSettings> AskForScriptSettings(CMwNodRef<CGameCtnNetwork> session)
{
    if (!session->IsInNetworkGame) co_return SGameServerScriptSettings();
    // The second flag says whether the settings are known. The server can read its own, so it is
    // true here without a question.
    if (session->IsServer) co_return SGameServerScriptSettings{ true, true, CollectModeScriptSettings(*session) };
    std::optional<CScriptSettings> settings =
        co_await AskServer(session, CGameNetFormCallVote::SettingsRequest, &SGameServerAnswers::Settings,
                           &SGameServerAnswers::WaitsForSettings);
    // If no answer came, the second flag is false and the settings are empty.
    co_return SGameServerScriptSettings{ true, settings.has_value(), std::move(settings).value_or(CScriptSettings()) };
}

void OnServerQuestionForm(CGameCtnNetwork& session, CGameNetFormCallVote& form)
{
    SGameServerAnswers& answers = *session.ServerAnswers;
    const auto answer = [&](CGameNetFormCallVote::EKind kind) {
        const SNetServerConnectionRef client = session.Server->FindPlayer(form.Sender);
        // ignores the question if the player has left, or if an earlier answer is still being sent to the player
        if (!client || !InfoOf(*client).LongAnswer.expired()) return;
        CGameNetFormCallVote told(kind);
        if (kind == CGameNetFormCallVote::Maps)
            told.MapList = ListMaps(session);
        else
            told.ServerScriptSettings = CollectModeScriptSettings(session);
        session.Server->SendLongAnswer(*client, told);
    };
    // Requests count only on the server. An answer that nobody waits for matches no branch and is
    // ignored.
    if (form.Kind == CGameNetFormCallVote::MapsRequest && session.IsServer)
        answer(CGameNetFormCallVote::Maps);
    else if (form.Kind == CGameNetFormCallVote::SettingsRequest && session.IsServer)
        answer(CGameNetFormCallVote::Settings);
    else if (form.Kind == CGameNetFormCallVote::Maps && answers.WaitsForMaps)
        answers.Maps = std::move(form.MapList);
    else if (form.Kind == CGameNetFormCallVote::Settings && answers.WaitsForSettings)
        answers.Settings = std::move(form.ServerScriptSettings);
}
