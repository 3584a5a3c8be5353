#!/usr/bin/env bash
# install_licences.sh BUILD OUT FONT...: puts the licences of other people's work into OUT/licences: of the libraries in
# OUT/lib, and of the fonts whose glyphs are in ours. FFmpeg's licence asks for the source, too. Fails when a library
# has none.
set -eu -o pipefail
build=$1 out=$2 licences=$2/licences ffmpeg=$(dirname "$0")/../mobiletv/ffmpeg
shift 2
rm -rf "$licences"
mkdir -p "$licences"

# Debian's copyright file of the package that has this file, with the licences that are only named there.
add_licence() {
  local package named
  package=$(dpkg-query --search "$1" | sed -n '1s/[:,].*//p')
  cp "/usr/share/doc/$package/copyright" "$licences/$package.txt"
  named=$(grep -oE '/usr/share/common-licenses/[A-Za-z0-9.-]*[A-Za-z0-9]' "$licences/$package.txt" | sort -u) || return 0
  cp $named "$licences"
}

for font; do add_licence "$font"; done
for library in "$out"/lib/*; do
  name=${library##*/}
  if [ -e "$build/mobiletv/ffmpeg/$name" ]; then
    mkdir -p "$licences/ffmpeg"
    cp "$ffmpeg/build_ffmpeg.sh" "$build"/mobiletv/ffmpeg/source/{ffmpeg_*.tar.xz,ffmpeg-*/COPYING.LGPLv2.1} \
      "$licences/ffmpeg"
  elif [ ! -L "$library" ] && [ ! -e "$build/lib/$name" ]; then  # neither another name nor our own
    add_licence "*/$name"
  fi
done
