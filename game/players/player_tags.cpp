/*
 * Loads the tags of a player from a zip pack and maps the player's choice of tags onto them.
 * SetTagsPack only marks the tags as not loaded; LoadTags later reads the pack, checks its
 * signature if it gets a key, and hands it to ReadTags. That reads tags.xml, makes a tag of each
 * complete entry and takes the pictures from the same pack, within a shared limit of memory. Tags
 * and the entries of the selection correspond by place, while a former selection is carried over
 * by name.
 */
#include "game/players/player_tags.h"

#include "core/budgeted_buffer.h"
#include "core/class_registry.h"
#include "core/text/encode.h"
#include "core/text/format.h"
#include "core/text/xml_tree.h"
#include "game/current_game.h"
#include "game/players/player_info.h"
#include "game/players/shown_pack.h"
#include "net/master/account_rules.h"
#include "platform/text.h"
#include "plug/file/bitmap.h"
#include "system/archive_nod.h"
#include "system/crypto/rsa_key.h"
#include "system/file_kinds.h"
#include "system/packs/pack_manager.h"
#include "system/zip/zip_reader.h"

#include <algorithm>
#include <map>

CPlugBitmap* CGamePlayerTagData::GetImage() const { return Image ? Image.Get() : CurrentGame().DefaultAvatar.Get(); }
CPlugBitmap* CGamePlayerTagData::GetDelivererImage() const
{
    return DelivererImage ? DelivererImage.Get() : CurrentGame().DefaultAvatar.Get();
}

// Names connect the two selections, since the places may differ. If the source has entries a, b
// and shows place 1, and the target has b, c, then the target shows place 0. Entries that only the
// target has keep their flag, and places without a counterpart are dropped. The two must be
// different objects, because target.Shown is emptied before source.Shown is read.
void ApplyTagSelection(const SPlayerTagSelection& source, SPlayerTagSelection& target)
{
    using SEntry = SPlayerTagSelection::SEntry;
    for (const SEntry& entry : source.Entries)
        for (SEntry& own : target.Entries)
            if (own.Name == entry.Name) own.Flag = entry.Flag;
    target.Shown.clear();
    for (const u32 place : source.Shown) {
        if (place >= source.Entries.size()) continue;
        const auto own = std::ranges::find(target.Entries, source.Entries[place].Name, &SEntry::Name);
        if (own != target.Entries.end()) target.Shown.push_back(u32(own - target.Entries.begin()));
    }
}

void CGamePlayerInfo::SetTagsPack(CSystemPackDesc* pack)
{
    constexpr u32 kTagSkin = 5;
    ReplaceShownPack(TagsPack, pack, kTagSkin);
    // The old tags stay in `Tags` until LoadTags runs.
    TagsLoaded = false;
}

CSystemPackDesc* CGamePlayerInfo::GetTagsPack() const { return TagsPack.Get(); }

// Unpacks a file of at most `maxSize` bytes, because a small pack that nobody has signed may hold a huge file.
static std::optional<std::vector<u8>> Unpack(CZipReader& pack, std::u16string_view name, u32 maxSize)
{
    for (const CZipReader::SEntry& entry : pack.GetEntries())
        if (EqualsNoCase(entry.Path, name) && entry.Size <= maxSize) return pack.Unpack(entry);
    return {};
}

namespace {

// The pictures of a player's pack. Each is loaded only once, because many tags show the same one.
class CTagPictures {
public:
    CTagPictures(CZipReader& pack, u64 packSize)
        : m_Pack(pack), m_Budget(std::make_shared<CFileBudget>(packSize, kFloor))
    {
    }
    CMwNodRef<CPlugBitmap> Get(const CFastString& name)
    {
        // The name is entered even if loading fails, with a null picture, so a missing or damaged
        // file is not tried again for each tag.
        const auto [known, isNew] = m_Known.try_emplace(Widen(name));
        if (isNew && !m_IsFull) known->second = Load(known->first);
        return known->second;
    }

private:
    // How much memory the pictures in a player's pack may take, beside 32 times the size of the pack. The limit is not
    // higher, because every machine holds the pictures of all players.
    static constexpr u32 kFloor = 16 << 20;
    // Ignores case as Unpack does, so that two spellings of one file name share a picture.
    struct SIsBefore {
        bool operator()(const CFastStringInt& a, const CFastStringInt& b) const { return CompareNoCase(a, b) < 0; }
    };
    CMwNodRef<CPlugBitmap> Load(const CFastStringInt& name);

