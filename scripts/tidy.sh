#!/usr/bin/env bash
# tidy.sh [FOLDER...]: reads these folders of src/, or all of it, with clang-tidy and the checks of .clang-tidy.
set -euo pipefail
cd "$(dirname "$0")/.."
folders=("${@/#/src/}")
[ $# -gt 0 ] || folders=(src)
for folder in "${folders[@]}"; do [ -d "$folder" ] || { echo "There is no $folder" >&2; exit 2; }; done
scripts/install.sh tidy

# Tells how each file is compiled; nothing is built. What g++ has precompiled is of no use to clang.
mkdir -p build
cmake -S . -B build/tidy -G Ninja -DCMAKE_DISABLE_PRECOMPILE_HEADERS=ON >build/tidy.log 2>&1 ||
    { cat build/tidy.log >&2; exit 1; }

read_file() {
    local found status=0
    found=$(clang-tidy -p build/tidy --quiet "$1" 2>/dev/null) || status=1
    [ -z "$found" ] || echo "$found"
    return $status
}
export -f read_file
# Many files find the same in a header: it is said once.
find "${folders[@]}" -name '*.cpp' -print0 | sort -zu |
    xargs -0 -r -P "${CMAKE_BUILD_PARALLEL_LEVEL:-$(nproc)}" -n 1 bash -c 'read_file "$1"' - |
    sed "s|$PWD/||" | awk '/^[^ ].*:[0-9]+:[0-9]+: / { known = seen[$0]++ } !known'
