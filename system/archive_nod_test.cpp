/*
 * Checks the resource file format byte by byte, from saving and loading to limits, damaged input,
 * older versions and clones. Hex strings serve both as input for LoadFile and as the expected
 * output of SaveFile. A refusal shows as an empty result from SaveFile or a null from LoadFile.
 * Tests whose objects refer to other files first set up a CInstallation, and Ann.Kvz there is the
 * file that the references name.
 */
#include "system/archive_nod.h"

#include "core/log.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/test_classes.h"

#include <gtest/gtest.h>

TEST(ResourceFile, EmptyObjectIsSavedWithTheExpectedBytes)
{
    const CMwNodRef<CMwNod> nod(new CMwNod);
    EXPECT_EQ(ToHex(SaveFile(*nod, kSaveWithoutEditorData | kSaveCompressed)), ToHex(Hex(R"(
        // magic, version, binary, a letter without meaning, packed body, without the chunks for editors, class
        4B 56 5A  06 00  42 55 43 52  00 10 00 01
        00 00 00 00  01 00 00 00  00 00 00 00       // no header chunks, one node, no references
        04 00 00 00  08 00 00 00  15 01 DE CA FA 11 00 00)")));
    // Without compression the body stands as it is: the four bytes 01 DE CA FA. These are the 04
    // 00 00 00 that the packed form above gives as the unpacked size, followed there by 08 00 00
    // 00 for its eight packed bytes.
    EXPECT_EQ(ToHex(SaveFile(*nod, 0)), ToHex(Hex(R"(
        4B 56 5A  06 00  42 55 55 45  00 10 00 01
        00 00 00 00  01 00 00 00  00 00 00 00  01 DE CA FA)")));
}

// A parent with two children. The file names the best child twice: by itself, and in the list of children.
constexpr const char* kFamily = R"(
    4B 56 5A  06 00  42 55 55 52  00 30 FF 01
    10 00 00 00  01 00 00 00  00 30 FF 01  04 00 00 00  28 00 00 00  // header chunk: the age
    03 00 00 00  00 00 00 00                                         // three nodes, no references
    00 30 FF 01  28 00 00 00                                         // the root: its age, then its best child
    01 00 00 00  00 30 FF 01
        00 30 FF 01  07 00 00 00  FF FF FF FF  0A 00 00 00  00 00 00 00  01 DE CA FA
    0A 00 00 00  02 00 00 00
    02 00 00 00  00 30 FF 01
        00 30 FF 01  05 00 00 00  FF FF FF FF  0A 00 00 00  00 00 00 00  01 DE CA FA
    01 00 00 00                                                      // names the best child again, as object 1
    01 DE CA FA)";

TEST(ResourceFile, HoldsEveryObjectOnce)
{
    const CMwNodRef<CTestFamily> root = LoadFile<CTestFamily>(Hex(kFamily));
    ASSERT_TRUE(root);
    ASSERT_EQ(root->Children.size(), 2u);
    // Comparing addresses shows that number 1 led to the object already read, and not to a second
    // one with the same content.
    EXPECT_EQ(root->Best.Get(), root->Children[1].Get());
    EXPECT_EQ(root->Best->Age, 7u);
    EXPECT_EQ(root->Children[0]->Age, 5u);
    EXPECT_EQ(ToHex(SaveFile(*root)), ToHex(Hex(kFamily)));
    // The options are sums of ESystemSave: 1 is text, 3 is text and compressed, 10 is compressed
    // without the chunks for editors. Only loading is checked here, not the bytes.
    for (u32 options : { 1, 3, 10 }) EXPECT_TRUE(LoadFile<CTestFamily>(SaveFile(*root, options))) << options;
}

TEST(ResourceFile, RefusesToSaveObjectsThatItCouldNotLoad)
{
    const CLogCapture quiet;
    const CMwNodRef<CTestFamily> root(new CTestFamily);
    root->Best = root;
    EXPECT_TRUE(SaveFile(*root).empty());
    // Takes the ring apart. Otherwise the saves below would be refused because of it, and the root
    // would keep itself alive.
    root->Best = {};
    // The root has number 0 and the children get 1 to kMaxNodeCount - 1, so the table is exactly
    // full and must still save and load. The child added after that gets the number kMaxNodeCount,
    // which WriteNodeNumber refuses.
    for (u32 i = 1; i < kMaxNodeCount; ++i) root->Children.push_back(new CTestFamily);
    EXPECT_TRUE(LoadFile<CTestFamily>(SaveFile(*root)));
    root->Children.push_back(new CTestFamily);
    EXPECT_TRUE(SaveFile(*root).empty());

    root->Children.clear();
    CTestFamily* last = root.Get();
    // Builds a chain of 1000 objects, the root included. The root's chunks are written at depth 1,
    // so object i of the loop is met at depth i, and the last one at 999. The object added below
    // is met at depth 1000, which has to be too deep.
    for (u32 i = 1; i < 1000; ++i) last = (last->Best = new CTestFamily).Get();
    EXPECT_TRUE(LoadFile<CTestFamily>(SaveFile(*root)));
    last->Best = new CTestFamily;
    EXPECT_TRUE(SaveFile(*root).empty());
}

// A reader that believed one of these files would crash, hang, take all memory or leave the file's folder.
TEST(ResourceFile, DamagedOnesDoNotLoad)
{
    const CInstallation files;
    // The file exists, but ends after its first three letters, so a reference to it can be found
    // and still give no object.
    files.Disk.Write("app/GameData/Ann.Kvz", "KVZ");
    constexpr const char *kHead = "4B 56 5A 06 00 42 55 55 52 00 30 FF 01 00 00 00 00 ",
                         *kBody = "00 30 FF 01 07 00 00 00 FF FF FF FF 0A 00 00 00 00 00 00 00 01 DE CA FA ",
                         *kAnn = "07 00 00 00 41 6E 6E 2E 4B 76 7A ";
    const std::string head = kHead, body = kBody, ann = kAnn;
    // Proves that the common pieces load when nothing is wrong with them. Without this check, a
    // mistake in kHead or kBody would make the cases below pass for the wrong reason.
    ASSERT_TRUE(LoadFile<CTestFamily>(Hex(head + "01 00 00 00 00 00 00 00 " + body)));
    // Numbers are stored lowest byte first, so 51 C3 00 00 is 50001. In "object beyond the table"
    // there are two nodes, 0 and 1, and the best child is number 2, which ReadNodeNumber rejects.
    // In "object that holds itself" the best child is number 0, the root, whose chunks are still
    // open. The header chunk sizes that wrap are 7FFFFFFF, 7FFFFFFF and 2: their sum is 100000000
    // in hex, which leaves 0 in 32 bits. The last case claims 0F000000 bytes in hex, about 250
    // million, for a packed body of eight.
    const std::pair<const char*, std::string> cases[] = {
        { "50001 objects", head + "51 C3 00 00 00 00 00 00" + body },
        { "class not available", "4B 56 5A 06 00 42 55 55 52 00 E0 FF 01 00 00 00 00 01 00 00 00 00 00 00 00" + body },
        { "object beyond the table", head + "02 00 00 00 00 00 00 00 00 30 FF 01 07 00 00 00 02 00 00 00" + body },
        { "object that holds itself", head + "02 00 00 00 00 00 00 00 00 30 FF 01 07 00 00 00 00 00 00 00" + body },
        { "wrong class", head + "02 00 00 00 00 00 00 00 00 30 FF 01 07 00 00 00 01 00 00 00 00 10 00 01 01 DE CA FA" +
                             "0A 00 00 00 00 00 00 00 01 DE CA FA" },
        { "unknown class", head + "02 00 00 00 00 00 00 00 00 30 FF 01 07 00 00 00 01 00 00 00 00 E0 FF 01" + body },
        { "header of 2 MB", "4B 56 5A 06 00 42 55 55 52 00 30 FF 01 00 00 20 00 01 00 00 00" + body },
        { "header chunk sizes that wrap", "4B 56 5A 06 00 42 55 55 52 00 30 FF 01 1C 00 00 00 03 00 00 00"
                                          "00 30 FF 01 FF FF FF 7F 01 30 FF 01 FF FF FF 7F 02 30 FF 01 02 00 00 00"
                                          "01 00 00 00 00 00 00 00" +
                                              body },
        { "folders without end", head + "02 00 00 00 01 00 00 00 00 00 00 00 FF FF FF FF" + body },
        { "folder ..", head +
                           "02 00 00 00 01 00 00 00 00 00 00 00 01 00 00 00 02 00 00 00 2E 2E 00 00 00 00"
                           "01 00 00 00" +
                           ann + "01 00 00 00 01 00 00 00 01 00 00 00" + body },
        { "path for a name", head +
                                 "02 00 00 00 01 00 00 00 00 00 00 00 00 00 00 00 01 00 00 00"
                                 "05 00 00 00 41 5C 6E 2E 4B 01 00 00 00 01 00 00 00 00 00 00 00" +
                                 body },
        { "folder beyond the table", head + "02 00 00 00 01 00 00 00 00 00 00 00 00 00 00 00 01 00 00 00" + ann +
                                         "01 00 00 00 01 00 00 00 01 00 00 00" + body },
        { "file 46 of the known ones", head +
                                           "02 00 00 00 01 00 00 00 00 00 00 00 00 00 00 00 05 00 00 00 2E 00 00 00"
                                           "01 00 00 00 01 00 00 00" +
                                           body },
        { "file in place of the root", head + "02 00 00 00 01 00 00 00 00 00 00 00 00 00 00 00 01 00 00 00" + ann +
                                           "00 00 00 00 01 00 00 00 00 00 00 00" + body },
        { "file that is damaged itself", head + "02 00 00 00 01 00 00 00 00 00 00 00 00 00 00 00 01 00 00 00" + ann +
                                             "01 00 00 00 00 00 00 00 00 00 00 00" + body },
        { "250 MB in 8 bytes", "4B 56 5A 06 00 42 55 43 52 00 30 FF 01 00 00 00 00 01 00 00 00 00 00 00 00"
                               "00 00 00 0F 08 00 00 00 15 01 DE CA FA 11 00 00" },
    };
    // Two folders, one in the other, with names of 140 characters each: together, the path is longer than kMaxPath.
    std::string folders = head + "02 00 00 00 01 00 00 00 00 00 00 00 ";
    for (int i = 0; i < 2; ++i) {
        // 8C is 140 in hex and must agree with the count of the inner loop, or the bytes after the
        // name would be read out of step.
        folders += "01 00 00 00 8C 00 00 00 ";
        for (int j = 0; j < 140; ++j) folders += "41 ";
    }
    std::vector<std::pair<const char*, std::string>> all(std::begin(cases), std::end(cases));
    all.emplace_back("folders of 280 characters", folders + "00 00 00 00" + ann + body);
    for (const auto& [what, bytes] : all) {
        const CLogCapture quiet;
        // The name of the case is printed on failure, since the loop alone would not tell which
        // bytes have loaded.
        EXPECT_FALSE(LoadFile<CTestFamily>(Hex(bytes))) << what;
    }
    CLogCapture log;
    // These bytes do not begin with 4B 56 5A, so they are no resource file at all. Here the text
    // of the log is checked too, which the cases above leave out.
    EXPECT_FALSE(LoadFile<CTestFamily>(Hex("50 4B 03 04 00")));
    EXPECT_EQ(log.Text, "Wrong .Kvz format : <fid not fidfile>\n");
}

// Version 3 has no letter about the chunks for editors, 4 no mark of files that are only named, 5 no header chunks.
TEST(ResourceFile, OlderVersionsLoad)
{
    const CInstallation files;
    const CMwNodRef<CTestFamily> ann(new CTestFamily);
    // Must be saved before the loop, because each file below refers to Ann.Kvz as its node 1.
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":data:\\GameData\\Ann.Kvz", *ann));
    const std::string table = "00 30 FF 01 02 00 00 00 01 00 00 00  00 00 00 00 00 00 00 00"
                              "01 00 00 00 07 00 00 00 41 6E 6E 2E 4B 76 7A 01 00 00 00 ",
                      body = "00 00 00 00 00 30 FF 01 07 00 00 00 01 00 00 00 0A 00 00 00 00 00 00 00 01 DE CA FA";
    // The three files share the table and the body and differ in what their version adds. Version
    // 4 has one more letter than version 3. Version 5 also has a 32-bit 0 after the reference,
    // which says that the object in the file is meant and not the file itself.
    for (const std::string& file :
         { "4B 56 5A 03 00 42 55 55 " + table + body, "4B 56 5A 04 00 42 55 55 52 " + table + body,
           "4B 56 5A 05 00 42 55 55 45 " + table + "00 00 00 00" + body }) {
        const CMwNodRef<CTestFamily> nod = LoadFile<CTestFamily>(Hex(file));
        ASSERT_TRUE(nod) << file;
        EXPECT_EQ(nod->Age, 7u);
        // The reference has to lead to the very object saved above, which is still in memory, and
        // not to a new one read from the disk.
        EXPECT_EQ(nod->Best.Get(), ann.Get());
    }
}

TEST(ResourceFile, ClonesHaveTheSameContentAsTheOriginal)
{
    const CMwNodRef<CTestFamily> root = LoadFile<CTestFamily>(Hex(kFamily));
    const CMwNodRef<CTestFamily> copy = CloneNodViaArchive(*root);
    ASSERT_TRUE(copy);
    // The best child has no file of its own, so it must be copied along with the root. A copy that
    // merely pointed to the original child would still pass the comparison of bytes below.
    EXPECT_NE(copy->Best.Get(), root->Best.Get());
    EXPECT_EQ(ToHex(SaveFile(*copy)), ToHex(SaveFile(*root)));
}
