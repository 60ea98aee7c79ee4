#include "game/drovalink/page_reading.h"

#include "game/drovalink/elements/frame.h"
#include "game/drovalink/page.h"
#include "game/drovalink/page_budget.h"

void CPageReading::Begin(const TiXmlElement* root, std::shared_ptr<const CXmlTree> documentToReadInSteps,
                         CMwNodRef<CGameDrovalinkPage> former)
{
    m_Root = root;
    m_DocumentToReadInSteps = std::move(documentToReadInSteps);
    m_Former = std::move(former);
}

void CPageReading::ReadLater(CGameDrovalinkFrame& frame, const TiXmlElement* first)
{
    m_OpenFrames.push_back({ &frame, first });
}

// Reads the elements in the order of the document.
bool CPageReading::ReadOn(CPageBudget& budget)
{
    // How many elements and controls are read before the time is checked again. Controls count, too, because a list has
    // many of them.
    constexpr u32 kAtOnce = 50;
    s64 nextLook = budget.ControlCount + kAtOnce;
    for (s64 count = 0; !m_OpenFrames.empty(); ++count) {
        if (m_DocumentToReadInSteps && count + budget.ControlCount >= nextLook) {
            if (!budget.HasTime()) return false;
            nextLook = count + budget.ControlCount + kAtOnce;
        }
        auto& [frame, next] = m_OpenFrames.back();
        if (next && frame->GetPage())
            CMwNodRef(frame)->ReadChild(*std::exchange(next, next->NextSiblingElement()));
        else {
            frame->EndReading();
            m_OpenFrames.pop_back();
        }
    }
    return true;
}

void CPageReading::End()
{
    m_OpenFrames.clear();
    m_Root = nullptr;
    m_DocumentToReadInSteps = nullptr;
    DropFormer();
}

CGameDrovalinkPage* CPageReading::GetFormer() const { return m_Former.Get(); }

void CPageReading::DropFormer()
{
    if (const auto former = std::exchange(m_Former, {})) former->Clear();
}
