#!/bin/sh
# Starts the installed Velk. A newer version that lies beside it gets one try: if that doesn't get as far as its first
# window, the next start gives it up.
place=$(dirname "$(readlink -f "$0")")

start() {
  version=$place/$(readlink "$place/$1")
  shift
  exec "$version/node" "$version/dist/desktop/main.js" "$@"
}

# Which process has this id, since ids come again.
born() { sed 's/.*) //' "/proc/$1/stat" 2>/dev/null | cut -d ' ' -f 20; }

for argument; do
  case $argument in
  --remove)
    # Elsewhere this file lies among others that are nobody's to remove.
    [ -L "$place/current" ] || exit 1
    id=${place##*/}
    entries=${XDG_DATA_HOME:-$HOME/.local/share}/applications
    rm -f "$entries/$id.desktop" "$entries/$id-links.desktop" "$HOME/.local/bin/$id"
    rm -rf "$place"
    echo "It is removed. What you made with it stays."
    exit
    ;;
  # These show no window.
  --velk-mcp | --hidden) start current "$@" ;;
  esac
done

if [ -e "$place/next" ]; then
  tried=$place/next/tried
  echo "$$ $(born $$)" >"$tried.$$" && ln "$tried.$$" "$tried" 2>/dev/null && first=yes
  rm -f "$tried.$$"
  [ "${first-}" ] && start next "$@"
  if read -r id birth 2>/dev/null <"$tried"; then
    # It is about to show its window, and hears of this start.
    [ "$(born "$id")" = "$birth" ] && start next "$@"
    mv -fT "$place/next" "$place/given-up"
  fi
fi
start current "$@"
