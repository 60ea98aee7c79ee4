#include "control/text/relative_url.h"
#include "core/text/xml_tree.h"
#include "game/application/ctn_app.h"
#include "game/online/master_server.h"
#include "game/session/web/web_request.h"
#include "net/socket/address.h"
#include "system/engine.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"

// The steps of a request that need its document: CompletePage for a page, RunDrovaCode for a code.

static void CollectIncludes(TiXmlElement& parent, std::vector<TiXmlElement*>& includes)
{
    for (TiXmlElement* each = parent.FirstChildElement(); each; each = each->NextSiblingElement())
        each->ValueStr() == "include" ? includes.push_back(each) : CollectIncludes(*each, includes);
}

// Counts the elements and attributes. A long text counts as many, because it takes as much memory.
static u32 CountParts(const TiXmlNode& node)
{
    const auto count = [](size_t length) { return 1 + u32(length / 200); };
    u32 parts = count(node.ValueStr().size());
    if (const TiXmlElement* const element = node.ToElement())
        for (const TiXmlAttribute* each = element->FirstAttribute(); each; each = each->Next())
            parts += count(each->NameTStr().size() + each->ValueStr().size());
    for (const TiXmlNode* each = node.FirstChild(); each; each = each->NextSibling()) parts += CountParts(*each);
    return parts;
}

static CMwRoutine FetchInclude(CGameWebResources* web, CGameWebRequest* request, CMwNodRef<CGameDrovaNetResource> page,
                               CMwNodRef<CGameDrovaNetResource> include)
{
    CGameDrovaNetResource::SContent& content = include->Content;
    // A document that another host has sent may be what that host shows to the player. So it is fetched again, and then
    // without cookies for that host.
    const bool isFresh = content.Document && content.ExpiryTime >= request->Start;
    if (isFresh && content.OtherHostUrl.empty()) co_return;
    request->ForgetDocument(*include);
    content.ExpiryTime = page->Content.ExpiryTime;
    co_await DownloadDrovaNetResource(web, request, include, page.Get());
}

// Returns whether `page` may include the file at `url`. Pages of strangers get files from packs, and those in the two
// folders for pages, but no other files of the user.
static bool MayIncludeFile(const CGameDrovaNetResource::SContent& page, const CFastString& url)
{
    const CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    const CSystemFid* const file = packs ? packs->FileUrlToFid(url) : nullptr;
    const CFastString host = ParseHttpUrl(page.Url).Server;
    const bool isOfStranger = !page.OtherHostUrl.empty() || (!host.empty() && !IsThisMachine(host));
    if (!file || !isOfStranger || !CSystemEngine::s_Instance->IsOwnFileOfUser(*file)) return true;
    const CFastStringInt path = FoldCase(file->GetFullFileName());
    return path.find(u"\\media\\drovalinks\\resources\\") != path.npos ||
           path.find(u"\\media\\drovalinks\\loadscreens\\") != path.npos;
}

CMwRoutine CompletePage(CGameWebResources* web, CGameWebRequest* request, CMwNodRef<CGameDrovaNetResource> page)
{
    // Works on a copy of the document, because another request may complete the same page at the same time.
    const auto document = std::make_shared<CXmlTree>(*page->Content.Document);
    TiXmlElement& root = *document->RootElement();
    const TiXmlElement* const type = root.FirstChildElement("type");
    if (type && !EqualsNoCase(XmlReadElementText(type), "default")) co_return request->Fail(kNotAPageError);

    const CFastString folder = GetUrlFolder(page->Content.Url);
    u32 count = 0; // one small document may include a large one many times
    std::vector<TiXmlElement*> elements;
    CollectIncludes(root, elements);
    for (TiXmlElement* const element : elements) {
        CFastString url = element->Attribute("url") ? element->Attribute("url") : "";
        if (url.empty()) continue;
        ResolveRelativeUrl(folder, &url);
        if (IsSameUrl(url, page->Content.Url)) co_return request->Fail(kNotAPageError); // no page includes itself
        if (!MayIncludeFile(page->Content, url)) co_return request->Fail(kNetInvalidUrl);
        const bool isPublic = GetRestrictionsOf(*page, url).NoCookies;
        CMwNodRef<CGameDrovaNetResource> include = isPublic ? web->GetPublicResource(url) : web->FindResourceByUrl(url);
        if (!include) include = new CGameDrovaNetResource(FromUtf8(url), url);
        co_await FetchInclude(web, request, page, include);
        if (request->IsOver()) co_return;
        if (!isPublic) web->AddResource(include);
        count += CountParts(*include->Content.Document->RootElement());
        if (count > kMaxPageParts) co_return request->Fail(kTooLargeError);
        element->Parent()->ReplaceChild(element, *include->Content.Document->RootElement());
    }
    page->Content.Document = document;
    page->Content.Kind = EDrovaNetKind::Page;

    if (root.FirstChildElement("nohome")) co_return;
    const TiXmlElement* const home = root.FirstChildElement("home");
    if (!home && page->Home.empty() && !HasWebOrFileScheme(ToUtf8(page->Key)))
        page->Home = page->Key.substr(0, page->Key.find(u'?'));
    web->StartPageTime(home ? XmlReadElementTextInt(home) : page->Home);
}

CMwRoutine RunDrovaCode(CGameWebResources* web, CGameWebRequest* request, CMwNodRef<CGameDrovaNetResource> resource)
{
    if (request->MayOnlyShowPage) co_return request->EndWithoutError();
    const CGameCtnApp& app = web->Downloads->App;
    CSystemFids* const cache = app.CacheFolder ? app.CacheFolder.Get() : CSystemEngine::s_Instance->GetUserFolder();
    SDrovaCode code = ParseDrovaCode(*resource->Content.Document, cache->GetOrCreateFolderByPath(u"DrovaCode"),
                                     web->CanCodeChooseMapFolder);
    for (SDrovaCodeAction& action : code.Actions) {
        action.Restrictions = GetRestrictionsOf(*resource, action.Url);
        action.Restrictions.NoCookies |=
            GetRestrictionsOf(*resource, action.LightMapUrl).NoCookies && !action.LightMapUrl.empty();
        action.Restrictions.NoOtherHost = false; // servers often keep large files on other hosts
    }
    request->HideWait();
    const bool isInstallAllowed = std::exchange(resource->InstallAllowed, false);
    if (code.Status != SDrovaCode::Good) co_return request->Fail(code.Status);
    if (code.HasInstallActions && !isInstallAllowed) {
        if (app.BasicDialogs) co_await ShowMessage(app.BasicDialogs, u"Access denied");
        co_return;
    }
    if (!web->ProcessDrovaCodeActionsList) co_return request->Fail(kNotAPageError);
    co_await web->ProcessDrovaCodeActionsList(code, isInstallAllowed);
}
