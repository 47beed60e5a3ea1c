import { velkPerfCount } from "@document/loop";
import { hasGraphicsCard } from "@ground/page";
import { drawTurned } from "./draw-turned";
import { shrinkFrame } from "./shrink";
import { TileShapes } from "./tile-shapes";

/** Decoded frames that may wait to be made into pictures, 3 MB each in 1080p: of one film, and of all together. */
const MAX_WAITING = 4;
const COMMON_WAITING = 16;

/** Pixels that the pictures of all films share, 4 bytes each. */
const COMMON_PIXELS = 50_000_000;
/** Fewer would not bridge the moments in which a decoder waits for its turn. */
const FEWEST_TILES = 12;

const atlases = new Set<FrameCacheAtlas>();

interface Tile {
  frameIndex: number;
  /** The last frame that this picture stands for: where nothing changed, recordings hold no further frames. */
  lastFrame: number;
  /** Null until it is made. */
  picture: ImageBitmap | null;
  /** What it is still to be made from. */
  source: VideoFrame | null;
}

const isVideoFrame = (picture: CanvasImageSource): picture is VideoFrame =>
  typeof VideoFrame !== "undefined" && picture instanceof VideoFrame;

const sizeOf = (picture: CanvasImageSource): [number, number] =>
  isVideoFrame(picture)
    ? [picture.displayWidth, picture.displayHeight]
    : [(picture as ImageBitmap).width, (picture as ImageBitmap).height];

const distanceTo = (tile: Tile, frame: number) =>
  Math.max(tile.frameIndex - frame, frame - tile.lastFrame, 0);

/**
 * Decoded frames of one clip as small pictures, so that no decoder's frame is kept. Each tile is a picture by
 * itself: a canvas that holds them all would be copied whole whenever one is added after another was shown.
 */
export class FrameCacheAtlas {
  tiles: Tile[] = [];
  readonly shapes: TileShapes;
  /** The frames worth keeping when room is needed. */
  leftFrameIndex = 0;
  rightFrameIndex: number;
  private wantedFrame = 0;
  /** Whether no picture is to be made before the wanted one. */
  private holdsBack = false;
  lastInserted = -1;
  private making = 0;
  private readonly scratch = new OffscreenCanvas(1, 1).getContext("2d")!;

  /** `onPicture` hears of each picture that could not be made at once. */
  constructor(
    readonly config: { pixels: number; count: number },
    private readonly onPicture: () => void = () => {},
  ) {
    this.rightFrameIndex = config.count - 1;
    this.shapes = new TileShapes(config.pixels);
  }

  velkTileCount(): number {
    return this.tiles.length;
  }

  /** How many pictures there is room for, beside those of all other films. */
  get capacity(): number {
    const share = COMMON_PIXELS / Math.max(1, atlases.size);
    const fitting = Math.floor(share / this.shapes.pixels);
    return Math.min(this.config.count, Math.max(FEWEST_TILES, fitting));
  }

  /** The frames to keep around one, of a film that ends with `last`: two thirds lie in the direction of travel. */
  computeWindow(frame: number, forward: boolean, last: number): [number, number] {
    const span = this.capacity - 2;
    if (last <= span) return [0, last];
    const ahead = Math.round((span * 2) / 3);
    const left = Math.max(0, Math.min(frame - (forward ? span - ahead : ahead), last - span));
    return [left, left + span];
  }

  /** Frames whose pictures are still to be made. */
  get waiting(): number {
    return this.tiles.filter((tile) => tile.source).length;
  }

  /** How many of them there may be, also of those that are kept on the way to the wanted one. */
  get maxWaiting(): number {
    return Math.max(1, Math.min(MAX_WAITING, Math.floor(COMMON_WAITING / atlases.size)));
  }

  /** The frame about to be shown: its picture is made first, `onlyThis` even before all that come earlier. */
  want(frame: number, onlyThis: boolean): void {
    this.wantedFrame = frame;
    this.holdsBack = onlyThis;
    this.makePictures();
  }

  /** Earlier frames are not kept: they would only hold the wanted one up. */
  get firstKept(): number {
    const { leftFrameIndex: left, wantedFrame } = this;
    return this.holdsBack && !this.has(wantedFrame) ? Math.max(left, wantedFrame - this.maxWaiting) : left;
  }

