/*
 * Tests how a title is stored, how its XML descriptor is read and written, and what a title made
 * from a descriptor takes from its base title, its folders and its maps. MakeTitle leads a
 * descriptor through SetupFromDesc and then ResolveDescFiles, with `Titles\Foo\` as the folder of
 * the title. Files are put on Files.Disk under `user/`, while Folder and File look up the same
 * places with paths that count from the user's folder.
 */
#include "game/titles/title.h"

#include "game/map/lists/campaign.h"
#include "tests/map_files.h"
#include "tests/members.h"

namespace {
struct CTitles : testing::Test, CMapFiles {
    CSystemFids& Folder(std::u16string_view path) { return Files->GetUserFolder()->GetOrCreateFolderByPath(path); }
    CSystemFid& File(std::u16string_view path) { return *Files->GetUserFolder()->GetOrCreateFidByPath(path); }
    CMwNodRef<CGameDrovaTitle> MakeTitle(const SDrovaTitleDesc& desc, CGameDrovaTitle::List known = {},
                                         SGameCtnAuthorInfo author = {})
    {
        const CMwNodRef<CGameDrovaTitle> title(new CGameDrovaTitle);
        // The pack gets an author but no file, so the title counts as one that comes from a
        // folder.
        title->SetupFromDesc(desc, { .Author = std::move(author) }, &Folder(u"Titles\\Foo\\"), known);
        title->ResolveDescFiles();
        return title;
    }
};

// Holds the cases that reading must cope with: blanks around a number, an element that nobody
// knows (`stars`), a path that begins with `..\`, a folder without a separator at its end, a
// `solo` without `medals`, a `menu_style` without a `menu`, and `yes` for a boolean.
constexpr const char* kPlainDesc = R"(<?xml version="1.0" encoding="utf-8"?>
<drovasphere_title version="1">
    <id>Foo@ada</id> <name>Foo</name> <gameplay_features> 3 </gameplay_features> <stars count="5"/>
    <packaging><image name="Cover.jpg"/><logos name="..\Logos.dds"/><sortindex>-2</sortindex></packaging>
    <solo><campaign folder="Maps"/></solo> <menu_style name="Style.xml"/>
    <files><file name="Maps\A.Map.Kvz" public="yes"/></files>
    <folders><folder name="Media\Horns" internal="true"/></folders>
</drovasphere_title>)";

TEST_F(CTitles, StoresItsChunks)
{
    CGameDrovaTitle title;
    EXPECT_TRUE(
        ToHex(Save(title)).starts_with(ToHex(Hex("00 80 00 03 03 00 00 00 FF FF FF FF 00 10 00 03 04 00 00 00"))));
    const auto held = GiveMembersOwnValues(title, false);
    title.MenuBgFolder = &Files->GetDataFolder()->GetOrCreateFolderByPath(u"Menus\\");
    const std::vector<u8> file = Save(title);
    CGameDrovaTitle loaded;
    ASSERT_TRUE(Load(loaded, file));
    EXPECT_EQ(loaded.MenuBgFolder, title.MenuBgFolder);
    // Comparing the bytes of a second saving covers whatever is stored, without a list of the
    // members.
    EXPECT_EQ(ToHex(Save(loaded)), ToHex(file));

    // An old menu: the background, a file that is no longer used, the music, and an object and a folder that are no
    // longer used.
    const std::vector<u8> old = Hex("01 10 00 03 03 00 00 00  FF FF FF FF  FF FF FF FF  FF FF FF FF  FF FF FF FF"
                                    "00 00 00 00  07 10 00 03 00 00 00 00 01 00 00 00 78  01 DE CA FA");
    ASSERT_TRUE(Load(title, old));
    EXPECT_EQ(title.MenuMainDrovalinkUrl, "x");
}

