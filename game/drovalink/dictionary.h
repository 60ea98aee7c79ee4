#pragma once

#include "core/text/text.h"

#include <unordered_map>

class TiXmlElement;

// The texts of a page in several languages, by keys like "Title.fr". If a key occurs twice, its first text counts.
class SDrovalinkDictionary {
public:
    void AddPair(CFastString keyWithLanguage, CFastString value)
    {
        m_TextsInAllLanguages.emplace(std::move(keyWithLanguage), std::move(value));
    }
    void ReadDico(const TiXmlElement& dico);
    // Returns the text for a key without a language, like "Title", in the player's language or else in English. Returns
    // null if there is neither.
    const CFastString* Find(const CFastString& keyWithoutLanguage) const;

private:
    void AddFromElement(const TiXmlElement& element, const char* languageForKey);

    std::unordered_map<CFastString, CFastString> m_TextsInAllLanguages;
};
