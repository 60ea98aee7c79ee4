#pragma once

#include "core/nod.h"
#include "core/text/text.h"

enum class EProfileForm {
    File,
    Online, // lies on the master server: without what opens the account
};

// A part of a player's profile. It is also kept online by itself, so it stands alone: its buffer holds all of it. What
// this program cannot read is kept as it came.
class CGamePlayerProfileChunk : public CMwNod {
    MW_CLASS(CGamePlayerProfileChunk, CMwNod)

    void SetFromMasterServer(const CFastString& checksum, u32 timeStamp);
    void NoteSent(); // what it holds: until there is an answer, nobody knows whether it was stored
    bool HasSent(std::string_view checksum) const;
    // False when the data is of a newer program, or of an old one that the class does not know.
    bool ArchiveVersioned(CClassicArchive& archive, EProfileForm form, bool inOldForm = false);
    bool SaveToBuffer();
    bool LoadFromBuffer(bool resetOnFailure);            // after a failure the object is as it was
    void Load();                                         // unless it is loaded
    bool UpdateChecksum();                               // true when there is something to upload
    bool PrepareForFile();                               // the buffer holds what the file needs
    bool IsReadInPart() const { return m_IsReadInPart; } // it holds more than this program knows

    void NoteInFile() { m_InFile = Buffer; }
    // Another program has saved it since. What this one does not change stays so in the file; what is in use here, too.
    void TakeChanges(CGamePlayerProfileChunk& saved);

    bool IsFor(u32 classId, std::string_view chunkName, std::string_view gameName) const;

    CFastString ChunkName; // among those of its class
    CFastString GameName;  // the title that it belongs to
    CFastString Checksum;  // 64 digits, of the online form
    u32 TitleStamp = 0, TimeStamp = 0;
    u32 SentMarks = 0; // 16 bits of the checksum of each of the last two contents that were sent without an answer
    std::vector<u8> Buffer;
    bool IsSynchronizedFromMS = true;
    bool IsModified = false; // since then
    bool IsLoaded = true;
    bool IsOnlineSave = false; // the buffer holds the online form

protected:
    virtual bool ArchiveLegacy(CClassicArchive&) { return false; }
    // Takes over what another program has changed since the former state. False: there is only one or the other.
    virtual bool Merge(const CGamePlayerProfileChunk& /*saved*/, const CGamePlayerProfileChunk& /*former*/)
    {
        return false;
    }
    bool IsOnline() const { return m_Form == EProfileForm::Online; }

    EProfileForm m_Form = EProfileForm::File; // while it is archived

private:
    EProfileForm GetBufferForm() const { return IsOnlineSave ? EProfileForm::Online : EProfileForm::File; }
    bool ReadBuffer(const CGamePlayerProfileChunk& from, bool* isIncomplete);
    bool WriteBuffer(EProfileForm form); // after a failure the buffer is as it was

    std::vector<u8> m_InFile; // when this program has read or written it last
    std::vector<u8> m_Own;    // what the object still amounts to, while the file has what another program has changed
    bool m_IsReadInPart = false;
};

// Of no title, however it is written.
inline constexpr const char* kNoTitleGameName = "DrovaSphere";
bool IsSameGame(std::string_view a, std::string_view b);

// Describes a chunk, perhaps one that is gone.
class CGamePlayerProfileCompatibilityChunk : public CMwNod {
    MW_CLASS(CGamePlayerProfileCompatibilityChunk, CMwNod)

    u32 ClassId = 0;
    CFastString ChunkName, GameName, Checksum;
    u32 TimeStamp = 0;
};
