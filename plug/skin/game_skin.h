#pragma once

#include "plug/skin/skin_source.h"

// Which files a skin may replace, and under which names the skin has them.
class CPlugGameSkin : public CMwNod {
    MW_CLASS(CPlugGameSkin, CMwNod)

    void AddEntry(CMwNod* fileOrFolder, CFastString name, u32 classId, bool needsMipMaps = false);

    // Until Unapply, redirects put the skin's files in the place of the default files: see system/redirects.h. If
    // several sources have a file, the last of them counts.
    void ApplyToFolders(std::span<const CPlugSkinSource> sources);
    void ApplyToFolder(CPlugSkinSource source, const CPlugGameSkin* otherSkin = nullptr,
                       CPlugSkinSource otherSource = {}); // where both skins have a file, that of this skin is taken
    void Unapply();                                       // undoes the last application, if there is one
    bool IsApplied() const { return !m_Applied.empty(); }
    class CScope;
    // Adds the skin's replacements to `parameters`, for callers that put these into effect themselves, with a CPush.
    void ApplyToFolderObject(CSystemFidParameters& parameters, CPlugSkinSource source) const;

    s32 FindIconIndex() const; // returns -1 if no entry is an icon
    // Returns the icon in `source`, or the default icon if there is none. Without a default icon, returns an empty one.
    CMwNodRef<CPlugBitmap> CreateIconBitmap(CPlugSkinSource source) const;
    // The name of a skin for menus: "Red" for "Skins\Cars\Red.zip", with a '*' behind it for a pack. Empty for the
    // skins of other objects.
    CFastStringInt MakeSkinRelativeName(std::u16string_view name) const;
    CFastStringInt GetSkinName(const CSystemPackDesc* skin) const;
    bool CanBePainted() const { return !PainterTextureName.empty() && !PainterSceneId.empty(); }

    // Reads or writes the skin as a part of a file's header. The header names other files by their paths.
    static void ArchiveHeader(CMwNodRef<CPlugGameSkin>& holder, CClassicArchive& archive);
    // Returns null if the header has no skin that can be read.
    static CMwNodRef<CPlugGameSkin> LoadFromHeader(CSystemFid& fid);

    CFastString DirName, DirNameAlt; // below "Skins\"
    CFastString PainterTextureName, PainterSceneId;
    // Each list whose name begins with "Customizable" has one element for every entry of the skin.
    CFastBuffer<CMwNodRef<CMwNod>> CustomizableFids; // the file or folder that a skin replaces; may be null
    CFastBuffer<CFastString> CustomizableNames;
    CFastBuffer<u32> CustomizableClassIds;
    CFastBuffer<u32> CustomizableMipMaps; // 1: the file with which a player replaces this entry must have mipmaps

private:
    enum EForm { kReferences, kPaths };
    void ArchiveSkin(CClassicArchive& archive, EForm form);
    void ArchiveEntries(CClassicArchive& archive, EForm form, u8 version);
    void ReadOldEntries(CClassicArchive& archive, u32 classIdOfAll);
    void ClearEntries();
    void Push(const CSystemFidParameters& parameters);

    std::vector<std::unique_ptr<CSystemFidParameters::CPush>> m_Applied;
};

// Applies a skin for as long as this object lives.
class CPlugGameSkin::CScope {
public:
    CScope(CPlugGameSkin& skin, std::span<const CPlugSkinSource> sources)
        : m_Skin(&skin), m_Before(skin.m_Applied.size())
    {
        skin.ApplyToFolders(sources);
    }
    CScope(CPlugGameSkin& skin, CPlugSkinSource source) : CScope(skin, std::span(&source, 1)) {}
    CScope(const CScope&) = delete;
    ~CScope()
    {
        while (m_Skin->m_Applied.size() > m_Before) m_Skin->Unapply();
    }

private:
    const CMwNodRef<CPlugGameSkin> m_Skin;
    const size_t m_Before;
};
