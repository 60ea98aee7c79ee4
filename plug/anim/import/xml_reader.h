#pragma once

#include "core/text/format.h"
#include "plug/anim/anim_file.h"
#include "system/xml_values.h"

// What the readers of an animation's XML text share: the way through the elements, and the log.
class CAnimXmlReader {
protected:
    using CElement = const TiXmlElement;

    // A text, an id or a path that a message in the log mentions.
    struct SLogText : CFastStringInt {
        SLogText(const char* text = "") : CFastStringInt(FromUtf8(text)) {}
        SLogText(const CMwId& id) : CFastStringInt(FromUtf8(id.GetText())) {}
        SLogText(const CFastStringInt& path) : CFastStringInt(path) {}
    };

    explicit CAnimXmlReader(CFastStringInt* log) : m_Log(log) {}

    bool Fail(const char* format, const SLogText& first = {}, const SLogText& second = {},
              const SLogText& third = {}) const
    {
        *m_Log += FormatArgs(format, { first, second, third });
        return false;
    }

    static bool Is(CElement& element, std::string_view name) { return element.ValueStr() == name; }
    // Calls `read` for the children called `name`, or for all children if `name` is null. Stops and returns false when
    // one call fails.
    template <class Read> static bool ReadEach(CElement& parent, const char* name, const Read& read)
    {
        for (CElement* child = parent.FirstChildElement(); child; child = child->NextSiblingElement())
            if ((!name || Is(*child, name)) && !read(*child)) return false;
        return true;
    }

    // Reads an attribute that must be there. Otherwise logs `ifAbsent`, which may name `owner`, and returns false.
    bool RequireId(CElement& element, const char* attribute, CMwId* id, const char* ifAbsent,
                   const SLogText& owner = {}) const
    {
        return XmlGetAttributeId(element, attribute, id) || Fail(ifAbsent, owner);
    }
    // Reads an attribute that may be absent. If its text is unknown, logs `ifUnknown`, in which %1 stands for `owner`
    // and %2 for the text, and returns false.
    template <class Enum>
    bool ReadEnum(CElement& element, const char* attribute, std::initializer_list<const char*> names, Enum* value,
                  const char* ifUnknown, const SLogText& owner = {}) const
    {
        u32 index = *value;
        const bool isKnown = XmlGetAttributeEnum(element, attribute, names, &index) != EXmlEnum::Unknown;
        *value = Enum(index);
        return isKnown || Fail(ifUnknown, owner, element.Attribute(attribute));
    }
    static void ReadReals(CElement& element, std::initializer_list<std::pair<const char*, float*>> attributes)
    {
        for (const auto& [name, value] : attributes) XmlGetAttributeFloat(element, name, value);
    }

    CFastStringInt* const m_Log;
};
