/*
 * Starts a video in the constructor and ends it in the destructor. A null m_Output marks each kind
 * of failure: no folder or name, a viewport that is no CVideoOutput, or a video that does not
 * start.
 */
#include "game/video_file.h"

#include "core/log.h"
#include "game/user_folders.h"
#include "hms/view/viewport.h"
#include "system/fids.h"

CVideoFile::CVideoFile(CHmsViewport* viewport, std::string_view name, SHmsNat2 size, u32 framesPerSecond, bool hasSound)
    : m_Viewport(viewport), m_Output(dynamic_cast<CVideoOutput*>(viewport))
{
    const CSystemFids* const folder = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kScreenShotsFolder);
    if (folder) m_Name = folder->GetFullDirName() + folder->MakeNumberedFileName(name, "avi");
    if (m_Name.empty() || !m_Output || !m_Output->StartVideo({ m_Name, size, framesPerSecond, hasSound }))
        m_Output = nullptr;
    if (!m_Output)
        Log("Error:\nCould not initialize the video codec.\n(Maybe this codec does not support the current "
            "resolution?)");
}

CVideoFile::~CVideoFile()
{
    // m_Output points into the viewport itself, so it may only be used while m_Viewport is not
    // null.
    if (!m_Output || !m_Viewport) return;
    m_Output->EndVideo();
    Log("Video captured to\n\"" + ToUtf8(m_Name) + "\"");
}
