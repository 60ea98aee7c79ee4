/*
 * Runs the CarSkin command on a folder tree of its own and checks the exit code, the message in
 * Output, the warnings in Errors and the archive. SSkinFolders lays out the folders and a small
 * skin in "Src". Tests that need Errors to be empty, or to start with a certain warning, use
 * another folder or clear "Src" first, because the default files cause warnings themselves. Meshes
 * come from Write3ds, and ReadZip reads the result with minizip instead of the program's own zip
 * code.
 */
#include "platform/text.h"
#include "tests/program.h"
#include "tests/write_3ds.h"

#include <gtest/gtest.h>
#include <minizip/unzip.h>

namespace {

// The files in "Src" take different ways through the command: a mesh that is converted, an icon, a
// file that the game does not read, a name beyond ASCII, and a folder that is left out. The mesh
// is not named as the body of a car, so it is packed with a warning.
struct SSkinFolders : CImporterProgram {
    SSkinFolders()
    {
        // User is declared further down, but members are initialised before the body of the
        // constructor runs.
        for (const char* folder : { "Temp", "Skins/Vehicles/CarCommon", "Src/More" }) create_directories(User / folder);
        const std::vector<u8> box = Write3ds({ Make3dsBox("Box", { 0, 0, 0 }, { 1, 1, 1 }) }, { { .Name = "Box" } });
        Write("Src/body.3ds", { reinterpret_cast<const char*>(box.data()), box.size() });
        Write("Src/icon.tga", "an icon");
        Write("Src/x.fbx", std::string(100000, 'x'));
        // The name is "été" in UTF-8. The letter t can follow the escape directly, because it is
        // not a hexadecimal digit.
        Write("Src/\xC3\xA9t\xC3\xA9.txt", "summer");
        Write("Src/More/left.out", "");
    }

    void Write(const std::string& name, std::string_view content) { Folder.Write("home/DrovaSphere/" + name, content); }
    std::string Read(const std::string& name) { return Folder.Read("home/DrovaSphere/" + name); }

    const std::filesystem::path User = Folder.Host / "home/DrovaSphere";
    const std::filesystem::path Zip = User / "Skins/Vehicles/CarCommon/MySkin.zip";
};

// Returns names and contents in the order of the archive, so tests can check the order as well. If
// the zip cannot be opened, minizip refuses the null handle at the first step, and the list stays
// empty.
std::vector<std::pair<std::string, std::string>> ReadZip(const std::filesystem::path& path)
{
    std::vector<std::pair<std::string, std::string>> entries;
    const unzFile zip = unzOpen(path.c_str());
    for (int found = unzGoToFirstFile(zip); found == UNZ_OK; found = unzGoToNextFile(zip)) {
        unz_file_info info;
        // minizip only adds the closing zero if the name is shorter than the buffer, so names may
        // have up to 255 bytes.
        char name[256];
        unzGetCurrentFileInfo(zip, &info, name, sizeof name, nullptr, 0, nullptr, 0);
        constexpr uLong kUtf8Name = 0x800;
        EXPECT_TRUE(!(info.flag & kUtf8Name) || FromHostText(name)) << "no program opens such an archive";
        // The upper byte of the version names the system that made the entry, and 3 is Unix. Only
        // then do the upper 16 bits of the attributes count as a Unix mode: here a regular file
        // that everybody may read and its owner may write.
        EXPECT_TRUE(!(info.flag & kUtf8Name) || (info.version >> 8 == 3 && info.external_fa >> 16 == 0100644))
            << "\"unzip\" garbles the name, or makes a file that nobody may read";
        // Has the full size from the start, so one call reads the whole entry, and the returned
        // count shows whether it was complete.
        std::string content(info.uncompressed_size, '\0');
        unzOpenCurrentFile(zip);
        EXPECT_EQ(unzReadCurrentFile(zip, content.data(), unsigned(content.size())), int(content.size()));
        // After a complete read, closing the entry also compares the checksum, so this finds
        // damaged contents.
        EXPECT_EQ(unzCloseCurrentFile(zip), UNZ_OK);
        entries.emplace_back(name, content);
    }
    unzClose(zip);
    return entries;
}

} // namespace

