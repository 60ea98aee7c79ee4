/*
 * Feeds small XML pages to the game's page code and checks what becomes of them: the controls, the
 * members that scripts see, the media and the links that are opened. Text goes in through `Show`
 * or `ShowDocument`, or through `LoadFromXml` where a test needs to hold the page or the document
 * itself. The results are read back from `Page`, `Host.Media` and `Opened`. Several tests change
 * state that outlives them, such as the dictionary or the download hook, and put it back at their
 * end. Pages are released before the media and files they use.
 */
#include "game/drovalink/page.h"

#include "control/button.h"
#include "control/lookup.h"
#include "control/quad.h"
#include "control/style/style.h"
#include "control/style/style_sheet.h"
#include "core/commands/clock.h"
#include "core/log.h"
#include "core/text/i18n.h"
#include "game/cards/card_generic.h"
#include "game/current_game.h"
#include "game/drovalink/links.h"
#include "game/drovalink/page_budget.h"
#include "game/files/game_fid.h"
#include "game/user_folders.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_generic.h"
#include "system/packs/pack_manager.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/members.h"
#include "tests/menus.h"
#include "tests/pages.h"
#include "tests/tiny_picture.h"

namespace {

using Pages = PageScene;

// Reads a number in the way a script names it, by resolving the member's path first. The result is
// a plain pointer that is cast without a check of its type, so `member` has to name a float.
float Value(CMwNod& nod, const char* member)
{
    SMwMemberPath path;
    SMwParamValue value;
    EXPECT_EQ(path.SetFromText(nod, member), 0);
    EXPECT_EQ(nod.ParamGetByPath(path, &value), kParamDone);
    return *static_cast<const float*>(value.Ptr);
}

// Goes through the member's text form and converts it to UTF-8, so that tests can compare it with
// ordinary string literals.
std::string Text(CMwNod& nod, const char* member)
{
    CFastStringInt text;
    EXPECT_EQ(nod.GetMemberText(member, &text), kParamDone);
    return ToUtf8(text);
}

// Counts the quads that show a picture. The others must show nothing, not a black area.
size_t CountPictures(const CGameDrovalinkPage& page)
{
    // The expectation runs for each quad while it is counted. A quad without a picture passes if
    // its diffuse alpha is 0, so a test that expects a count of 0 also checks that the quads are
    // transparent.
    return std::ranges::count_if(page.GetMainFrame()->Controls, [](const auto& quad) {
        CPlugMaterial* const material = quad->Control->GetStyleOrDefault().FocusAreaMaterial.Get();
        const auto* const shader = material ? dynamic_cast<CPlugShaderGeneric*>(material->GetShader()) : nullptr;
        EXPECT_TRUE(shader && (!shader->BitmapApply.empty() || shader->Colors.DiffuseAlpha == 0));
        return shader && !shader->BitmapApply.empty();
    });
}

} // namespace

// Positions are compared in script coordinates but sizes in those of the control, where `sizen` is
// divided by 100: 50 becomes 0.5. The old `pos` runs the other way across: in version 1, `pos='-1
// 1'` lands at 100, 100, and it wins over `posn`, as `size` wins over `sizen`. In version 0,
// `posn='64 64 0'` and `pos='1 1 0'` differ just in the sign of x. Numbers that are not finite or
// far too large count as 0, and a size that is not given is 1 by 1, or 1.6 by 1.2 in version 0.
TEST_F(Pages, PlaceTheirElements)
{
    const struct {
        const char *Version, *Attributes;
        GmVec3 Position; // in the coordinates that scripts use
        GmVec2 Size;
    } cases[] = {
        { "1", "posn='160 90'", { 160, 90, 0 }, { 1, 1 } },
        { "0", "posn='64 64 0'", { 160, 120, 0 }, { 1.6f, 1.2f } },
        { "0", "pos='1 1 0'", { -160, 120, 0 }, { 1.6f, 1.2f } },
        { "1", "posn='nan 1e30 5' sizen='50 1e30'", { 0, 0, 5 }, { 0.5f, 0 } },
        { "1", "pos='-1 1' posn='7 7' size='2 3' sizen='9 9'", { 100, 100, 0 }, { 2, 3 } },
        { "1", "width='5'", { 0, 0, 0 }, { 5, 1 } },
    };
    for (const auto& [version, attributes, position, size] : cases) {
        SCOPED_TRACE(attributes);
        ShowDocument("<drovalink version='" + std::string(version) + "'><quad id='q' " + attributes + "/></drovalink>");
        CGameDrovalinkControl& quad = Find("q");
        EXPECT_NEAR(Value(quad, "PosnX"), position.x, 1e-4);
        EXPECT_NEAR(Value(quad, "PosnY"), position.y, 1e-4);
        EXPECT_NEAR(Value(quad, "PosnZ"), position.z, 1e-4);
        EXPECT_NEAR(quad.Control->GetWidth(), size.x, 1e-4);
        EXPECT_NEAR(quad.Control->GetHeight(), size.y, 1e-4);
    }
}

