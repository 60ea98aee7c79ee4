#include "game/players/player_tags.h"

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

CPlugBitmap* CGamePlayerTagData::GetImage() const { return Image ? Image.Get() : CurrentGame().DefaultAvatar.Get(); }
CPlugBitmap* CGamePlayerTagData::GetDelivererImage() const
{
    return DelivererImage ? DelivererImage.Get() : CurrentGame().DefaultAvatar.Get();
}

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
    TagsLoaded = false;
}

static std::optional<std::vector<u8>> Unpack(CZipReader& pack, std::u16string_view name)
{
    constexpr u32 kLargest = 0x1000000; // bytes: where nobody signs, a small pack may claim to hold anything
    for (const CZipReader::SEntry& entry : pack.GetEntries())
        if (EqualsNoCase(entry.Path, name) && entry.Size <= kLargest) return pack.Unpack(entry);
    return {};
}

static CMwNodRef<CPlugBitmap> LoadPicture(CZipReader& pack, const CFastString& name)
{
    CPlugBitmap* const likeness = CurrentGame().DefaultAvatar.Get();
    const u32 classId = ClassIdFromFileName(Widen(name));
    if (name.empty() || !likeness || !IsClassIdKindOf(classId, ClassIdOf<CPlugFileImg>)) return nullptr;
    std::optional<std::vector<u8>> content = Unpack(pack, Widen(name));
    const CMwNodRef<CPlugFileImg> image(static_cast<CPlugFileImg*>(CreateNodByClassId(classId)));
    if (!content || !image) return nullptr;
    CClassicBufferMemory buffer(std::move(*content));
    if (!image->ReadFromBuffer(buffer)) return nullptr;
    CMwNodRef<CPlugBitmap> picture = CloneNodViaArchive(*likeness);
    picture->SetImage(image);
    return picture;
}

static CMwNodRef<CGamePlayerTagData> ReadTag(const TiXmlElement& entry, CZipReader& pack)
{
    const auto text = [&](const char* key) { return XmlReadElementText(entry.FirstChildElement(key)); };
    const CFastString type = text("type"), deliverer = text("deliverer"), image = text("image");
    if (text("name").empty() || type.empty() || deliverer.empty() || image.empty()) return nullptr;
    CMwNodRef<CGamePlayerTagData> tag(new CGamePlayerTagData);
    u32 number = 0;
    ParseNatural(type, &number);
    tag->Type = u8(std::min(number, 0xFFu));
    tag->Comment = Widen(text("comment"));
    tag->Deliverer = Widen(deliverer);
    tag->Image = LoadPicture(pack, image);
    tag->DelivererImage = LoadPicture(pack, text("delivererimage"));
    return tag;
}

void CGamePlayerInfo::LoadTags(const CRsaKey* verifier, bool addNames)
{
    Tags.clear();
    TagsLoaded = true;
    CSystemFid* const fid = TagsPack ? TagsPack->GetFid() : nullptr;
    if (!fid || (!verifier && CurrentGame().IsConnectedToMasterServer)) return;
    const auto file = fid->OpenForReading();
    if (!file) return;
    // What was checked is what is used, whatever becomes of the file.
    std::vector<u8> content = file->ReadRest();
    CFastString signature;
    if (verifier &&
        !(Base64Decode(TagsSignature, &signature) &&
          verifier->VerifySha1Signature({ reinterpret_cast<char*>(content.data()), content.size() }, signature)))
        return;
    const auto pack = CZipReader::Open(std::make_unique<CClassicBufferMemory>(std::move(content)));
    if (!pack) return;
    ReadTags(*pack, addNames);
    if (Tags.empty()) TagsPack = nullptr;
}

void CGamePlayerInfo::ReadTags(CZipReader& pack, bool addNames)
{
    const std::optional<std::vector<u8>> description = Unpack(pack, u"tags.xml");
    CXmlTree xml;
    if (!description ||
        !xml.LoadFromMemory({ reinterpret_cast<const char*>(description->data()), description->size() }))
        return;
    const TiXmlElement* const root = xml.FirstChildElement("tags");
    if (!root || NormalizeLogin(XmlReadElementText(root->FirstChildElement("login")), false) != GetLogin()) return;
    for (const TiXmlElement* entry = root->FirstChildElement("tag"); entry; entry = entry->NextSiblingElement("tag")) {
        const CMwNodRef<CGamePlayerTagData> tag = ReadTag(*entry, pack);
        if (!tag) continue;
        Tags.push_back(tag);
        const CFastString name = XmlReadElementText(entry->FirstChildElement("name"));
        std::vector<SPlayerTagSelection::SEntry>& names = TagSelection.Entries;
        if (addNames && std::ranges::find(names, name, &SPlayerTagSelection::SEntry::Name) == names.end())
            names.push_back({ .Name = name });
    }
}
