#!/usr/bin/env bash
# format.sh check|mend: names the files that differ from .clang-format, or formats them.
# Looks only at what changed since it last found everything in order.
set -euo pipefail
cd "$(dirname "$0")/.."
# Each version breaks some lines in its own way. The sources are as this one has them, and others leave them alone.
version=14
if [[ $(clang-format --version) != *"version $version."* ]]; then
    echo "The format goes unchecked: it is that of clang-format $version" >&2
    [ "$1" = check ] && exit 0
    exit 1
fi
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
