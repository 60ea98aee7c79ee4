/*
 * Builds the whole table of an old page in the constructor. Each line becomes a grid with its
 * cells side by side, and each cell a grid with its items one below the other. The grids hold the
 * controls, while `m_Parts` holds the page elements that belong to them, so that these can be
 * detached with the table. `m_Format` changes as reading goes on, so the order of the elements
 * matters. Depths are limited last, when all controls are in place.
 */
#include "game/drovalink/elements/old_table.h"

#include "control/frame.h"
#include "control/label.h"
#include "control/quad.h"
#include "game/cards/card_generic.h"
#include "game/drovalink/elements/file_entry.h"
#include "game/drovalink/elements/label.h"
#include "game/drovalink/elements/media_player.h"
#include "game/drovalink/elements/quad.h"
#include "game/drovalink/page.h"

#include <algorithm>

MW_CLASS_TABLE(CGameDrovalinkOldTable) = {
    .ClassId = 0x030F9000,
    .MemberTags = kForScripts,
};

static CMwNodRef<CControlGrid> NewGrid()
{
    const CMwNodRef<CControlGrid> grid = CreateControl<CControlGrid>();
    if (!grid->MainLayout) grid->MainLayout = new CControlLayout;
    grid->MainLayout->PaddingHorizontal = grid->MainLayout->PaddingVertical = 0;
    return grid;
}

// Keeps the depths of all controls within limits, because cards may hold controls that lie beyond them. Controls in a
// grid count as lying at the depth of the grid.
static void ClampDepth(CControlContainer& container, float base, float min, float max)
{
    // Only a frame stores a place for each child. In other containers, a child starts from the
    // depth of the container.
    auto* const frame = NodAs<CControlFrame>(&container);
    for (u32 i = 0; i < container.GetChilds().size(); ++i) {
        GmIso4 place = frame ? frame->GetChildPlace(i) : GmIso4();
        // With a base of 1 and limits of 0 and 2, a child at z 3 would lie at 4. It is cut to 2,
        // so its own z becomes 1, and 2 is the base for what it contains.
        const float depth = std::clamp(place.Transl.z + base, min, max);
        place.Transl.z = depth - base;
        if (frame) frame->SetChildPlace(i, place);
        CControlBase& child = *container.GetChilds()[i];
        if (child.IsContainer()) ClampDepth(static_cast<CControlContainer&>(child), depth, min, max);
    }
}

CGameDrovalinkOldTable::CGameDrovalinkOldTable(CGameDrovalinkPage& page, const TiXmlElement& body)
    : CGameDrovalinkControl(page, nullptr, nullptr), m_Format(MakePageFormat(page))
{
    for (const TiXmlElement* child = body.FirstChildElement(); child; child = child->NextSiblingElement()) {
        const CFastString& name = child->ValueStr();
        if (name == "background") {
            // Starts from the page's format, so "format" elements of the table do not change the
            // background.
            SDrovalinkFormat format = MakePageFormat(page);
            ReadPageFormat(*child, page, &format, true);
            // Set after reading, so that it holds whatever the attributes say.
            format.BgZOffset = 0.2f;
            KeepPart(new CGameDrovalinkQuad(page, *child, format, EnsureTable()));
        } else if (name == "line")
            AddLine(*child);
        else if (name == "format")
            ReadPageFormat(*child, page, &m_Format, true);
    }
    const SGameDrovalinkPageParams& params = page.GetParams();
    // The control is tested first because `EnsureTable` would otherwise make one for an empty
    // table.
    if (Control)
        ClampDepth(EnsureTable(), params.PosZ, params.PosZ + params.MinZOffset, params.PosZ + params.MaxZOffset);
}

CGameDrovalinkOldTable::~CGameDrovalinkOldTable() { CGameDrovalinkOldTable::DetachFromPage(); }

