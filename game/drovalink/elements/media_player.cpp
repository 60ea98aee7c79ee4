/*
 * Turns an "audio" or "video" element into a media player control. The constructor does all the
 * work: it copies the attributes and the style of the format into the control, and hands over the
 * media at the end.
 */
#include "game/drovalink/elements/media_player.h"

#include "control/panels/media_player.h"
#include "control/style/style.h"
#include "game/drovalink/host.h"
#include "game/drovalink/page.h"
#include "system/packs/data.h"

MW_CLASS_TABLE(CGameDrovalinkMediaPlayer) = {
    .ClassId = 0x030F4000,
    .MemberTags = kForScripts,
};

CGameDrovalinkMediaPlayer::CGameDrovalinkMediaPlayer(CGameDrovalinkPage& page, const TiXmlElement& node,
                                                     const SDrovalinkFormat& format, CGameDrovalinkFrame* parent,
                                                     bool isOldTable)
    : CGameDrovalinkControl(page, &node, parent)
{
    const CMwNodRef<CControlMediaPlayer> player = CreateControl<CControlMediaPlayer>();
    Control = player.Get();
    const CFastString url(Trim(ReadAttributeOrText(node, "data", "dataid")));
    // Must be set before the media is fetched, because it decides which kind the page is asked
    // for.
    player->IsAudio = node.ValueStr() == "audio";
    player->ButtonStyle = format.Style;
    player->PlayIconId = player->OverlayIconId = CMwId("MediaPlay");
    player->StopIconId = CMwId("MediaStop");
    player->AudioDownloadingIconId = CMwId("MediaAudioDownloading");
    player->VideoDownloadingIconId = CMwId("MediaVideoDownloading");
    // Media loops unless the page says otherwise, but starts by itself only if the page asks for
    // it.
    player->Looping = XmlReadAttributeBool(&node, "looping", true);
    player->AutoPlay = XmlReadAttributeBool(&node, "play", false);
    // In an old table, an element without alignment attributes has no alignment, instead of the
    // usual default.
    const SPageAlignment alignment = ReadPageAlignment(node, isOldTable ? kNoPageAlignment : SPageAlignment());
    player->ButtonSize = ReadSize(node, { 0.1f, 0.1f }, isOldTable);
    player->ButtonAlignHorizontal = alignment.Horizontal;
    player->ButtonAlignVertical = alignment.Vertical;
    player->UseTableLayout = isOldTable;
    using enum SGameDrovalinkHost::EMedia;
    player->SetMediaFromData(page.GetMedia(url, player->IsAudio ? Audio : Video));
}
