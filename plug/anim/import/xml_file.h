#pragma once

#include "plug/anim/anim_file.h"

class TiXmlElement;

// The steps of CPlugAnimFile::ReadXml. All paths in the text, and in those that it includes, start in the folder.

// Puts the file in the place of each <!--#include="Name.xml"!-->. One that names no file stays, as a comment.
bool AnimXmlExpandIncludes(std::u16string_view folder, CFastString& text, CFastStringInt* log);
bool AnimXmlReadSections(const TiXmlElement& root, CPlugAnimFile& file, std::u16string_view folder,
                         const CPlugSkel* source, CFastStringInt* log);
bool AnimXmlReadGraphStacks(const TiXmlElement& section, CPlugAnimFile& file, CFastStringInt* log);