// One hexadecimal digit stands for a whole channel by being doubled: the 8 in `f0f8x` is read as
// 0x88, which is 136 of 255. Without a fourth digit the colour is opaque. What follows the digits
// is ignored, but fewer than three digits at the start make the text no colour, and then the value
// in `read` is not looked at.
TEST(PageAttributes, ColoursHaveThreeOrFourDigits)
{
    const struct {
        const char* Text;
        bool IsColor;
        GmVec4 Color;
    } cases[] = { { "f0f8x", true, { 1, 0, 1, 136 / 255.0f } },
                  { "f00", true, { 1, 0, 0, 1 } },
                  { "ff", false, {} },
                  { "xff", false, {} } };
    for (const auto& [text, isColor, color] : cases) {
        TiXmlElement element("a");
        element.SetAttribute("c", text);
        GmVec4 read;
        EXPECT_EQ(ReadPageColor(element, "c", &read), isColor) << text;
        if (isColor) EXPECT_EQ(read, color) << text;
    }
}

TEST_F(Pages, ElementsHaveClassesAndKeepTheirPlacesWhenOthersGo)
{
    // The class list is split at spaces, and the piece with a semicolon does not become a class.
    // The depth of `b` is cut off by the sum with its parent: the frame lies at -50, so -200
    // becomes -30, which makes -80 in total, or 0.8 in the units of controls.
    Show("<frame id='f' posn='0 0 -50'><label id='a' class='a b;c d'/><label id='b' posn='7 8 -200'/></frame>");
    EXPECT_TRUE(Find("a").HasClass("a") && Find("a").HasClass("d"));
    EXPECT_FALSE(Find("a").HasClass("b;c"));
    EXPECT_NEAR(Value(Find("b"), "PosnZ"), -30, 1e-4) << "no deeper than 0.8";
    // Removing `a` shifts the place of `b` among the children of the frame. Reading and then
    // writing the position of `b` shows that the element still finds its own place and not the one
    // it had before.
    Find("a").Unload();
    EXPECT_NEAR(Value(Find("b"), "PosnX"), 7, 1e-4);
    EXPECT_FALSE(Page->GetFirstChild("a"));
    WriteMember(Find("b"), "PosnX", 3.0f);
    EXPECT_NEAR(Value(Find("b"), "PosnX"), 3, 1e-4);
}

TEST_F(Pages, FormatAndDictionaryTagsApplyToLaterElements)
{
    // The two ways of writing an entry are both used here: a `language` element around the tags,
    // and a language as the suffix of a tag. The dictionary element comes before the labels
    // because it applies to what follows it.
    CClassicI18n::s_Instance.SetDictionary({}, "fr");
    const std::string body =
        R"(<dico><language id='en'><Title>Hello</Title></language><Title.fr>Bonjour</Title.fr></dico>
        <label id='a' textid='Title'/><format textcolor='f00'/><label id='b' textfilter='1'>

          one
            two
        </label>)";
    Show(body);
    EXPECT_EQ(Text(Find("a"), "Value"), "Bonjour");
    // `textfilter` has removed the empty lines around the text and the indentation of its lines,
    // but kept the break between them.
    EXPECT_EQ(Text(Find("b"), "Value"), "one\ntwo");
    const auto colorOf = [&](const char* id) { return Find(id).Control->GetStyleOrDefault().Label.Color; };
    EXPECT_EQ(colorOf("b"), (GmColor{ 1, 0, 0 }));
    // `a` stands before the `format` element, so the red must not reach it.
    EXPECT_NE(colorOf("a"), colorOf("b"));
    // The page has no entry for this language, so the next `Show` has to fall back to the English
    // one.
    CClassicI18n::s_Instance.SetDictionary({}, "de");
    Show(body);
    EXPECT_EQ(Text(Find("a"), "Value"), "Hello");
    // The dictionary belongs to the one instance that the tests share, so the language is set to
    // one for which the page has no texts.
    CClassicI18n::s_Instance.SetDictionary({}, "xx");
}

