/*
 * Places the tiles of the wave bento for one moment. The time becomes a frame of the baked loop,
 * each layer alive at that frame gets its middle from its keys, and the result is stretched from
 * 1080 by 1350 units to the real frame.
 */
import { clampRound, positiveModulo } from "@ground/basics";
import type { Card, PlaceCards } from "../../draw/cards";
import { evaluateEasing } from "../../draw/easing";
import { readWaves } from "./family";
import { type BakedLayer, BENTO03_LAYERS, LENGTH } from "./tiles";

const SIZE = { width: 1080, height: 1350 };

/** So many pictures were meant for it: they come back in several waves. */
const PICTURES = 6;
/** With more than these, each wave shows the next ones. The last wave comes to rest as the first tiles. */
const between = BENTO03_LAYERS.filter(({ from, until }) => from > 0 && until < LENGTH).sort(
  (a, b) => a.from - b.from,
);
const FIRST_TILES = 4;
/**
 * With 10 pictures, the tile that enters at frame 44 is first in `between` and shows picture 4;
 * the seventh shows (4 + 6) % 10 = 0. First and last tiles keep their own slot, so the end matches
 * the beginning.
 */
const pictureOf = (tile: BakedLayer, count: number): number => {
  const wave = count > PICTURES ? between.indexOf(tile) : -1;
  return (wave < 0 ? tile.slot : FIRST_TILES + wave) % count;
};

/**
 * Before the first key and after the last one (findIndex gives -1) a tile stands still. Between
 * keys 43 and 83, frame 63 gives a share of 0.5 before easing.
 */
function sampleBakedTrack({ keys }: BakedLayer, frame: number, ease: (share: number) => number) {
  const next = keys.findIndex(([at]) => at >= frame);
  if (next <= 0) return next ? keys[keys.length - 1] : keys[0];
  const [from, to] = [keys[next - 1], keys[next]];
  const share = ease((frame - from[0]) / (to[0] - from[0]));
  return [frame, from[1] + (to[1] - from[1]) * share, from[2] + (to[2] - from[2]) * share];
}

export const drawBento03: PlaceCards = ({ params, slots, time, width, height }) => {
  if (!slots.length) return [];
  const waves = readWaves(params);
  const { duration } = waves;
  const frame = positiveModulo(time / duration, 1) * LENGTH;
  const curve = waves.bezier;
  const ease = (share: number) => evaluateEasing(share, curve);
  const scale = waves.planeSize / 100;
  // The bento takes the shape of its frame.
  const [scaleX, scaleY] = [width / SIZE.width, height / SIZE.height];
  const middle = {
    x: width / 2 + (waves.offsetX * width) / 100,
    y: height / 2 + (waves.offsetY * height) / 100,
  };
  const radius = Math.max(0, waves.cornerRadius) * 0.25 * scale * Math.sqrt(scaleX * scaleY);

  // A lower count drops layers from the end of the list, where the opening tiles are: with 13,
  // nothing is seen at frame 0.
  return BENTO03_LAYERS.slice(0, clampRound(waves.count, 1, BENTO03_LAYERS.length)).flatMap(
    (tile): Card[] => {
      // Plane size changes the tiles but not their middles, so smaller tiles have wider gaps.
      const size = { width: tile.width * scale * scaleX, height: tile.height * scale * scaleY };
      if (frame < tile.from || frame >= tile.until || !(size.width > 0 && size.height > 0)) return [];
      const [, x, y] = sampleBakedTrack(tile, frame, ease);
      return [
        {
          slot: pictureOf(tile, slots.length),
          cx: middle.x + (x - SIZE.width / 2) * scaleX,
          cy: middle.y + (y - SIZE.height / 2) * scaleY,
          ...size,
          cornerRadius: Math.min(radius, size.width / 2, size.height / 2),
        },
      ];
    },
  );
};
