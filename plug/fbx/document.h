#pragma once

#include "platform/types.h"

#include <string>
#include <string_view>
#include <vector>

class CFbxDocument;

// A named entry of an FBX file: values, then entries of its own. The values are read from the file only when they are
// asked for.
class CFbxRecord {
public:
    const CFbxRecord* Find(std::string_view name) const; // the first entry of that name, or null

    // The first value has the index 0. A value that is missing or of another kind gives an empty text or 0, but GetText
    // returns the numbers of text files as they are written.
    std::string_view GetText(u32 index) const;
    double GetReal(u32 index) const;
    s64 GetInteger(u32 index) const;
    std::vector<std::string_view> GetTexts() const; // the text of each value; empty for a number of a binary file
    std::string_view GetKey(u32 index) const;       // the value as the file spells it, to compare with others

    // Returns all numbers of the record, whether they stand one by one or as an array. In text files, other values
    // count as 0. T is float, double or s32.
    template <class T> std::vector<T> ReadNumbers() const;
    template <class T> std::vector<T> ReadList(std::string_view name) const // reads the entry `name`, if it exists
    {
        const CFbxRecord* const list = Find(name);
        return list ? list->ReadNumbers<T>() : std::vector<T>();
    }

    std::string_view Name;
    std::vector<CFbxRecord> Records;

private:
    friend class CFbxBinaryParser;
    friend class CFbxTextParser;

    std::string_view m_Values;
    const CFbxDocument* m_Document = nullptr;
};

// An FBX file, binary or text, as a tree of records.
class CFbxDocument {
public:
    // The file has to outlive the document. If the file is damaged, this constructor or a function that reads values
    // throws a CClassicBufferException with the reason.
    explicit CFbxDocument(std::string_view file);
    // Whether `file` begins with the mark of FBX, which files in text form may lack.
    static bool HasFbxMark(std::string_view file);
    CFbxDocument(const CFbxDocument&) = delete;

    s64 GetVersion() const; // 7400 for 7.4; 0 if the file names none
    // Replaces the entities by which text files write some characters of names and texts.
    std::string DecodeEntities(std::string_view text) const;

    CFbxRecord Root;
    bool IsText = false;

private:
    friend class CFbxRecord;
    friend class CFbxBinaryParser;

    bool m_IsBigEndian = false;
    mutable u64 m_RoomForArrays; // limits arrays, because a small file may claim to unpack to gigabytes
};