TEST_F(Pages, ResolveRelativeAddressesOfMediaAndLinks)
{
    Show("<quad image='./i.dds'/><quad image='/etc/passwd'/><audio data='../a.ogg'/><video>http://h.x/v.webm</video>"
         "<label id='l' url='./i.dds'/>");
    std::string media;
    // Joining the addresses and download arguments into one text checks the number and the order
    // of the media as well as their values.
    for (const CMwNodRef<CSystemData>& data : Host.Media)
        media += data->Url + ' ' + std::to_string(data->DownloadArg) + '\n';
    EXPECT_EQ(media, "http://h.x/p/i.dds 1010\nhttp://h.x/a.ogg 1020\nhttp://h.x/v.webm 1010\n");
    Click("l");
    ASSERT_EQ(Opened.size(), 1u);
    EXPECT_EQ(Opened[0].Url, u"http://h.x/p/i.dds");
    EXPECT_EQ(Page->GetMainFrame()->GetFrame().BaseUrl, "http://h.x/p/") << "for the links of texts";
}

// A `POST` link names entries of the page, and their contents are put in when it is clicked.
// `n=who` takes the text of the entry `who`, encoded as UTF-8 with `+` for the space, while `m=2`
// stays as it is because no entry has that name. The last argument, `pic`, names what is sent as
// the body.
TEST_F(Pages, LinksSendTypedTextAndChosenFiles)
{
    CInstallation files;
    files.Disk.Write("user/Media/Images/a.tga", TinyPicture());
    CreateUserFolders();
    SCurrentGame game;
    game.MakeCurrent();
    CTestMenuContext context;
    const CMwNodRef<CGameDialogs> dialogs = new CGameDialogs;
    dialogs->MenuContext = &context;
    dialogs->Dialogs = NewMenu("FrameDialogSaveAs: Button ButtonSave, ListCard ListCardFiles");
    game.Dialogs = dialogs.Get();

    const std::string link = "<label id='go' url='POST(http://h.x/u?n=who&amp;m=2,pic)'/>",
                      entries = "<entry name='who' default='Zo\xC3\xAB B'/><fileentry id='f' name='pic' "
                                "folder='Media\\Images\\' type='image'/>",
                      plain = "<entry name='PIC' default='/etc/passwd'/>";
    const auto click = [&] {
        Click("go");
        return DrovalinkResolveLink(Opened.back());
    };
    Show(link + entries);
    // A file entry by itself must not make the link send a file; the player has to pick one first.
    EXPECT_FALSE(click().IsPostDataFile) << "nothing was chosen";
    // The click opens the dialog, the string is the name that the player would pick, and the
    // button confirms it. After that, the same link sends the full path together with the flag
    // that it is a file.
    Click("f");
    dialogs->String = u"a.tga";
    FindControlByName(dialogs->Dialogs->GetCurrentFrame(), "ButtonSave")->OnAction();
    SUrlLinkInfo sent = click();
    EXPECT_EQ(sent.Url, u"http://h.x/u?n=Zo%c3%ab+B&m=2");
    EXPECT_TRUE(sent.IsPost && sent.IsPostDataFile);
    EXPECT_EQ(sent.PostData, files->GetUserFolder()->GetFidByPath(u"Media\\Images\\a.tga")->GetFullFileName());

    // The name of the text entry differs from `pic` in case and still matches. Its content looks
    // like a path, but the flag stays false, so it is sent as the text that was typed and no file
    // is read for it.
    Show(link + entries + plain);
    sent = click();
    EXPECT_EQ(sent.PostData, u"/etc/passwd");
    EXPECT_FALSE(sent.IsPostDataFile);
}

TEST_F(Pages, PicturesAppearWhenTheyArrive)
{
    CInstallation files;
    files->OnRegistered();
    CSystemPackManager& packs = *CSystemPackManager::s_Instance;
    u32 requestCount = 0;
    // Counts requests with priority 1010, the one that pictures have. The ten quads name the same
    // address, so they have to share a single request.
    CSystemData::DataDownloadHook = [&](CSystemPackDesc&, u32 priority) { requestCount += priority == 1010; };
    std::string quads;
    for (int i = 0; i < 10; ++i) quads += "<quad class='q' style='Unknown' image='http://h.x/i.tga'/>";
    Show(quads, { .RefreshTime = 0 });
    Update();
    // Nothing has arrived yet. `CountPictures` also checks here that the waiting quads are
    // transparent, even though their style is unknown.
    EXPECT_EQ(CountPictures(*Page), 0u);
    files.Disk.Write("user/i.tga", TinyPicture());
    CSystemPackDesc& desc = *packs.GetPackDescForUrl("http://h.x/i.tga");
    // These two assignments act as a finished download: the description gets its file and is
    // marked valid. The next update has to bring the picture to all ten quads without a second
    // request.
    desc.SetFid(files->GetUserFolder()->GetFidByPath(u"i.tga"));
    desc.IsValid = true;
    Update();
    EXPECT_EQ(CountPictures(*Page), 10u);
    EXPECT_EQ(requestCount, 1u);
    // The picture is taken away again to see that requests go on. One request was made before, so
    // a total above 2 means that at least two more came during the 300 updates.
    desc.IsValid = false;
    WriteMember(*Page->GetMainFrame()->Controls[0], "Substyle", CFastString("a"));
    for (int i = 0; i < 300; ++i) Update();
    EXPECT_GT(requestCount, 2u) << "it does not give up";
    // The hook refers to a local variable and must be gone before the test returns. The page and
    // its media are let go while `files` still exists.
    CSystemData::DataDownloadHook = nullptr;
    Page = nullptr;
    Host.Media.clear();
}

