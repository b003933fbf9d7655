#include "audio/banks/sample.h"
#include "audio/banks/adpcm.h"
#include "audio/mixer/channels.h"
#include "core/files/bfc.h"
#include "core/files/files.h"
#include "core/memory.h"
#include <cstdlib>
#include <cstring>
#include <new>

namespace {

constexpr uint32_t FourCharacters(const char (&id)[5]) {
    return static_cast<uint32_t>(id[0] | id[1] << 8 | id[2] << 16 | id[3] << 24);
}

// A sample, or why there is none.
struct Loaded {
    Loaded(AudioSample* made) : sample(made) {}
    Loaded(const char* why) : fault(why) {}
    AudioSample* sample = nullptr;
    const char* fault = nullptr;
};

Loaded Allocate(uint32_t frames, int bytesPerSample, uint32_t rateStep, const char* tag) {
    if (frames == 0 || frames > SAMPLE_FRAMES_MOST) return "it has no frames, or four million and more";
    size_t bytes = sizeof(AudioSample) + frames * static_cast<size_t>(bytesPerSample) + SAMPLE_GUARD_BYTES;
    void* block = mem_Alloc(bytes, 16, 0, tag);
    if (!block) return "there is no memory for it";
    return new (block) AudioSample{SAMPLE_MAGIC, frames, rateStep, static_cast<uint8_t>(bytesPerSample)};
}

int16_t* Words(AudioSample* sample) { return reinterpret_cast<int16_t*>(sample->Data()); }

// A sample that ends loud is taken for a loop: what follows its end is its start.
void WriteGuard(AudioSample* sample) {
    size_t bytes = size_t{sample->frames} * sample->bytes_per_sample;
    int last = sample->bytes_per_sample == 2 ? Words(sample)[sample->frames - 1]
                                             : static_cast<int8_t>(sample->Data()[bytes - 1]) * 256;
    bool loud = std::abs(last) >= 2048;
    for (size_t i = 0; i < SAMPLE_GUARD_BYTES; ++i) sample->Data()[bytes + i] = loud ? sample->Data()[i] : 0;
}

void ReadPcm(ByteReader* data, AudioSample* sample, int zeroByte) {
    if (sample->bytes_per_sample == 2)
        for (uint32_t i = 0; i < sample->frames; ++i) Words(sample)[i] = data->I16();
    else
        for (uint32_t i = 0; i < sample->frames; ++i) sample->Data()[i] = static_cast<uint8_t>(data->U8() - zeroByte);
}

//  0  "AUD1"    4  frames    8  rate step    12  bytes a sample    13  shift    14  two zeros    16  signed PCM
Loaded ReadAud1(ByteReader file) {
    uint32_t frames = file.U32(), rateStep = file.U32();
    uint8_t bytesPerSample = file.U8(), shift = file.U8();
    file.Skip(2);
    if (bytesPerSample != 1 && bytesPerSample != 2) return "its samples have neither one byte nor two";
    if (file.Failed() || !file.Fits(frames, bytesPerSample)) return "it is shorter than its header says";
    Loaded made = Allocate(frames, bytesPerSample, rateStep, "Audio1");
    if (!made.sample) return made;
    made.sample->shift = shift;
    ReadPcm(&file, made.sample, 0);
    return made;
}

constexpr int WAVE_CHUNKS_MOST = 12;
constexpr uint32_t WAVE_SKIPPED_MOST = 2048;
constexpr int WAVE_PCM = 1, WAVE_ADPCM = 0x11, WAVE_EXTENSIBLE = 0xFFFE;   // the last names the true one farther on
constexpr uint32_t ADPCM_BLOCK_HEADER = 4;

struct WaveChunks {
    ByteReader format, fact, data;   // empty: there is none
};

// After an odd size there should be a zero; some writers leave it out.
void SkipPadding(ByteReader* file, uint32_t size) {
    ByteReader next = *file;
    if (size % 2 && next.U8() == 0) file->Skip(1);
}

// Chunks: a name, a size, and so many bytes. "RIFF" and "LIST" hold a type and then more chunks.
const char* FindChunks(ByteReader file, WaveChunks* found) {
    bool hasFormat = false;
    for (int i = 0; i < WAVE_CHUNKS_MOST; ++i) {
        uint32_t id = file.U32(), size = file.U32();
        if (id == FourCharacters("RIFF") || id == FourCharacters("LIST")) {
            file.Skip(4);
            continue;
        }
        bool isData = id == FourCharacters("data") && size != 0;
        if (!isData && size > WAVE_SKIPPED_MOST) return "a chunk before the data is too large";
        ByteReader chunk = file.Part(size);
        if (file.Failed()) return "it is shorter than its chunks say";
        if (isData) {
            found->data = chunk;
            return hasFormat ? nullptr : "it has no format chunk";
        }
        if (id == FourCharacters("fact")) found->fact = chunk;
        if (id == FourCharacters("fmt ")) {
            if (hasFormat) return "it has two format chunks";
            hasFormat = true;
            found->format = chunk;
        }
        SkipPadding(&file, size);
    }
    return "its first twelve chunks hold no data";
}

// A block: the first sample, the step index, a spare byte, then two codes a byte, the low one first.
Loaded ReadAdpcm(WaveChunks wave, uint32_t blockBytes, uint32_t rateStep) {
    uint32_t frames = wave.fact.U32();
    if (wave.fact.Failed()) return "it has no \"fact\" chunk";
    if (blockBytes < ADPCM_BLOCK_HEADER) return "its blocks are smaller than their header";
    auto framesIn = [](uint64_t bytes) {
        return bytes < ADPCM_BLOCK_HEADER ? 0 : 1 + (bytes - ADPCM_BLOCK_HEADER) * 2;
    };
    uint64_t held = wave.data.Size() / blockBytes * framesIn(blockBytes) + framesIn(wave.data.Size() % blockBytes);
    if (frames > held) return "it holds fewer frames than its \"fact\" chunk says";
    Loaded made = Allocate(frames, 2, rateStep, "Audio_4");
    if (!made.sample) return made;

    int16_t *out = Words(made.sample), *end = out + frames;
    while (out < end) {
        ByteReader block = wave.data.Part(std::min<size_t>(blockBytes, wave.data.Left()));
        AdpcmState state{block.I16(), std::min<int>(block.U8(), ADPCM_LAST_INDEX)};
        block.Skip(1);
        *out++ = static_cast<int16_t>(state.predictor);
        for (uint8_t codes : block.Take(block.Left())) {
            if (out < end) *out++ = mix_DecodeAdpcm(codes & 15, &state);
            if (out < end) *out++ = mix_DecodeAdpcm(codes >> 4, &state);
        }
    }
    return made;
}

// "fmt ":  0  tag    2  channels    4  frames a second    8  bytes a second    12  block align    14  bits a sample
//          24  the true tag, where the first is WAVE_EXTENSIBLE
Loaded ReadWave(ByteReader file) {
    WaveChunks wave;
    if (const char* fault = FindChunks(file, &wave)) return fault;
    int tag = wave.format.U16(), channels = wave.format.U16();
    uint32_t rateStep = aud_RateStep(wave.format.U32());
    wave.format.Skip(4);
    uint32_t blockBytes = wave.format.U16();
    int bits = wave.format.U16();
    if (wave.format.Failed()) return "its format chunk is too short";
    if (channels != 1) return "it is not mono";
    if (tag == WAVE_EXTENSIBLE) {
        wave.format.Skip(8);
        tag = wave.format.U16();
    }
    if (bits == 4 && tag == WAVE_ADPCM) return ReadAdpcm(wave, blockBytes, rateStep);
    if (tag != WAVE_PCM || (bits != 8 && bits != 16)) return "it is neither PCM of 8 or 16 bits nor IMA ADPCM";

    auto frames = static_cast<uint32_t>(bits == 8 ? wave.data.Size() : wave.data.Size() / 2);
    Loaded made = Allocate(frames, bits / 8, rateStep, bits == 8 ? "Audio_8" : "Audio_16");
    if (made.sample) ReadPcm(&wave.data, made.sample, 128);
    return made;
}

Loaded Read(ByteReader file) {
    uint32_t magic = file.U32();
    if (magic == SAMPLE_MAGIC) return ReadAud1(file);
    file.Skip(4);
    if (magic == FourCharacters("RIFF") && file.U32() == FourCharacters("WAVE")) return ReadWave(file);
    return "it is neither an \"AUD1\" nor a WAVE file";
}

AudioSample* Finish(Loaded loaded, const char** fault) {
    if (loaded.sample) WriteGuard(loaded.sample);
    if (fault) *fault = loaded.fault;
    return loaded.sample;
}

Loaded Load(std::string_view name) {
    int size = file_LoadInto(name, /*buffer=*/nullptr);
    if (size < 0) return "it is missing";
    void* file = GetTempMem(static_cast<size_t>(size));
    if (!file) return "it is too large for the temporary heap";
    if (file_LoadInto(name, file) != size) {
        mem_FreeTemp(file);
        return "it cannot be read";
    }
    file = DeCompressBFCToTemp(file, size, &size);
    if (!file) return "it cannot be unpacked";
    Loaded loaded = Read(ByteReader(file, static_cast<size_t>(size)));
    mem_FreeTemp(file);
    return loaded;
}

}   // namespace

AudioSample* aud_LoadSample(std::string_view name, const char** fault) { return Finish(Load(name), fault); }

AudioSample* aud_ReadSample(std::span<const uint8_t> file, const char** fault) {
    return Finish(Read(ByteReader(file)), fault);
}

std::nullptr_t aud_FreeSample(AudioSample* sample) {
    if (sample) aud_StopSample(sample);
    return mem_Free(sample);
}
