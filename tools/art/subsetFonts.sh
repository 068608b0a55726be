#!/usr/bin/env bash
# Removes the Devanagari and Thai letters from the fonts: they make up a good part of the files, which every first visit
# has to fetch. The app only needs Latin letters and symbols.
# Needs pyftsubset (Debian's package fonttools). Writes assets/fonts, which is committed.
set -euo pipefail
cd "$(dirname "$0")/../.."
latin=U+0020-024F,U+2010-203A,U+20AC,U+2122,U+2190-2193,U+2212
subset() {
  local family=$1 source=node_modules/@expo-google-fonts/$2 letters=$3
  shift 3
  for face in "$@"; do
    pyftsubset "$source/$face/${family}_$face.ttf" --layout-features='*' --name-IDs='*' \
      --unicodes="$letters" --output-file="assets/fonts/${family}_$face.ttf"
  done
  cp "$source/LICENSE_FONT" "assets/fonts/$family-LICENSE.txt"
}
subset Rajdhani rajdhani "$latin" 500Medium 600SemiBold 700Bold
subset ChakraPetch chakra-petch "$latin,U+0300-036F,U+1EA0-1EF9,U+2010-22FF,U+2500-25FF" \
  300Light 400Regular 500Medium 600SemiBold 700Bold
