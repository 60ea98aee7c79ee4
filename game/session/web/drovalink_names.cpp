#include "core/text/encode.h"
#include "core/text/format.h"
#include "core/text/xml_tree.h"
#include "game/application/ctn_app.h"
#include "game/online/master_server.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/identity.h"
#include "game/session/web/web_request.h"
#include "system/paths.h"

#include <algorithm>

// Short names of pages and codes. The master server knows the address and the price for each name.

static bool ReadResource(const CGameMasterAnswer& answer, CGameDrovaNetResource& resource)
{
    const CFastString url = answer.Text("u");
    const auto& attachments = answer.Request.Attachments;
    if (attachments.empty() && IsSameUrl(url, resource.Content.Url)) return false;
    resource.TakeSnapshot();
    SPackedDateTime date;
    u64 time = 0;
    if (ParsePackedTimeDigits(date, answer.Text("t"))) PackedTimeToFileTime(date, &time);
    resource.Content = { url, answer.Text("lp"), answer.Text("sp"), answer.Text("np"), answer.Text("gp"), {}, time, {},
                         0 };
    if (attachments.empty()) return true;
    const auto document = std::make_shared<CXmlTree>();
    if (!document->LoadFromMemory(attachments[0]) || !document->RootElement()) return true;
    resource.Content.Document = document;
    resource.Content.Kind = DrovaNetResourceKindFromName(document->RootElement()->ValueStr());
    return true;
}

static void ReadInfos(const CGameMasterAnswer& answer, CGameDrovaNetResource& resource)
{
    const bool isNew = ReadResource(answer, resource);
    resource.InfoValidUntil = GetExpiryTime(answer.Number("v")); // after this time, the price may have changed
    if (isNew && resource.Content.Document) resource.Content.ExpiryTime = resource.InfoValidUntil;
    resource.Cost = answer.Number("c");
    resource.AccessAllowed = answer.Flag("a");
    resource.ViaMasterServer = answer.Flag("m");
    resource.InstallAllowed |= resource.Cost == 0;
    resource.CostDetails.clear();
    for (const TiXmlElement* const detail : answer.List("d")) {
        const CXmlShortNameChildFields fields(*detail);
        resource.CostDetails.push_back({ fields.Text("t"), fields.Number("q") });
    }
}

static CMwRoutine AskAboutResource(CGameWebRequest* request, const char* name,
                                   CMwNodRef<CGameDrovaNetResource> resource,
                                   void (*read)(const CGameMasterAnswer&, CGameDrovaNetResource&))
{
    request->AddToRestoreList(*resource);
    CMwRoutineOf<SGameMasterResult> answer = AskMasterServer(
        new CGameMasterServerRequest(name, { { "n", resource->Key } },
                                     [read, resource](const CGameMasterAnswer& content) { read(content, *resource); }));
    while (answer.Resume()) {
        co_await NextFrame();
        if (request->IsCancelled()) co_return;
    }
    const SGameMasterResult end = co_await std::move(answer);
    if (!end) request->Fail(end.Error, end.Text);
}

// Returns the name or address of a page, for a question to the player. Leaves out what follows the "?", because any
// link can choose it. Encodes blanks, so that the name cannot read like a part of the question.
static CFastStringInt GetNameForQuestion(const CGameDrovaNetResource& resource)
{
    CFastString name = ToUtf8(resource.Key.substr(0, resource.Key.find(u'?')));
    UrlEncodeInPlace(name);
    return WidenLatin1(name);
}

static CFastStringInt GroupedInt(u32 number) { return WidenLatin1(Grouped(number)); }

// Lists the parts of a price, several in a line, as in "    Page (10) - Picture (5)".
static CFastStringInt ShowCostDetails(const CGameDrovaNetResource& resource)
{
    constexpr size_t kLine = 50;
    CFastStringInt lines;
    size_t length = 0;
    for (const auto& [text, amount] : resource.CostDetails) {
        const CFastStringInt number = GroupedInt(amount);
        lines += (length == 0 ? u"    " : u" - ") + Widen(text) + u" (" + number + u')';
        length += text.size() + number.size() + 3;
        if (length <= kLine) continue;
        lines += u'\n';
        length = 0;
    }
    if (length != 0) lines += u'\n';
    return lines;
}