TEST(CarSkinCommand, PacksAFolder)
{
    SSkinFolders program;
    // Warnings do not change the exit code: this run causes at least four.
    EXPECT_EQ(program.Run({ "CarSkin", "Src", "MySkin" }), 0);
    EXPECT_EQ(program.Output, '"' + program.Zip.string() + "\" created successfully");
    // The text "an icon" is no picture, but that only earns a warning. A picture that is cut off
    // stops the command, as AFailureLeavesTheOldSkin shows.
    for (const char* note : { "Src/More/ is left out", "Src/x.fbx is packed, but the game does not read such files",
                              "no .tga picture: ", "body.solid.kvz : cars do not show this mesh" })
        EXPECT_NE(program.Errors.find(note), std::string::npos) << program.Errors;
    const auto entries = ReadZip(program.Zip);
    // Stops the test before the entries are indexed. The fifth item in "Src" is the folder "More",
    // which is not packed.
    ASSERT_EQ(entries.size(), 4u);
    // The command saves the solid a second time for the archive, and both saves have to give the
    // same bytes.
    EXPECT_EQ(entries[0], std::pair(std::string("body.solid.kvz"), program.Read("Temp/body.solid.kvz")));
    EXPECT_TRUE(entries[0].second.starts_with("KVZ"));
    EXPECT_EQ(entries[1], std::pair(std::string("icon.tga"), program.Read("Src/icon.tga")));
    EXPECT_EQ(entries[2], std::pair(std::string("x.fbx"), program.Read("Src/x.fbx")));
    EXPECT_EQ(entries[3], std::pair(std::string("\xC3\xA9t\xC3\xA9.txt"), std::string("summer")));
}

// The archive gets the body of its own skin, whatever lies in the temporary folder. Bodies have the same name in all
// skins, and several skins may be packed at once.
TEST(CarSkinCommand, PacksTheSkinsOwnBodyDespiteLeftoversInTemp)
{
    SSkinFolders program;
    // Nothing can be read back through this link, so a body taken from "Temp" by way of it would
    // be empty.
    create_symlink("/dev/null", program.User / "Temp/body.solid.kvz");
    EXPECT_EQ(program.Run({ "CarSkin", "Src", "MySkin" }), 0);
    // If the archive has no entry, at() throws instead of reading beyond the list.
    EXPECT_TRUE(ReadZip(program.Zip).at(0).second.starts_with("KVZ"));
}

// Private files, and files outside the artist's folders, are left out, because links in an archive from the web may
// lead to them. Meshes are taken from everywhere, because artists link to what a modelling program exports.
TEST(CarSkinCommand, LeavesOutPrivateFilesAndFilesFromOutside)
{
    SSkinFolders program;
    program.Write("Config/StoredTexts.key", "secret");
    // Leads to a place within the user folder, so only the check for private files can leave it
    // out. The next link leads out of the user folder and fails the other check.
    create_symlink("../Config/StoredTexts.key", program.User / "Src/Notes.txt");
    create_symlink("/etc/hostname", program.User / "Src/Licence.txt");
    // A hard link is a second name of the same file, not a path that leads elsewhere. By its path,
    // this is an ordinary file in "Src".
    create_hard_link(program.User / "Config/StoredTexts.key", program.User / "Src/Readme.txt");
    // settings with a password, as they may lie in a folder where a program was started
    program.Write("Src/tavok.ini", "[DrovaSphere]\nAdminPassword=secret");
    // This link and the one to "Sizes.txt" have to be packed: one stays in the source folder, the
    // other in the user folder.
    create_symlink("icon.tga", program.User / "Src/small.tga");
    program.Write("Common/Sizes.txt", "large");
    create_symlink("../Common/Sizes.txt", program.User / "Src/Sizes.txt");
    // The mesh now lies above the user folder. It is still packed, under the name of the link.
    rename(program.User / "Src/body.3ds", program.Folder.Host / "Exported.3ds");
    create_symlink(program.Folder.Host / "Exported.3ds", program.User / "Src/body.3ds");
    EXPECT_EQ(program.Run({ "CarSkin", "Src", "MySkin" }), 0);
    std::string names;
    for (const auto& [name, content] : ReadZip(program.Zip)) names += name + ' ';
    // The whole string is compared, so an extra file fails the test as well as a missing one. The
    // order ignores case: "Sizes.txt" stands between "icon.tga" and "small.tga", where plain byte
    // order would put it first.
    EXPECT_EQ(names, "body.solid.kvz icon.tga Sizes.txt small.tga x.fbx \xC3\xA9t\xC3\xA9.txt ");
    for (const char* const name : { "Src/Notes.txt is left out", "Src/Licence.txt is left out",
                                    "Src/Readme.txt is left out", "Src/tavok.ini is left out" })
        EXPECT_NE(program.Errors.find(name), std::string::npos) << program.Errors;
}

