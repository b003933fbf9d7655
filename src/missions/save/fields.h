// Fields of a saved record. A record has one list of its fields, a template that is called with a FieldWriter to save
// and with a FieldReader to restore; so the two cannot come apart.
#pragma once
#include "combat/weapons/defs/weapondef.h"
#include "world/objects/dcb/pools.h"
#include <bit>
#include <cassert>
#include <span>

class FieldWriter {
public:
    static constexpr bool RESTORES = false;
    explicit FieldWriter(std::span<uint8_t> record) : record_(record) {}

    // As wide as the field; or as `Stored`, which it is widened to.
    template <typename T> void Number(size_t offset, const T& value) {
        assert(offset + sizeof value <= record_.size());
        uint64_t bits = 0;
        if constexpr (std::is_same_v<T, float>)
            bits = std::bit_cast<uint32_t>(value);
        else
            bits = static_cast<uint64_t>(value);
        for (size_t i = 0; i < sizeof value; ++i) record_[offset + i] = static_cast<uint8_t>(bits >> 8 * i);
    }
    template <typename Stored, typename T> void As(size_t offset, const T& value) {
        Number(offset, static_cast<Stored>(value));
    }
    void Object(size_t offset, const DCB* object) { Number(offset, uint32_t{dcb_HandleOf(object)}); }
    void Weapon(size_t offset, const WeaponDef* weapon) { Number(offset, weapon ? weapon->statid : 0); }

private:
    std::span<uint8_t> record_;
};

class FieldReader {
public:
    static constexpr bool RESTORES = true;
    explicit FieldReader(std::span<const uint8_t> record) : record_(record) {}

    template <typename T> void Number(size_t offset, T& value) {
        assert(offset + sizeof value <= record_.size());
        uint64_t bits = 0;
        for (size_t i = 0; i < sizeof value; ++i) bits |= uint64_t{record_[offset + i]} << 8 * i;
        if constexpr (std::is_same_v<T, float>)
            value = std::bit_cast<float>(static_cast<uint32_t>(bits));
        else
            value = static_cast<T>(bits);
    }
    template <typename Stored, typename T> void As(size_t offset, T& value) {
        Stored stored{};
        Number(offset, stored);
        value = static_cast<T>(stored);
    }
    void Object(size_t offset, DCB*& object) {
        uint32_t handle = 0;
        Number(offset, handle);
        object = handle < DCB_NONE ? dcb_FromHandle(static_cast<DcbHandle>(handle)) : nullptr;
        if (object && !object->item) object = nullptr;
    }
    void Weapon(size_t offset, WeaponDef*& weapon) {
        int32_t stat = 0;
        Number(offset, stat);
        weapon = stat ? wpn_FindByStatId(stat) : nullptr;
    }

private:
    std::span<const uint8_t> record_;
};

// The same, one field after the other.
template <typename Fields> class FieldRow {
public:
    explicit FieldRow(Fields fields, size_t at = 0) : fields_(fields), at_(at) {}
    static constexpr bool RESTORES = Fields::RESTORES;

    template <typename... T> void Numbers(T&... values) { (Number(values), ...); }
    template <typename T> void Number(T& value) {
        fields_.Number(at_, value);
        at_ += sizeof value;
    }
    void Vector(FixedVec& v) { Numbers(v.x, v.y, v.z); }
    void Pose(FixedPose& pose) {
        Vector(pose.position);
        Numbers(pose.yaw, pose.pitch, pose.roll);
    }
    void Object(DCB*& object) {
        fields_.Object(at_, object);
        at_ += 4;
    }
    void Weapon(WeaponDef*& weapon) {
        fields_.Weapon(at_, weapon);
        at_ += 4;
    }
    size_t Position() const { return at_; }

private:
    Fields fields_;
    size_t at_;
};
