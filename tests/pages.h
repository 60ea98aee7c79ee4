#pragma once

#include "control/button.h"
#include "control/quad.h"
#include "control/text/url_links.h"
#include "core/text/xml_tree.h"
#include "game/drovalink/elements/frame.h"
#include "game/drovalink/page.h"
#include "game/drovalink/page_budget.h"
#include "game/drovalink/script_handler_browser.h"
#include "game/online/drova_net_resource.h"
#include "net/http/client.h"
#include "script/engine.h"
#include "system/packs/data.h"
#include "tests/controls.h"

#include <map>

// Serves the documents that a test gives it, and keeps the media that pages ask for. Each fetch takes a frame, or more
// while `IsSlow` is set.
struct CTestPageHost : SGameDrovalinkHost {
    CTestPageHost() { s_Current = this, s_Web = this; }
    CSystemData* FindSystemData(const CFastString& url) override
    {
        for (const CMwNodRef<CSystemData>& data : Media)
            if (data->Url == url) return data.Get();
        return nullptr;
    }
    void AddSystemData(CSystemData& data) override { Media.emplace_back(&data); }
    CMwRoutineOf<SDocument> GetDrovaNetResource(SRequest request) override
    {
        Requests += ToUtf8(request.Url) + (request.IsPost ? " post " + ToUtf8(request.PostData) : "") + '\n';
        do co_await NextFrame();
        while (IsSlow);
        SDocument answer;
        const auto document = Documents.find(ToUtf8(request.Url));
        if (document == Documents.end()) {
            answer.HasFailed = !CancelsUnknownUrls;
            co_return answer;
        }
        answer.Resource = new CGameDrovaNetResource(request.Url, document->first);
        answer.Resource->Content.Document = std::make_shared<CXmlTree>();
        answer.Resource->Content.Document->LoadFromMemory(document->second);
        co_return answer;
    }
    CMwRoutineOf<SBuddyResult> BuddyDo(EBuddyAction, CFastString login, bool) override
    {
        co_await NextFrame();
        co_return SBuddyResult{ login == "bob", u"Nobody." };
    }

    CFastStringInt GetHomeUrl() const override { return HomeUrl; }

    CFastStringInt HomeUrl;
    // what pages can download, by address; other requests fail, or count as cancelled if `CancelsUnknownUrls` is set
    std::map<std::string, std::string> Documents;
    std::string Requests;
    bool IsSlow = false, CancelsUnknownUrls = false;
    std::vector<CMwNodRef<CSystemData>> Media;
};

// Uses up the time that the pages of a server may take in this frame, so that they have to wait for a later one.
inline void UseUpTime(CPageBudget& budget)
{
    budget.HasTime();
    budget.Spend([] {
        const u64 start = GetThreadProcessorNs();
        while (GetThreadProcessorNs() - start < 50'000'000) {
        }
    });
}

// Makes the overlay of the program, with the frames of the browser and of the news, as a file has it.
inline CMwNodRef<CScene2d> NewOverlay()
{
    const auto add = [](CControlContainer& parent, const char* name, u32 classId = ClassIdOf<CControlFrame>) {
        const CMwNodRef<CControlBase> control = CreateControl(classId);
        control->Id = CMwId(name);
        parent.AddControl(*control);
        return CMwNodRef(NodAs<CControlContainer>(control.Get()));
    };
    const auto root = CreateControl<CControlFrame>();
    root->Id = CMwId("FrameSystemOverlay");
    add(*root, "FrameToolBar");
    add(*add(*root, "FrameDrovaSphereBar"), "ButtonBrowser", ClassIdOf<CControlButton>);
    const auto browser = add(*root, "FrameDrovalinkBrowser"), page = add(*browser, "FramePage");
    add(*browser, "FrameHeader");
    add(*page, "QuadBg", ClassIdOf<CControlQuad>);
    for (const auto& parent : { page, add(*root, "FrameTavokLive") }) add(*parent, "FrameDrovalinkPageContainer");
    const CMwNodRef<CScene2d> overlay = new CScene2d;
    overlay->OnCreate();
    overlay->AddObject(*root);
    return overlay;
}

// Shows pages in a scene, and runs their scripts.
struct PageScene : ControlScene {
    PageScene()
    {
        Engines.RegisterEngine(std::make_unique<CScriptEngine>());
        CControlUrlLinks::s_UrlLinkOpenHook = [this](const SUrlLinkInfo& link) { Opened.push_back(link); };
    }
    ~PageScene() override
    {
        Page = nullptr;
        CControlUrlLinks::s_UrlLinkOpenHook = nullptr;
    }

    // Shows a page of version 1. `body` is its text without the outer element.
    CGameDrovalinkPage& Show(const std::string& body, SGameDrovalinkPageParams params = {})
    {
        return ShowDocument("<drovalink version='1'>" + body + "</drovalink>", std::move(params));
    }
    CGameDrovalinkPage& ShowDocument(const std::string& text, SGameDrovalinkPageParams params = {})
    {
        CXmlTree document;
        EXPECT_TRUE(document.LoadFromMemory(text)) << document.ErrorDesc();
        if (params.Url.empty()) params.Url = "http://h.x/p/q.xml";
        params.Host = &Host;
        params.ScriptHandler = Handler.Get();
        Page = new CGameDrovalinkPage(std::move(params));
        Page->LoadFromXml(document.RootElement());
        Page->AttachToFrame(*Root);
        return *Page;
    }

    CGameDrovalinkControl& Find(const char* id) const
    {
        CGameDrovalinkControl* const element = Page->GetFirstChild(id);
        if (!element) throw std::invalid_argument(std::string("no such element: ") + id);
        return *element;
    }
    void Click(const char* id) const { Find(id).Control->GetCommandTarget()->OnAction(); }
    void Update()
    {
        Page->Update(true);
        Frame();
    }
    // Returns the text of the label "out", by which scripts tell what they see.
    std::string Out() const
    {
        CFastStringInt text;
        Find("out").GetMemberText("Value", &text);
        return ToUtf8(text);
    }

    CTestPageHost Host;
    const CMwNodRef<CGameScriptHandlerBrowser> Handler = new CGameScriptHandlerBrowser(Host);
    std::vector<SUrlLinkInfo> Opened;
    CMwNodRef<CGameDrovalinkPage> Page;
};