// Pictures of players do not count towards the limit for downloads, however often a page is shown while they are
// missing.
TEST_F(Pages, AvatarsDoNotCountTowardsTheDownloadLimit)
{
    CInstallation files;
    files->OnRegistered();
    CSystemPackManager& packs = *CSystemPackManager::s_Instance;
    const CMwNodRef<CSystemPackDesc> picture = &packs.FindOrCreatePackDesc({ 7 }, u"Ann.tga", nullptr, nullptr, false);
    // Whatever file address is asked for, the hook answers with the same description, which has no
    // file. The picture is thus missing in all three rounds.
    packs.FileAddressHook = [&](std::string_view) { return picture.Get(); };
    const auto share = std::make_shared<CPageBudget>();
    const auto getRemaining = [&] { return share->Downloads.GetRemainingCount(MwGetTime(EMwClock::Computer)); };
    // Taken before the first page is shown. The three pages share one budget, so a single counted
    // download in one of them would make the later number smaller.
    const u32 left = getRemaining();
    for (int i = 0; i < 3; ++i) Show("<quad image='file://Avatars/ann/default'/>", { .Budget = share });
    // Makes sure that the picture was really still wanted; otherwise an unchanged budget would
    // prove nothing.
    EXPECT_TRUE(Page->FindMedia("file://Avatars/ann/default")->NeedsDownload());
    EXPECT_EQ(getRemaining(), left);
    packs.FileAddressHook = nullptr;
    Page = nullptr;
    Host.Media.clear();
}

TEST_F(Pages, RequestSongsUntilTheyAreDownloaded)
{
    CInstallation files;
    files->OnRegistered();
    u32 requestCount = 0;
    CSystemData::DataDownloadHook = [&](CSystemPackDesc&, u32) { ++requestCount; };
    // While the file is missing, the updates must repeat the request. Once the description is
    // valid, the count starts again from 0 and has to stay there. The content written below is no
    // real sound, which does not matter because just the requests are looked at.
    Show("<audio data='http://h.x/a.wav'/>");
    for (int i = 0; i < 300; ++i) Update();
    EXPECT_GT(requestCount, 2u);
    files.Disk.Write("user/a.wav", "song");
    CSystemPackDesc& desc = *CSystemPackManager::s_Instance->GetPackDescForUrl("http://h.x/a.wav");
    desc.SetFid(files->GetUserFolder()->GetFidByPath(u"a.wav"));
    desc.IsValid = true;
    requestCount = 0;
    for (int i = 0; i < 300; ++i) Update();
    EXPECT_EQ(requestCount, 0u);
    CSystemData::DataDownloadHook = nullptr;
    Page = nullptr;
    Host.Media.clear();
}

