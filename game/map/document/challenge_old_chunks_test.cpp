/*
 * Feeds hand-written bytes of old map chunks to the loader and checks what the map holds
 * afterwards. Short hex strings for names, lists and nested nods are joined into the rows of a
 * table; the test at the end wraps each row in a chunk id and an end mark, loads it into a fresh
 * map and runs the row's check. The strings are initialized from top to bottom, so one must stand
 * above those that use it.
 */
#include "game/clips/clip_group.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/blocks/block.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "tests/fixtures.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

namespace {

// One count is one 32-bit word, so `Zeros(3)` stands for 12 bytes, which may equally be three
// integers or three floats of 0. The space at the end lets strings be joined with `+`.
std::string Zeros(u32 count)
{
    std::string text;
    while (count--) text += "00 00 00 00 ";
    return text;
}

// Numbers are little-endian words: `kOne` is 1, and `kNone` is 0xFFFFFFFF.
const std::string kNone = "FF FF FF FF ", kOne = "01 00 00 00 ", kTwo = "02 00 00 00 ", kZero = "00 00 00 00 ";
// `kHi` is a stored string: the length 2, then the letters "Hi".
const std::string kEnd = "01 DE CA FA ", kHi = "02 00 00 00 48 69 ";
// The leading word 3 comes once in a file, before its first name. That is why row 0x0F, whose
// `kIdent` already has it, takes `kUidBytes.substr(12)`: 12 characters are 4 bytes, at three
// characters a byte.
const std::string kUidBytes = "03 00 00 00 00 00 00 80 03 00 00 00 55 69 64 ", kIdent = kUidBytes + kNone + kNone;
const std::string kSize = "05 00 00 00 06 00 00 00 07 00 00 00 ", kPlace = kSize; // `kSize` and `kPlace` are (5, 6, 7)
// A list is the word 10 and a count. `kOneNod` adds the nod index 1, so the class id and the body
// of that nod must follow it.
const std::string kList = "0A 00 00 00 ", kNoNods = kList + kZero, kOneNod = kList + kOne + kOne;
const std::string kBlocks = kOneNod + "00 70 05 03 00 70 05 03 " + kNone + kOne + kPlace + Zeros(5) + kEnd;
// The nod has index 1 and class 0x0305B000. Its chunk 0x0305B008 stores the time limit, here 5,
// and then the author's score.
const std::string kParameters = kOne + "00 B0 05 03 08 B0 05 03 05 00 00 00 07 00 00 00 " + kEnd; // score 7
// These nods have a class id but no chunks. `kItem` is 8 bytes long, which counts in row 0x40: its
// size word 0x24 is 36, for two items (16 bytes) and five words (20 bytes).
const std::string kItem = "00 10 10 03 " + kEnd, kClip = "00 90 07 03 " + kEnd, kClips = "00 A0 07 03 " + kEnd;

using Map = const CGameCtnChallenge&;
// Most rows store the coordinate as three words, but row 0x13 stores it as the single bytes 05 06
// 07.
bool HasBlock(Map map) { return map.Blocks.size() == 1 && map.Blocks[0]->Coord == GmNat3{ 5, 6, 7 }; }
bool HasBlockAndSize(Map map) { return HasBlock(map) && map.Size == GmNat3{ 5, 6, 7 }; }
// A new map's score is 0, so 7 must have come from the chunk.
bool HasScore(Map map) { return map.ChallengeParameters->AuthorScore == 7; }
bool HasItem(Map map) { return map.AnchoredObjects.size() == 1; }

// The bytes of each chunk that is no longer written, and of an old version of chunk 0x40. `Holds` checks what the map
// has after reading them.
const struct SRow {
    u8 Id;
    bool IsSkippable;
    std::string Bytes;
    // A row without a check of its own still tests that the load succeeds. If its chunk is not
    // skippable, the reader must take exactly its bytes to find the end mark next.
    bool (*Holds)(Map) = [](Map) { return true; };
} kRows[] = {
    { 0x00, false, "" },
    { 0x01, false, "" },
    { 0x02, false, kNone },
    { 0x03, false, kOne + "00 80 03 03 " + kEnd, [](Map map) { return bool(map.Decoration); } },
    { 0x04, false, "" },
    { 0x05, false, kNone + kParameters, HasScore },
    { 0x06, false, "" },
    { 0x07, false, kUidBytes + kSize + kNone + kBlocks + kTwo + Zeros(2), HasBlockAndSize },
    { 0x08, false, "" },
    { 0x09, false, kIdent + kSize + kNone + kBlocks, HasBlockAndSize },
    { 0x0A, false, kOne + kNone },
    { 0x0B, false, kIdent + kSize + kNone + kBlocks + kOne, [](Map map) { return HasBlock(map) && map.NeedUnlock; } },
    { 0x0C, false, kNone + kNone + kNone + kNone + kParameters, HasScore },
    { 0x0E, false, kNone + kNone + kNone + kNone + kNone + kNone + kParameters, HasScore },
    { 0x0F, false, kIdent + kSize + kBlocks + kOne + kUidBytes.substr(12) + kNone + kNone,
      [](Map map) { return HasBlock(map) && map.DecorationIdentifier.Id.GetText() == "Uid"; } },
    { 0x10, false, kNone + kParameters, HasScore },
    { 0x12, false, kHi, [](Map map) { return map.MapName == u"Hi"; } },
    { 0x13, false, kIdent + kHi + kNone + kNone + kNone + kSize + kOne + kOne + kNone + "01 05 06 07 00 00 ",
      HasBlockAndSize },
    { 0x14, true, kZero + kHi, [](Map map) { return map.HashedPassword != SMd5(); } },
    { 0x15, true, kOne, [](Map map) { return map.IsLapRace; } },
    { 0x16, true, kOne },
    { 0x1A, false, kNone },
    { 0x1B, false, kOne + kNone + Zeros(3) },
    { 0x1C, true, kZero },
    { 0x1D, false, kNone },
    { 0x1E, false, kNone },
    { 0x20, false, kOne + kClip + kNone + kNone + kNone + kTwo + kClips,
      [](Map map) { return map.ClipIntro && map.ClipGroupEndRace; } },
    { 0x21, false, kOne + kClip + kTwo + kClips + kNone, [](Map map) { return map.ClipIntro && map.ClipGroupInGame; } },
    { 0x23, false, "00 00 00 3F 00 00 80 3F ",
      [](Map map) {
          // 0x3F000000 is the float 0.5 and 0x3F800000 is 1. Both are exact, so `==` is enough.
          return map.MapCoordTarget == GmVec2{ 0.5f, 1 };
      } },
    { 0x27, false,
      kOne + "00 00 00 80 3F " + Zeros(3) + "00 00 80 3F " + Zeros(3) + "00 00 80 3F 00 00 A0 40 " + Zeros(2) +
          "00 00 A0 40 " + Zeros(2),
      [](Map map) {
          // After the first five bytes come nine floats of an identity matrix, then the position
          // (5, 0, 0) and the field of view 5.
          const SGameCtnThumbnailCamera& camera = map.ThumbnailCamera; // the chunk holds a camera that is not turned
          return camera.Position == GmVec3{ 5, 0, 0 } && camera.Yaw == 0 && camera.Roll == 0 && camera.Lens.Fov == 5;
      } },
    { 0x2B, false, kNoNods },
    { 0x2C, false, kNoNods },
    { 0x2D, false, "00 00 A0 40 " + Zeros(10) + kHi, [](Map map) { return map.Comments == u"Hi"; } },
    { 0x2E, false, kNoNods },
    { 0x2F, false, kOneNod + kItem, HasItem },
    { 0x30, false, kOne + kIdent, [](Map map) { return map.Decks[0].Name == CMwId("Deck"); } },
    { 0x31, false, kOne + kZero + kUidBytes + kOne + kNone + kNone + kNone,
      [](Map map) { return map.Decks[0].EventCards.size() == 1; } },
    { 0x32, false, kOne + kHi + kOne + Zeros(16), [](Map map) { return map.DecalsData.size() == 90; } },
    { 0x33, false, kOne + kHi + kOne + kZero + kUidBytes + Zeros(15),
      [](Map map) { return map.DecalsData.size() == 97; } },
    { 0x35, false, kOne + kClips, [](Map map) { return bool(map.ClipGroupGamePlay); } },
    { 0x37, true, "01 02 03 " },
    { 0x39, true, kHi },
    { 0x3A, true, kZero + kOne + "07 " + kOne + kIdent },
    { 0x3B, true, kOne + kItem, [](Map map) { return map.CarMarksBuffer.size() == 1; } },
    { 0x3C, true, kNoNods },
    { 0x3F, false, kZero + kOneNod + kItem, HasItem },
    { 0x40, true, kOne + kZero + "24 00 00 00 " + kList + kTwo + kItem + kItem + kTwo + kNone + kZero,
      [](Map map) { return !map.AnchoredObjects[0]->LinkMark && map.AnchoredObjects[1]->LinkMark; } },
    { 0x45, true, kOne },
    { 0x46, true, Zeros(3) },
    { 0x4A, true, kTwo + kNoNods + kNoNods + kNoNods + kNoNods },
    { 0x4C, false, kZero + kNone + kOne + kZero + Zeros(6) + kUidBytes,
      [](Map map) { return map.AnimSlots[0].AnimId.GetText() == "Uid"; } },
};

} // namespace

TEST(Challenge, OldChunksLoad)
{
    CInstallation files;
    files->OnRegistered();
    for (const auto& [id, isSkippable, bytes, holds] : kRows) {
        // Without the cast, the id would print as a character and not as a hex number.
        SCOPED_TRACE(testing::Message() << std::hex << int(id));
        // The id 0x2F gives the bytes 2F 30 04 03, which is chunk 0x0304302F.
        std::vector<u8> file{ id, 0x30, 0x04, 0x03 };
        const std::vector<u8> body = Hex(bytes), end = Hex(kEnd);
        // The letters are the word "SKIP" in little-endian order. Just the lowest byte of the size
        // is filled in, so the body of a skippable row must stay below 256 bytes.
        if (isSkippable) file.insert(file.end(), { 'P', 'I', 'K', 'S', u8(body.size()), 0, 0, 0 });
        file.insert(file.end(), body.begin(), body.end());
        // Ends the map itself. The end marks inside a row's bytes belong to the nods nested in it.
        file.insert(file.end(), end.begin(), end.end());
        const CMwNodRef<CGameCtnChallenge> map = new CGameCtnChallenge;
        EXPECT_TRUE(Load(*map, file));
        EXPECT_TRUE(holds(*map));
    }
}
