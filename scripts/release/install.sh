set -eu
# The shell reads all of this before any of it runs: a file that was cut off changes nothing.
install() {
  place=${XDG_DATA_HOME:-$HOME/.local/share}/$id
  # Velk itself says where it lies when it brings a newer version.
  [ "${1-}" = --beside ] && place=$2

  say() { printf '%s\n' "$*"; }
  # Programs that read a link find the old or the new one, never none.
  link() { ln -s "$1" "$2.$$" && mv -fT "$2.$$" "$2"; }

  if [ -e "$place/current" ]; then
    present=$(basename "$(readlink "$place/current")")
    present=${present%-*}
    newest=$(printf '%s\n' "$present" "$version" | sort -V | tail -n 1)
    if [ "$newest" != "$version" ]; then
      say "$name $present is installed, which is newer than this $version." >&2
      exit 1
    fi
  fi

  mkdir -p "$place/versions"
  new=$(mktemp -d "$place/versions/$version-XXXXXX")
  trap 'rm -rf "$new"' EXIT
  trap 'exit 1' HUP INT TERM
  # Beside an unpacked version it installs that one.
  unpack() {
    if [ "$lines" ]; then
      tail -n "+$lines" "$0" | tar -xz -C "$new"
    else
      cp -a "$(dirname "$0")/." "$new" && rm -f "$new/tried" "$new/tried-again"
    fi
  }
  if ! complaint=$(unpack 2>&1); then
    # A full disk gives one for each file.
    say "$complaint" | head -n 1 >&2
    say "$name $version could not be unpacked, so nothing has changed. Is the file whole, and the disk not full?" >&2
    exit 1
  fi
  # After a power cut, too, a version that has a link is whole.
  sync -f "$new" 2>/dev/null || sync

  if [ -e "$place/current" ]; then
    link "versions/${new##*/}" "$place/next"
    trap - EXIT
    [ "${1-}" = --beside ] || say "$name $version is there at the next start."
    exit
  fi

  cp "$new/velk" "$new/icon.svg" "$place"
  link "versions/${new##*/}" "$place/current"
  trap - EXIT

  applications=${XDG_DATA_HOME:-$HOME/.local/share}/applications
  command=$(printf '%s' "$place/velk" | sed 's/[\\"`$]/\\&/g; s/%/%%/g')
  mkdir -p "$applications" "$HOME/.local/bin"
  cat >"$applications/$id.desktop" <<END
[Desktop Entry]
Type=Application
Name=$name
Comment=Draw scenes, bring them to life and export films
Exec="$command"
Icon=$place/icon.svg
Categories=AudioVideo;Graphics;
Actions=updates;

[Desktop Action updates]
Name=Check for Updates…
Exec="$command" --check-for-updates
END
  ln -sf "$place/velk" "$HOME/.local/bin/$id"

  say "$name $version is installed. It stands among your applications; from a terminal, $HOME/.local/bin/$id starts it."
  for browser in chromium chromium-browser google-chrome-stable google-chrome chrome; do
    command -v "$browser" >/dev/null && exit
  done
  say "It needs Chromium, which your system's package manager has."
}
install "$@"
exit
