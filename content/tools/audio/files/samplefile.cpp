/*
 * Encodes mono samples and puts the header of the chosen format before them. The data is made
 * first because a wave header states its size. The ADPCM coder runs the decoder's own step after
 * each code, so its state stays the one that playback will have.
 */
#include "samplefile.h"
#include "audio/banks/sample.h"
#include <cstdlib>

// A block is 4 bytes of header and 252 of codes, two to a byte; with the header's own sample that
// makes 505 frames.
static constexpr uint32_t ADPCM_BLOCK = 256, ADPCM_FRAMES = 1 + (ADPCM_BLOCK - 4) * 2;

int make_AdpcmCode(int sample, AdpcmState* state) {
    int difference = sample - state->predictor;
    // The size is in quarters of the step, cut off at 7: a difference of -10 at a step of 16 gives
    // 40 / 16 = 2, plus the sign bit.
    int code =
        std::min(std::abs(difference) * 4 / ADPCM_STEPS[state->index], 7) | (difference < 0 ? ADPCM_NEGATIVE : 0);
    mix_DecodeAdpcm(code, state);
    return code;
}

static void WriteAdpcm(const Pcm& pcm, ByteWriter* w) {
    auto at = [&pcm](size_t i) { return i < pcm.size() ? pcm[i] : 0; };
    AdpcmState state;
    for (size_t start = 0; start < pcm.size(); start += ADPCM_FRAMES) {
        state.predictor = pcm[start];
        w->U16(static_cast<uint16_t>(state.predictor));
        w->U16(static_cast<uint32_t>(state.index));
        for (size_t i = start + 1; i < start + ADPCM_FRAMES; i += 2) {
            // The first code needs a statement of its own: both calls move the state, and the
            // operands of | may be evaluated in either order.
            int low = make_AdpcmCode(at(i), &state);
            w->U8(static_cast<uint32_t>(low | make_AdpcmCode(at(i + 1), &state) << 4));
        }
    }
}

static Bytes Encode(const Pcm& pcm, SampleFormat format) {
    ByteWriter w;
    if (format == SampleFormat::Adpcm)
        WriteAdpcm(pcm, &w);
    else if (format == SampleFormat::Pcm8)
        for (int sample : pcm) w.U8(static_cast<uint32_t>(std::min((sample + 128) >> 8, 127) + 128));
    else
        for (int16_t sample : pcm) w.U16(static_cast<uint16_t>(sample));
    return w.Release();
}

static void WriteWaveHeader(uint32_t frames, uint32_t rate, SampleFormat format, uint32_t dataBytes, ByteWriter* w) {
    bool adpcm = format == SampleFormat::Adpcm;
    uint32_t bits = adpcm ? 4 : format == SampleFormat::Pcm8 ? 8 : 16;
    w->Put("RIFF....WAVEfmt ", 16);
    // ADPCM adds 4 bytes to the usual 16: the size of the extra data, 2, and the frames in a
    // block.
    w->U32(adpcm ? 20 : 16);
    w->U16(adpcm ? 0x11 : 1);
    w->U16(1);
    w->U32(rate);
    w->U32(rate * bits / 8);
    w->U16(adpcm ? ADPCM_BLOCK : bits / 8);
    w->U16(bits);
    if (adpcm) {
        w->U16(2);
        w->U16(ADPCM_FRAMES);
        w->Put("fact", 4);
        w->U32(4);
        // The true length, since the last block is filled up with silence.
        w->U32(frames);
    }
    w->Put("data", 4);
    w->U32(dataBytes);
    // The RIFF size leaves out the first 8 bytes: with plain PCM the header is 44 bytes long, so
    // it is 36 plus the data.
    w->Patch32(4, static_cast<uint32_t>(w->Position()) - 8 + dataBytes);
}

Bytes make_SampleFile(const Pcm& pcm, int rate, SampleFormat format) {
    Bytes data = Encode(pcm, format);
    auto frames = static_cast<uint32_t>(pcm.size()), hertz = static_cast<uint32_t>(rate);
    ByteWriter w;
    if (format == SampleFormat::Aud1)
        for (uint32_t word : {SAMPLE_MAGIC, frames, aud_RateStep(hertz), /*bytes a sample=*/2u}) w.U32(word);
    else
        WriteWaveHeader(frames, hertz, format, static_cast<uint32_t>(data.size()), &w);
    w.Put(data);
    return w.Release();
}
