#!/usr/bin/env bash
# format.sh check|mend: names the files that differ from .clang-format, or formats them.
# Looks only at what changed since it last found everything in order.
set -euo pipefail
cd "$(dirname "$0")/.."
mkdir -p build
stamp=build/formatted
changed=()
[ "$stamp" -nt .clang-format ] && changed=(-cnewer "$stamp")
action=(-i)
[ "$1" = check ] && action=(--dry-run --Werror --ferror-limit=1)
touch "$stamp.$$"
trap 'rm -f "$stamp.$$"' EXIT
find src tests content \( -name '*.cpp' -o -name '*.h' \) "${changed[@]}" -print0 |
    xargs -0 -r -P "$(nproc)" -n 25 clang-format "${action[@]}" ||
    { echo "Not formatted: ./check format mends it" >&2; exit 1; }
mv "$stamp.$$" "$stamp"
