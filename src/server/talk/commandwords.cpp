#include "server/talk/commandwords.h"
#include <string_view>

std::vector<CommandWordMessage> server_ListCommandWords(int level) {
    static constexpr struct {
        int level;
        std::string_view word;
    } WORDS[] = {{1, "SVNOTE"}, {1, "SVMARK"}, {1, "SVPOLL"}, {2, "SVTRACE"}, {2, "SVWATCH"}, {2, "SVCHECK"}};

    std::vector<CommandWordMessage> list;
    for (size_t i = 0; i < std::size(WORDS); ++i) {
        const auto& [needed, word] = WORDS[i];
        if (level < needed) continue;
        CommandWordMessage message{static_cast<uint8_t>(i + 1), static_cast<uint8_t>(word.size())};
        for (size_t c = 0; c < word.size(); ++c)
            message.word[c] = static_cast<uint8_t>(word[c]) ^ CommandWordMessage::MASK;
        list.push_back(message);
    }
    return list;
}
