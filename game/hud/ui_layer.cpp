/*
 * Keeps the pages that a mode's script lays over the screen, and reads or writes them for the
 * network. Each setter that changes something takes a new number from g_UIChangeCount, by which
 * CGameUISnapshots tells whether a layer differs from one already packed. A new page also drops
 * what was derived from the old one; HasAction and NetArchive derive it again when next asked.
 * CreateUILayer and CheckUILayer work on a list that the caller owns, and report errors through
 * MwMethodErrorText.
 */
#include "game/hud/ui_layer.h"

#include "core/log.h"
#include "core/members/member_path.h"
#include "core/text/xml_tree.h"
#include "game/drovalink/page.h"
#include "game/hud/ui_values.h"
#include "net/form/cursor.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGamePlaygroundUILayer) = {
    .ClassId = 0x030FF000,
    .MemberTags = kForScripts,
    .Members = {
        FIELD(IsVisible, SET(SetIsVisible)),
        FIELD(Type, SET(SetType)),
        VALUE(CFastStringInt, DrovalinkPage, GET(GetDrovalinkPage), SET(SetDrovalinkPage)),
        NODE(LocalPage, CGameDrovalinkPage, .Access = kRead),
    },
};
// clang-format on

CGamePlaygroundUILayer::~CGamePlaygroundUILayer() = default;

void CGamePlaygroundUILayer::SetIsVisible(const bool& isVisible)
{
    // Setting the same value must not count as a change, or a script that does so in each frame
    // would have the layer packed anew.
    if (isVisible == IsVisible) return;
    IsVisible = isVisible;
    m_LastChange = ++g_UIChangeCount;
}

void CGamePlaygroundUILayer::SetType(const EUILayerType& type)
{
    if (type == Type) return;
    Type = type;
    m_LastChange = ++g_UIChangeCount;
}

void CGamePlaygroundUILayer::SetPage(CFastString utf8)
{
    if (utf8 == m_Page) return;
    m_Page = std::move(utf8);
    m_PageWithLibraries.clear();
    m_Actions.reset();
    // The counter leaves out 0, because this number in an answer means that the player has not answered.
    if (++m_PageCounter == 0) m_PageCounter = 1;
    m_LastChange = ++g_UIChangeCount;
}

static void AddActions(const TiXmlNode& parent, std::set<CFastString>& actions)
{
    for (auto* element = parent.FirstChildElement(); element; element = element->NextSiblingElement()) {
        if (const char* const action = element->Attribute("action")) actions.insert(action);
        AddActions(*element, actions);
    }
}

bool CGamePlaygroundUILayer::HasAction(const CFastString& action)
{
    if (!m_Actions) {
        m_Actions.emplace();
        CXmlTree page;
        // If the page cannot be parsed, the set stays empty, and HasAction returns false until
        // SetPage brings another text.
        if (DrovalinkWrapPageText(m_Page, &page)) AddActions(page, *m_Actions);
    }
    return m_Actions->contains(action);
}

void CGamePlaygroundUILayer::NetArchive(SNetFormCursor& fields)
{
    constexpr u32 kMaxPage = 0x20000;
    fields.DoNat8(&m_PageCounter);
    // Bit 0 is the visibility and bits 1 to 3 are the type: a visible AltMenu gives 1 | 3 << 1 =
    // 7.
    u8 flags = u8(IsVisible | u32(Type) << 1);
    fields.DoNat8(&flags);
    IsVisible = flags & 1;
    Type = EUILayerType(flags >> 1 & 7);
    // Three bits can also hold 6 and 7, which are no types.
    if (Type > EUILayerType::DrovaspherePlugin) fields.Refuse("an unknown kind of layer");
    if (!fields.IsWriting) return fields.DoText(&m_Page, 0, kMaxPage);
    if (m_PageWithLibraries.empty()) {
        if (m_Page.size() > kMaxPage)
            Log("A page of " + std::to_string(m_Page.size()) + " bytes is cut for other players, who get at most " +
                std::to_string(kMaxPage) + " bytes.");
        m_PageWithLibraries = DrovalinkAddLibraries(m_Page, kMaxPage);
        CleanAndFitUIText(m_PageWithLibraries, kMaxPage);
    }
    fields.DoText(&m_PageWithLibraries, 0, kMaxPage);
}

// The layers of a script.

static EMwParamResult RefuseLayer(const char* why)
{
    MwMethodErrorText = why;
    return kParamFailed;
}

EMwParamResult CreateUILayer(CGameUILayers& layers, u16* lastNumber, CGamePlaygroundUILayer*& layer)
{
    constexpr size_t kMax = 1000;
    constexpr u16 kNumbers = 65532;
    if (layers.size() >= kMax) return RefuseLayer("Too many layers created.");
    const auto isUsed = [&](u16 number) {
        return std::ranges::any_of(layers, [number](const auto& known) { return known->GetNumber() == number; });
    };
    // Numbers run from 3 to 65534 and then start again at 3: 65534 gives (65531 + 1) % 65532 + 3 =
    // 3. Fewer than 1000 are in use here, so a free one is found.
    do *lastNumber = (*lastNumber - kLowestScriptLayerNumber + 1) % kNumbers + kLowestScriptLayerNumber;
    while (isUsed(*lastNumber));
    layer = layers.emplace_back(new CGamePlaygroundUILayer(*lastNumber)).Get();
    return kParamDone;
}

EMwParamResult CheckUILayer(const CGameUILayers& layers, const CGamePlaygroundUILayer* layer)
{
    if (!layer) return RefuseLayer("UILayer is null");
    const bool isKnown = std::ranges::find(layers, layer, &CMwNodRef<CGamePlaygroundUILayer>::Get) != layers.end();
    return isKnown ? kParamDone : RefuseLayer("Unknown UILayer.");
}
