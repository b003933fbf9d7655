// Lobby statements: what the lobby client and the online service say to each other. A document of named objects, each
// with named parameters and further objects. A statement travels as one message of the lobby's protocol.
//
// | statement | object*, 0x01                                                        |
// | object    | 0x02, name, NUL, parameter*, object*, 0x03                           |
// | parameter | 0x04, name, NUL, length (16 bits, little-endian), value, 0x00, 0x05  |
// The game itself does not call Release, EncodedSize, DumpToFile and the GetValue that fills a buffer.
#pragma once
#include "vexa/data/buf.h"
#include <list>

inline constexpr size_t STATEMENT_NAME_MOST = 63;      // characters, at least 1
inline constexpr size_t STATEMENT_VALUE_MOST = 4095;   // bytes
inline constexpr int STATEMENT_DEPTH_MOST = 32;        // objects within objects

// What the codec returns besides 0. Others of its negative codes tell where a parameter is cut off.
enum VexaStatementError {
    STATEMENT_BAD_OBJECT_NAME = -19,
    STATEMENT_BAD_OBJECT = -20,
    STATEMENT_OPEN_OBJECT = -21,   // the bytes end before it does
    STATEMENT_HALF_BUILT = -26,    // something in it failed: it must not go out
    STATEMENT_NO_BUFFER = -27,
    STATEMENT_BAD_BYTE = -30,
    STATEMENT_NO_NAME = -32,   // these five are GetValue's
    STATEMENT_NO_OUTPUT = -33,
    STATEMENT_NO_ROOM = -34,
    STATEMENT_NO_PARAM = -35,
    STATEMENT_VALUE_TOO_LONG = -36,
    STATEMENT_TOO_DEEP = -41,
};

class VexaStatement;
struct VexaStatementObject;

struct VexaStatementParam {
    // Null, and the document marked as failed, when name or value are too long. So for objects below.
    static VexaStatementParam* Create(VexaStatement* document, VexaStatementObject* object, VexaText name,
                                      VexaText value);
    static void Release(VexaStatementObject* owner, VexaStatementParam** param);
    size_t EncodedSize() const { return name.size() + value.size() + 6; }

    std::string name, value;
};

struct VexaStatementObject {
    static VexaStatementObject* Create(VexaStatement* document, VexaStatementObject* parent,
                                       VexaText name);                            // no parent: at the top
    static void Release(VexaStatement* document, VexaStatementObject** object);   // with all that it holds
    const VexaStatementParam* FindParam(VexaText paramName) const;   // the first of that name, in any letter case
    std::string GetValue(VexaText paramName) const;                  // empty when it is missing
    int GetValue(VexaText paramName, char* out, int size, int* length = nullptr) const;   // with a NUL; 0 or an error
    size_t EncodedSize() const;

    std::string name;
    std::list<VexaStatementParam> params;
    std::list<VexaStatementObject> children;
    int depth = 1;
};

class VexaStatement {
public:
    std::list<VexaStatementObject> objects;
    bool failed = false;

    void Clear() { *this = {}; }
    int Encode(VexaBuf* buffer);                  // which then holds nothing else
    int Decode(std::span<const uint8_t> bytes);   // what was read before a fault stays in the document

    // As indented lines of names and values.
    void DumpToBuffer(VexaBuf* buffer) const;
    int DumpToFile(VexaText path, bool append, VexaText header) const;
};
