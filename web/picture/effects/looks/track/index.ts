/*
 * Follows bright or dark regions from frame to frame and draws marks on them. A frame goes from
 * signal to mask, to regions, to tracks; `follow` does this and keeps the result in the stage's
 * state, where the next frame picks it up. renderTrack calls it once, before any drawing, then
 * hides faint tracks, sorts the rest by size, gives them colours and draws them in layers.
 */
import { parseColor } from "../kit/colour";
import { drawnLook } from "../kit/look";
import { LEAST_ALPHA } from "../kit/signal";
import { trackColours } from "./colours";
import { connectorPairs, drawConnector } from "./connectors";
import { drawCentre, drawLabel, drawMarker, drawTrail, type ShownTrack, type Stage } from "./markers";
import { type Mask, mergeGaps, thresholdMask } from "./mask";
import { TRACK_DEFAULTS, TRACK_PARAMS, TRACK_PRESETS } from "./params";
import { findRegions } from "./regions";
import { followRegions, resizeTracks, type TrackRecord } from "./tracker";

interface TrackState {
  /** Of the layer, in whose pixels the tracks are told. */
  width: number;
  tracks: TrackRecord[];
  nextId: number;
  /** What was bright enough in the last frame, before gaps were merged. */
  bright: Uint8Array;
}

/** Finds the regions of this frame, and which of them are those of the frame before. */
function follow({ params, grid, state, animated, width, height }: Stage): {
  mask: Mask;
  tracks: TrackRecord[];
} {
  const cells = grid.signal.length;
  const kept = state.get("tracks") as TrackState | undefined;
  // The old mask is compared cell by cell, so a grid with another number of cells starts afresh,
  // with no tracks and IDs from 1. So does a picture that isn't animated.
  const last = animated && kept?.bright.length === cells ? kept : null;
  // The band only means something against an earlier mask, so the first frame uses the bare limit.
  const limit = { limit: params.bThresh, band: last ? params.bHyst : 0, isBelow: params.bInvert };
  const bright = thresholdMask(grid.signal, limit, last?.bright ?? null);
  // Where nothing is, nothing is dark.
  if (params.bInvert) {
    for (let cell = 0; cell < cells; cell++) if (grid.rgba[4 * cell + 3] < LEAST_ALPHA) bright[cell] = 0;
  }
  const mask = mergeGaps(
    { width: grid.width, height: grid.height, cells: bright },
    Math.round(params.bClose),
  );
  const regions = findRegions(
    mask,
    grid,
    { width, height },
    {
      leastArea: params.bMin,
      most: Math.max(2 * params.bMax, 8),
      hasHull: params.bStyle === "Convex hull",
    },
  );
  let nextId = last?.nextId ?? 1;
  // Old tracks are in the pixels of their own frame: from a layer 960 wide to one of 1920 they are
  // scaled by 2 before they are matched.
  const tracks = followRegions(last && resizeTracks(last.tracks, width / last.width), regions, {
    ...params,
    reach: params.bMatch * Math.max(width, height),
    nextId: () => nextId++,
  });
  // Stored after followRegions, which raises `nextId` through its callback; stored sooner, the
  // next frame would hand out the same IDs again.
  state.set("tracks", { width, tracks, nextId, bright } satisfies TrackState);
  return { mask, tracks };
}

const MASK_ALPHA = 90;

function showMask({ ctx, params, width, height }: Stage, mask: Mask): void {
  // One pixel per grid cell, stretched over the layer below; with smoothing off, the cells show as
  // sharp blocks.
  const overlay = new OffscreenCanvas(mask.width, mask.height);
  const image = new ImageData(mask.width, mask.height);
  const color = [...parseColor(params.bColor), MASK_ALPHA];
  for (const [cell, isSet] of mask.cells.entries()) if (isSet) image.data.set(color, 4 * cell);
  overlay.getContext("2d")!.putImageData(image, 0, 0);
  ctx.imageSmoothingEnabled = false;
  ctx.drawImage(overlay, 0, 0, width, height);
}

const LEAST_LIFE = 0.02;

function renderTrack(stage: Stage): void {
  const { ctx, params, width, height } = stage;
  const { mask, tracks } = follow(stage);
  if (params.bMask) showMask(stage, mask);
  // `filter` makes a new array, so the sort leaves the stored tracks in their order. The largest
  // must come first: the connector rules rely on it, and so does the area passed to trackColours.
  const visible = tracks
    .filter(({ life }) => life > LEAST_LIFE)
    .sort((a, b) => b.area - a.area)
    .slice(0, params.bMax);
  const longSide = Math.max(width, height);
  const trackColour = trackColours(params, longSide, visible[0]?.area ?? 1);
  const shown = visible.map((track): ShownTrack => ({ ...track, paint: trackColour(track) }));
  // Set once here, since the brush never sets the join.
  ctx.lineJoin = "round";
  // Trails lie lowest, then connectors, with the markers and their labels on top.
  if (params.bTrails) for (const track of shown) drawTrail(stage, track);
  for (const pair of connectorPairs(shown, params, longSide)) drawConnector(stage, pair);
  for (const track of shown) {
    drawMarker(stage, track);
    drawCentre(stage, track);
    drawLabel(stage, track);
  }
}

export const track = drawnLook({
  key: "track",
  label: "Track",
  description:
    "Finds the bright (or dark) regions and marks them — brackets, labels, trails and connectors that follow video",
  group: "Follow",
  base: TRACK_DEFAULTS,
  params: TRACK_PARAMS,
  presets: TRACK_PRESETS,
  detail: ({ bRes }) => Math.round(bRes),
  over: true,
  readsTime: () => true,
  draw: renderTrack,
});