// The old elements are understood in a document whose root names no version; the page that `Show`
// makes from the same text stays empty. The table, its line and the two cells each become a grid,
// which gives the four that are expected.
TEST_F(Pages, ShowLinesAndCellsOfOldPagesAsNestedGrids)
{
    const std::string body = "<line height='0.1'><cell width='0.5'><text id='t' action='a' url='http://h.x/'>x</text>"
                             "<icon id='i' action='a' url='http://h.x/'/></cell><cell/></line>";
    struct COwner : CMwNod {
        void OnAction(const SDrovalinkAction& action) { Actions += action.Action; }
        std::string Actions;
    };
    const CMwNodRef<COwner> owner = new COwner;
    SGameDrovalinkPageParams params;
    params.ActionCallback = { *owner, &COwner::OnAction };
    Show(body, params);
    EXPECT_TRUE(Page->GetMainFrame()->GetFrame().GetChilds().empty());
    ShowDocument("<drovalink>" + body + "</drovalink>", params);
    std::vector<CControlBase*> grids, buttons, quads;
    const CControlFrame& frame = Page->GetMainFrame()->GetFrame();
    frame.CollectDescendantsOfClass(ClassIdOf<CControlGrid>, grids);
    EXPECT_EQ(grids.size(), 4u) << "of the table, its line and two cells";
    frame.CollectDescendantsOfClass(ClassIdOf<CControlButton>, buttons);
    frame.CollectDescendantsOfClass(ClassIdOf<CControlQuad>, quads);
    ASSERT_EQ(buttons.size(), 1u);
    ASSERT_EQ(quads.size(), 1u);
    // Both elements have an action and an address, but treat them differently. The text calls the
    // action and opens nothing. The icon opens the address and leaves the action alone, so
    // `Actions` stays at one `a`.
    buttons[0]->OnAction();
    EXPECT_EQ(owner->Actions, "a");
    EXPECT_TRUE(Opened.empty());
    quads[0]->OnAction();
    EXPECT_EQ(owner->Actions, "a");
    EXPECT_EQ(Opened.size(), 1u);

    ShowDocument(
        "<drovalink><line><cell><entry default='who'/><text>x</text><icon width='0.2' height='0.1'/></cell></line>"
        "</drovalink>");
    std::vector<CControlBase*> parts;
    Page->GetMainFrame()->GetFrame().CollectDescendantsOfClass(ClassIdOf<CControlQuad>, parts);
    ASSERT_EQ(parts.size(), 1u);
    EXPECT_EQ(parts[0]->GetSize(), (GmVec2{ 0.2f, 0.1f }));
    // Emptied so that the next count covers the entry alone and not the quad found before.
    parts.clear();
    Page->GetMainFrame()->GetFrame().CollectDescendantsOfClass(ClassIdOf<CControlEntry>, parts);
    ASSERT_EQ(parts.size(), 1u);
    EXPECT_TRUE(parts[0]->Box.IsEmpty()) << "it takes the room that its text needs";
}

// The substyle names an icon, and it has to end up in the style that the quad uses, with the
// quad's own `IconId` left unset. This is checked for a `quad` element and for an `icon` in a
// cell, hence two quads.
TEST_F(Pages, QuadsGetTheirIconFromTheSubstyle)
{
    SGameDrovalinkPageParams params;
    params.StyleSheet = new CControlStyleSheet;
    const CMwNodRef<CControlStyle> style = new CControlStyle;
    const CMwNodRef<CMwRefBuffer> styles = new CMwRefBuffer;
    style->Id = CMwId("Icons");
    styles->Add(style.Get());
    params.StyleSheet->SetBuffer(styles.Get());
    ShowDocument("<drovalink><quad style='Icons' substyle='Star'/>"
                 "<line><cell><icon style='Icons' substyle='Star'/></cell></line></drovalink>",
                 params);
    std::vector<CControlBase*> quads;
    Page->GetMainFrame()->GetFrame().CollectDescendantsOfClass(ClassIdOf<CControlQuad>, quads);
    ASSERT_EQ(quads.size(), 2u);
    for (CControlBase* quad : quads) {
        EXPECT_FALSE(static_cast<CControlQuad*>(quad)->IconId.IsAssigned());
        EXPECT_EQ(quad->GetStyleOrDefault().ButtonDefaultIconId, CMwId("Star"));
    }
}

// A style name can also stand for a card in the style sheet. The element then gets a copy of that
// card as its control, and text, link and alignment have to work through the copy.
TEST_F(Pages, ShowCardsFromTheirStyleSheet)
{
    const CMwNodRef<CGameControlCardGeneric> card = CreateControl<CGameControlCardGeneric>();
    card->Id = CMwId("CardButton");
    Add<CControlButton>(*card, "ButtonSelection", {}, { 0.4f, 0.2f });
    SGameDrovalinkPageParams params;
    params.StyleSheet = new CControlStyleSheet;
    const CMwNodRef<CMwRefBuffer> styles = new CMwRefBuffer;
    styles->Add(card.Get());
    params.StyleSheet->SetBuffer(styles.Get());
    Show("<label id='a' style='CardButton' text='Play' url='http://h.x/'/><label id='b' style='CardButton' "
         "halign='right'/>",
         params);
    EXPECT_EQ(Text(Find("a"), "Value"), "Play");
    // The dictionary now knows the word, yet the label must go on showing it unchanged, because
    // texts are translated just where the page asks for it with `translate`.
    CClassicI18n::s_Instance.SetDictionary({ { u"Play", u"Jouer" } }, "fr");
    const auto read = [&] { return Text(*Find("a").Control, "StrInt1"); };
    EXPECT_EQ(read(), "Play") << "somebody's name";
    Show("<label id='a' style='CardButton' text='Play' url='http://h.x/' translate='1'/><label id='b' "
         "style='CardButton' halign='right'/>",
         params);
    EXPECT_EQ(read(), "Jouer");
    CClassicI18n::s_Instance.SetDictionary({}, "xx");
    Click("a");
    EXPECT_EQ(Opened.size(), 1u);
    const auto placeOf = [&](const char* id) {
        return static_cast<CControlFrame&>(*Find(id).Control).GetChildPlace(0).Transl.x;
    };
    // `halign` moves the content inside the card, so the first child lies elsewhere in the
    // right-aligned copy.
    EXPECT_NE(placeOf("a"), placeOf("b"));
    // The card in the style sheet is the pattern for later copies and must not take on the text of
    // an element.
    EXPECT_TRUE(card->GetOwnData().StrInt1.empty());
}

