/*
 * Lays out a sound bank in one growing buffer: header, entries, the section with its sets, the
 * layers with their members, and last the file names. Offsets count from the start of that buffer,
 * so the static functions must share the one writer. What lies further on is first written as 0
 * and patched once its position is known.
 */
#include "bankwriter.h"
#include "audio/banks/bankfile.h"

static uint32_t Here(const ByteWriter& w) { return static_cast<uint32_t>(w.Position()); }

// The layer's members follow it.
static void WriteLayer(const PlannedLayer& layer, ByteWriter* w) {
    // Taken before the first write, while the position is still the layer's own start. The record
    // below must come to exactly BANK_LAYER_BYTES.
    uint32_t members = Here(*w) + BANK_LAYER_BYTES;
    for (uint32_t half : {static_cast<uint32_t>(layer.entries.size()), 0u, layer.far_metres, layer.near_metres})
        w->U16(half);
    w->U32(layer.flags);
    w->Zeros(4);
    for (uint32_t i = 0; i < LAYER_MEMBERS_MOST; ++i)
        w->U32(i < layer.entries.size() ? members + i * BANK_MEMBER_BYTES : 0);
    for (uint32_t entry : layer.entries)
        for (uint32_t word : {entry, layer.pitch, 0u, layer.volume, layer.spread, 0u, 0u}) w->U32(word);
}

static void WriteSets(const std::vector<PlannedSet>& sets, ByteWriter* w) {
    constexpr size_t LAYER_OFFSETS = 40;   // within a set's record
    uint32_t table = Here(*w) + BANK_SECTION_BYTES;
    for (uint32_t word : {uint32_t{BANK_SECTION_BYTES}, static_cast<uint32_t>(sets.size()), table}) w->U32(word);
    for (const PlannedSet& set : sets) {
        w->Zeros(4);
        w->Text(set.name, BANK_SET_NAME);
        for (uint32_t word : {set.pitch, set.pitch_range, static_cast<uint32_t>(set.layers.size())}) w->U32(word);
        w->Zeros(SET_LAYERS_MOST * 4 + 4);
        w->U32(set.flags);
    }
    for (size_t s = 0; s < sets.size(); ++s)
        for (size_t i = 0; i < sets[s].layers.size() && i < SET_LAYERS_MOST; ++i) {
            // Layers lie behind the whole table of sets, so their offsets are filled in here. The
            // third layer of the second set goes to table + BANK_SET_BYTES + 40 + 8.
            w->Patch32(table + s * BANK_SET_BYTES + LAYER_OFFSETS + i * 4, Here(*w));
            WriteLayer(sets[s].layers[i], w);
        }
}

Bytes make_BankFile(const PlannedBank& bank) {
    constexpr size_t SECTION_OFFSET = 16, NAMES_OFFSET = 20;   // within the header
    ByteWriter w;
    for (uint32_t word :
         {uint32_t{BANK_HEADER_BYTES}, BANK_TAG, static_cast<uint32_t>(bank.entries.size()), 0u, 0u, 0u})
        w.U32(word);
    for (const PlannedEntry& entry : bank.entries) {
        w.Text(entry.name, BANK_ENTRY_NAME);
        w.U32(1);   // present
        w.U8(0);
        w.U8(entry.volume);
        // The 6 are the word and the two bytes just written.
        w.Zeros(BANK_ENTRY_BYTES - BANK_ENTRY_NAME - 6);
    }
    w.Patch32(SECTION_OFFSET, Here(w));
    WriteSets(bank.sets, &w);
    w.Patch32(NAMES_OFFSET, Here(w));
    for (const PlannedEntry& entry : bank.entries) w.Text(entry.file, BANK_FILE_NAME);
    return w.Release();
}
