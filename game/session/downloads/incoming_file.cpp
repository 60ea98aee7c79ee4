#include "game/session/downloads/incoming_file.h"

#include "system/fids.h"

CGameIncomingFile::CGameIncomingFile(CSystemFid& target)
    : m_Target(&target), m_File(target.CanWrite() ? target.OpenForWriting() : nullptr)
{
}

CGameIncomingFile::~CGameIncomingFile()
{
    if (m_File) m_File->DiscardWrites();
}

bool CGameIncomingFile::Append(std::string_view bytes)
{
    m_Checksum.Add(bytes);
    return m_File && m_File->WriteAll(bytes.data(), u32(bytes.size()));
}

bool CGameIncomingFile::Install()
{
    const std::unique_ptr<CSystemFile> file = std::move(m_File);
    if (!file || !file->Close()) return false;
    m_Target->ForgetIncomplete();
    return true;
}
