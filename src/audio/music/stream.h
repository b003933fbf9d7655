// A music bank ("SBF0") that is open on disk, and the place in it that is read next: one segment, block by block,
// into the block queue.
#pragma once
#include <cstdint>
#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

inline constexpr uint32_t MUSIC_BANK_MAGIC = 0x30464253;           // "SBF0"
enum MusicFormat : uint32_t { MUSIC_ADPCM = 0, MUSIC_PCM8 = 1 };   // any other is ADPCM too
inline constexpr size_t MUSIC_HEADER_BYTES = 24, MUSIC_SEGMENT_BYTES = 32, PCM8_HEADER_BYTES = 8;
inline constexpr size_t MUSIC_SEGMENT_NAME = 16;   // bytes

struct MusicSegment {
    std::string name;   // for authors
    uint32_t offset = 0;
    uint32_t bytes = 0;
    uint32_t block_bytes = 0;
    uint32_t frames = 0;
};

struct MusicStream {
    std::FILE* file = nullptr;   // null: closed
    std::string name;
    uint32_t format = MUSIC_ADPCM;
    std::vector<MusicSegment> segments;
    bool damage_reported = false;

    MusicSegment segment;   // the selected one
    int64_t bytes_left = 0, frames_left = 0;
    std::vector<uint8_t> block;
};

bool stream_Open(MusicStream* stream, std::string_view fileName);   // false with one line in the log
void stream_Select(MusicStream* stream, uint32_t number);           // beyond the last: the first
void stream_QueueBlock(MusicStream* stream);   // a damaged block ends its segment; the first of a bank is reported
void stream_Close(MusicStream* stream);
