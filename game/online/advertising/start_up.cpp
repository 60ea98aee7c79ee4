// Asks the ad server for the settings when advertising starts.
#include "core/text/encode.h"
#include "core/text/format.h"
#include "core/text/i18n.h"
#include "game/online/advertising/advertising.h"
#include "net/http/client.h"
#include "system/config/config.h"
#include "system/crypto/blowfish_key.h"
#include "system/engine.h"

#include <algorithm>

namespace {

// Reads texts and numbers that are separated by semicolons.
class CAnswerReader {
public:
    explicit CAnswerReader(CFastString text) : m_Text(std::move(text)) {}

    // Each function Read takes the next value from the text. It returns false, and leaves its argument as it was, if
    // that value cannot be read.
    bool Read(CFastString* text)
    {
        // A position equal to the size is still valid: it stands for an empty value after a final
        // semicolon. "0;1;" gives "0", "1" and an empty text, whereas "0;1" ends after "1".
        if (m_Position > m_Text.size()) return false;
        // Without a further semicolon, find returns npos and the value reaches to the end of the
        // text.
        const size_t end = std::min(m_Text.find(';', m_Position), m_Text.size());
        *text = m_Text.substr(m_Position, end - m_Position);
        m_Position = end + 1;
        return true;
    }
    bool Read(u32* number)
    {
        return ReadNumber(number, [](auto... a) { return ParseNatural(a...); });
    }
    bool Read(float* number) { return ReadNumber(number, ParseReal); }
    // Returns what is left with its semicolons, and does not move the position.
    CFastString GetRest() const { return m_Position < m_Text.size() ? m_Text.substr(m_Position) : CFastString(); }

private:
    // The value is parsed into a local first, so a failure leaves *number alone. The text is used
    // up all the same, and the next Read goes on behind it.
    template <class T> bool ReadNumber(T* number, auto parse)
    {
        CFastString text;
        T value{};
        if (!Read(&text) || !parse(text, &value)) return false;
        *number = value;
        return true;
    }

    const CFastString m_Text;
    size_t m_Position = 0;
};

// A choice of 3 or more becomes 1, and the tuning is held between -1 and 1, so the configuration
// gets no value outside these ranges from the server.
void SetAdvertising(u32 choice, float tuning)
{
    CSystemConfig* const config = CSystemConfig::s_Instance;
    if (!config) return;
    config->Change(&CSystemConfig::Advertising_Enabled, choice < 3 ? choice : 1);
    config->Change(&CSystemConfig::Advertising_TunningCoef, std::clamp(tuning, -1.f, 1.f));
}

// Returns the key that deciphers the ad server's answer, with its bytes in the same order as in the setting
// AdvertisingKey. ParseAdKey alone would reverse them. Without a key, no ad server is asked.
std::optional<SAdKey> GetAnswerKey()
{
    const CSystemEngine* const engine = CSystemEngine::s_Instance;
    std::optional<SAdKey> key;
    if (engine) key = ParseAdKey(engine->GetSettings().ReadIniString("AdvertisingKey"));
    if (key) std::ranges::reverse(*key);
    return key;
}

// Sends one request to the master server that was used last, and waits frame by frame without
// blocking the game. A failure on the way gives an empty text. The login is taken by value, so
// that the coroutine owns it while it is suspended.
CMwRoutineOf<CFastString> AskAdServer(CFastString login)
{
    const CSystemConfig* const config = CSystemConfig::s_Instance;
    const CSystemEngine* const engine = CSystemEngine::s_Instance;
    if (!config || !engine || config->NetworkLastUsedMSAddress.empty()) co_return CFastString();
    const CMwNodRef<CNetHttpClient> client = new CNetHttpClient;
    if (!client->Connect(config->NetworkLastUsedMSAddress, 80)) co_return CFastString();
    // Stands in "unknown" for an empty value. The login does not go through this function and may
    // stay empty.
    const auto encode = [](const CFastString& text) { return text.empty() ? "unknown" : UrlEncode(Widen(text)); };
    const CMwNodRef<CNetHttpResult> result = client->RequestGet(
        config->NetworkLastUsedMSPath + "/ad_init.php?ver=" + encode(CSystemEngine::s_Version) +
        "&distro=" + encode(engine->GetDistribution()) + "&lang=" + encode(CClassicI18n::s_Instance.GetLanguageCode()) +
        "&protocol=3&key=none&disabled=" + (config->Advertising_DisabledByUser ? '1' : '0') +
        "&login=" + UrlEncode(Widen(login)) + "&impl=1&title=");
    while (result && !result->IsFinished()) co_await NextFrame();
    co_return result && result->Status == CNetHttpResult::EStatus::Done ? result->Body : CFastString();
}

} // namespace