  /** Whether the frame's picture is here or being made. */
  has(frame: number): boolean {
    return this.tiles.some((tile) => distanceTo(tile, frame) === 0);
  }

  /** The frame nearest to the wanted one whose picture is here, the earlier of two; null when none is near enough. */
  findNearest(frame: number, tolerance: number): number | null {
    return this.nearestTile(frame, tolerance)?.frameIndex ?? null;
  }

  /** The same frame's picture, and how far it is from the wanted one. */
  findPicture(frame: number, tolerance: number): { picture: ImageBitmap; distance: number } | null {
    const tile = this.nearestTile(frame, tolerance);
    return tile?.picture ? { picture: tile.picture, distance: distanceTo(tile, frame) } : null;
  }

  private nearestTile(frame: number, tolerance: number): Tile | null {
    let nearest: Tile | null = null;
    let least = tolerance;
    for (const tile of this.tiles) {
      if (!tile.picture) continue;
      const distance = distanceTo(tile, frame);
      if (distance < least || (distance === least && (!nearest || tile.frameIndex < nearest.frameIndex))) {
        nearest = tile;
        least = distance;
      }
    }
    return nearest;
  }

  findTile(frame: number): ImageBitmap | undefined {
    return this.tiles.find((tile) => distanceTo(tile, frame) === 0)?.picture ?? undefined;
  }

  /** Takes a picture of the frame; the caller may close it afterwards. */
  insert(picture: CanvasImageSource, frame: number): void {
    if (this.has(frame)) return;
    if (!atlases.has(this)) {
      atlases.add(this);
      for (const atlas of atlases) atlas.evictTiles();
    }
    this.evictTiles();
    velkPerfCount("decode");
    const tile: Tile = { frameIndex: frame, lastFrame: frame, picture: null, source: null };
    this.tiles.push(tile);
    this.lastInserted = frame;
    if (isVideoFrame(picture) && !hasGraphicsCard()) {
      tile.source = picture.clone();
      this.makePictures();
      return;
    }
    const [width, height] = sizeOf(picture);
    tile.picture = drawTurned(this.scratch, picture, width, this.shapes.shapeFor(width, height));
  }

  /** Nothing changes after `frame` up to `lastFrame`: its picture stands for all of them. */
  extend(frame: number, lastFrame: number): void {
    const tile = this.tiles.find(({ frameIndex }) => frameIndex === frame);
    if (!tile || lastFrame <= tile.lastFrame) return;
    tile.lastFrame = lastFrame;
    this.makePictures();
  }

  dispose(): void {
    for (const tile of this.tiles) drop(tile);
    this.tiles = [];
    atlases.delete(this);
    this.lastInserted = -1;
  }

  private makePictures() {
    if (this.holdsBack && !this.has(this.wantedFrame)) {
      const superfluous = this.tiles.filter(({ source }) => source).slice(0, -this.maxWaiting);
      for (const tile of superfluous) drop(tile);
      this.tiles = this.tiles.filter((tile) => !superfluous.includes(tile));
      return;
    }
    while (this.making < this.maxWaiting / 2) {
      const next = this.tiles
        .filter((tile) => tile.source)
        .reduce<Tile | null>(
          (best, tile) =>
            best && distanceTo(best, this.wantedFrame) <= distanceTo(tile, this.wantedFrame) ? best : tile,
          null,
        );
      if (!next) return;
      const source = next.source!;
      next.source = null;
      this.making += 1;
      void shrinkFrame(source, this.shapes.shapeFor(...sizeOf(source))).then((picture) => {
        this.making -= 1;
        if (!this.tiles.includes(next)) picture?.close();
        else if (picture) {
          next.picture = picture;
          this.onPicture();
        } else this.tiles.splice(this.tiles.indexOf(next), 1);
        this.makePictures();
      });
    }
  }

  private evictTiles() {
    const { capacity } = this;
    if (this.tiles.length < capacity) return;
    const [left, right] = [this.leftFrameIndex, this.rightFrameIndex];
    const kept = this.tiles.filter((tile) => tile.lastFrame >= left && tile.frameIndex <= right);
    // Frames of an irregular recording can share the window with more tiles than there is room for.
    kept.splice(0, kept.length - capacity + 1);
    for (const tile of this.tiles) if (!kept.includes(tile)) drop(tile);
    this.tiles = kept;
  }
}

function drop(tile: Tile) {
  tile.picture?.close();
  tile.source?.close();
  tile.source = null;
}