TEST(CarSkinCommand, WarnsOfBadPartsInMeshesAndFinishedSolids)
{
    // Each box reaches from 0 to 1 while its origin stays at 0. For the wheel, the origin is thus
    // 0.5 from the middle, and CheckOrigin allows a quarter of the half size, 0.125. The body
    // needs no certain origin, so no warning may come. As a cube is as long as it is wide and
    // high, the check of the direction is silent, too.
    const std::pair<const char*, const char*> cases[] = {
        { "sBody", "" },
        { "sFLWheel", "MainBody.solid.kvz : \"sFLWheel\" does not turn about its middle" },
        { "Box", "MainBody.solid.kvz : Tree Box : bad material char value (B). Players may see the game's own car" },
    };
    for (const auto& [name, note] : cases) {
        SSkinFolders program;
        // Takes away what would add warnings of its own, because Errors is compared from its
        // beginning. The .txt file may stay: the command accepts it silently.
        for (const char* other : { "body.3ds", "x.fbx", "icon.tga" }) remove(program.User / "Src" / other);
        // The file has to go first, because remove() throws for a folder that is not empty.
        remove(program.User / "Src/More/left.out"), remove(program.User / "Src/More");
        const std::vector<u8> box = Write3ds({ Make3dsBox(name, { 0, 0, 0 }, { 1, 1, 1 }) }, { { .Name = name } });
        program.Write("Src/MainBody.3ds", { reinterpret_cast<const char*>(box.data()), box.size() });
        EXPECT_EQ(program.Run({ "CarSkin", "Src", "MySkin" }), 0);
        EXPECT_TRUE(*note ? program.Errors.starts_with(note) : program.Errors.empty()) << program.Errors;

        // The warnings about the car are the same if the folder holds the finished solid in place of the mesh.
        rename(program.User / "Temp/MainBody.solid.kvz", program.User / "Src/MainBody.solid.kvz");
        // The mesh would give an entry of the same name as the finished solid, and the command
        // would fail.
        remove(program.User / "Src/MainBody.3ds");
        const std::string before = program.Errors;
        EXPECT_EQ(program.Run({ "CarSkin", "Src", "MySkin" }), 0);
        EXPECT_EQ(program.Errors, before);
    }
}