TEST_F(Pages, AcceptTextsWithoutARootElement)
{
    CXmlTree document;
    // The first text lacks a root and gets one; the second has its own, after a line break that
    // must not hide it. The same document object is used again for both.
    for (const char* text : { "<label id='a'/>", "\n<drovalink version='1'><label id='a'/></drovalink>" }) {
        ASSERT_TRUE(DrovalinkWrapPageText(text, &document));
        Page = new CGameDrovalinkPage({});
        EXPECT_TRUE(Page->LoadFromXml(document.RootElement()));
        EXPECT_TRUE(Page->GetFirstChild("a")) << text;
    }
    EXPECT_FALSE(Page->LoadFromXml(nullptr));
    // Text with 50,000 open frames has to be refused while it is being parsed, before a page is
    // made from it.
    std::string deep;
    for (int i = 0; i < 50'000; ++i) deep += "<frame>";
    EXPECT_FALSE(DrovalinkWrapPageText(deep, &document));
}

// A script can only add a limited amount of text to its page. Otherwise, it could fill the memory.
TEST_F(Pages, LimitTheTotalLengthOfTheirTexts)
{
    Show("<label id='a' text='abc'/><entry id='b'/>");
    CLogCapture log;
    const CFastStringInt most(10'000'000, u'x');
    // Once the entry holds ten million characters, even replacing three characters by four is
    // refused, and the label keeps its old text. Emptying the entry gives the room back, so the
    // same write then succeeds. The log must hold the message once.
    WriteMember(Find("b"), "Value", most);
    WriteMember(Find("a"), "Value", CFastStringInt(u"abcd"));
    EXPECT_EQ(Text(Find("a"), "Value"), "abc");
    WriteMember(Find("b"), "Value", CFastStringInt());
    WriteMember(Find("a"), "Value", CFastStringInt(u"abcd"));
    EXPECT_EQ(Text(Find("a"), "Value"), "abcd");
    EXPECT_EQ(log.Text, "Too many texts on the page http://h.x/p/q.xml\n");
}

TEST_F(Pages, LimitTheNumberOfControls)
{
    const std::shared_ptr<CPageBudget> share = std::make_shared<CPageBudget>(true);
    // The same 50,000 controls are refused while the budget is timed and accepted when it is not,
    // so the limit depends on the budget's `IsTimed`.
    for (const bool isOfOthers : { true, false }) {
        const CLogCapture quiet;
        share->IsTimed = isOfOthers;
        Show("", { .Budget = share });
        EXPECT_EQ(Page->ReserveControls(50'000), !isOfOthers);
    }
    Show("");
    CLogCapture log;
    // Exactly 100,000 controls fit on a page that is shown without a budget of its own. One more
    // is refused twice, but reported once.
    EXPECT_TRUE(Page->ReserveControls(100'000));
    for (int i = 0; i < 2; ++i) EXPECT_FALSE(Page->ReserveControls(1));
    EXPECT_EQ(log.Text, "Too many controls on the page http://h.x/p/q.xml\n");
}

// Showing a page takes longer with each frame around its controls.
TEST_F(Pages, LeaveOutFramesInsideTooManyOthers)
{
    const CLogCapture log;
    std::string text = "<label id='innermost'/>";
    // The text grows from the inside out, so 489 is the outermost frame. The label 450 has 40
    // frames around it and must be there, while the innermost one has 490 and is left out. The
    // label after them shows that reading goes on behind the part that was skipped.
    for (int i = 0; i < 490; ++i) text = "<frame><label id='" + std::to_string(i) + "'/>" + text + "</frame>";
    Show(text + "<label id='last'/>");
    EXPECT_TRUE(Page->GetFirstChild("489") && Page->GetFirstChild("450") && Page->GetFirstChild("last"));
    EXPECT_FALSE(Page->GetFirstChild("innermost"));
    EXPECT_EQ(log.Text, "Too many frames inside each other on the page http://h.x/p/q.xml\n");
}

// Each line of a wrapped text counts towards the limit for controls, whether the text comes from the document or from
// the script of the page.
TEST_F(Pages, CountLinesOfWrappedTextsAsControls)
{
    CFastString words;
    // This makes 60,000 words in 120,000 characters. In elements this narrow they wrap into more
    // lines than the page may have, so the label and the entry stay empty, while the short text
    // with its two lines is kept.
    for (int i = 0; i < 60'000; ++i) words += "a ";
    const CLogCapture quiet;
    const std::string wraps = " autonewline='1' text='";
    Show("<label id='narrow' sizen='1 9'" + wraps + words + "'/><label id='short' sizen='40 9'" + wraps +
             "one&#10;two'/><entry id='entry' sizen='1 9' autonewline='1' default='" + words + "'/>",
         { .Budget = std::make_shared<CPageBudget>(true) });
    EXPECT_EQ(Text(Find("narrow"), "Value"), "");
    EXPECT_EQ(Text(Find("entry"), "Value"), "");
    // the lines of a text that was replaced no longer count towards the limit for controls
    for (int i = 0; i < 3; ++i) {
        // 8,000 characters are 4,000 words, which fit. The long text is then refused and the
        // former one stays. The rounds repeat this to show that lines are given back when a text
        // is replaced or emptied.
        WriteMember(Find("narrow"), "Value", FromUtf8(words.substr(0, 8'000)));
        EXPECT_EQ(Text(Find("narrow"), "Value").size(), 8'000u);
        WriteMember(Find("narrow"), "Value", FromUtf8(words));
        EXPECT_EQ(Text(Find("narrow"), "Value").size(), 8'000u);
        WriteMember(Find("narrow"), "Value", CFastStringInt());
    }
    EXPECT_EQ(Text(Find("short"), "Value"), "one\ntwo");
}

// A long page from somebody else's server holds up no frame. Its script begins when all is there.
TEST_F(Pages, AreReadOverSeveralFramesIfTimeRunsOut)
{
    const std::shared_ptr<CPageBudget> share = std::make_shared<CPageBudget>(true);
    auto document = std::make_shared<CXmlTree>();
    std::string text = "<drovalink version='1'><script>main() { declare CYvLabel Out &lt;=&gt; "
                       "(Page.GetFirstChild(\"out\") as CYvLabel); Out.Value = \"all\"; }</script><frame id='frame'>";
    for (int i = 0; i < 500; ++i) text += "<label/>";
    ASSERT_TRUE(document->LoadFromMemory(text + "<quad id='last'/></frame><label id='out'/></drovalink>"));
    // The time is used up before reading begins, so that `LoadFromXml` has to stop early. It still
    // returns true, since an unfinished page is no failure.
    UseUpTime(*share);
    Page = new CGameDrovalinkPage({ .ScriptHandler = Handler.Get(), .Budget = share });
    EXPECT_TRUE(Page->LoadFromXml(document->RootElement(), document));
    Page->AttachToFrame(*Root);
    // The page shares ownership of the document and must be able to go on reading after the test
    // has let go of it.
    document = nullptr;
    EXPECT_FALSE(Page->GetFirstChild("out"));
    EXPECT_TRUE(Page->IsReadingDocument());
    for (int i = 0; i < 20; ++i) Update();
    EXPECT_FALSE(Page->IsReadingDocument());
    auto& frame = static_cast<CGameDrovalinkFrame&>(Find("frame"));
    // The 500 labels and the quad make 501. Reading has to resume inside the frame where it
    // stopped, and `out`, which follows the frame, must not slip into it.
    EXPECT_EQ(frame.Controls.size(), 501u);
    EXPECT_TRUE(frame.GetFirstChild("last"));
    EXPECT_FALSE(frame.GetFirstChild("out"));
    // The script looks for a label at the very end of the document, so it can write this text just
    // if it begins after everything has been read.
    EXPECT_EQ(Out(), "all");
}

// A page takes the place of the former one when all of it is read, no matter at which element the time for reading has
// run out.
TEST_F(Pages, TakeThePlaceOfTheFormerOneOnceTheyAreWhole)
{
    const std::shared_ptr<CPageBudget> share = std::make_shared<CPageBudget>(true);
    UseUpTime(*share);
    std::string labels;
    // Another label is added in each round, so the documents run from none to 59 and reading is
    // interrupted at different elements. The former page is handed over to the new one, and
    // afterwards a single frame may be left in `Root`, at x = 0.
    for (int count = 0; count < 60; ++count, labels += "<label/>") {
        SCOPED_TRACE(count);
        const auto document = std::make_shared<CXmlTree>();
        ASSERT_TRUE(document->LoadFromMemory("<drovalink version='1'><frame>" + labels + "</frame></drovalink>"));
        const CMwNodRef<CGameDrovalinkPage> former = Page;
        Page = new CGameDrovalinkPage({ .Budget = share });
        Page->LoadFromXml(document->RootElement(), document, former);
        Page->AttachToFrame(*Root);
        while (Page->IsReadingDocument()) Page->Update(true);
        EXPECT_EQ(Root->GetChilds().size(), 1u);
        EXPECT_EQ(Root->GetChildPlace(Root->FindIndex(&Page->GetMainFrame()->GetFrame())).Transl.x, 0);
    }
}

// A page can only have a limited number of controls, and each copy of a card counts with all controls in it. However
// many unknown styles a page names, those of its style sheet can still be used.
TEST_F(Pages, CountTheControlsInsideCardsTowardsTheLimit)
{
    const CMwNodRef<CGameControlCardGeneric> card = CreateControl<CGameControlCardGeneric>();
    card->Id = CMwId("CardOfTen");
    for (int i = 0; i < 9; ++i) Add<CControlQuad>(*card, "Quad", {}, { 0.1f, 0.1f });
    SGameDrovalinkPageParams params;
    params.StyleSheet = new CControlStyleSheet;
    const CMwNodRef<CMwRefBuffer> styles = new CMwRefBuffer;
    styles->Add(card.Get());
    params.StyleSheet->SetBuffer(styles.Get());
    std::string body;
    // The made-up styles come first, so that 1,100 fruitless searches lie behind the page when it
    // reaches the card that does exist.
    for (int i = 0; i < 1100; ++i) body += "<label style='MadeUp" + std::to_string(i) + "'/>";
    for (int i = 0; i < 100; ++i) body += "<label style='CardOfTen' class='card'/>";
    Show(body, params);
    const auto& elements = Page->GetMainFrame()->Controls;
    ASSERT_EQ(elements.size(), 1200u);
    EXPECT_TRUE(elements.back()->Control->IsKindOf(ClassIdOf<CGameControlCardGeneric>));
    // A copy does not keep the name by which the card is found in the style sheet.
    EXPECT_FALSE(elements.back()->Control->Id.IsAssigned());
    const CLogCapture quiet;
    // The page has 1,200 elements, and the 100 cards add nine quads each, so 2,100 controls are
    // counted and 97,900 are left. One more than that is tried first, because a refused request
    // takes nothing from the rest.
    EXPECT_FALSE(Page->ReserveControls(100'000 - 1200 - 900 + 1));
    EXPECT_TRUE(Page->ReserveControls(100'000 - 1200 - 900));
}

// A page has room for eight pictures of 2048 x 2048 pixels, however small their files are. They are not all unpacked in
// one frame, because the game would stand still.
TEST_F(Pages, LimitTheTotalSizeOfUnpackedPictures)
{
    CInstallation files;
    files->OnRegistered();
    const std::vector<u8> header = Hex("00 00 0A 0000 0000 00 0000 0000 0008 0008 20 28");
    std::string flat(header.begin(), header.end()), quads; // `flat`: a picture of 2048 x 2048 pixels of one colour
    // The loop adds 32,768 runs of five bytes, one for every 128 pixels. The file thus stays near
    // 160 KB although it unpacks to more than four million pixels.
    for (int i = 0; i < 2048 * 2048 / 128; ++i) flat += "\xFF\1\1\1\1";
    constexpr std::string_view kNames = "abcdefghij";
    // Ten pictures are two more than the page has room for.
    for (const char name : kNames) quads += std::string("<quad image='http://h.x/") + name + ".tga'/>";
    Show(quads);
    for (const char name : kNames) {
        const std::string file = std::string(1, name) + ".tga";
        files.Disk.Write("user/" + file, flat);
        CSystemPackDesc& desc = *CSystemPackManager::s_Instance->GetPackDescForUrl("http://h.x/" + file);
        desc.SetFid(files->GetUserFolder()->GetFidByPath(Widen(file)));
        desc.IsValid = true;
    }
    const CLogCapture quiet;
    Update();
    // The first update must leave some of the work for later ones. After ten further updates the
    // limit of eight is reached and not passed, and the two quads left over have to be
    // transparent.
    EXPECT_LT(CountPictures(*Page), 8u);
    for (int i = 0; i < 10; ++i) Update();
    EXPECT_EQ(CountPictures(*Page), 8u);
    Page = nullptr;

    // The page of the loading screen has no script, and is never updated.
    for (const CMwNodRef<CSystemData>& data : Host.Media) data->Data = nullptr; // it is unpacked anew
    CXmlTree document;
    ASSERT_TRUE(document.LoadFromMemory("<drovalink version='1'>" + quads + "</drovalink>"));
    // Without updates there is no later frame to put work off to, so all eight pictures have to be
    // there as soon as `LoadFromXml` returns.
    const CMwNodRef<CGameDrovalinkPage> screen = new CGameDrovalinkPage({ .Host = &Host });
    screen->LoadFromXml(document.RootElement());
    EXPECT_EQ(CountPictures(*screen), 8u);
    screen->Clear();
    Host.Media.clear();
}