TEST_F(CTitles, WritingTheDescriptorKeepsUnknownElements)
{
    Files.Disk.Write("user/Titles/Foo/DrovaSphereTitle.xml", kPlainDesc);
    CSystemFid& fid = File(u"Titles\\Foo\\DrovaSphereTitle.xml");
    SDrovaTitleDesc desc;
    CFastString error;
    STitlePackItems items;
    ASSERT_TRUE(ReadTitleDescXml(fid, &desc, &error, &items)) << error;
    EXPECT_EQ(desc.Id, CMwId("Foo@ada"));
    EXPECT_EQ(desc.GameplayFeatures, 3);
    // The path in the file is `..\Logos.dds`; its leading `..\` is dropped.
    EXPECT_EQ(desc.Logos, u"Logos.dds");
    EXPECT_EQ(desc.SoloCampaignFolder, u"Maps\\");
    // `solo` is there but has no `medals`, which reads as 0. Only a descriptor without `solo`
    // keeps the default of -1.
    EXPECT_EQ(desc.Medals, 0);
    EXPECT_EQ(desc.MenuStyle, u"") << "there is no menu that it could belong to";
    EXPECT_EQ(items.Files, (std::vector<STitlePackItem>{ { u"Maps\\A.Map.Kvz", true, false } }));
    EXPECT_EQ(items.Folders, (std::vector<STitlePackItem>{ { u"Media\\Horns\\", false, true } }));

    // The values follow the order of the members in SDrovaTitleDesc. Each differs from its
    // default, so a field that ArchiveTitleDesc leaves out makes the comparison below fail; a new
    // member needs a value here too. The texts contain characters that XML must escape, a line
    // break, and `Œ`, which Latin-1 does not have.
    desc = { CMwId("Foo@ada"),
             u"Foo & <Bär>",
             u"Zwei\nZeilen",
             "http://x/?a=1&b=2",
             CMwId("Base"),
             u"Été.jpg",
             u"Œuf.dds",
             "Group",
             7,
             u"b.jpg",
             u"b.Replay.Kvz",
             u"m.ogg",
             u"h.jpg",
             "http://x/m",
             u"s.xml",
             2,
             u"p.txt",
             u"Maps\\É\\",
             u"Race",
             u"n.txt",
             u"Net",
             u"s.txt",
             u"Split",
             u"Type",
             u"Musics\\",
             u"Mod.zip",
             1 };
    CFastString written[3];
    // The first round writes over the plain descriptor, the others over their own output. If
    // writing appended anything instead of replacing it, the last text would differ from the
    // first.
    for (CFastString& text : written) {
        ASSERT_TRUE(WriteTitleDescXml(fid, desc));
        text = Files.Disk.Read("user/Titles/Foo/DrovaSphereTitle.xml");
        SDrovaTitleDesc read;
        ASSERT_TRUE(ReadTitleDescXml(fid, &read, &error, &items)) << error;
        EXPECT_EQ(read, desc);
    }
    EXPECT_EQ(written[0], written[2]);
    EXPECT_NE(written[0].find("<stars count=\"5\""), CFastString::npos);
    // The rounds above gave no list of files, so the one file of the plain descriptor is still
    // listed.
    EXPECT_EQ(items.Files.size(), 1u);
    // An empty span is a value, unlike the default argument, and therefore empties the list.
    ASSERT_TRUE(WriteTitleDescXml(fid, desc, std::span<const STitlePackItem>()));
    ASSERT_TRUE(ReadTitleDescXml(fid, &desc, &error, &items)) << error;
    EXPECT_TRUE(items.Files.empty()) << "their author has taken them out";
}

TEST_F(CTitles, ReportsWhyADescriptorCannotBeRead)
{
    // A null text means that no file is written. The first case has a valid text, so only its name
    // can be the reason for the failure.
    const struct {
        const char *Name, *Text, *Error;
    } cases[] = {
        { "title.xml", kPlainDesc, "Wrong file name." },
        { "contents.xml", "<other/>", "unknown xml root element" },
        { "DrovaSphereTitle.xml", nullptr, "Couldn't open file." },
    };
    SDrovaTitleDesc desc;
    CFastString error;
    for (const auto& [name, text, expected] : cases) {
        if (text) Files.Disk.Write(std::string("user/") + name, text);
        EXPECT_FALSE(ReadTitleDescXml(File(WidenLatin1(name)), &desc, &error));
        EXPECT_EQ(error, expected);
    }
    // In the descriptors of old packs, the cover stands in the root element, and there is no mod.
    Files.Disk.Write("user/contents.xml",
                     "<drovaspherepack><cover name='A.jpg'/><mod name='M.zip'/></drovaspherepack>");
    ASSERT_TRUE(ReadTitleDescXml(File(u"contents.xml"), &desc, &error));
    EXPECT_EQ(desc.Cover, u"A.jpg");
    // `mod` is in the file, but reading the fields of an old pack ends before it.
    EXPECT_EQ(desc.Mod, u"");

    // A descriptor with a mistake is not overwritten, so that the author does not lose the rest.
    const std::string torn = "<drovasphere_title><id>A</id><solo></drovasphere_title>";
    Files.Disk.Write("user/contents.xml", torn);
    EXPECT_FALSE(ReadTitleDescXml(File(u"contents.xml"), &desc, &error));
    // The failed reading has left `desc` with its defaults, so writing it would have wiped out the
    // id `A`.
    EXPECT_FALSE(WriteTitleDescXml(File(u"contents.xml"), desc));
    EXPECT_EQ(Files.Disk.Read("user/contents.xml"), torn);
}

