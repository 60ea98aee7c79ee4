#pragma once

#include "plug/anim/anim_file.h"

class TiXmlElement;

// The steps of CPlugAnimFile::ReadXml. All paths in the text, and in the files that it includes, are relative to
// `folder`.

// Replaces each <!--#include="Name.xml"!--> by the text of that file. If the file is missing, the comment stays.
// Returns false only if the included files are too many or too large.
bool AnimXmlExpandIncludes(std::u16string_view folder, CFastString& text, CFastStringInt* log);
bool AnimXmlReadSections(const TiXmlElement& root, CPlugAnimFile& file, std::u16string_view folder,
                         const CPlugSkel* skelToCopy, CFastStringInt* log);
bool AnimXmlReadGraphStacks(const TiXmlElement& section, CPlugAnimFile& file, CFastStringInt* log);
