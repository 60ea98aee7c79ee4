/*
 * Scrolls a column of credit lines upwards, from text read out of XML. LoadFromXml only fills
 * m_Blocks; the first Draw after that builds one label per line inside m_Column. While the control
 * is in a scene, a command calls Move, which advances LocalTimer, and PlaceColumn works out the
 * height from the total time. Clean throws away the column but keeps the blocks, so a later Draw
 * can build it again.
 */
#include "control/panels/credit.h"

#include "control/label.h"
#include "core/chunk_rows.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "core/text/xml_tree.h"
#include "plug/file/file_text.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CControlCredit) = {
    .ClassId = 0x0701D000,
    .Factory = MwNew<CControlCredit>,
    .Members = {
        VALUE(bool, Constructed, .Access = kRead, GET(IsConstructed)),
        FIELD(IsFinished),
        FIELD(AnimEnabled),
        FIELD(LocalTimer),
        FIELD(Speed),
        ACTION(Start),
        ACTION(Stop),
        ACTION(Rewind),
        VALUE(CControlStyle*, StyleBlock, GET(GetStyleOf<kBlock>), SET(SetStyleOf<kBlock>)),
        VALUE(CControlStyle*, StyleTitle, GET(GetStyleOf<kTitle>), SET(SetStyleOf<kTitle>)),
        VALUE(CControlStyle*, StyleSubTitle, GET(GetStyleOf<kSubTitle>), SET(SetStyleOf<kSubTitle>)),
        VALUE(CControlStyle*, StyleText, GET(GetStyleOf<kText>), SET(SetStyleOf<kText>)),
        NODE(GlobalLayout, CControlLayout),
        NODE(BlocksLayout, CControlLayout),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(
            for (SControlStyleRef& style : it.m_Styles) style.Archive(archive);
            DoFields(archive, it.Speed, it.BlocksLayout))},
        {0x001, kSaved, STORES(it.GlobalLayout)},
    },
};
// clang-format on

CControlCredit::CControlCredit() : m_MoveCommand(new CMwCmdFastCall(MwBind<&CControlCredit::Move>(*this)))
{
    m_MoveCommand->SelectBuffer(kMomentHover);
}

// The command is bound to this object, so it must not run once the object is gone.
CControlCredit::~CControlCredit() { m_MoveCommand->Stop(); }

template <u32 style> CControlStyle* CControlCredit::GetStyleOf() const
{
    // Resolve works on a style reference that is not const, which this const getter has to allow
    // for.
    return const_cast<CControlCredit*>(this)->m_Styles[style].Resolve(*this);
}

template <u32 style> void CControlCredit::SetStyleOf(CControlStyle* value) { m_Styles[style].Set(*this, value); }

void CControlCredit::ApplyStyleSheet(CControlStyleSheet& sheet)
{
    CControlFrame::ApplyStyleSheet(sheet);
    for (SControlStyleRef& style : m_Styles) style.ApplySheet(sheet);
}

void CControlCredit::ReleaseStyle()
{
    CControlFrame::ReleaseStyle();
    for (SControlStyleRef& style : m_Styles) style.ReleaseIfById();
}

// Reading the credits from a file.

bool CControlCredit::LoadFromText(const CPlugFileText& file)
{
    CXmlTree document;
    // A text that cannot be read returns before LoadFromXml, so the credits loaded earlier stay.
    if (!document.LoadFromMemory(file.Text) || !document.RootElement()) return false;
    LoadFromXml(*document.RootElement());
    return true;
}

static bool IsNamed(const TiXmlElement& element, std::string_view name) { return EqualsNoCase(element.Value(), name); }

// Reads an alignment from an attribute, whose text is one of `names` in upper or lower case. Returns `usual` if the
// attribute is missing or has another text.
template <class T, size_t N>
static T ReadAlign(const TiXmlElement& element, const char* attribute, const std::pair<std::string_view, T> (&names)[N],
                   T usual)
{
    const char* const text = element.Attribute(attribute);
    for (const auto& [name, value] : names)
        if (text && EqualsNoCase(text, name)) return value;
    // Also reached for names left out of the tables on purpose of the fallback: a "valign" of
    // "top" is not listed and gives Top through `usual`, and so does a misspelt one.
    return usual;
}

void CControlCredit::LoadFromXml(const TiXmlElement& element)
{
    constexpr std::pair<std::string_view, EStyle> kLines[] = { { "title", kTitle },
                                                               { "subtitle", kSubTitle },
                                                               { "text", kText } };
    constexpr std::pair<std::string_view, EAlignVertical> kVertical[] = { { "center", EAlignVertical::VCenter },
                                                                          { "center2", EAlignVertical::VCenter2 },
                                                                          { "bottom", EAlignVertical::Bottom } };
    constexpr std::pair<std::string_view, EAlignHorizontal> kHorizontal[] = { { "left", EAlignHorizontal::Left },
                                                                              { "right", EAlignHorizontal::Right } };
    const bool wasConstructed = IsConstructed();
    // The old labels show the old blocks, so they go before the blocks are replaced. Only credits
    // that were already built are drawn again below; others wait for their first Draw.
    if (wasConstructed) Clean();
    m_Blocks.clear();
    // The element may be a block itself or the parent of blocks. In the first case the loop starts
    // with it and goes on to its siblings.
    const TiXmlElement* block = IsNamed(element, "block") ? &element : element.FirstChildElement();
    for (; block; block = block->NextSiblingElement()) {
        if (!IsNamed(*block, "block")) continue;
        // Added before its lines are read, so a block without known lines still counts and later
        // takes up a block gap.
        std::vector<SLine>& lines = m_Blocks.emplace_back();
        for (const TiXmlElement* line = block->FirstChildElement(); line; line = line->NextSiblingElement())
            for (const auto& [name, style] : kLines)
                if (IsNamed(*line, name))
                    lines.push_back({ style, u"|Credits|" + XmlReadElementTextInt(line),
                                      ReadAlign(*line, "valign", kVertical, EAlignVertical::Top),
                                      ReadAlign(*line, "halign", kHorizontal, EAlignHorizontal::HCenter) });
    }
    if (wasConstructed) Draw();
}

