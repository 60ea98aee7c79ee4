/*
 * Exercises how a player's tags get from a zip archive to the icons on screen. The first two tests
 * write archives to a test disk, give one to a CGamePlayerInfo with SetTagsPack and then call
 * LoadTags, which needs the login and, when a key is passed, the signature to be in place already.
 * CurrentGame() is shared by these steps: it supplies the default picture and tells whether a
 * master server is connected. The last test works on plain selections and needs no archive.
 */
#include "game/players/player_tags.h"

#include "control/frame.h"
#include "core/text/encode.h"
#include "game/current_game.h"
#include "game/players/player_info.h"
#include "game/players/player_tag_icons.h"
#include "plug/file/bitmap.h"
#include "system/crypto/rsa_key.h"
#include "system/packs/pack_manager.h"
#include "tests/installation.h"
#include "tests/tiny_picture.h"
#include "tests/write_zip.h"

#include <gtest/gtest.h>

#include <openssl/evp.h>
#include <openssl/x509.h>

namespace {

// Signs data as the master server does.
std::string Sign(const CRsaKey& key, std::string_view data)
{
    std::string der;
    Base64Decode(key.Export(CRsaKey::PrivateKey), &der);
    const auto bytes = [](auto& text) { return reinterpret_cast<const u8*>(text.data()); };
    // d2i_AutoPrivateKey moves the pointer it is given past the bytes it has read, so it gets this
    // copy.
    const u8* start = bytes(der);
    const std::unique_ptr<EVP_PKEY, void (*)(EVP_PKEY*)> pkey(d2i_AutoPrivateKey(nullptr, &start, long(der.size())),
                                                              EVP_PKEY_free);
    const std::unique_ptr<EVP_MD_CTX, void (*)(EVP_MD_CTX*)> context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    // An RSA signature is as long as the key's modulus, so a key of 1024 bits needs 128 bytes.
    // EVP_DigestSign reads `size` as the room available and writes back the length used.
    std::string signature(key.GetKeySizeInBytes(), '\0');
    size_t size = signature.size();
    EVP_DigestSignInit(context.get(), nullptr, EVP_sha1(), nullptr, pkey.get());
    EVP_DigestSign(context.get(), reinterpret_cast<u8*>(signature.data()), &size, bytes(data), data.size());
    return Base64Encode(signature);
}

// The login has blanks and a capital letter, the second tag has no deliverer, and the third names
// a picture that the archive lacks. The checks below depend on these three details.
constexpr const char* kTags = R"(<tags><login> Alice </login>
    <tag><name>first</name><type>7</type><comment>For &lt;all&gt;</comment><deliverer>Bob</deliverer><image>a.tga</image><delivererimage>A.tga</delivererimage></tag>
    <tag><name>none</name><type>1</type><comment>Nobody gave it</comment><image>a.tga</image></tag>
    <tag><name>gold</name><type>2</type><deliverer>Bob</deliverer><image>missing.tga</image></tag></tags>)";

} // namespace

