/*
 * Writes arriving bytes to the target file and hashes them on the way; bytes that Install() has
 * not closed are discarded on destruction.
 */
#include "game/session/downloads/incoming_file.h"

#include "system/fids.h"

CGameIncomingFile::CGameIncomingFile(CSystemFid& target) : m_Target(&target), m_IsWritable(target.CanWrite())
{
    if (m_IsWritable) m_File.Open(target.GetMaster().GetFullFileName(), CSystemFile::Replaces);
}

CGameIncomingFile::~CGameIncomingFile() { m_File.DiscardWrites(); }

SResult CGameIncomingFile::Append(std::string_view bytes)
{
    // The file was then never opened, so each call returns the result that the constructor stored.
    if (!m_IsWritable) return m_IsWritable;
    m_Checksum.Add(bytes);
    return m_File.WriteAll(bytes.data(), u32(bytes.size())) ? SResult() : m_File.Close();
}

SResult CGameIncomingFile::Install()
{
    SResult written = m_File.Close();
    if (written) m_Target->ForgetIncomplete();
    return written;
}
