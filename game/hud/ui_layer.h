#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "core/nod.h"
#include "core/text/text.h"

#include <optional>
#include <set>

class CGameDrovalinkPage;
class SNetFormCursor;
enum EMwParamResult : int;

enum class EUILayerType : u32 { Normal, ScoresTable, ScreenIn3d, AltMenu, EditorPlugin, DrovaspherePlugin };
template <>
inline constexpr SMwEnum EnumOf<EUILayerType> = {
    "EUILayerType", { "Normal", "ScoresTable", "ScreenIn3d", "AltMenu", "EditorPlugin", "DrovaspherePlugin" }
};

// Counts the changes of what players see, so that an interface without a new change is not sent again.
inline u64 g_UIChangeCount = 0;

// A page that a script lays over the screen.
class CGamePlaygroundUILayer : public CMwNod {
    MW_CLASS(CGamePlaygroundUILayer, CMwNod)

    explicit CGamePlaygroundUILayer(u16 number) : m_Number(number), m_Id(CMwId::FromNumber(number)) {}
    ~CGamePlaygroundUILayer() override;
    CMwId* GetIdPtr() override { return &m_Id; }

    void SetIsVisible(const bool& isVisible);
    void SetType(const EUILayerType& type);
    void SetPage(CFastString utf8);
    void NetArchive(SNetFormCursor& fields); // reads or writes all but the layer's number

    u16 GetNumber() const { return m_Number; }
    bool GetIsVisible() const { return IsVisible; }
    EUILayerType GetType() const { return Type; }
    const CFastString& GetPage() const { return m_Page; }
    // Returns a number that changes with the text of the page. Players send it with their answers, so that an answer to
    // a former text does not count.
    u8 GetPageCounter() const { return m_PageCounter; }
    u64 GetLastChange() const { return m_LastChange; }
    bool HasAction(const CFastString& action); // whether an element of the page has this action

    CMwNodRef<CGameDrovalinkPage> LocalPage; // the page as this machine shows it

private:
    CFastStringInt GetDrovalinkPage() const { return FromUtf8(m_Page); }
    void SetDrovalinkPage(const CFastStringInt& page) { SetPage(ToUtf8(page)); }

    const u16 m_Number;
    CMwId m_Id;
    bool IsVisible = true;
    EUILayerType Type = EUILayerType::Normal;
    // `m_Page` and `m_PageWithLibraries` are in UTF-8. Other players get `m_PageWithLibraries`, which is `m_Page` with
    // its libraries, and is empty until the page is sent.
    CFastString m_Page, m_PageWithLibraries;
    std::optional<std::set<CFastString>> m_Actions; // the actions of the page, once HasAction has read them
    u8 m_PageCounter = 0;
    u64 m_LastChange = ++g_UIChangeCount;
};

// 1 and 2 are the layers that UI configurations have from the start.
constexpr u16 kLowestScriptLayerNumber = 3;
// The layers of one script, as it makes and destroys them.
using CGameUILayers = CFastBuffer<CMwNodRef<CGamePlaygroundUILayer>>;
EMwParamResult CreateUILayer(CGameUILayers& layers, u16* lastNumber, CGamePlaygroundUILayer*& layer);
// Fails if `layer` is not one of `layers`.
EMwParamResult CheckUILayer(const CGameUILayers& layers, const CGamePlaygroundUILayer* layer);