TEST(CarSkinCommand, WarnsOfPartsAndSettingsThatHaveNoEffect)
{
    SSkinFolders program;
    // The position of a name is also the Id of its node, so the body is 0 and can be the parent of
    // the wheels. "sDoorL" and "sFLLight" are names an artist may choose by mistake for "sLDoor"
    // and "FLLight".
    const std::vector<std::string> names{
        "sBody", "sFLWheel", "sFRWheel", "sRLWheel", "sRRWheel", "sDoorL", "sFLLight"
    };
    std::vector<S3dsTestMesh> boxes;
    std::vector<S3dsTestNode> nodes;
    for (const std::string& name : names) {
        // the car stands on its end: its length is z, which is up in the file
        const GmVec3 half{ 0.3f, 0.3f, name == "sBody" ? 2.f : 0.3f };
        boxes.push_back(Make3dsBox(name, half * -1, half));
        nodes.push_back({ .Name = name, .Id = u16(nodes.size()) });
        if (name.ends_with("Wheel")) nodes.back().Parent = 0;
    }
    // Replaces the box of the last name. Swapping two corners of each face turns the faces round,
    // so this part shows its inside.
    boxes.back() = Make3dsBox("sFLLight", { 1, 0, 0 }, { 2, 1, 1 });
    for (auto& face : boxes.back().Faces) std::swap(face[0], face[1]);
    boxes.push_back(Make3dsBox("Seat_1", {}, { 1, 1, 1 }));
    // A node without a mesh: its name for the user is in InstanceName, and the warning calls it
    // "Car". Its Id is 7, because the names above take 0 to 6.
    nodes.push_back({ .Name = "$$$DUMMY", .Id = 7, .InstanceName = "Car" });
    nodes.push_back({ .Name = "Seat_1", .Id = 8, .Parent = 7 });
    // The values take different branches of CheckHinge: an axis without three numbers, an angle
    // beyond two pi (about 6.28) as if in degrees, a comma for a point, and an unknown element.
    // "sHood" does not even get there, because parts are named without the letter here.
    program.Write("Src/Desc.xml", "<Desc><part name='sHood'/><part name='Hood'><axis>1,0</axis><minangle>-20</minangle>"
                                  "<maxangle>1,2</maxangle><angle>1</angle></part></Desc>");
    const std::vector<u8> car = Write3ds(boxes, nodes);
    program.Write("Src/MainBody.3ds", { reinterpret_cast<const char*>(car.data()), car.size() });
    EXPECT_EQ(program.Run({ "CarSkin", "Src", "MySkin" }), 0);
    // Where a note ends in a line break, the list of parts has to end there, so no further part
    // may be suspected.
    for (const char* note :
         { "cars do not show the parts below \"sBody\": \"sFLWheel\", \"sFRWheel\", \"sRLWheel\", \"sRRWheel\". Clear",
           "cars do not show the parts below \"Car\": \"Seat_1\". Clear",
           "the car has no sLDoor, sRDoor. If one of these parts is meant to be that, rename it: \"sDoorL\"\n",
           "the car has no FLLight, FRLight, RLLight, RRLight. If one of these parts is meant to be that, rename it: "
           "\"sFLLight\"\n",
           "node \"sFLLight\" : A part shows its inside", "Desc.xml : part \"sHood\" is left out",
           "Desc.xml : axis is left out", "Desc.xml : minangle has to be a number in radians",
           "Desc.xml : maxangle \"1,2\" is only read up to the comma", "Desc.xml : angle is left out",
           "the front of the car has to point along z" })
        EXPECT_NE(program.Errors.find(note), std::string::npos) << note << "\n" << program.Errors;
    // The faces of the body were not swapped, so the warning has to name the right part only.
    EXPECT_EQ(program.Errors.find("\"sBody\" : A part shows its inside"), std::string::npos);
}

