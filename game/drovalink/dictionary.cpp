/*
 * Reads the texts of a page into one table under keys that end in a language, and looks them up
 * for the language of the player.
 */
#include "game/drovalink/dictionary.h"

#include "core/text/i18n.h"
#include "core/text/xml_tree.h"

void SDrovalinkDictionary::ReadDico(const TiXmlElement& dico)
{
    for (const TiXmlElement* child = dico.FirstChildElement(); child; child = child->NextSiblingElement()) {
        if (child->ValueStr() != "language") {
            // Outside of a `language` element, the name of the element must carry the language
            // itself, as in `Title.fr`.
            AddFromElement(*child, nullptr);
            continue;
        }
        // Without an id this is null, and the names are then taken as complete keys, too.
        const char* const language = child->Attribute("id");
        for (const TiXmlElement* text = child->FirstChildElement(); text; text = text->NextSiblingElement())
            AddFromElement(*text, language);
    }
}

void SDrovalinkDictionary::AddFromElement(const TiXmlElement& element, const char* languageForKey)
{
    AddPair(element.ValueStr() + (languageForKey ? CFastString(".") + languageForKey : CFastString()),
            XmlReadElementText(&element));
}

const CFastString* SDrovalinkDictionary::Find(const CFastString& keyWithoutLanguage) const
{
    // The order decides: for a French player, Title.fr is tried before Title.en.
    for (const CFastString& language :
         { GetLanguagePrefix(CClassicI18n::s_Instance.GetLanguageCode()), CFastString("en") })
        if (const auto found = m_TextsInAllLanguages.find(keyWithoutLanguage + '.' + language);
            found != m_TextsInAllLanguages.end())
            return &found->second;
    return nullptr;
}
