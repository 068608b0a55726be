#!/usr/bin/env bash
# Rajdhani carries the Devanagari script, which makes nine tenths of its files. The app needs its Latin letters.
# Needs pyftsubset (Debian's package fonttools). Writes assets/fonts, which is committed.
set -euo pipefail
cd "$(dirname "$0")/../.."
source=node_modules/@expo-google-fonts/rajdhani
for face in 500Medium/Rajdhani_500Medium 600SemiBold/Rajdhani_600SemiBold 700Bold/Rajdhani_700Bold; do
  pyftsubset "$source/$face.ttf" --unicodes=U+0020-024F,U+2010-203A,U+20AC,U+2122,U+2190-2193,U+2212 \
    --layout-features='*' --output-file="assets/fonts/$(basename "$face").ttf"
done
cp "$source/LICENSE_FONT" assets/fonts/Rajdhani-LICENSE.txt