// The command does not warn of parts that work. In this test, the parts have the names that older cars use.
TEST(CarSkinCommand, DoesNotWarnOfPartsThatWork)
{
    // The second round mirrors the car, which shows that the check of the sides works with older
    // names, too. Apart from that one fault the car is in order.
    for (const bool hasSidesSwapped : { false, true }) {
        SSkinFolders program;
        std::vector<S3dsTestMesh> boxes{ Make3dsBox("Skin", { -0.8f, -2, 0.2f }, { 0.8f, 2, 1 }) };
        std::vector<S3dsTestNode> nodes{ { .Name = "Skin" } };
        const auto add = [&](const char* name, float x, float y) {
            // The front of the car points along -y in the file. With swapped sides the front left
            // wheel lies at x = -0.8 and the right one at 0.8, which is what HasSidesSwapped looks
            // for.
            const GmVec3 place{ hasSidesSwapped ? -x : x, y, 0.3f }, half{ 0.1f, 0.3f, 0.3f };
            boxes.push_back(Make3dsBox(name, place - half, place + half));
            // Three axes and then the origin. The origin is the middle of the box, as CheckOrigin
            // demands of wheels.
            boxes.back().Matrix = { { 1, 0, 0 }, { 0, 1, 0 }, { 0, 0, 1 }, place };
            nodes.push_back({ .Name = name, .Id = u16(nodes.size()), .Positions = { place } });
        };
        add("WheelFLs", 0.8f, -1.2f);
        add("WheelFRs", -0.8f, -1.2f);
        add("WheelRLs", 0.8f, 1.2f);
        add("WheelRRs", -0.8f, 1.2f);
        // Has "light" in its name, and the car has no FLLight or the like. NoteIdleParts makes an
        // exception for this name, or it would suspect the part.
        add("LightFProj", 0, -2);
        // cars never turn this part, so it needs no warning
        boxes.push_back(Make3dsBox("dSteeringWheel", { 0.3f, -0.6f, 0.6f }, { 0.6f, -0.5f, 0.9f }));
        // Its name ends in "Wheel", but it is none of the four in kWheels, so its origin is not
        // checked. As those four exist, NoteIdleParts does not suspect it either.
        nodes.push_back({ .Name = "dSteeringWheel", .Id = u16(nodes.size()) });
        const std::vector<u8> car = Write3ds(boxes, nodes);
        program.Write("Old/MainBody.3ds", { reinterpret_cast<const char*>(car.data()), car.size() });
        EXPECT_EQ(program.Run({ "CarSkin", "Old", "MySkin" }), 0);
        EXPECT_EQ(program.Errors.find("is on the right") != std::string::npos, hasSidesSwapped);
        EXPECT_EQ(program.Errors.empty(), !hasSidesSwapped) << program.Errors;
    }
}

// The .3ds files of Blender keep the origins of the parts as the artist has set them. Parts that open need their origin
// at the hinge.
TEST(CarSkinCommand, WarnsOfPartsWhoseOriginIsNotAtTheHinge)
{
    // The numbers are those of the file, with z up and the front along -y. Hinge is where the
    // origin belongs.
    const struct {
        const char* Name;
        GmVec3 Middle, Half, Hinge;
    } parts[] = {
        { "sBody", { 0, 0, 0.7f }, { 0.8f, 2, 0.4f }, {} },
        // the origin may be anywhere on the axis of the hinge
        { "sLDoor", { 0.85f, 0, 0.7f }, { 0.05f, 0.5f, 0.3f }, { 0.85f, -0.5f, 0 } },
        { "sRDoor", { -0.85f, 0, 0.7f }, { 0.05f, 0.5f, 0.3f }, { -0.8f, -0.55f, 0.7f } },
        { "sHood", { 0, -1.4f, 1.1f }, { 0.7f, 0.5f, 0.05f }, { 0, -0.9f, 1.1f } },
        { "sTrunk", { 0, 1.6f, 1.1f }, { 0.7f, 0.3f, 0.05f }, { 0, 1.25f, 1.15f } },
    };
    // An origin in the middle of the part is too close to be a hinge. One in the middle of the car
    // is too far: for "sHood" it is 1.4 away along the car, and CheckOrigin allows 0.5 + 0.15.
    enum EOrigin { kAtHinge, kInItsMiddle, kInTheMiddleOfTheCar };
    for (const EOrigin origin : { kAtHinge, kInItsMiddle, kInTheMiddleOfTheCar }) {
        SSkinFolders program;
        std::vector<S3dsTestMesh> boxes;
        std::vector<S3dsTestNode> nodes;
        for (const auto& [name, middle, half, hinge] : parts) {
            const GmVec3 pivot = origin == kAtHinge ? hinge : origin == kInItsMiddle ? middle : GmVec3();
            boxes.push_back(Make3dsBox(name, middle - half, middle + half));
            // The corners of the boxes are the same in all three rounds; only the origin moves.
            nodes.push_back({ .Name = name, .Id = u16(nodes.size()), .Pivot = pivot, .Positions = { pivot } });
        }
        const std::vector<u8> car = Write3ds(boxes, nodes, "Blender");
        program.Write("New/MainBody.3ds", { reinterpret_cast<const char*>(car.data()), car.size() });
        EXPECT_EQ(program.Run({ "CarSkin", "New", "MySkin" }), 0);
        EXPECT_EQ(program.Errors.empty(), origin == kAtHinge) << program.Errors;
        // "sBody" is not in this list: it does not open, so its origin at 0 is right in each
        // round.
        for (const char* part : { "sLDoor", "sRDoor", "sHood", "sTrunk" })
            EXPECT_EQ(program.Errors.find('"' + std::string(part) + "\" opens about its origin") != std::string::npos,
                      origin != kAtHinge)
                << part << origin;
    }
}