    CZipReader& m_Pack;
    // Shared with the buffer that Load reads from, so that both count against the same limit.
    const std::shared_ptr<CFileBudget> m_Budget;
    bool m_IsFull = false;
    std::map<CFastStringInt, CMwNodRef<CPlugBitmap>, SIsBefore> m_Known;
};

CMwNodRef<CPlugBitmap> CTagPictures::Load(const CFastStringInt& name)
{
    CPlugBitmap* const likeness = CurrentGame().DefaultAvatar.Get();
    const u32 classId = ClassIdFromFileName(name);
    // The cast below relies on this check: the file name decides the class, and only kinds of
    // CPlugFileImg may pass.
    if (name.empty() || !likeness || !IsClassIdKindOf(classId, ClassIdOf<CPlugFileImg>)) return nullptr;
    std::optional<std::vector<u8>> content = Unpack(m_Pack, name, kFloor);
    const CMwNodRef<CPlugFileImg> image(static_cast<CPlugFileImg*>(CreateNodByClassId(classId)));
    if (!content || !image) return nullptr;
    // Once a picture does not fit, no new one is loaded, not even a smaller one. Pictures already
    // known are still handed out.
    m_IsFull = !m_Budget->Take(content->size());
    if (m_IsFull) return nullptr;
    CBudgetedBuffer buffer(std::move(*content), m_Budget);
    if (!image->ReadFromBuffer(buffer)) return nullptr;
    // A copy, because the default avatar is shared and must keep its own image.
    CMwNodRef<CPlugBitmap> picture = CloneNodViaArchive(*likeness);
    picture->SetImage(image);
    return picture;
}

} // namespace

static CMwNodRef<CGamePlayerTagData> ReadTag(const TiXmlElement& entry, CTagPictures& pictures)
{
    const auto text = [&](const char* key) { return XmlReadElementText(entry.FirstChildElement(key)); };
    const CFastString type = text("type"), deliverer = text("deliverer"), image = text("image");
    // An entry must have these four texts. The comment and the deliverer's picture may be missing,
    // and a picture that fails to load does not reject the tag: GetImage then falls back to the
    // default avatar.
    if (text("name").empty() || type.empty() || deliverer.empty() || image.empty()) return nullptr;
    CMwNodRef<CGamePlayerTagData> tag(new CGamePlayerTagData);
    u32 number = 0;
    ParseNatural(type, &number);
    // Limits the number before narrowing it: 300 becomes 255, where a plain cast would give 44.
    tag->Type = u8(std::min(number, 0xFFu));
    tag->Comment = Widen(text("comment"));
    tag->Deliverer = Widen(deliverer);
    tag->Image = pictures.Get(image);
    tag->DelivererImage = pictures.Get(text("delivererimage"));
    return tag;
}

void CGamePlayerInfo::LoadTags(const CRsaKey* verifier, bool fillTagSelection)
{
    Tags.clear();
    // Set before anything can fail, so a pack that cannot be used counts as loaded until
    // SetTagsPack names another.
    TagsLoaded = true;
    CSystemFid* const fid = TagsPack ? TagsPack->GetFid() : nullptr;
    // Without a key the signature cannot be checked, so the pack is then read only while there is
    // no connection to the master server.
    if (!fid || (!verifier && CurrentGame().IsConnectedToMasterServer)) return;
    const auto file = fid->OpenForReading();
    if (!file) return;
    // Reads the whole file into memory, so that the content whose signature is checked is also the one that is used,
    // even if the file changes meanwhile.
    std::vector<u8> content = file->ReadRest();
    CFastString signature;
    if (verifier &&
        !(Base64Decode(TagsSignature, &signature) &&
          verifier->VerifySha1Signature({ reinterpret_cast<char*>(content.data()), content.size() }, signature)))
        return;
    // Must be taken before `content` is moved into the reader on the next line.
    const u64 packSize = content.size();
    const auto pack = CZipReader::Open(std::make_unique<CClassicBufferMemory>(std::move(content)));
    if (!pack) return;
    ReadTags(*pack, packSize, fillTagSelection);
    // Reached only if the zip could be opened. A pack without a usable tag for this player is let
    // go, while the returns above keep it.
    if (Tags.empty()) TagsPack = nullptr;
}

void CGamePlayerInfo::ReadTags(CZipReader& pack, u64 packSize, bool fillTagSelection)
{
    constexpr u32 kLongest = 1 << 20;
    const std::optional<std::vector<u8>> description = Unpack(pack, u"tags.xml", kLongest);
    CXmlTree xml;
    if (!description ||
        !xml.LoadFromMemory({ reinterpret_cast<const char*>(description->data()), description->size() }))
        return;
    const TiXmlElement* const root = xml.FirstChildElement("tags");
    // The pack names the login it was made for. If that is not this player's, no tag is read, so a
    // player cannot show the pack of another.
    if (!root || NormalizeLogin(XmlReadElementText(root->FirstChildElement("login")), false) != GetLogin()) return;
    CTagPictures pictures(pack, packSize);
    const SPlayerTagSelection former = TagSelection;
    // the selection starts anew, so that each entry gets the same place as its tag in `Tags`
    if (fillTagSelection) TagSelection = {};
    for (const TiXmlElement* entry = root->FirstChildElement("tag"); entry; entry = entry->NextSiblingElement("tag")) {
        const CMwNodRef<CGamePlayerTagData> tag = ReadTag(*entry, pictures);
        // Skips the selection entry along with the tag, which keeps the places in both lists
        // equal.
        if (!tag) continue;
        Tags.push_back(tag);
        if (fillTagSelection)
            TagSelection.Entries.push_back({ .Name = XmlReadElementText(entry->FirstChildElement("name")) });
    }
    // Brings back the flags and the shown tags by name, even if the pack now lists its tags in
    // another order.
    if (fillTagSelection) ApplyTagSelection(former, TagSelection);
}
