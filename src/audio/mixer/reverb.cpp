// "reverb.def": a first line that is skipped, then five lines for each preset, and "<" after the last.
//
//     200, 0C8H       gains A: decimal, or hexadecimal with an H
//     180             delay A, in milliseconds
//     16, 24          gains B
//     128             delay B
//     32, 32          gains C
//
// Lines that begin with ";" or ">" are comments. They may end as on any system.
#include "audio/mixer/reverb.h"
#include "audio/mixer/channels.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include <algorithm>
#include <atomic>

namespace {

constexpr size_t LINE_MOST = 158, BLANKS_MOST = 80, DIGITS_MOST = 10;
constexpr int FRAMES_A_MILLISECOND = 22;

ReverbPreset presets[REVERB_PRESETS];   // under the AudioLock
std::atomic<int> activePreset;

class ReverbText {
public:
    explicit ReverbText(std::string_view text) : text_(text) {}

    const std::string& Fault() const { return fault_; }
    bool AtEnd() const { return at_ >= text_.size() || Peek() == '<'; }

    void NextLine() {
        do {
            size_t end = std::min(text_.find_first_of("\r\n", at_), text_.size());
            if (end - at_ > LINE_MOST)
                return Fail(text_Format("REVERB: Error L - Line #%04d in 12345678.123", LineNumber()));
            at_ = end;
            while (at_ < text_.size() && Peek() <= ' ') ++at_;
        } while (Peek() == ';' || Peek() == '>');
    }

    int32_t Number() {
        for (size_t blanks = 0; blanks < BLANKS_MOST && (Peek() == ' ' || Peek() == '\t' || Peek() == ','); ++blanks)
            ++at_;
        bool negative = Peek() == '-';
        at_ += negative;
        if (Digit() < 0)
            Fail(text_Format("REVERB: \"%c\" Bad Number - Line #%04d", Peek() < ' ' ? '!' : Peek(), LineNumber()));
        int32_t decimal = 0, hexadecimal = 0;
        for (size_t digits = 0; digits < DIGITS_MOST && Digit() >= 0; ++digits, ++at_) {
            decimal = decimal * 10 + Digit();
            hexadecimal = hexadecimal * 16 + Digit();
        }
        bool isHexadecimal = name_Lower(static_cast<char>(Peek())) == 'h';
        at_ += isHexadecimal;
        int32_t value = isHexadecimal ? hexadecimal : decimal;
        return negative ? -value : value;
    }

private:
    void Fail(const std::string& message) {
        if (fault_.empty()) fault_ = message;
        at_ = text_.size();
    }
    int Peek() const { return at_ < text_.size() ? static_cast<uint8_t>(text_[at_]) : 0; }
    int LineNumber() const {
        int line = 1;
        for (size_t i = 0; i < at_; ++i)
            line += text_[i] == '\n' || (text_[i] == '\r' && !text_.substr(i).starts_with("\r\n"));
        return line;
    }
    int Digit() const {
        char c = name_Lower(static_cast<char>(Peek()));
        return c >= '0' && c <= '9' ? c - '0' : c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
    }

    std::string_view text_;
    size_t at_ = 0;
    std::string fault_;
};

uint16_t Gain(int32_t number) { return static_cast<uint16_t>((number & 255) * 257); }

ReverbPreset ReadPreset(ReverbText* text) {
    ReverbPreset preset;
    for (int i = 0; i < 2; ++i) {
        int32_t number = text->Number();
        preset.gains_a[i] = Gain(number);
        preset.extensions[i] = Gain(number >> 8);
    }
    text->NextLine();
    preset.delay_a = -FRAMES_A_MILLISECOND * text->Number();
    text->NextLine();
    for (uint16_t& gain : preset.gains_b) gain = Gain(text->Number());
    text->NextLine();
    preset.delay_b = -FRAMES_A_MILLISECOND * text->Number();
    text->NextLine();
    for (uint16_t& gain : preset.gains_c) gain = Gain(text->Number());
    return preset;
}

}   // namespace

void aud_LoadReverb() {
    Bytes file;
    if (file_ReadDiskAll("reverb.def", &file))
        mix_LoadReverb({reinterpret_cast<const char*>(file.data()), file.size()});
}

void mix_LoadReverb(std::string_view text) {
    std::string fault = mix_ReadReverb(text);
    if (!fault.empty()) log_Problem("reverb.def: %s", fault.c_str());
}

std::string mix_ReadReverb(std::string_view source) {
    ReverbText text(source);
    for (ReverbPreset& preset : presets) {
        text.NextLine();
        if (text.AtEnd()) break;
        ReverbPreset read = ReadPreset(&text);
        if (!text.Fault().empty()) break;
        AudioLock lock;
        preset = read;
    }
    return text.Fault();
}

int aud_SetReverbPreset(int index) { return activePreset = index; }
int aud_GetReverbPreset() { return activePreset; }

ReverbPreset mix_GetActiveReverb() {
    int index = activePreset;
    AudioLock lock;
    return index >= 0 && index < REVERB_PRESETS ? presets[index] : ReverbPreset{};
}
