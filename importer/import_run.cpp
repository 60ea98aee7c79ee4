/*
 * Writes the files of an import and remembers each target, so that Save refuses to write one
 * twice. Textures are converted once for each source and format, and later requests get the
 * remembered result. Failures are returned as an SResult, and their faults are noted besides.
 */
#include "importer/import_run.h"

#include "core/stream.h"
#include "core/text/format.h"
#include "importer/warnings.h"
#include "system/archive_nod.h"

#include <algorithm>
#include <new>

SResult CImportRun::Save(CMwNod& nod, CSystemFid& target, CMwNodRef<CMwNod>* referenceToRelease)
{
    if (std::ranges::count(m_Written, &target, &CMwNodRef<CSystemFid>::Get)) {
        WarnOfFault("Another of these files has the same name up to the first dot: rename one of them.");
        return { FormatArgs("%1 holds another of these files already.", { target.FileName }) };
    }
    const SResult saved = CSystemArchiveNod::SaveNodToFid(target, nod, kSaveCompressed | kSaveWithoutEditorData, true,
                                                          referenceToRelease);
    if (saved) {
        // Only a successful save is remembered, so a target that failed can be tried again.
        m_Written.emplace_back(&target);
        return {};
    }
    NoteFailedWrite(target.GetFullFileName(), saved); // the line on standard output lacks the reason
    return { FormatArgs("Cannot write %1.", { target.FileName }) };
}

void CImportRun::AllowReplacing(const CSystemFid& target)
{
    // Only forgets the target, so that Save accepts it again; the file stays as it is.
    std::erase_if(m_Written, [&](const auto& written) { return written.Get() == &target; });
}

SResult CImportRun::ConvertTexture(CSystemFid& source, CSystemFid& target, const STextureConversion& wanted)
{
    auto texture = std::ranges::find_if(m_Textures, [&](const STexture& known) {
        return known.Source.Get() == &source && known.Format == wanted.Format;
    });
    if (texture == m_Textures.end()) {
        const SResult converted = ConvertTextureToDds(source, target, wanted);
        // Failures are kept too: a broken texture that two materials share is tried once, but its
        // fault is noted at both requests.
        texture = m_Textures.insert(texture, { &source, wanted.Format, converted, GetFault() });
    }
    NoteFault(texture->Fault);
    return texture->Converted;
}

CFastStringInt DescribeException()
{
    try {
        // Throws the exception that is being handled once more, so this has to be called within a
        // catch block: elsewhere it ends the program. The handler of std::exception comes last,
        // because it would also take std::bad_alloc.
        throw;
    } catch (const std::bad_alloc&) {
        WarnOfFault("There is not enough memory: make its textures smaller, or give its mesh fewer vertices.");
        return u"There is not enough memory";
    } catch (const CClassicBufferException& exception) {
        return FormatArgs("cannot read %1: the file or its disk is damaged", { exception.Text });
    } catch (const std::exception& exception) {
        return FromUtf8(exception.what());
    }
}
