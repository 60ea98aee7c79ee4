/*
 * Reads the countries from an XML list and finds the avatar and skins for a zone. `Load` replaces
 * the whole list, and the searches go through it in the order of the file, so the first match
 * wins. They return pointers into the list, which are invalid after the next `Load`. Files of a
 * country are registered with the pack manager, so the list stays empty without one.
 */
#include "game/application/content/countries.h"

#include "platform/files.h"
#include "platform/text.h"
#include "system/config/config.h"
#include "system/engine.h"
#include "system/packs/pack_manager.h"
#include "system/xml_values.h"

#include <algorithm>
#include <cstring>

// A missing attribute gives the same empty text as an empty one. Where the difference matters, as
// for "path" in `Load`, the caller has to ask for the attribute itself.
static CFastString GetAttribute(const TiXmlElement& element, const char* name)
{
    const char* const text = element.Attribute(name);
    return text ? text : "";
}

// Returns the file that `element` describes. Returns null if `element` lacks the file's name, its checksum, or the
// checksum with the signature of the master server.
static CMwNodRef<CSystemPackDesc> ReadPack(const TiXmlElement& element, const CFastString& prefix, u32 kind,
                                           CFastString* signedChecksum)
{
    const CFastStringInt name = FromUtf8(GetAttribute(element, (prefix + "name").c_str()));
    const SSha256 checksum = ChecksumFromText(GetAttribute(element, (prefix + "checksum").c_str()));
    const CFastString encrypted = GetAttribute(element, (prefix + "crypted_checksum").c_str());
    // A checksum that equals the default value counts as missing. `signedChecksum` is written only
    // after this test, so it stays as it was if null is returned.
    if (name.empty() || checksum == SSha256() || encrypted.empty()) return {};
    CSystemPackDesc* const pack = CSystemPackManager::s_Instance->GetOrCreatePackDesc(checksum, name);
    pack->ContentKind = kind;
    *signedChecksum = encrypted;
    return pack;
}

static std::optional<SGameCountry::SSkin> ReadSkin(const TiXmlElement& element, u32 signatureKey)
{
    const CFastString id = GetAttribute(element, "id"), collection = GetAttribute(element, "collection"),
                      author = GetAttribute(element, "author");
    if (id.empty() || collection.empty() || author.empty()) return {};
    SGameCountry::SSkin skin = { { CMwId(id), CMwId(collection), CMwId(author) }, {}, {} };
    // The prefix is empty here, so the attributes are "name" and "checksum". For avatars they are
    // "avatar_name" and "avatar_checksum".
    skin.Pack = ReadPack(element, "", CSystemConfig::VehicleSkin + 1, &skin.Ref.SignedChecksum);
    if (!skin.Pack) return {};
    skin.Ref.Name = skin.Pack->Name;
    skin.Ref.Checksum = skin.Pack->Checksum;
    // The cast loses nothing, as `Load` accepts only keys from 0 to 255.
    skin.Ref.SignatureKeyIndex = u8(signatureKey);
    return skin;
}

// Returns the newest file with this name. Among files of the same age, returns the first one.
static CSystemFid* FindNewest(std::initializer_list<CSystemFids*> folders, std::u16string_view name)
{
    CSystemFid* newest = nullptr;
    u64 newestTime = 0;
    for (CSystemFids* const folder : folders) {
        CSystemFid* const file = folder ? folder->GetFidByPath(name) : nullptr;
        const u64 time = file ? GetFileStatus(file->GetFullFileName()).LastWriteTime : 0;
        // The first file found is taken even if its time is 0. After that, only a strictly later
        // time replaces it.
        if (!file || (newest && time <= newestTime)) continue;
        newest = file;
        newestTime = time;
    }
    return newest;
}

void CGameCountries::Load()
{
    // The list is cleared before anything can fail. Each early return below thus leaves it empty,
    // not with old countries.
    m_Countries.clear();
    if (!CSystemPackManager::s_Instance) return;
    const CSystemEngine& system = *CSystemEngine::s_Instance;
    const CSystemFid* const file = FindNewest({ system.GetSharedFolder(), system.GetDataFolder() }, u"NationsList.xml");
    CXmlTree document;
    CFastString error;
    if (!file || !XmlLoadFidText(*file, &document, &error)) return;
    const TiXmlElement* const root = document.RootElement();
    if (!root || root->ValueStr() != "nationslist" || GetAttribute(*root, "version") != "3") return;
    for (const TiXmlElement* nation = root->FirstChildElement("nation"); nation;
         nation = nation->NextSiblingElement("nation")) {
        SGameCountry country;
        // A nation without a path or with a key outside 0 to 255 is skipped, and the rest are
        // still read. An empty path is allowed.
        if (!nation->Attribute("path") ||
            !XmlGetAttributeIntInRange(*nation, "crypt_key_id", 0, 255, &country.SignatureKey))
            continue;
        country.Path = FromUtf8(GetAttribute(*nation, "path"));
        // A country stays in the list without an avatar, as it may still have skins.
        country.Avatar = ReadPack(*nation, "avatar_", CSystemConfig::Avatar + 1, &country.AvatarSignedChecksum);
        for (const TiXmlElement* skin = nation->FirstChildElement("skin"); skin;
             skin = skin->NextSiblingElement("skin"))
            if (auto read = ReadSkin(*skin, country.SignatureKey)) country.Skins.push_back(std::move(*read));
        m_Countries.push_back(std::move(country));
    }
}

const SGameCountry* CGameCountries::FindCountry(std::u16string_view zonePath) const
{
    // The path must end where the zone ends or where a `|` follows. "World|Africa|Niger" has 18
    // characters: in "World|Africa|Niger|Agadez" the character at index 18 is `|`, so it fits, but
    // in "World|Africa|Nigeria" it is `i`. An empty path fits every zone.
    const auto isIn = [&](const CFastStringInt& path) {
        const bool endsThere = path.empty() || zonePath.size() == path.size() ||
                               (zonePath.size() > path.size() && zonePath[path.size()] == u'|');
        return endsThere && EqualsNoCase(zonePath.substr(0, path.size()), path);
    };
    // If the list has both a zone and one above it, the earlier entry decides, not the closer one.
    const auto found = std::ranges::find_if(m_Countries, isIn, &SGameCountry::Path);
    return found == m_Countries.end() ? nullptr : &*found;
}

// The author of `model` is ignored, so players get the skin whoever made their model.
static const SGameSkinRef* FindSkin(const SGameCountry& country, const SGameCtnIdentifier& model)
{
    const auto found = std::ranges::find_if(country.Skins, [&](const SGameCountry::SSkin& skin) {
        return skin.Model.Id == model.Id && skin.Model.Collection == model.Collection;
    });
    return found == country.Skins.end() ? nullptr : &found->Ref;
}

const SGameSkinRef* CGameCountries::FindCountrySkin(std::u16string_view zonePath, const SGameCtnIdentifier& model) const
{
    const SGameCountry* const country = FindCountry(zonePath);
    return country ? FindSkin(*country, model) : nullptr;
}

const SGameSkinRef* CGameCountries::FindSkinInCountries(std::u16string_view name, const SGameCtnIdentifier& model) const
{
    // Each country contributes its first skin for the model, and the name is compared with that
    // one.
    for (const SGameCountry& country : m_Countries)
        if (const SGameSkinRef* const skin = FindSkin(country, model); skin && EqualsNoCase(skin->Name, name))
            return skin;
    return nullptr;
}
