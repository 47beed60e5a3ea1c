/*
 * Picks the few films and moving pictures that play on the resting plane and lays real elements
 * over their stills. SpaceMediaOverlays derives the choice from the plane, the marked tile and
 * whether films are welcome, then hands back the earlier object for a tile that stays in place.
 * For compares by reference, so this is what lets an element go on playing; a null plane takes
 * them all away.
 */
import type { Size } from "@ground/basics";
import { createMemo, For, Show } from "solid-js";
import type { MediaItem } from "../client";
import { resizeMediaObjectUrl } from "../pictures/sources";
import { type Films, useFilms } from "../video/films";
import { WarmPreviewVideo } from "../video/surfaces";
import { overlayTransform, type SpaceView } from "./camera";
import { TILE_RADIUS } from "./drawing";
import type { WrappedHit } from "./wrapped-grid";

/** A film or moving picture somewhere on the plane, by its middle. */
export type LiveTile = Pick<WrappedHit, "tile" | "x" | "y">;
/** What stands on the screen while the plane rests. */
export interface RestingPlane {
  tiles: readonly LiveTile[];
  view: SpaceView;
  size: Size;
}

const [MOST_FILMS, MOST_LIVE] = [3, 8];
const LEAST_FILM_PX = 64;
const LEAST_PICTURE_SCALE = 0.6;

/**
 * One tile can stand at several places on the plane, so the place counts as well as the tile.
 */
const isSame = (a: LiveTile, b: LiveTile) => a.tile === b.tile && a.x === b.x && a.y === b.y;

/** How much of a tile is on the screen, from 0 to 1. */
function shownPart({ tile, x, y }: LiveTile, { view, size }: RestingPlane): number {
  // The overlap on one axis as a part of the tile's length. A tile 200 long around 0, seen at
  // scale 2 in a window 400 wide around 150, has 50 to 100 in view: 50 / 200 = 0.25.
  const within = (middle: number, length: number, viewMiddle: number, viewLength: number) => {
    const half = viewLength / 2 / view.scale;
    const from = Math.max(middle - length / 2, viewMiddle - half);
    return Math.max(0, Math.min(middle + length / 2, viewMiddle + half) - from) / length;
  };
  return within(x, tile.w, view.x, size.width) * within(y, tile.h, view.y, size.height);
}

/** Which of them move: what somebody points at, and where it is welcome a few in the middle of the screen. */
export function collectSpaceMediaOverlays(
  plane: RestingPlane,
  marked: LiveTile | null,
  isWelcome: boolean,
): LiveTile[] {
  const { tiles, view } = plane;
  const isMarked = (live: LiveTile) => !!marked && isSame(live, marked);
  const distance = ({ x, y }: LiveTile) => Math.hypot(x - view.x, y - view.y);
  // The marked film comes first and needs neither welcome, size nor half its area in view; the
  // rest are ordered from the middle outwards.
  const films = tiles
    .filter((live) => live.tile.item.mediaType === "video")
    .filter((live) => {
      const { w, h } = live.tile;
      const isLarge = Math.min(w, h) * view.scale >= LEAST_FILM_PX;
      return isMarked(live) || (isWelcome && isLarge && shownPart(live, plane) >= 0.5);
    })
    .sort((a, b) => Number(isMarked(b)) - Number(isMarked(a)) || distance(a) - distance(b))
    .slice(0, MOST_FILMS);
  // Pictures keep the order of the tiles and get the places that films leave, five after three
  // films; being marked changes nothing for them.
  const pictures = tiles.filter(({ tile }) => tile.item.mediaType !== "video");
  const areShown = isWelcome && view.scale >= LEAST_PICTURE_SCALE;
  return [...films, ...(areShown ? pictures : [])].slice(0, MOST_LIVE);
}

/** Whatever goes on playing keeps its element. */
const reuseOverlays = (previous: readonly LiveTile[], next: readonly LiveTile[]): LiveTile[] =>
  next.map((live) => previous.find((one) => isSame(one, live)) ?? live);

const SpaceAnimatedImageOverlay = (props: { item: MediaItem }) => (
  <img
    src={resizeMediaObjectUrl(props.item.src, { variant: "original" })}
    alt=""
    decoding="async"
    class="size-full object-cover"
  />
);

function SpaceMediaOverlay(props: { overlay: LiveTile; films: Films }) {
  // Read once, since For builds a new component for another object.
  const { tile } = props.overlay;
  return (
    <div
      class="absolute top-0 left-0 overflow-hidden"
      style={{
        width: `${tile.w}px`,
        height: `${tile.h}px`,
        transform: overlayTransform(props.overlay),
        "border-radius": `${TILE_RADIUS}px`,
      }}
    >
      <Show when={tile.item.mediaType === "video"} fallback={<SpaceAnimatedImageOverlay item={tile.item} />}>
        <WarmPreviewVideo item={tile.item} films={props.films} />
      </Show>
    </div>
  );
}

/** Real films over their still pictures. */
export function SpaceMediaOverlays(props: { plane: RestingPlane | null; marked: LiveTile | null }) {
  const films = useFilms();
  const chosen = createMemo<LiveTile[]>((before) => {
    if (!props.plane) return [];
    return reuseOverlays(before, collectSpaceMediaOverlays(props.plane, props.marked, films.isWelcome()));
  }, []);
  return <For each={chosen()}>{(live) => <SpaceMediaOverlay overlay={live} films={films} />}</For>;
}