void CGameDrovalinkOldTable::DetachFromPage()
{
    for (const CMwNodRef<CGameDrovalinkControl>& part : m_Parts) part->DetachFromPage();
    CGameDrovalinkControl::DetachFromPage();
}

// Keeps the element for as long as the table lives, and returns its control for use in a grid. The
// element must already have a control.
CControlBase& CGameDrovalinkOldTable::KeepPart(CMwNodRef<CGameDrovalinkControl> part)
{
    m_Parts.push_back(part);
    return *part->Control;
}

CControlGrid& CGameDrovalinkOldTable::EnsureTable()
{
    // Made on first use, so that a body without lines or background leaves the table without a
    // control.
    if (!Control) {
        const CMwNodRef<CControlGrid> grid = CreateControl<CControlGrid>();
        if (!Page().GetParams().IsOldTableUncentred) {
            grid->Layout = new CControlLayout;
            grid->MainLayout = new CControlLayout;
            for (CControlLayout* layout : { grid->Layout.Get(), grid->MainLayout.Get() }) {
                layout->AlignHorizontal = EAlignHorizontal::HCenter;
                layout->AlignVertical = EAlignVertical::VCenter;
            }
        }
        Control = grid.Get();
    }
    return static_cast<CControlGrid&>(*Control);
}

void CGameDrovalinkOldTable::AddLine(const TiXmlElement& node)
{
    // A line for which no control is left is dropped with all its cells. It takes no row number,
    // so it leaves no gap.
    if (!Page().ReserveControls(1)) return;
    const CMwNodRef<CControlGrid> line = NewGrid();
    line->PackEmptyRows = false;
    line->UseTableLayout = true;
    // A height of -1 leaves the height to the content. `column` moves on only when a cell is
    // added, so skipped cells leave no gap either.
    float height = -1, column = 0;
    ReadPageReal(node, "height", &height);
    for (const TiXmlElement* child = node.FirstChildElement(); child; child = child->NextSiblingElement())
        if (child->ValueStr() == "format")
            ReadPageFormat(*child, Page(), &m_Format, true);
        else if (child->ValueStr() == "cell" && Page().ReserveControls(1))
            line->AddControl(*MakeCell(*child, height), { column++, 0, 0 });
    EnsureTable().AddControl(*line, { 0, float(m_LineCount++), 0 });
}

CMwNodRef<CControlGrid> CGameDrovalinkOldTable::MakeCell(const TiXmlElement& node, float height)
{
    const CMwNodRef<CControlGrid> grid = NewGrid();
    // The cell works on a copy, so its own attributes end with it. A "format" element inside the
    // cell changes `m_Format` instead: it reaches icons further on in the same cell, but texts and
    // entries only from the next cell on.
    SCell cell = { m_Format, { -1, height } };
    ReadPageFormat(node, Page(), &cell.Format, true);
    ReadPageReal(node, "width", &cell.Size.x);
    grid->ForceRowsUniformHeight = height;
    grid->PackEmptyRows = false;
    LayOut(*grid, node, { 1, 1 });
    KeepPart(new CGameDrovalinkQuad(Page(), node, cell.Format, *grid));
    float row = 0;
    // Only children that give a control take up a row. "format" elements and refused items return
    // null.
    for (const TiXmlElement* child = node.FirstChildElement(); child; child = child->NextSiblingElement())
        if (const CMwNodRef<CControlBase> item = MakeItem(*child, cell)) grid->AddControl(*item, { 0, row++, 0 });
    if (row == 0) { // an empty cell gets a hidden label, because a grid without controls has no size
        const CMwNodRef<CControlLabel> nothing = CreateControl<CControlLabel>();
        nothing->UseTableLayout = true;
        nothing->SetIsVisible(false);
        grid->AddControl(*nothing);
    }
    if (!grid->ForceColumnsWidths.empty()) grid->ForceColumnsWidths[0] = cell.Size.x;
    return grid;
}