TEST_F(CTitles, InheritsMissingValuesFromItsBaseTitle)
{
    for (const char* path : { "Titles/Foo/Cover.jpg", "Titles/Foo/Menu.jpg", "Media/Images/Logos.jpg", "Base.Core.Kvz",
                              "Scripts/Race.Script.txt", "Media/Musics/A/1.ogg", "Media/Musics/A/B/2.ogg" })
        Files.Disk.Write(std::string("user/") + path, "x");
    const CMwNodRef<CGameDrovaTitle> base(new CGameDrovaTitle);
    base->Id = CMwId("Base");
    // Nothing is loaded here, so the step that follows loading is called by hand. It copies the id
    // into RootTitleIdText and must therefore come after the id is set.
    base->OnArchiveRead();
    base->TitleCoreFid = &File(u"Base.Core.Kvz");
    base->NetModeFid = &File(u"Scripts\\Race.Script.txt");
    base->MenuBgFid = &File(u"Media\\Images\\Logos.jpg");
    base->VehicleIdent = { CMwId("Car"), CMwId("Vehicles"), CMwId("ada") };
    base->SkinnedBoxCase = new CGameSkinnedNod;
    const SDrovaTitleDesc desc{ .Name = u"Foo@ada",
                                .BaseId = CMwId("Base"),
                                .Cover = u"Cover.jpg",
                                .Logos = u"Logos.jpg",
                                .BackgroundImage = u"Missing.jpg",
                                .NetMode = u"Missing.txt",
                                .MapType = u"Race.Script.txt",
                                .MusicFolder = u"A\\",
                                .GameplayFeatures = 3 };

    const auto title = MakeTitle(desc, std::array{ base }, { .Login = "tavok.ada" });
    // The descriptor gives no id; the one expected here matches its name.
    EXPECT_EQ(title->GetTitleId(), "Foo@ada");
    EXPECT_EQ(Member<CFastString>(*title, "BaseTitleId"), "Base");
    // The root is the last title of the chain, here the base title, and not the title itself.
    EXPECT_EQ(title->RootTitleIdText, "Base");
    EXPECT_EQ(title->TitleCoreFid.Fid, base->TitleCoreFid.Fid);
    // `Missing.txt` and, below, `Missing.jpg` are not on the disk. A name that leads to no file
    // counts like no name at all, and the file of the base title is taken.
    EXPECT_EQ(title->NetModeFid.Fid, base->NetModeFid.Fid);
    EXPECT_EQ(title->MenuBgFid.Fid, base->MenuBgFid.Fid);
    EXPECT_EQ(title->VehicleIdent, base->VehicleIdent);
    EXPECT_EQ(title->EditorMapTypeFid.Fid.Get(), &File(u"Scripts\\Race.Script.txt"));
    // Entry 0 is the cover and entry 1 the logos. The cover lies in the folder of the title, the
    // logos in `Media\Images\`, so both places have to be searched.
    EXPECT_EQ(title->SkinnedBoxCase->RemapFids[0].Fid.Get(), &File(u"Titles\\Foo\\Cover.jpg"));
    EXPECT_EQ(title->SkinnedBoxCase->RemapFids[1].Fid.Get(), &File(u"Media\\Images\\Logos.jpg"));
    EXPECT_TRUE(base->SkinnedBoxCase->RemapFids.empty()) << "it has a box of its own";
    // GameplayFeatures is 3, which contains both bits of EFlag, 1 and 2. This one is bit 2.
    EXPECT_TRUE(Member<bool>(*title, "InternalAllowBOExperimental"));
    const CMwNodRef<CGameDrovaTitle> unused(new CGameDrovaTitle);
    // ResolveDescFiles is left out on purpose: the files of this title are not looked up, yet a
    // title based on it must still get those of `base`.
    unused->SetupFromDesc(desc, {}, &Folder(u"Titles\\Foo\\"), std::array{ base });
    const auto further = MakeTitle({ .Id = CMwId("Further"), .BaseId = unused->Id }, std::array{ unused });
    EXPECT_EQ(further->TitleCoreFid.Fid, base->TitleCoreFid.Fid);
    EXPECT_EQ(further->VehicleIdent, base->VehicleIdent) << "also by way of a title that nobody has loaded";
    title->ResolveDescFiles();
    // The two are `A\1.ogg` and `A\B\2.ogg`, so folders within the music folder count too.
    // MakeTitle has already looked them up once, and the second call must not add them again.
    EXPECT_EQ(title->MusicFids.size(), 2u) << "each music once, however often the files are looked up";
    EXPECT_EQ(MakeTitle(desc, {}, { .Login = "Tavok" })->Flags, 0u) << "only the makers' own titles have these";
}