// The parts were turned as objects in Blender, so their own axes are turned, too. Such parts open or shine in the wrong
// direction.
TEST(CarSkinCommand, WarnsOfPartsWithTurnedAxes)
{
    constexpr GmVec3 x{ 1, 0, 0 }, y{ 0, 1, 0 }, z{ 0, 0, 1 }; // z is up
    // Turned holds the directions of the part's own axes. Door and light are turned by a quarter
    // about x, so the axis that CheckTurn looks at is square to where it should point, and gives
    // 0. The hood is turned by half about z and gives -1. Both are below the limit of 0.7.
    const struct {
        const char* Name;
        GmVec3 Middle, Half, Hinge;
        std::vector<GmVec3> Turned;
    } parts[] = {
        { "sLDoor", { 0.85f, 0, 0.7f }, { 0.05f, 0.5f, 0.3f }, { 0.85f, -0.5f, 0.7f }, { x, z, -y } },
        { "sHood", { 0, -1.4f, 1.1f }, { 0.7f, 0.5f, 0.05f }, { 0, -0.9f, 1.1f }, { -x, -y, z } },
        { "LightFProj", { 0, -2, 0.7f }, { 0.1f, 0.1f, 0.1f }, { 0, -2, 0.7f }, { x, z, -y } },
    };
    for (const bool isTurned : { false, true }) {
        SSkinFolders program;
        // Makes the car longest along its driving direction, so that no warning about the
        // direction of the whole car comes in.
        std::vector<S3dsTestMesh> boxes{ Make3dsBox("sBody", { -0.8f, -2, 0.2f }, { 0.8f, 2, 1 }) };
        std::vector<S3dsTestNode> nodes{ { .Name = "sBody" } };
        for (const auto& [name, middle, half, hinge, turned] : parts) {
            boxes.push_back(Make3dsBox(name, middle - half, middle + half));
            // Only the axes differ between the rounds. The origins are at the hinges in both, so
            // the first round has to be silent.
            boxes.back().Matrix = isTurned ? turned : std::vector<GmVec3>{ x, y, z };
            boxes.back().Matrix.push_back(hinge);
            nodes.push_back({ .Name = name, .Id = u16(nodes.size()), .Pivot = hinge, .Positions = { hinge } });
        }
        const std::vector<u8> car = Write3ds(boxes, nodes, "Blender");
        program.Write("New/MainBody.3ds", { reinterpret_cast<const char*>(car.data()), car.size() });
        EXPECT_EQ(program.Run({ "CarSkin", "New", "MySkin" }), 0);
        EXPECT_EQ(program.Errors.empty(), !isTurned) << program.Errors;
        for (const char* note : { "\"sLDoor\" opens in the wrong direction", "\"sHood\" opens in the wrong direction",
                                  "\"LightFProj\" shines in the wrong direction" })
            EXPECT_EQ(program.Errors.find(note) != std::string::npos, isTurned) << note;
    }
}

