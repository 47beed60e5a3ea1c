#!/bin/sh
# Starts the installed Velk. A newer version that lies beside it gets two tries: a power cut or an impatient hand may end
# one. If none gets as far as its first window, the next start gives it up.
place=$(dirname "$(readlink -f "$0")")

start() {
  version=$place/$(readlink "$place/$1")
  shift
  exec "$version/node" "$version/dist/desktop/main.js" "$@"
}

# Which process has this id, since ids come again.
born() { sed 's/.*) //' "/proc/$1/stat" 2>/dev/null | cut -d ' ' -f 20; }

is_open() {
  for program in /proc/[0-9]*/exe; do
    case $(readlink "$program" 2>/dev/null) in "$place"/versions/*) return ;; esac
  done
  return 1
}

for argument; do
  case $argument in
  --remove)
    # Elsewhere this file lies among others that are nobody's to remove.
    [ -L "$place/current" ] || exit 1
    if is_open; then
      echo "Velk is running. Close it with Ctrl+Shift+W, then remove it." >&2
      exit 1
    fi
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
  for mark in tried tried-again; do
    tried=$place/next/$mark
    echo "$$ $(born $$)" >"$tried.$$" && ln "$tried.$$" "$tried" 2>/dev/null && first=yes
    rm -f "$tried.$$"
    [ "${first-}" ] && start next "$@"
    # Where no mark can be made, as on a full disk, nothing was tried either.
    [ -e "$tried" ] || start current "$@"
    # After a power cut there may be nothing in it.
    id=
    read -r id birth 2>/dev/null <"$tried"
    # It is about to show its window, and hears of this start.
    [ "$id" ] && [ "$(born "$id")" = "$birth" ] && start next "$@"
  done
  mv -fT "$place/next" "$place/given-up"
fi
start current "$@"