TEST_F(CTitles, MakesACampaignOfItsMaps)
{
    // The map lies one folder below `Maps\`, so the campaign has to be gathered from subfolders as
    // well.
    Write("user/Titles/Foo/Maps/White/A.Map.Kvz", *MakeMap("A", u"A"));
    const SDrovaTitleDesc desc{ .Id = CMwId("Foo"), .SoloCampaignFolder = u"Maps\\", .SoloMode = u"Race" };
    const auto title = MakeTitle(desc);
    ASSERT_TRUE(title->GeneratedCampaign);
    EXPECT_EQ(title->GeneratedCampaign->GetMapCount(), 1u);
    EXPECT_EQ(title->GeneratedCampaign->CampaignId, CMwId("Foo"));

    // A campaign file named after the id of the title takes the place of a generated campaign. Its
    // content is no real campaign; it only has to be found.
    Files.Disk.Write("user/Titles/Foo/Foo.Campaign.Kvz", "x");
    const auto finished = MakeTitle(desc);
    EXPECT_FALSE(finished->GeneratedCampaign);
    EXPECT_TRUE(finished->SoloCampaignFid);
    // If the leading `..\` of this id were dropped, it would match the campaign file written
    // above. No file may be found for it.
    EXPECT_FALSE(MakeTitle({ .Id = CMwId("..\\Foo"), .SoloCampaignFolder = u"Maps\\" })->SoloCampaignFid);
}

TEST_F(CTitles, SortsTitlesAndShowsTheirNameAndAuthor)
{
    // The login also serves as the id, by which the display texts below find a title.
    const auto make = [&](const char* login, const char* group, s32 index) {
        return MakeTitle({ .Id = CMwId(login), .Name = u"Race", .Collection = group, .SortIndex = index }, {},
                         { .Login = login, .NickName = u"Ada" });
    };
    // Listed in the expected order. The title without a descriptor comes first. Then the author
    // decides, so the group B of ada stands before the group A of bob. Within bob's titles the
    // group decides before the index: B with 9 comes after A with 1. Within one group the higher
    // index comes first, 2 before 1.
    const CMwNodRef<CGameDrovaTitle> sorted[] = { CMwNodRef<CGameDrovaTitle>(new CGameDrovaTitle), make("ada", "B", 1),
                                                  make("bob", "A", 2), make("bob", "A", 1), make("bob", "B", 9) };
    // Tries every pair in both directions, and each title with itself, which must give false
    // because sorting needs a strict order.
    for (size_t a = 0; a < std::size(sorted); ++a)
        for (size_t b = 0; b < std::size(sorted); ++b)
            EXPECT_EQ(CGameDrovaTitle::CompareTitles(*sorted[a], *sorted[b]), a < b) << a << ' ' << b;

    const auto text = [&](CMwId id) { return CGameDrovaTitle::GetTitleDisplayText(id, sorted); };
    EXPECT_EQ(text(CMwId()), u"???");
    EXPECT_EQ(text(CMwId("ada")), u"'$<Race$>' by $<Ada$>");
    // No known title has this id, so the text is made from the id itself, split at the last `@`:
    // `a@b` is the name and `c` the author.
    EXPECT_EQ(text(CMwId("a@b@c")), u"'$<a@b$>' by $<c$>");
    // Without a nickname, the login stands for the author.
    const CMwNodRef<CGameDrovaTitle> nameless[] = { MakeTitle({ .Name = u"Race" }, {}, { .Login = "bob" }) };
    EXPECT_EQ(CGameDrovaTitle::GetTitleDisplayText(nameless[0]->Id, nameless), u"'$<Race$>' by $<bob$>");
}
} // namespace
