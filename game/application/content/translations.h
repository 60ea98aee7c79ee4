#pragma once

#include "core/text/i18n.h"

class CSystemFid;

// Finds "Translations\fr\Credits_fr.txt" if `language` is "fr", `name` is "Credits" and `ending` is ".txt". A file of
// the user comes before the game's own. Returns null if there is none.
CSystemFid* FindTranslatedFile(const CFastString& language, const CFastStringInt& name, const CFastStringInt& ending);

// Reads the translations of the menus and messages from "Texts_fr.po", or another language's. Such files are in the
// format of gettext, for which translators have programs. Returns nothing if there is no file, or if it is damaged.
CClassicI18n::CDictionary LoadTranslations(const CFastString& language);
