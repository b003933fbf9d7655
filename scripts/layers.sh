#!/usr/bin/env bash
# Names each include that breaks the table of layers in docs/architecture.md, and fails if there is one.
set -euo pipefail
cd "$(dirname "$0")/../src"
{ grep -rlx '// Safe without a device\.' . | sed 's/^/safe:/'; grep -rn '^#include "' .; } | awk -F'[:"]' '
    function among(folder, list) { return folder ~ "^(" list ")$" }
    $1 == "safe" { safe[substr($2, 3)]; next }
    {
        file = substr($1, 3); header = $4
        from = file; sub("/.*", "", from); to = header; sub("/.*", "", to)
        base = "platform|core"; rules = "game|input|world|combat|vehicles|missions|net|server|lobby"
        if (among(from, base)) ok = among(to, base)
        else if (among(from, "vexa|gfx")) ok = among(to, base "|" from)
        else if (among(from, rules) || file in safe)
            ok = (among(to, base "|vexa|" rules) && header !~ "^platform/(gpu|desktop)/") || header in safe
        else ok = to != "shell" || from == "shell"
        if (!ok) { print "src/" file ":" $2 ": " from "/ may not include " header; broken = 1 }
    }
    END { exit broken }' >&2
