#!/usr/bin/env bash
# Makes the pictures that are shown while missions load, out of `./check shots above_`.
# With names it makes only theirs: scripts/loadingpictures.sh tarn5
set -euo pipefail
cd "$(dirname "$0")/.."
wanted=" $* "

title() { # PLACE TITLE LINE LINE
    [[ $wanted == "  " || $wanted == *" $1 "* ]] || return 0
    local title=(-font Liberation-Serif -pointsize 78 -kerning 6)
    local width file=content/world/$1/$1.pcx.png
    [ -d "content/world/$1" ] || file=content/pictures/$1.pcx.png
    width=$(convert "${title[@]}" "label:$2" -format '%w' info:)
    convert "build/shots/above_$1.png" -gravity south -crop 1364x740+0+1 +repage -resize '1366x768!' \
        \( -size 1366x230 gradient:'#0a1428b0-#0a142800' \) -gravity north -composite \
        -gravity northwest -fill '#f2ead6' "${title[@]}" -annotate +64+58 "$2" \
        -draw "rectangle 64,150 $((64 + width)),151" \
        -font Liberation-Sans -pointsize 22 -kerning 3 -annotate +65+168 "$3" -annotate +65+200 "$4" \
        -resize '1024x768!' -strip "$file"
}

title arena 'COVE FARM' 'ABOVE THE COVE, HALF PAST NINE' 'TWO WALLED YARDS AND A BELL TOWER'
title skerry 'GULL SKERRY' 'SOUTH OF TARN, EIGHT IN THE MORNING' 'SIXTY METRES FROM SHORE TO SHORE'
title village 'TARN VILLAGE' 'A QUARTER TO FIVE IN THE AFTERNOON' 'ONE STREET, TWO LANES AND A TOWER'
title moor 'WEST MOOR' 'THREE IN THE AFTERNOON, RAIN' 'TWO CAMPS, A RIDGE, A LONG WAY ON FOOT'
title proving 'PROVING GROUND' 'ONE OF EVERYTHING THAT DRIVES, FLIES OR FLOATS' 'AND NOBODY TO SHOOT AT YOU'
title tarn1 'FIRST LIGHT' 'TARN ISLAND, HALF PAST EIGHT' 'UP THE PATH, INTO THE VILLAGE'
title tarn3 'THE WAY HOME' 'TARN ISLAND, AT DUSK' 'OUT OF THE HOUSE, AND TO THE EAST SHORE'
title tarn5 'IRON' 'THE SOUTH PENINSULA, NOON' 'A TANK, A BRIDGE, AND A CHOICE'
