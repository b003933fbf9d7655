// The reader of bank files. Offsets count from the start of the file; words have 32 bits unless a width is given.
//
// Header    0 its length   4 tag   8 entries   12 triggers   16 the set section, or 0   20 the file names
//           Behind it the entries, behind those the triggers.
// Entry     0 name   28 presence, in the older kind   33 volume (8)
// Section   0 its length   4 sets   8 the sets
// Set       4 name   28 pitch   32 pitch range   36 layers   40 eight layers' offsets   76 flags
// Layer     0 members (16)   2 next (16)   4 far (16)   6 near (16)   8 flags   12 cycle start (16)   16 eight offsets
// Member    0 entry   4 pitch   8 pitch range   12 volume   16 spread
// The file names are 256 bytes for each entry.
#include "audio/banks/bankfile.h"
#include "audio/banks/bank.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/memory.h"
#include "core/text/format.h"
#include <algorithm>
#include <memory>

namespace {

constexpr int METRES_MOST = 32767;   // of a 16.16 distance

// Fills the bank as far as the file is good; whatever it has allocated hangs in the bank.
class BankReader {
public:
    BankReader(const Bytes& file, SndTrigBank* bank) : file_(file), bank_(*bank) {}

    const char* Read() {
        ByteReader header = Records(0, 1, BANK_HEADER_BYTES, "it has no header");
        uint32_t length = header.U32();
        bool current = header.U32() == BANK_TAG;
        uint32_t entries = header.U32(), triggers = header.U32(), section = header.U32(), names = header.U32();
        if (length < BANK_HEADER_BYTES) Fail("its header is too short");

        ReadEntries(length, entries, current);
        ByteReader table =
            Records(length + entries * BANK_ENTRY_BYTES, triggers, BANK_TRIGGER_BYTES, "its triggers are cut off");
        bank_.triggers = Allocate<uint8_t>(table.Size(), "SNDTRIG TRIGGERS");
        for (uint8_t& byte : bank_.triggers) byte = table.U8();
        if (section) ReadSets(section);
        if (current) ReadFileNames(names);
        return fault_;
    }

private:
    void Fail(const char* fault) {
        if (!fault_) fault_ = fault;
    }

    ByteReader Records(size_t offset, size_t count, size_t each, const char* fault) {
        ByteReader reader(file_);
        reader.Seek(offset);
        if (reader.Failed() || !reader.Fits(count, each)) Fail(fault);
        return fault_ ? ByteReader() : reader.Part(count * each);
    }

    // Empty once something has failed, which ends every loop.
    template <typename Record> std::span<Record> Allocate(size_t count, const char* tag) {
        if (fault_ || count == 0) return {};
        auto* records = static_cast<Record*>(mem_AllocId(count * sizeof(Record), 16, 0, tag, bank_.group));
        if (!records) {
            Fail("there is no memory for it");
            return {};
        }
        std::uninitialized_value_construct_n(records, count);
        return {records, count};
    }

    void ReadEntries(size_t offset, size_t count, bool current) {
        ByteReader table = Records(offset, count, BANK_ENTRY_BYTES, "its entries are cut off");
        bank_.entries = Allocate<SndTrigEntry>(count, "SNDTRIG DATA");
        for (SndTrigEntry& entry : bank_.entries) {
            ByteReader record = table.Part(BANK_ENTRY_BYTES);
            record.Text(BANK_ENTRY_NAME).copy(entry.name, BANK_ENTRY_NAME);
            entry.present = record.U32() != 0 || current;
            record.Skip(1);
            entry.volume = record.U8();
            entry.group = bank_.group;
        }
    }

    void ReadSets(size_t offset) {
        ByteReader section = Records(offset, 1, BANK_SECTION_BYTES, "its set section is cut off");
        if (section.U32() < BANK_SECTION_BYTES) Fail("its set section is too short");
        uint32_t count = section.U32();
        ByteReader table = Records(section.U32(), count, BANK_SET_BYTES, "its sets are cut off");
        bank_.sets = Allocate<SndTrigSet>(count, "SNDTRIG SETS");
        for (SndTrigSet& set : bank_.sets) ReadSet(table.Part(BANK_SET_BYTES), &set);
    }

    void ReadSet(ByteReader record, SndTrigSet* set) {
        record.Skip(4);
        record.Text(BANK_SET_NAME).copy(set->name, BANK_SET_NAME);
        set->pitch = record.I32();
        set->pitch_range = record.U32();
        set->layers = Allocate<SndTrigLayer>(std::min<size_t>(record.U32(), SET_LAYERS_MOST), set->name);
        for (SndTrigLayer& layer : set->layers)
            ReadLayer(Records(record.U32(), 1, BANK_LAYER_BYTES, "a layer lies outside it"), &layer);
        record.Seek(BANK_SET_BYTES - 4);
        set->flags = record.U32();
    }

    void ReadLayer(ByteReader record, SndTrigLayer* layer) {
        layer->members = Allocate<SndTrigMember>(std::min<size_t>(record.U16(), LAYER_MEMBERS_MOST), "LAYER MEMBERS");
        auto member = [layer](uint16_t number) -> uint16_t { return number < layer->members.size() ? number : 0; };
        layer->next = member(record.U16());
        layer->far_metres = std::min<int>(record.U16(), METRES_MOST);
        layer->near_metres = std::min<int>(record.U16(), METRES_MOST);
        layer->flags = record.U32();
        layer->cycle_start = member(record.U16());
        record.Skip(2);
        for (SndTrigMember& each : layer->members)
            each = ReadMember(Records(record.U32(), 1, BANK_MEMBER_BYTES, "a member lies outside it"));
    }

    SndTrigMember ReadMember(ByteReader record) {
        SndTrigMember member;
        uint32_t entry = record.U32();
        if (!bank_.entries.empty()) member.entry = &bank_.entries[entry < bank_.entries.size() ? entry : 0];
        member.pitch = record.I32();
        member.pitch_range = record.U32();
        member.volume = static_cast<int>(std::min(record.U32(), 255u));
        member.spread = static_cast<int>(std::min(record.U32(), 255u));
        return member;
    }

    void ReadFileNames(size_t offset) {
        ByteReader table = Records(offset, bank_.entries.size(), BANK_FILE_NAME, "its file names are cut off");
        bank_.file_names = Allocate<char>(table.Size(), "ENTRY_FNAMES");
        for (size_t i = 0; i * BANK_FILE_NAME < bank_.file_names.size(); ++i) {
            char* name = &bank_.file_names[i * BANK_FILE_NAME];
            table.Text(BANK_FILE_NAME).copy(name, BANK_FILE_NAME - 1);
            bank_.entries[i].file_name = name;
        }
    }

    const Bytes& file_;
    SndTrigBank& bank_;
    const char* fault_ = nullptr;
};

}   // namespace

int sndtrig_LoadBank(std::string_view fileName, SndTrigBank* bank, int group) {
    if (bank->loaded) return 1;
    *bank = {};
    Bytes file;
    if (!file_ReadAll(fileName, &file)) return 0;
    bank->group = group;
    fileName.copy(bank->file_name, sizeof bank->file_name - 1);
    if (const char* fault = BankReader(file, bank).Read()) {
        log_Problem("%s: the sound bank cannot be used: %s", text_Printable(fileName).c_str(), fault);
        sndtrig_CloseBank(bank);
        return 0;
    }
    bank->loaded = true;
    return 1;
}

int sndtrig_OpenBank(std::string_view fileName, SndTrigBank* bank) {
    return sndtrig_LoadBank(fileName, bank, NO_GROUP);
}
