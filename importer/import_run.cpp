#include "importer/import_run.h"

#include "core/stream.h"
#include "core/text/format.h"
#include "system/archive_nod.h"

#include <algorithm>

bool CImportRun::Save(CMwNod& nod, CSystemFid& target, CFastStringInt* error, CMwNodRef<CMwNod>* referenceToRelease)
{
    const auto fail = [&](const char* why) {
        *error += FormatArgs(why, { target.FileName });
        return false;
    };
    if (std::ranges::count(m_Written, &target, &CMwNodRef<CSystemFid>::Get))
        return fail("%1 holds another of these files already.");
    if (!CSystemArchiveNod::SaveNodToFid(target, nod, kSaveCompressed | kSaveWithoutEditorData, true,
                                         referenceToRelease))
        return fail("Cannot write %1.");
    m_Written.emplace_back(&target);
    return true;
}

bool CImportRun::ConvertTexture(CSystemFid& source, CSystemFid& target, const STextureConversion& wanted,
                                CFastStringInt* error)
{
    auto texture = std::ranges::find_if(m_Textures, [&](const STexture& known) {
        return known.Source.Get() == &source && known.Format == wanted.Format;
    });
    if (texture == m_Textures.end()) {
        CFastStringInt message;
        const bool hasSucceeded = ConvertTextureToDds(source, target, wanted, &message);
        texture = m_Textures.insert(texture, { &source, wanted.Format, hasSucceeded, message });
    }
    if (!texture->IsDone) *error += texture->Error;
    return texture->IsDone;
}

CFastStringInt DescribeException()
{
    try {
        throw;
    } catch (const CClassicBufferException& exception) {
        return FormatArgs("cannot read %1: the file or its disk is damaged", { exception.Text });
    } catch (const std::exception& exception) {
        return FromUtf8(exception.what());
    }
}