// The column of the credits.

void CControlCredit::Draw()
{
    // Builds the column once; later calls keep it until Clean removes it.
    if (!m_Column && !m_Blocks.empty()) BuildLabels();
    CControlFrame::Draw();
}

void CControlCredit::BuildLabels()
{
    m_Column = CreateControl<CControlFrame>();
    m_Column->IsNotArchived = true;
    AddControl(*m_Column);
    const float width = Box.IsEmpty() ? 2 : GetWidth();
    const float blockGap = GlobalLayout ? GlobalLayout->PaddingVertical : 0;
    const float lineGap = BlocksLayout ? BlocksLayout->PaddingVertical : 0;
    // `y` counts downwards and is negated for the position. With a line height of 0.05, a line gap
    // of 0.02 and a block gap of 0.1, a block of two single lines has them at -0.8 and -0.87, and
    // the next block starts at -1.04.
    float y = 0.8f;
    for (const std::vector<SLine>& block : m_Blocks) {
        for (const SLine& line : block) {
            const auto label = CreateControl<CControlLabel>();
            label->SetStyle(m_Styles[line.Style].Resolve(*this));
            label->ClipLength = width;
            label->MaxLine = 0;
            label->AlignVertical = line.AlignVertical;
            label->AlignHorizontal = line.AlignHorizontal;
            label->Label = line.Text;
            m_Column->AddControl(*label, { 0, -y, 0 });
            // The label has no size yet, because its column is not in the scene.
            const float height = label->GetStyleOrDefault().GetTextLook(ETextMode::Normal).Height;
            // A label that wraps takes several lines: three lines of height 0.05 move the next
            // label down by 0.15 plus the gap. The style, width and text are therefore set before
            // the lines are counted.
            y += float(label->GetLineCount()) * height + lineGap;
        }
        y += blockGap;
    }
    PlaceColumn();
}

void CControlCredit::Clean()
{
    if (m_Column) {
        // The column is taken out of the frame while the reference to it still exists, and the
        // animation stops, as nothing is left to move.
        RemoveControl(*m_Column);
        m_Column = nullptr;
        AnimEnabled = false;
    }
    CControlFrame::Clean();
}

// Moving the column.

void CControlCredit::Rewind()
{
    // A column outside a scene is left where it is. Without a column, the timer is still reset, so
    // the next one starts from the bottom of its way.
    if (m_Column && !IsInScene) return;
    IsFinished = false;
    LocalTimer = 0;
    PlaceColumn();
}

void CControlCredit::OnAddedToScene()
{
    CControlFrame::OnAddedToScene();
    m_MoveCommand->Start();
}

void CControlCredit::OnRemovedFromScene()
{
    // Stopped before the base class takes the control out, in the reverse order of OnAddedToScene,
    // so that Move does not run on a control half removed.
    m_MoveCommand->Stop();
    CControlFrame::OnRemovedFromScene();
}

void CControlCredit::Move()
{
    if (!AnimEnabled || !m_Column) return;
    LocalTimer += CMwCmdBufferCore::s_Instance->Timer.StepSeconds;
    PlaceColumn();
    // Switches itself off at the end. Rewind resets the time but does not set AnimEnabled again.
    if (IsFinished) AnimEnabled = false;
}

// Moves the column up to where it belongs at `LocalTimer`, until its last line has left at the top.
void CControlCredit::PlaceColumn()
{
    const u32 index = m_Column ? FindIndex(m_Column.Get()) : kNoPlace;
    // Without a column, or if it is not among the children, there is no location to change.
    if (index >= ChildsRelativeLocations.size()) return;
    // An empty box keeps the distance measured before, because a column that is not in the scene
    // has no size yet.
    if (const GmBoxAligned box = m_Column->ComputeBox(); !box.IsEmpty()) {
        GmIso4 location;
        if (GetParent()) GetParent()->GetChildRelativeLocation(&location, *this);
        // The way that brings the lower edge of the column to 0.75 in the parent's space. For a
        // box from -4.8 to -0.8 in a control at height 0, this is 2 + 0.75 + 2.8 = 5.55.
        m_FullDistance = box.HalfDiag.y + 0.75f - box.Center.y - location.Transl.y;
    }
    const float way = Speed > 0 ? LocalTimer * Speed : 0;
    // At a speed of 0.1, a distance of 5.55 is finished after 55.5 seconds. Without a positive
    // speed or a known distance, the column stays at its start and never finishes.
    IsFinished = Speed > 0 && m_FullDistance > 0 && way >= m_FullDistance;
    ChildsRelativeLocations[index].Transl.y = std::min(way, std::max(m_FullDistance, 0.f));
    UpdateChildren();
}
