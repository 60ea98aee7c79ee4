#pragma once

#include "core/nod.h"
#include "core/text/text.h"

enum class EProfileForm {
    File,
    Online, // for the master server: without the secrets that open the account
};

// A part of a player's profile. The master server keeps most parts, too, each by itself. `Buffer` has the part as last
// read or written. Data that this program cannot read is kept as it came.
class CGamePlayerProfileChunk : public CMwNod {
    MW_CLASS(CGamePlayerProfileChunk, CMwNod)

    void SetFromMasterServer(const CFastString& checksum, u32 timeStamp);
    void NoteUnansweredUpload(); // until the master server answers, nobody knows whether it has stored the chunk
    bool HasUnansweredUpload(std::string_view checksum) const;
    // Returns false if only a newer program can read the data, or if it has an old form that the class does not know.
    bool ArchiveVersioned(CClassicArchive& archive, EProfileForm form, bool inOldForm = false);
    bool SaveToBuffer();
    // Reads the values from `Buffer`. If that fails, they stay as they were.
    bool LoadFromBuffer(bool marksForDownloadOnFailure);
    void LoadIfNeeded();   // does nothing if the chunk is loaded
    bool UpdateChecksum(); // returns true if there is something to upload
    bool PrepareForFile(); // brings the buffer up to date for the file; returns false if that has failed
    bool IsReadInPart() const { return m_IsReadInPart; } // the data holds more than this program knows

    void RememberSavedState() { m_InFile = Buffer; }
    // Takes over what another program has changed in the profile's file: `saved` is the chunk as the file has it now.
    // If the changes cannot be merged, this object keeps its own values. They replace `saved` in the file only if this
    // program has changed them.
    void MergeSavedChanges(CGamePlayerProfileChunk& saved);

    bool IsFor(u32 classId, std::string_view chunkName, std::string_view gameName) const;

    CFastString ChunkName; // tells the chunks of one class apart
    CFastString GameName;  // the title that the chunk belongs to
    CFastString Checksum;  // the SHA-256 of the online form, in 64 hexadecimal digits
    u32 TitleStationValue = 0, TimeStamp = 0;
    // For the last two contents that were uploaded without an answer: the first 16 bits of each checksum.
    u32 PackedUnansweredChecksums = 0;
    std::vector<u8> Buffer;
    bool IsSynchronizedFromMS = true;
    bool IsModified = false; // whether the chunk is to be uploaded; UpdateChecksum looks for changes
    bool IsLoaded = true;
    bool IsOnlineSave = false; // the buffer holds the online form

protected:
    virtual bool ArchiveLegacy(CClassicArchive&) { return false; }
    // Takes over what another program has changed from `former` to `saved`. Returns false if that is not possible.
    virtual bool Merge(const CGamePlayerProfileChunk& /*saved*/, const CGamePlayerProfileChunk& /*former*/)
    {
        return false;
    }
    bool IsArchivingOnlineForm() const { return m_ArchivedForm == EProfileForm::Online; }

    EProfileForm m_ArchivedForm = EProfileForm::File; // the form that ArchiveVersioned is reading or writing

private:
    EProfileForm GetBufferForm() const { return IsOnlineSave ? EProfileForm::Online : EProfileForm::File; }
    bool ReadBuffer(const CGamePlayerProfileChunk& from, bool* holdsMoreThanRead);
    bool WriteBuffer(EProfileForm form); // after a failure the buffer is as it was

    std::vector<u8> m_InFile; // the data of the file, as this program has last read or written it
    // this object's own data, if the file keeps the data of another program instead
    std::vector<u8> m_OwnDataReplacedInFile;
    bool m_IsReadInPart = false;
};

// The GameName of chunks without a title. IsSameGame treats an empty name like this one, and ignores case.
inline constexpr const char* kNoTitleGameName = "DrovaSphere";
bool IsSameGame(std::string_view a, std::string_view b);

// The description of a chunk of a profile. No code uses it.
class CGamePlayerProfileCompatibilityChunk : public CMwNod {
    MW_CLASS(CGamePlayerProfileCompatibilityChunk, CMwNod)

    u32 ClassId = 0;
    CFastString ChunkName, GameName, Checksum;
    u32 TimeStamp = 0;
};
