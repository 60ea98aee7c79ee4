#include "game/drovalink/dictionary.h"

#include "core/text/i18n.h"
#include "core/text/xml_tree.h"

void SDrovalinkDictionary::ReadDico(const TiXmlElement& dico)
{
    for (const TiXmlElement* child = dico.FirstChildElement(); child; child = child->NextSiblingElement()) {
        if (child->ValueStr() != "language") {
            AddFromElement(*child, nullptr);
            continue;
        }
        const char* const language = child->Attribute("id");
        for (const TiXmlElement* text = child->FirstChildElement(); text; text = text->NextSiblingElement())
            AddFromElement(*text, language);
    }
}

void SDrovalinkDictionary::AddFromElement(const TiXmlElement& element, const char* language)
{
    AddPair(element.ValueStr() + (language ? CFastString(".") + language : CFastString()),
            XmlReadElementText(&element));
}

const CFastString* SDrovalinkDictionary::Find(const CFastString& key) const
{
    for (const CFastString& language :
         { GetLanguagePrefix(CClassicI18n::s_Instance.GetLanguageCode()), CFastString("en") })
        if (const auto found = m_Texts.find(key + '.' + language); found != m_Texts.end()) return &found->second;
    return nullptr;
}