// Asks the player to pay. Declines the request if the player does not pay, if there is no account, and on a dedicated
// server.
static CMwRoutine PayForResource(CGameWebResources* web, CGameWebRequest* request,
                                 CMwNodRef<CGameDrovaNetResource> resource)
{
    const CMwNodRef<CGameDialogs> dialogs = web->Downloads->App.BasicDialogs;
    const auto* const account = GetSignedInOrCurrentAccount();
    if (!account || !dialogs || CurrentGame().IsDedicatedServer) co_return request->EndWithoutError();
    const u32 balance = account->OnlineQuenzars, cost = resource->Cost;
    const bool isCovered = balance >= cost;
    CFastStringInt message = TranslateMessage(
        u"Access to $0f0%1$z will cost you $0f0%2$z Quenzars.\nYour Quenzars: %3%4$z\n",
        { GetNameForQuestion(*resource), GroupedInt(cost), isCovered ? u"$0f0" : u"$f00", GroupedInt(balance) });
    message.insert(message.find(u'\n') + 1, ShowCostDetails(*resource));
    message += TranslateMessage(isCovered ? u"Continue?" : u"You do not have enough Quenzars!");
    request->HideWait();
    if (!isCovered) co_await ShowMessage(dialogs, message);
    if (!isCovered || !co_await AskConsent(dialogs, { message })) co_return request->EndWithoutError();
    request->ShowWait();
}

// Takes the price off the balance that this machine knows. Call `Undo` if the page has not come: it gives the price
// back, unless the master server has told the true balance meanwhile.
class CPayment {
public:
    explicit CPayment(u32 cost) : m_Cost(cost)
    {
        if (auto* const account = GetSignedInOrCurrentAccount()) account->AddQuenzars(-s64(cost));
        m_Left = GetBalance();
    }
    void Undo() const
    {
        if (auto* const account = GetSignedInOrCurrentAccount(); account && GetBalance() == m_Left)
            account->AddQuenzars(m_Cost);
    }

private:
    static u32 GetBalance()
    {
        return GetSignedInOrCurrentAccount() ? GetSignedInOrCurrentAccount()->OnlineQuenzars : 0;
    }

    const u32 m_Cost;
    u32 m_Left;
};

CMwRoutineOf<CMwNodRef<CGameDrovaNetResource>> ResolveAndPayForDrovalink(CGameWebResources* web,
                                                                         CGameWebRequest* request, CFastStringInt name)
{
    const CMwNodRef<CGameDialogs> dialogs = web->Downloads->App.BasicDialogs;
    CMwNodRef<CGameDrovaNetResource> resource = web->FindResourceByKey(name);
    const bool isKnown = resource && resource->InfoValidUntil >= request->Start;
    if (!resource) resource = new CGameDrovaNetResource(name);
    // The master server is asked again about a code that costs nothing, because each of its answers allows one
    // installation.
    if (!isKnown || (resource->Content.Kind == EDrovaNetKind::DrovaCode && resource->Cost == 0))
        co_await AskAboutResource(request, "GetDrovalinkInfos", resource, ReadInfos);
    if (request->MayOnlyShowPage && (!resource->AccessAllowed || resource->Cost != 0)) request->EndWithoutError();
    if (request->IsOver()) co_return resource;
    if (!resource->AccessAllowed) {
        request->HideWait();
        if (dialogs) co_await ShowMessage(dialogs, TranslateMessage(u"Access denied"));
        request->EndWithoutError();
        co_return resource;
    }
    const u32 cost = resource->Cost;
    if (cost != 0) co_await PayForResource(web, request, resource);
    const auto isNowhere = [&] { return resource->Content.Url.empty() && !resource->Content.Document; };
    if (request->IsOver() || (cost == 0 && !resource->ViaMasterServer && !isNowhere())) co_return resource;

    if (cost != 0) resource->InfoValidUntil = 0; // the next visit asks for the price anew: it may be free then
    const CPayment payment(cost);
    co_await AskAboutResource(request, "GetDrovalinkResource", resource, [](const auto& answer, auto& given) {
        ReadResource(answer, given);
        given.InstallAllowed = true;
    });
    if (!request->IsOver() && isNowhere()) request->Fail(kNetServerError);
    if (!request->IsCancelled() && request->GetError() != 0) payment.Undo();
    co_return resource;
}
