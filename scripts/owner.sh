#!/usr/bin/env bash
# Fails where the build or the game would have to write over somebody else's files, as after `sudo ./play`, and says how
# to get them back.
set -euo pipefail
cd "$(dirname "$0")/.."
places=()
for place in build run; do [ ! -e $place ] || places+=($place); done
[ ${#places[@]} -gt 0 ] || exit 0
# Those of build/on/ are always root's.
theirs=$(find "${places[@]}" -path build/on -prune -o ! -user "$(id -u)" ! -writable -printf '%p belongs to %u' -quit \
    2>/dev/null || true)
[ -z "$theirs" ] && exit
echo "$theirs, as after \"sudo ./play\". This gives it back to you:" >&2
echo "    sudo chown -R $(id -un)$(printf ' %q' "${places[@]/#/$PWD/}")" >&2
exit 1