TEST(PlayerTags, AreCheckedAgainstTheirSignature)
{
    CInstallation files;
    files->OnRegistered();
    // Compared by pointer later, to tell a tag with its own picture from one that falls back to
    // the default.
    const CMwNodRef<CPlugBitmap> likeness(new CPlugBitmap);
    CurrentGame().DefaultAvatar = likeness.Get();
    CRsaKey key;
    ASSERT_TRUE(key.Generate(1024));
    const std::string pack = ZipOf({ { "Tags.xml", kTags }, { "a.tga", TinyPicture() } }, false);
    std::string changed = pack;
    const size_t fileTime = 10; // where the archive has a file's time: a change there spoils only the signature
    // The local header starts with a signature of 4 bytes and three fields of 2 bytes, which puts
    // the time at 4 + 6 = 10. The entry's CRC covers the contents and not the time, so the archive
    // still unpacks.
    changed[fileTime] ^= 1;
    files.Disk.Write("user/signed.zip", pack);
    files.Disk.Write("user/changed.zip", changed);

    // The signature is made from the unchanged `pack` whatever file is named, so changed.zip comes
    // with one that does not match it.
    const auto load = [&](CGamePlayerInfo& player, const char16_t* name, const char* login, const CRsaKey* verifier) {
        player.SetLogin(login);
        player.TagsSignature = Sign(key, pack);
        player.SetTagsPack(
            &CSystemPackManager::s_Instance->GetPackDescForFid(*files->GetUserFolder()->GetFidByPath(name)));
        player.LoadTags(verifier, true);
        player.LoadTags(verifier, true); // the second call must not add the names again
        return player.GetTags().size();
    };
    const CMwNodRef<CGamePlayerInfo> shown(new CGamePlayerInfo);
    CGamePlayerInfo &alice = *shown, bob;
    // " Alice " in the file matches the login "alice". Of the three tags two remain, because the
    // one without a deliverer is left out.
    ASSERT_EQ(load(alice, u"signed.zip", "alice", &key), 2u);
    EXPECT_EQ(alice.GetTags()[0]->Comment, u"For <all>");
    EXPECT_NE(alice.GetTags()[0]->GetImage(), likeness.Get());
    // Place 1 is the tag "gold", whose missing.tga is not in the archive.
    EXPECT_EQ(alice.GetTags()[1]->GetImage(), likeness.Get());
    // a.tga and A.tga differ only in case and must yield the same bitmap object.
    EXPECT_EQ(alice.GetTags()[0]->DelivererImage, alice.GetTags()[0]->Image) << "once for each name";
    EXPECT_EQ(alice.TagSelection.Entries.size(), 2u);
    EXPECT_EQ(load(alice, u"changed.zip", "alice", &key), 0u);
    // The signature is valid here, but the file names another login.
    EXPECT_EQ(load(bob, u"signed.zip", "bob", &key), 0u);
    EXPECT_EQ(load(alice, u"changed.zip", "alice", nullptr), 2u) << "without a master server nobody signs";
    // Once a master server is connected, a null key means that nothing can be verified, and the
    // same pack is refused.
    CurrentGame().IsConnectedToMasterServer = true;
    EXPECT_EQ(load(alice, u"signed.zip", "alice", nullptr), 0u);

    CurrentGame().IsConnectedToMasterServer = false;
    // The refused load left no tags, so they are loaded again for the icons.
    load(alice, u"signed.zip", "alice", &key);
    // The numbers are places among the tags: 1 is gold, 0 is the tag of type 7, and 7 lies beyond
    // the two tags and must show nothing.
    alice.TagSelection.Shown = { 1, 0, 7 };
    const CMwNodRef<CControlFrame> frame(new CControlFrame);
    std::vector<CControlBase*> controls;
    // The order of the calls fixes the places used below: 0 is the avatar, 1 and 2 belong to the
    // first tag icon, 3 and 4 to the second, 5 and 6 to the third.
    const auto add = [&](CControlBase* control, const char* name) {
        control->SetIdName(name);
        frame->AddControl(*control);
        controls.push_back(control);
    };
    add(new CControlLabel, "IconPlayerAvatar");
    for (const char* number : { "1", "2", "3" }) {
        add(new CControlLabel, (std::string("IconPlayerTag") + number).c_str());
        add(new CControlQuad, (std::string("IconPlayerTagType") + number).c_str());
    }
    SPlayerTagIcons icons;
    icons.Bind(frame.Get());
    icons.Show(&alice, 0);
    std::string visible;
    for (CControlBase* control : controls) visible += control->GetIsVisible() ? 'x' : '.';
    EXPECT_EQ(visible, ".xxxx..");
    // The cast holds for places 2, 4 and 6, where the quads are.
    const auto icon = [&](size_t place) { return static_cast<CControlQuad*>(controls[place])->IconId.GetText(); };
    EXPECT_EQ(icon(2), "TagTypeGold");
    EXPECT_EQ(icon(4), "TagTypeBronze") << "of type 7";
}

// Screens find the tags by their places. So each tag has an entry of its own in TagSelection, even if several have the
// same name, and a chosen tag stays chosen when a newer pack moves it.
TEST(PlayerTags, StayChosenWhenANewerPackMovesThem)
{
    CInstallation files;
    files->OnRegistered();
    CGamePlayerInfo ann;
    ann.SetLogin("ann");
    // The comment repeats the name, so a check can tell which tag stands at a place. The null key
    // is accepted because no master server is connected.
    const auto load = [&](const std::string& file, std::initializer_list<const char*> names) {
        std::string tags = "<tags><login>ann</login>";
        for (const std::string name : names)
            tags += "<tag><name>" + name + "</name><type>1</type><comment>" + name +
                    "</comment><deliverer>Bob</deliverer><image>a.tga</image></tag>";
        files.Disk.Write("user/" + file, ZipOf({ { "Tags.xml", tags + "</tags>" } }, false));
        ann.SetTagsPack(
            &CSystemPackManager::s_Instance->GetPackDescForFid(*files->GetUserFolder()->GetFidByPath(Widen(file))));
        ann.LoadTags(nullptr, true);
    };
    load("a.zip", { "cup", "cup", "gold" });
    EXPECT_EQ(ann.TagSelection.Entries.size(), 3u);
    ann.TagSelection.Shown = { 2 };
    // Gold moves from place 2 to place 3. If the old number were kept, the second "cup" would be
    // shown instead.
    load("b.zip", { "new", "cup", "cup", "gold" });
    ASSERT_TRUE(ann.GetShownTag(0));
    EXPECT_EQ(ann.GetShownTag(0)->Comment, u"gold");
}

// The source shows c, b and a in this order. The target has c at place 2 and a at place 1 but no
// b, so Shown becomes { 2, 1 } and its former { 0 } is dropped. The flags of a and c are taken
// over, while x, unknown to the source, keeps its own.
TEST(PlayerTags, ApplyTagSelectionMatchesTagsByName)
{
    const SPlayerTagSelection source = { .Entries = { { "a", true }, { "b", true }, { "c", false } },
                                         .Shown = { 2, 1, 0 } };
    SPlayerTagSelection target = { .Entries = { { "x", false }, { "a", false }, { "c", true } }, .Shown = { 0 } };
    ApplyTagSelection(source, target);
    EXPECT_EQ(target,
              (SPlayerTagSelection{ .Entries = { { "x", false }, { "a", true }, { "c", false } }, .Shown = { 2, 1 } }));
}
