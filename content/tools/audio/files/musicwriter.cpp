/*
 * Builds a music bank from two buffers: one takes the header and the table of segments, the other
 * the encoded blocks, and at the end the second is appended to the first. Each segment is encoded
 * before its table row is written, since the row needs the size that came out.
 */
#include "musicwriter.h"
#include "audio/music/blocks.h"
#include <cstdlib>

static constexpr uint32_t PCM8_BLOCK_BYTES = PCM8_HEADER_BYTES + 2 * PCM8_BLOCK_FRAMES;

// Past the end there is silence, which fills up the last ADPCM block.
static int At(const Pcm& pcm, size_t i) { return i < pcm.size() ? pcm[i] : 0; }

static void WriteAdpcm(const PlannedSegment& segment, ByteWriter* w) {
    struct Side {
        const Pcm& pcm;
        AdpcmState state;
    } sides[] = {{segment.right}, {segment.left}};
    // A step size that suits the beginning; from the smallest one the decoder would lag behind, which clicks.
    for (Side& side : sides) {
        side.state.predictor = At(side.pcm, 0);
        // Only the step index of this trial run is kept; the predictor is set anew when the first
        // part begins.
        for (size_t i = 1; i < 64; ++i) make_AdpcmCode(At(side.pcm, i), &side.state);
    }
    size_t blocks = (segment.left.size() + ADPCM_BLOCK_FRAMES - 1) / ADPCM_BLOCK_FRAMES;
    for (size_t part = 0; part < blocks * ADPCM_BLOCK_FRAMES; part += ADPCM_PART_FRAMES) {
        for (Side& side : sides) {
            // Each part opens with the exact sample, so coding errors do not carry over from the
            // part before, while the step index runs on. That sample needs no code, hence part + 1
            // below.
            side.state.predictor = At(side.pcm, part);
            w->U16(static_cast<uint16_t>(side.state.predictor));
            w->U16(static_cast<uint32_t>(side.state.index));
        }
        for (size_t word = part + 1; word < part + ADPCM_PART_FRAMES; word += 8)
            for (Side& side : sides) {
                uint32_t codes = 0;
                // The earliest sample sits in the lowest four bits. The codes must be made in
                // playing order, because each call moves the state.
                for (size_t i = 0; i < 8; ++i)
                    codes |= static_cast<uint32_t>(make_AdpcmCode(At(side.pcm, word + i), &side.state)) << 4 * i;
                w->U32(codes);
            }
    }
}

// A soft block is stored louder by so many bits, and keeps its fine steps. The mixer's gain loses as many.
static int ShiftFor(std::span<const int16_t> block) {
    // A peak of 1000 gets a shift of 4, as 16000 is below 30000 and 32000 is not. Silence gets the
    // full 6.
    constexpr int SHIFT_MOST = 6;
    int peak = 0, shift = 0;
    for (int sample : block) peak = std::max(peak, std::abs(sample));
    while (shift < SHIFT_MOST && peak << (shift + 1) < 30000) ++shift;
    return shift;
}

static void WritePcm8(const PlannedSegment& segment, ByteWriter* w) {
    for (size_t start = 0; start < segment.left.size(); start += PCM8_BLOCK_FRAMES) {
        size_t frames = std::min<size_t>(PCM8_BLOCK_FRAMES, segment.left.size() - start);
        std::span<const int16_t> sides[] = {{&segment.left[start], frames}, {&segment.right[start], frames}};
        int shifts[] = {ShiftFor(sides[0]), ShiftFor(sides[1])};
        // The size leaves out the padding, which makes a short last block as long as the others.
        w->U32(static_cast<uint32_t>(frames * 2));
        w->U32(static_cast<uint32_t>(shifts[0] | shifts[1] << 8));
        // Adding 128 before the shift rounds to the nearest step. 32767 would round up to 128, so
        // it is held at 127 and stored as 255; zero is stored as 128.
        for (size_t i = 0; i < frames; ++i)
            for (int side : {0, 1})
                w->U8(static_cast<uint32_t>(std::min(((sides[side][i] << shifts[side]) + 128) >> 8, 127) + 128));
        w->Zeros(2 * (PCM8_BLOCK_FRAMES - frames));
    }
}

Bytes make_MusicBank(const std::vector<PlannedSegment>& segments, MusicFormat format) {
    ByteWriter head, blocks;
    for (uint32_t word : {MUSIC_BANK_MAGIC, 0u, uint32_t{format}, 0u, uint32_t{MUSIC_HEADER_BYTES},
                          static_cast<uint32_t>(segments.size())})
        head.U32(word);
    // Positions in the blocks' buffer start at 0, so this is added to make them offsets in the
    // file.
    size_t firstBlock = MUSIC_HEADER_BYTES + segments.size() * MUSIC_SEGMENT_BYTES;
    for (const PlannedSegment& segment : segments) {
        size_t start = blocks.Position();
        (format == MUSIC_PCM8 ? WritePcm8 : WriteAdpcm)(segment, &blocks);
        size_t blockBytes = format == MUSIC_PCM8 ? PCM8_BLOCK_BYTES : ADPCM_BLOCK_BYTES;
        head.Text(segment.name, MUSIC_SEGMENT_NAME);
        for (size_t word : {firstBlock + start, blocks.Position() - start, blockBytes, segment.left.size()})
            head.U32(static_cast<uint32_t>(word));
    }
    head.Put(blocks.Data());
    return head.Release();
}