TEST(CarSkinCommand, DoesNotWarnOfTheConsequencesOfAFault)
{
    SSkinFolders program;
    // Gives each mesh a node of the same name without a parent, so a part that hangs below another
    // can only come from the import.
    const auto write = [&](const char* name, const std::vector<S3dsTestMesh>& meshes) {
        std::vector<S3dsTestNode> nodes;
        for (const S3dsTestMesh& mesh : meshes) nodes.push_back({ .Name = mesh.Name, .Id = u16(nodes.size()) });
        const std::vector<u8> car = Write3ds(meshes, nodes, "Blender");
        program.Write(std::string("New/") + name, { reinterpret_cast<const char*>(car.data()), car.size() });
    };
    // The damaged body stands beside the intact one, outside of the box in which the game accepts it.
    write("MainBody.3ds", { Make3dsBox("sBody", { -0.8f, -2, 0.2f }, { 0.8f, 2, 1 }),
                            Make3dsBox("@sBody", { 2.2f, -2, 0.2f }, { 3.8f, 2, 1 }) });
    // This body has more corners than an index can name, so it becomes several meshes.
    S3dsTestMesh large{ .Name = "sBody" };
    // The 16,900 vertices would fit, but the 129 * 129 squares make 33,282 faces with 99,846
    // corners, and a mesh can only have 65,535 vertices.
    constexpr u16 kSide = 130;
    for (u16 i = 0; i < kSide * kSide; ++i) {
        const u16 x = i / kSide, y = i % kSide;
        large.Vertices.push_back({ 0.01f * x, 0.02f * y, 0.01f * float((x * x + 3 * y * y) % 11) });
        // The first row and column have no square behind them, and `left` would wrap round for x =
        // 0. For i = 131, x and y are 1 and `left` is 1: the faces are 131, 130, 1 and 1, 130, 0.
        if (x && y) {
            const u16 left = u16(i - kSide);
            large.Faces.insert(large.Faces.end(), { { i, u16(i - 1), left }, { left, u16(i - 1), u16(left - 1) } });
        }
    }
    write("MainBodyVeryHigh.3ds", { large });
    EXPECT_EQ(program.Run({ "CarSkin", "New", "MySkin" }), 0);
    for (const char* note : { "damaged geometry too far outside", "\"sBody\" does not fit into one mesh" })
        EXPECT_NE(program.Errors.find(note), std::string::npos) << program.Errors;
    // With the damaged body, the box would reach from -0.8 to 3.8 in x: half of that is 2.3, more
    // than the 2 along the car, so GetIntactBox has to skip it. The pieces of the large body lie
    // below its node, but the artist did not hang them there, so NoteHangingParts must not list
    // them.
    for (const char* note : { "has to point along z", "cars do not show the parts below" })
        EXPECT_EQ(program.Errors.find(note), std::string::npos) << program.Errors;
}

TEST(CarSkinCommand, WarnsOfPicturesThatCarsCannotUse)
{
    SSkinFolders program;
    // The length is given because the text begins with a zero byte, at which a plain literal would
    // end.
    const std::string tga = std::string("\0\0\2\0\0\0\0\0\0\0\0\0\x08\0\x08\0\x18\0", 18) + std::string(192, 'x');
    // The last file is one that Windows leaves beside what came from the web.
    for (const char* name : { "Src/Diffuse.tga", "Src/icon.tga", "Src/12:30.dds", "Src/icon.tga:Zone.Identifier" })
        program.Write(name, tga);
    // Both names lead to one file, so this does not count as two files that differ only in case,
    // and the command succeeds. With two separate files it fails, as the next test shows.
    create_symlink("icon.tga", program.User / "Src/Icon.tga"); // some programs look for the picture under this name
    EXPECT_EQ(program.Run({ "CarSkin", "Src", "MySkin" }), 0);
    for (const char* note : { "Src/Diffuse.tga has no mipmaps", "Rename 12:30.dds" })
        EXPECT_NE(program.Errors.find(note), std::string::npos) << program.Errors;
    // Covers the missing mipmaps of the icon, which are allowed, and also the file of Windows,
    // whose name begins with the same text.
    EXPECT_EQ(program.Errors.find("icon.tga"), std::string::npos);
}

