#!/usr/bin/env bash
# Makes a teaser from a folder of clips: the most telling frame of each film, with a title that moves.
#   node cli/velk.mjs start &
#   cli/examples/teaser.sh clips teaser.mp4
set -euo pipefail
clips=$1 film=$2
velk() { node "$(dirname "$0")/../velk.mjs" "$@"; }

velk project.create --name "Teaser" > /dev/null
frame=$(velk tool.create_frame --name Teaser --width 1280 --height 720 --duration 150 --get frame_id)
stills=$(mktemp -d)
at=0
for id in $(velk asset.add --paths "$clips"/* --get id); do
  [ "$(velk asset.list --ids "$id" --get type)" = VIDEO ] || continue
  still=$(velk media.frame --id "$id" --auto --count 1 --combine=false --quality large --save "$stills/$id" --get file)
  picture=$(velk asset.add --paths "$still" --get id)
  velk tool.add_image --parent_id "$frame" --media_id "$picture" --width 1280 --height 720 --start $at --duration 15 > /dev/null
  title=$(velk tool.add_text --parent_id "$frame" --text "$(velk asset.list --ids "$id" --get name)" \
    --x 80 --y 560 --font_size 64 --color "#ffffff" --start $at --duration 15 --get layer_id)
  velk tool.add_animation --layer_id "$title" --kind in --preset slide-up --duration 0.3 > /dev/null
  at=$((at + 15))
done
velk tool.update_layer --layer_id "$frame" --duration $at > /dev/null
velk node.render --id "$frame" --output "$film" --config '{"video": {"resolution": 360}}' --get path
rm -r "$stills"
