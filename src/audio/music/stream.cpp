// Header        0 "SBF0"   8 format   16 offset of the segments   20 their number
// Segment       0 name   16 offset of its first block   20 bytes   24 bytes a block   28 frames
// 8-bit block   0 bytes of data   4 left shift (8 bits)   5 right shift (8 bits)   8 the data
// An ADPCM block has no header of its own: see blocks.h.
#include "audio/music/stream.h"
#include "audio/music/blocks.h"
#include "core/bytes/bytes.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "platform/files/diskfile.h"
#include <algorithm>

static constexpr uint32_t SEGMENTS_MOST = 16384, BLOCK_BYTES_MOST = 65535;

static bool Read(MusicStream* stream, size_t bytes) {
    stream->block.resize(bytes);
    return std::fread(stream->block.data(), 1, bytes, stream->file) == bytes;
}

static const char* ReadTables(MusicStream* stream) {
    if (!stream->file) return "it is missing";
    if (!Read(stream, MUSIC_HEADER_BYTES)) return "it has no header";
    ByteReader header(stream->block);
    if (header.U32() != MUSIC_BANK_MAGIC) return "it is no music bank";
    header.Skip(4);
    stream->format = header.U32();
    header.Skip(4);
    uint32_t offset = header.U32(), count = header.U32();
    if (count == 0 || count > SEGMENTS_MOST) return "it has no segments, or too many";
    if (std::fseek(stream->file, offset, SEEK_SET) != 0 || !Read(stream, count * MUSIC_SEGMENT_BYTES))
        return "its table of segments is cut off";

    ByteReader table(stream->block);
    stream->segments.resize(count);
    for (MusicSegment& segment : stream->segments) {
        segment.name = table.Text(MUSIC_SEGMENT_NAME);
        for (uint32_t* word : {&segment.offset, &segment.bytes, &segment.block_bytes, &segment.frames})
            *word = table.U32();
    }
    return nullptr;
}

bool stream_Open(MusicStream* stream, std::string_view fileName) {
    stream_Close(stream);
    stream->name = text_Printable(fileName);
    stream->file = disk_Open(fileName, "rb");
    const char* fault = ReadTables(stream);
    if (!fault) return true;
    log_Problem("%s: the music cannot be played: %s", stream->name.c_str(), fault);
    stream_Close(stream);
    return false;
}

static void EndDamaged(MusicStream* stream, const char* fault) {
    if (!stream->damage_reported) log_Problem("%s: a piece of the music is left out: %s", stream->name.c_str(), fault);
    stream->damage_reported = true;
    stream->bytes_left = stream->frames_left = 0;
}

void stream_Select(MusicStream* stream, uint32_t number) {
    if (!stream->file) return;
    const MusicSegment& segment = stream->segment = stream->segments[number < stream->segments.size() ? number : 0];
    stream->bytes_left = segment.bytes;
    stream->frames_left = segment.frames;
    if (segment.bytes && (segment.block_bytes == 0 || segment.block_bytes > BLOCK_BYTES_MOST))
        EndDamaged(stream, "its blocks are empty or too large");
    std::fseek(stream->file, segment.offset, SEEK_SET);
}

static bool QueuePcm8(ByteReader block) {
    uint32_t bytes = block.U32();
    int leftShift = block.U8(), rightShift = block.U8();
    block.Skip(2);
    std::span<const uint8_t> data = block.Take(bytes);
    if (block.Failed()) return false;
    bool lastScrap = bytes < 2 * PCM8_FEWEST_FRAMES;   // too short to play, but no fault
    return lastScrap || mix_QueuePcm8Stereo(data, leftShift, rightShift);
}

void stream_QueueBlock(MusicStream* stream) {
    if (!Read(stream, static_cast<size_t>(std::min<int64_t>(stream->segment.block_bytes, stream->bytes_left))))
        return EndDamaged(stream, "the file ends before it");
    int frames = static_cast<int>(std::clamp<int64_t>(stream->frames_left, 0, ADPCM_BLOCK_FRAMES));
    bool good = stream->format == MUSIC_PCM8 ? QueuePcm8(ByteReader(stream->block))
                                             : frames == 0 || mix_QueueAdpcmStereo(frames, stream->block);
    if (!good) return EndDamaged(stream, "a block does not hold what it should");
    stream->bytes_left -= stream->segment.block_bytes;
    stream->frames_left -= ADPCM_BLOCK_FRAMES;
}

void stream_Close(MusicStream* stream) {
    if (stream->file) std::fclose(stream->file);
    *stream = {};
}
