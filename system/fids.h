#pragma once

#include "system/fid.h"

// A folder of the file tree. It knows the files and folders that somebody asked for, or all after Browse.
class CSystemFids : public CMwNod {
    MW_CLASS(CSystemFids, CMwNod)

    explicit CSystemFids(CFastStringInt dirName = {}) : DirName(std::move(dirName)) {}
    ~CSystemFids() override;

    virtual CFastStringInt GetFullDirName(bool withDriveName = false) const; // ends with a separator
    // Empty for the root itself; false when it is no parent.
    bool GetDirNameRelativeTo(const CSystemFids& root, CFastStringInt* path) const;
    CSystemFids& GetRoot();
    CSystemFids* GetAncestor(u32 steps); // null beyond the drive
    bool IsAncestorOrSelfOf(const CSystemFids& folder) const;

    // Without regard to case. What is only on the disk enters the tree when it is asked for. Paths that climb out
    // of the folder, or hold characters that no name may have, find nothing.
    CSystemFid* GetFidByPath(std::u16string_view path, bool lookOnDisk = true);
    CSystemFids* GetFolderByPath(std::u16string_view path, bool lookOnDisk = true);
    // The first file of that class, or of one that derives from it, whose name is this one without its extensions.
    // Without a class, 0xFFFFFFFF, the whole name counts.
    CSystemFid* FindFidByNameAndClass(std::u16string_view path, u32 classId);
    // Made in the tree, not on the disk. Null for a path without a file's name.
    CSystemFid* GetOrCreateFidByPath(std::u16string_view path);
    CSystemFids& GetOrCreateFolderByPath(std::u16string_view path);

    // Brings the tree in line with the disk; a folder that cannot be read stays as it was. What goes with it lives on
    // until the engine's next frame: whoever looked it up may still be at work on it.
    void Browse(bool recursive);
    static void ForgetRemoved();
    // The files below, without aliases and what the host's file manager leaves behind.
    std::vector<CSystemFid*> CollectFids();
    // Those of a class or of one that derives from it, or of a further one; all for 0xFFFFFFFF. A locator counts as the
    // file that it stands for.
    std::vector<CSystemFid*> GetAllChildFidByClassId(u32 classId, std::span<const u32> furtherClassIds = {});
    bool CreateOnDisk();
    // The first free name from "Shot01.jpg" to "Shot99.jpg"; when there is none, that of the oldest file.
    CFastStringInt MakeNumberedFileName(std::string_view prefix, std::string_view extension,
                                        std::string_view suffix = "") const;

    CSystemFid& AddFid(CFastStringInt name);
    void RemoveFid(CSystemFid& fid);
    void Sort(); // after a name has changed

    CFastStringInt DirName;
    CSystemFids* Parent = nullptr;
    CFastBuffer<CMwNodRef<CSystemFids>> Trees; // both ordered by name
    CFastBuffer<CMwNodRef<CSystemFid>> Leaves;

private:
    enum ELook { InTree, OnDisk, Create };
    CSystemFids* Walk(std::u16string_view path, ELook look);
    bool IsHeld() const; // by more than its parent, or anything in it
};

class CSystemFidsFolder : public CSystemFids {
    MW_CLASS(CSystemFidsFolder, CSystemFids)

    using CSystemFids::CSystemFids;

private:
    u64 GetSize() const;
    u32 GetByteSize() const;
    CFastStringInt GetFullName() const;
};

// A root of the tree. Paths may name it: ":user:\Maps\".
class CSystemFidsDrive : public CSystemFidsFolder {
    MW_CLASS(CSystemFidsDrive, CSystemFidsFolder)

    CSystemFidsDrive(const char* name = ":???:", CFastStringInt directory = {});
    CFastStringInt GetFullDirName(bool withDriveName) const override;

    const char* const Name;
};
