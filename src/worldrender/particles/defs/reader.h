// The reader of ".ptl" files: turns their lines into definitions of a library. docs/particles.md tells the format.
// What is wrong is mended or left out and the reading goes on; the first fault of a file gives a line in the log.
// One reader serves all files of a load: a block that a file leaves open goes on in the next one.
#pragma once
#include "worldrender/particles/defs/definitions.h"

struct AsciiLine;
class LineValues;

class ParticleReader {
public:
    explicit ParticleReader(ParticleLibrary& library) : library_(library) {}
    void BeginFile(std::string_view name);
    int ptl_ParseLine(const AsciiLine* line, int number);   // an AsciiHandler: 1 ends the file

private:
    enum Section { NO_SECTION, EFFECT, PARTICLE, TABLE };

    void EffectLine(std::string_view key, LineValues& values);
    void TableLine(std::string_view key, LineValues& values);
    void ParticleLine(std::string_view key, LineValues& values);
    void ParticleKey(std::string_view key, LineValues& values);
    void GraphicLine(bool first, LineValues& values);
    void GraphicKey(std::string_view key, LineValues& values);
    void EndParticle();
    bool IsBlockOpen() const { return effect_ || particle_ || table_; }
    void Fault(const char* what);

    ParticleLibrary& library_;
    std::string file_;
    int line_ = 0;
    bool faulty_ = false;
    Section section_ = NO_SECTION;

    std::string effect_id_;   // kept from block to block
    std::unique_ptr<_ParticleEffectDef> effect_;

    std::unique_ptr<_ParticleDef> particle_;
    ParticleParams params_;
    int graphics_ = 0;    // graphic lines of the block; the last is the current graphic
    int color_[3] = {};   // as last read: a short colour line keeps the rest

    std::unique_ptr<_ParticleTableDef> table_;
    int table_rows_ = 0;
    size_t table_filled_ = 0;
};