CMwNodRef<CControlBase> CGameDrovalinkOldTable::MakeItem(const TiXmlElement& node, const SCell& cell)
{
    CGameDrovalinkPage& page = Page();
    const CFastString& name = node.ValueStr();
    const bool isMedia = name == "audio" || name == "video";
    // Changes the format for what follows, and gives no control to add.
    if (name == "format") return ReadPageFormat(node, page, &m_Format, true), nullptr;
    const bool isText = name == "text" || name == "entry" || name == "fileentry";
    // Sounds, films and icons need a host, while texts and entries are made without one.
    if (!isText && !((isMedia || name == "icon") && page.GetParams().Host)) return nullptr;
    if (!page.ReserveControls(1)) return nullptr;
    // The player reads its size and alignment from the node itself, so it does not go through
    // `LayOut`.
    if (isMedia) return &KeepPart(new CGameDrovalinkMediaPlayer(page, node, MakePageFormat(page), nullptr, true));
    if (name == "icon") {
        const CMwNodRef<CControlQuad> icon = CreateControl<CControlQuad>();
        icon->IconId = {}; // the style says which icon is shown
        LayOut(*icon, node, { 0.1f, 0.1f });
        return &KeepPart(new CGameDrovalinkQuad(page, node, m_Format, *icon));
    }
    CControlBase& control = name == "text" ? KeepPart(new CGameDrovalinkLabel(page, node, cell.Format, nullptr, true))
                            : name == "entry" ? KeepPart(new CGameDrovalinkEntry(page, node, cell.Format, nullptr))
                                              : KeepPart(new CGameDrovalinkFileEntry(page, node, cell.Format, nullptr));
    // An item without a size of its own takes that of the cell, where -1 means that the content
    // decides.
    LayOut(control, node, cell.Size);
    return &control;
}

// Places a control by the rules of old tables. `size` is used where the node gives none. The kinds
// of control part ways here: cards are moved by their button, quads get a box, and the others get
// a size only if both sides are known.
void CGameDrovalinkOldTable::LayOut(CControlBase& control, const TiXmlElement& node, GmVec2 size)
{
    size = ReadSize(node, size, true);
    const SPageAlignment alignment = ReadPageAlignment(node, kNoPageAlignment);
    control.UseTableLayout = true;
    if (alignment.Horizontal != EAlignHorizontal::None || alignment.Vertical != EAlignVertical::None) {
        control.Layout = new CControlLayout;
        control.Layout->AlignHorizontal = alignment.Horizontal;
        control.Layout->AlignVertical = EAlignVertical::VCenter;
    }
    // Must come before the box is changed, since a card has no size of its own.
    if (control.IsKindOf(ClassIdOf<CGameControlCardGeneric>)) return AlignPageCard(control, alignment);
    control.AlignHorizontal = EAlignHorizontal::None;
    control.AlignVertical = EAlignVertical::None;
    if (control.IsKindOf(ClassIdOf<CControlQuad>)) {
        // The box holds half sizes around its centre: an icon of 0.1 by 0.1 gets 0.05 and 0.05.
        control.Box = { {}, { size.x / 2, size.y / 2, 0 } };
        return;
    }
    // Drops any earlier size, which would otherwise stay when none is set below.
    control.Box = {};
    if (auto* const text = NodAs<CControlText>(&control)) {
        const bool hasColumn = alignment.Horizontal != EAlignHorizontal::None;
        text->AlignHorizontal = hasColumn ? alignment.Horizontal : EAlignHorizontal::Left;
        text->AlignVertical = EAlignVertical::Top;
        // Only a known width limits the text: a width of 0.5 gives a `ClipLength` of 0.5, while -1
        // gives -1 for both values.
        text->MaxLine = size.x > 0 ? 0 : -1;
        text->ClipLength = size.x > 0 ? size.x : -1;
    }
    if (size.x > 0 && size.y > 0) control.SetSize(size); // otherwise the control takes the size that its content needs
}
