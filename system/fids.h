#pragma once

#include "system/fid.h"

// A folder of the file tree. It lists only those files and folders that code has asked for, until Browse adds all that
// are on the disk.
class CSystemFids : public CMwNod {
    MW_CLASS(CSystemFids, CMwNod)

    explicit CSystemFids(CFastStringInt dirName = {}) : DirName(std::move(dirName)) {}
    ~CSystemFids() override;

    virtual CFastStringInt GetFullDirName(bool withDriveName = false) const; // the path ends with a separator
    // Gives an empty path for `root` itself. Returns false if `root` is no folder above this one.
    bool GetDirNameRelativeTo(const CSystemFids& root, CFastStringInt* path) const;
    CSystemFids& GetRoot();
    CSystemFids* GetAncestor(u32 steps); // returns null if there are fewer folders above this one
    bool IsAncestorOrSelfOf(const CSystemFids& folder) const;

    // GetFidByPath and GetFolderByPath ignore case. With `lookOnDisk`, files and folders that are only on the disk
    // enter the tree. Paths that climb out of the folder, or hold characters that no name may have, find nothing.
    CSystemFid* GetFidByPath(std::u16string_view path, bool lookOnDisk = true);
    CSystemFids* GetFolderByPath(std::u16string_view path, bool lookOnDisk = true);
    // Returns the first file that has the name in `path`, whatever its extensions are, and whose class is `classId` or
    // derives from it. If `classId` is 0xFFFFFFFF, returns the file at `path`, whose extensions then count.
    CSystemFid* FindFidByNameAndClass(std::u16string_view path, u32 classId);
    // GetOrCreateFidByPath and GetOrCreateFolderByPath create entries in the tree, not on the disk.
    // GetOrCreateFidByPath returns null if the path has no file's name.
    CSystemFid* GetOrCreateFidByPath(std::u16string_view path);
    CSystemFids& GetOrCreateFolderByPath(std::u16string_view path);

    // Updates the tree from the disk. A folder that cannot be read stays as it was. What is removed lives on until the
    // engine's next frame, because code that looked it up may still be using it.
    void Browse(bool recursive);
    static void ReleaseRemovedEntries();
    // Returns the files below this folder that the tree knows; after Browse(true), these are all. Leaves out aliases
    // and files named "Thumbs.db" or ".dummy".
    std::vector<CSystemFid*> CollectFids();
    // Returns those files of CollectFids whose class is `classId`, one of `furtherClassIds`, or derives from one of
    // these. A locator, such as "Bird.dds.loc", has the class of "Bird.dds", and is left out if that file is there,
    // too. If `classId` is 0xFFFFFFFF, returns all files.
    std::vector<CSystemFid*> GetAllChildFidByClassId(u32 classId, std::span<const u32> furtherClassIds = {});
    SResult CreateOnDisk();
    // Returns the first free name from "Shot01.jpg" to "Shot99.jpg". If there is none, returns that of the oldest file.
    CFastStringInt MakeNumberedFileName(std::string_view prefix, std::string_view extension,
                                        std::string_view suffix = "") const;

    CSystemFid& AddFid(CFastStringInt name);
    void RemoveFid(CSystemFid& fid);
    void Sort(); // call this after a file or folder has got another name

    CFastStringInt DirName;
    CSystemFids* Parent = nullptr;
    CFastBuffer<CMwNodRef<CSystemFids>> Trees; // Trees and Leaves are ordered by name
    CFastBuffer<CMwNodRef<CSystemFid>> Leaves;

private:
    enum ELook { InTree, OnDisk, Create };
    CSystemFids* Walk(std::u16string_view path, ELook look);
    bool IsHeld() const; // whether anything but the tree holds this folder, or a file or folder below it
};

class CSystemFidsFolder : public CSystemFids {
    MW_CLASS(CSystemFidsFolder, CSystemFids)

    using CSystemFids::CSystemFids;

private:
    u64 GetSize() const;
    u32 GetSizeInKiB() const;
    CFastStringInt GetFullName() const;
};

// A root of the tree. Paths may name it: ":user:\Maps\".
class CSystemFidsDrive : public CSystemFidsFolder {
    MW_CLASS(CSystemFidsDrive, CSystemFidsFolder)

    CSystemFidsDrive(const char* name = ":???:", CFastStringInt directory = {});
    CFastStringInt GetFullDirName(bool withDriveName) const override;

    const char* const Name;
};