// Reads the values in a fixed order, and each one takes effect as soon as it is accepted. A return
// in the middle therefore keeps what came before: "0;1;0.5" changes the configuration, while the
// service keeps its defaults.
void CGameAdvertising::ApplyStartUpAnswer(std::string_view body, std::span<const u8, 16> key,
                                          CGameAdvertisingTavok::SSettings* service)
{
    CFastString text;
    if (!CBlowfishKey(key).DecryptKeepingPadding(body, &text)) return;
    // The deciphered text still has its padding, so it is cut at the first zero byte. Without one
    // it is used whole.
    CAnswerReader answer(text.substr(0, text.find('\0')));
    u32 error = 0, choice = 0, kind = 0;
    float tuning = 0;
    if (!answer.Read(&error) || error != 0 || !answer.Read(&choice) || !answer.Read(&tuning)) return;
    SetAdvertising(choice, tuning);

    CFastString port, serviceName, unused;
    if (!answer.Read(&DefaultAdvertisingSuffix) || !answer.Read(&kind) || kind > 1 ||
        !answer.Read(&service->ReportPeriod) || !answer.Read(&service->ReportServer) ||
        !answer.Read(&service->ReportPath) || !answer.Read(&port))
        return;
    // An empty port keeps the default one. Text that is neither empty nor a number ends the
    // reading.
    if (u32 number = 0; ParseNatural(port, &number))
        service->ReportPort = number;
    else if (!port.empty())
        return;
    if (!answer.Read(&service->ReportKey) || !answer.Read(&m_Limits.Time)) return;
    // Size may have been read even if Cosine fails, so both are clamped before hasLimits is looked
    // at.
    const bool hasLimits = answer.Read(&m_Limits.Size) && answer.Read(&m_Limits.Cosine);
    m_Limits.Size = std::clamp(m_Limits.Size, 0.f, 1.f);
    m_Limits.Cosine = std::clamp(m_Limits.Cosine, 0.f, 1.f);
    // The list of ads is XML. `Read` would stop at its first semicolon.
    if (hasLimits && answer.Read(&serviceName) && serviceName == "Tavok") service->AdXml = answer.GetRest();
}

// Works without an answer key too: the service then starts with default settings and no list of
// ads. The settings live in the coroutine and survive the wait for the answer.
CMwRoutine CGameAdvertising::MainLoop()
{
    CGameAdvertisingTavok::SSettings settings;
    if (const auto key = GetAnswerKey()) {
        const CFastString answer = co_await AskAdServer(m_Zone.Login);
        ApplyStartUpAnswer(answer, *key, &settings);
    }
    // Tested after the answer, because that may have changed Advertising_Enabled.
    if (!IsAllowed()) co_return;
    m_Service = std::make_unique<CGameAdvertisingTavok>(settings, m_MasterServer.Get());
    // A zone may have been set and trees registered during the wait, when there was no service to
    // tell. This hands over the zone and lets each known element choose its ad.
    TellZone();
    // Set last, so that measuring starts when there is a service to collect the results.
    if (m_Viewport) m_Viewport->BeforeDrawingEachTree = [this](const auto& view) { OnRenderTree(view); };
}
