// The end of a match: by the rule of its game type, or by time. A limit of 0 is none.
#pragma once

struct MatchOutcome {
    bool over = false;
    int winner = 0;   // a side; 0: none, or a game without sides
};
MatchOutcome server_JudgeMatch();   // once a second
