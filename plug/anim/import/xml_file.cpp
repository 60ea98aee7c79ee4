// Reads the XML file that describes animations, and expands what it includes.
#include "plug/anim/import/xml_file.h"

#include "core/members/member_path.h"
#include "core/text/format.h"
#include "core/text/xml_tree.h"
#include "platform/files.h"
#include "system/engine.h"
#include "system/file.h"
#include "system/paths.h"

namespace {

CFastString ReadText(CClassicBuffer& buffer)
{
    const std::vector<u8> bytes = buffer.ReadRest();
    return { reinterpret_cast<const char*>(bytes.data()), bytes.size() };
}

// Expands includes. Their number and size are limited, because files may include each other without end.
struct SIncludes {
    // The limits hold for one whole expansion, because nested calls share `Count` and `Size`:
    // include 1000 is still taken and include 1001 is refused. The starting text counts towards
    // neither.
    static constexpr u32 kMaxCount = 1000;
    static constexpr u64 kMaxSize = 64 << 20;

    bool Append(std::string_view text);

    std::u16string_view Folder;
    CFastStringInt* Log;
    CFastString Expanded = {};
    u32 Count = 0;
    u64 Size = 0;
};

// Copies `text` to `Expanded` piece by piece and calls itself for the text of each file that
// opens, so `Expanded` grows in document order. After false it holds only a part of the result.
bool SIncludes::Append(std::string_view text)
{
    constexpr std::string_view kPrefix = "<!--#include=\"", kSuffix = "\"!-->";
    for (size_t start; (start = text.find(kPrefix)) != text.npos;) {
        const size_t nameStart = start + kPrefix.size(), nameEnd = text.find(kSuffix, nameStart);
        // Without the closing mark the loop ends, and the rest is copied as it stands.
        if (nameEnd == text.npos) break;
        const CFastStringInt name = FromUtf8(text.substr(nameStart, nameEnd - nameStart));
        const size_t end = nameEnd + kSuffix.size();
        CSystemFile file(CFastStringInt(Folder) + name, CSystemFile::Reads);
        // Stopping at `start` drops the comment; stopping at `end` keeps it for a file that did
        // not open.
        Expanded += text.substr(0, file.IsOpen() ? start : end);
        text.remove_prefix(end);
        if (!file.IsOpen()) continue;
        // The size is added before the text is read, so a file that exceeds the limit is refused
        // without reading its text.
        if (++Count > kMaxCount || (Size += file.GetSize()) > kMaxSize) {
            *Log += FormatArgs("Too much included in xml anim file : %1\r\n", { name });
            return false;
        }
        const CFastString included = ReadText(file);
        // Closed before the nested call, or a long chain of includes would hold one open file per
        // level.
        file.Close();
        if (!Append(included)) return false;
    }
    Expanded += text;
    return true;
}

bool AnimXmlLoadDocument(const CSystemFid& fid, std::u16string_view folder, CXmlTree* document, CFastStringInt* log)
{
    const std::unique_ptr<CClassicBuffer> buffer = fid.OpenForReading();
    if (!buffer) {
        *log += u"Failed to open xml Anim file\r\n";
        return false;
    }
    CFastString text = ReadText(*buffer);
    if (!AnimXmlExpandIncludes(folder, text, log)) return false;
    // The parser sees the expanded text, so the row and column in the message below count included
    // lines too.
    if (document->LoadFromMemory(text)) return true;
    *log = FromUtf8(HostPath(fid.GetFullFileName())) +
           Widen(Format("\r\nFailed to parse xml anim file (row %d, column %d) :%s.\r\n", document->ErrorRow(),
                        document->ErrorCol(), document->ErrorDesc()));
    return false;
}

// Tells a tool that the file which it has named is missing.
EMwParamResult FailForMissingFile(const CFastStringInt& name, CFastStringInt& message)
{
    message += u"File not found " + name;
    return kParamFailed;
}

CSystemFid* FindDataFile(const CFastStringInt& name)
{
    CSystemFids* const folder = CSystemEngine::s_Instance ? CSystemEngine::s_Instance->GetDataFolder() : nullptr;
    return folder ? folder->GetFidByPath(name) : nullptr;
}

} // namespace

// Replaces `text` only on success; after a failure the caller still has what it passed in.
bool AnimXmlExpandIncludes(std::u16string_view folder, CFastString& text, CFastStringInt* log)
{
    SIncludes includes{ folder, log };
    if (!includes.Append(text)) return false;
    text = std::move(includes.Expanded);
    return true;
}

bool CPlugAnimFile::ReadXml(const CSystemFid& fid, const CPlugSkel* skelToCopy, CFastStringInt* log)
{
    const CFastStringInt folder = PathGetFolder(fid.GetFullFileName());
    CXmlTree document;
    if (!AnimXmlLoadDocument(fid, folder, &document, log)) return false;
    // A document without a root element counts as read and adds nothing.
    return !document.RootElement() || AnimXmlReadSections(*document.RootElement(), *this, folder, skelToCopy, log);
}

// The returned value tells whether the file was found, and `ok` whether it could be read. `ok`
// keeps its old value if the file is missing.
EMwParamResult CPlugAnimFile::ImportFromXml(bool& ok, const CFastStringInt& name, CFastStringInt& message)
{
    const CSystemFid* const fid = FindDataFile(name);
    if (!fid) return FailForMissingFile(name, message);
    ok = ReadXml(*fid, nullptr, &message);
    return kParamDone;
}

EMwParamResult CPlugAnimFile::ImportFbx(bool& alwaysFalse, const CFastStringInt& name, CFastStringInt& message)
{
    if (!FindDataFile(name)) return FailForMissingFile(name, message);
    alwaysFalse = false;
    return kParamDone;
}