TEST(CarSkinCommand, AFailureLeavesTheOldSkin)
{
    SSkinFolders program;
    ASSERT_EQ(program.Run({ "CarSkin", "Src", "MySkin" }), 0);
    // Compared after a series of failures that happen at different stages of the packing.
    const std::string old = program.Read("Skins/Vehicles/CarCommon/MySkin.zip");

    for (const char* begun : { "", "DDS |" }) { // another program has only begun to write this picture
        program.Write("Src/Paint.dds", begun);
        EXPECT_EQ(program.Run({ "CarSkin", "Src", "MySkin" }), 1);
        EXPECT_TRUE(program.Output.starts_with("Error : Failed to read \"")) << program.Output;
        EXPECT_NE(program.Errors.find("Paint.dds is cut off: save it again."), std::string::npos) << program.Errors;
    }
    // A fault left in "Src" could end the next run before it reaches the fault that is meant.
    remove(program.User / "Src/Paint.dds");

    // The mesh has no node that places it. It has to be saved as MainBody, because CheckCarBody
    // only fails for the body of a car, and merely warns of other meshes.
    const std::vector<u8> bare = Write3ds({ Make3dsBox("sBody", {}, { 1, 1, 1 }) }, {}); // shows nothing
    program.Write("Src/MainBody.3ds", { reinterpret_cast<const char*>(bare.data()), bare.size() });
    EXPECT_EQ(program.Run({ "CarSkin", "Src", "MySkin" }), 1);
    EXPECT_EQ(program.Output, "Error : Failed to add \"MainBody.solid.kvz\": there is no mesh in it");
    remove(program.User / "Src/MainBody.3ds");

    // Begins like a solid, but ends there, so it cannot be loaded.
    program.Write("Src/MainBody.solid.kvz", "KVZ");
    EXPECT_EQ(program.Run({ "CarSkin", "Src", "MySkin" }), 1);
    EXPECT_TRUE(program.Output.starts_with("Error : Failed to")) << program.Output;
    remove(program.User / "Src/MainBody.solid.kvz");
    // Stays in the folder until the end. That does not disturb the later cases, because they fail
    // before its turn comes.
    program.Write("Src/body.solid.kvz", "made by hand");
    EXPECT_EQ(program.Run({ "CarSkin", "Src", "MySkin" }), 1);
    EXPECT_NE(program.Output.find("body.solid.kvz"), std::string::npos);

    // The names are compared before a file is read, so the message is about them and not about the
    // empty picture.
    program.Write("Src/Icon.tga", "");
    EXPECT_EQ(program.Run({ "CarSkin", "Src", "MySkin" }), 1);
    EXPECT_EQ(program.Output, "Error : To the game, Icon.tga and icon.tga have the same name: rename one of them.");
    remove(program.User / "Src/Icon.tga");

    program.Write("Src/body.3ds", "no mesh");
    EXPECT_EQ(program.Run({ "CarSkin", "Src", "MySkin" }), 1);
    EXPECT_TRUE(program.Output.starts_with("Error : Failed to import file \"")) << program.Output;
    create_directory(program.User / "Empty");
    EXPECT_EQ(program.Run({ "CarSkin", "Empty", "MySkin" }), 1);
    EXPECT_EQ(program.Read("Skins/Vehicles/CarCommon/MySkin.zip"), old);

    EXPECT_EQ(program.Run({ "CarSkin", "Src", "" }), 1);
    // The backslashes count as separators here: from the folder for skins, this name would lead
    // two folders up.
    EXPECT_EQ(program.Run({ "CarSkin", "Src", "..\\..\\x" }), 1);
    EXPECT_TRUE(program.Output.starts_with("Error : Unable to create zip \"")) << program.Output;
    EXPECT_FALSE(exists(program.User / "Skins/x.zip"));

    // The command looks for "Temp" before it touches a file, so even a faultless skin could not be
    // packed now. The message shows the name as the code writes it, with a backslash.
    remove_all(program.User / "Temp");
    EXPECT_EQ(program.Run({ "CarSkin", "Src", "New" }), 1);
    EXPECT_EQ(program.Output, "Error : Folder not found: \"Temp\\\"");
}
