/*
 * Splits the fuzzer's input in two: all but the last 16 bytes is parsed as XML and loaded into a
 * page, and each of those 16 bytes then drives one step on the page's elements. The page, its
 * script handler and its host are made anew in each call, while the engines stay for the whole
 * process. Media handed to the host stay in its map until a step marks them as downloaded, so the
 * data also decide when that happens.
 */
#include "core/commands/cmd_buffer_core.h"
#include "core/log.h"
#include "game/drovalink/elements/entry.h"
#include "game/drovalink/elements/frame.h"
#include "game/drovalink/elements/quad.h"
#include "game/drovalink/links.h"
#include "game/drovalink/page.h"
#include "game/drovalink/script_handler.h"
#include "scene/engine.h"
#include "system/packs/data.h"

#include <unordered_map>

namespace {

// A host whose pictures and sounds count as not yet downloaded, until one of the steps below clears their `PackDesc`.
struct CFuzzHost final : SGameDrovalinkHost {
    // An unknown `url` gives null, but the lookup also leaves an empty entry in `Media`, so code
    // that walks the map must check for null.
    CSystemData* FindSystemData(const CFastString& url) override { return Media[url].Get(); }
    void AddSystemData(CSystemData& data) override
    {
        data.PackDesc = new CSystemPackDesc({}, u"", nullptr, nullptr);
        Media[data.Url] = &data;
    }
    CMwRoutineOf<SDocument> GetDrovaNetResource(SRequest) override { return {}; }

    std::unordered_map<CFastString, CMwNodRef<CSystemData>> Media;
};

} // namespace

// Reads any document as a page, then clicks, changes and unloads its elements in any order. The last bytes of the data
// choose these steps.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    static const CMwNodRef<CMwCmdBufferCore> s_Core = CMwCmdBufferCore::CreateGlobal();
    static CMwEngineMain s_Engines;
    if (!CSceneEngine::FindPickerManager()) s_Engines.RegisterEngine(std::make_unique<CSceneEngine>());
    constexpr size_t kSteps = 16;
    // Without this check, `size - kSteps` would wrap around to a huge unsigned length.
    if (size < kSteps) return 0;
    const CLogCapture quiet;
    const CMwNodRef<CGameDrovalinkScriptHandler> handler = new CGameDrovalinkScriptHandler;
    // Declared before `page`, which gets only a raw pointer to it, so that the host is destroyed
    // after the local reference to the page.
    CFuzzHost host;
    const CMwNodRef<CGameDrovalinkPage> page =
        new CGameDrovalinkPage({ .Url = "http://h.x/p/q", .Host = &host, .ScriptHandler = handler });
    CXmlTree document;
    document.LoadFromMemory({ reinterpret_cast<const char*>(data), size - kSteps });
    page->LoadFromXml(document.RootElement());
    CGameDrovalinkFrame& root = *page->GetMainFrame();
    // These references keep an element alive after `Unload`, so later steps can still choose it.
    std::vector<CMwNodRef<CGameDrovalinkControl>> elements(root.Controls.begin(), root.Controls.end());
    // Goes by index because the loop appends to `elements`, which would invalidate iterators.
    // Appended frames are visited in turn, so nested ones are reached at every depth.
    for (size_t i = 0; i < elements.size(); ++i)
        if (const auto* const frame = NodAs<CGameDrovalinkFrame>(elements[i].Get())) {
            const auto& childs = frame->Controls;
            const std::vector<CMwNodRef<CGameDrovalinkControl>> copies(childs.begin(), childs.end());
            elements.insert(elements.end(), copies.begin(), copies.end());
        }
    if (elements.empty()) return 0;
    for (size_t i = size - kSteps; i < size; ++i) {
        // The upper five bits choose the element and the lower three the step. With 3 elements,
        // byte 43 gives 43 >> 3 = 5, so element 2, and 43 & 7 = 3, so a new image address "./43".
        CGameDrovalinkControl& element = *elements[(data[i] >> 3) % elements.size()];
        CControlBase* const target = element.Control->GetCommandTarget();
        switch (data[i] & 7) {
        case 0:
            if (target) target->OnAction();
            break;
        case 1:
            element.Unload();
            break;
        case 2:
            page->GetClassChildren("a", &root, true);
            DrovalinkResolveLink({ .Url = u"post(http://h.x/?a=a,a)", .Owner = element.Control.Get() });
            break;
        case 3:
            if (auto* const quad = NodAs<CGameDrovalinkQuad>(&element))
                quad->ChangeImageUrl("./" + std::to_string(data[i]));
            break;
        case 4:
            for (auto& [url, media] : host.Media)
                if (media) media->PackDesc = nullptr;
            break;
        case 5:
            element.SetMemberText("Style", u"a");
            element.SetMemberText("Value", u"$l[./a]b$l");
            element.SetMemberText("PosnX", u"7");
            break;
        // Both 6 and 7 come here.
        default:
            page->Update(true);
        }
    }
    return 0;
}
