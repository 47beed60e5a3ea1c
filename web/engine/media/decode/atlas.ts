import { velkPerfCount } from "@engine/render/loop";

const SMALLEST_BUDGET = 14_400;

interface Tile {
  tileIndex: number;
  frameIndex: number;
  /** The last frame that this picture stands for: where nothing changed, recordings hold no further frames. */
  lastFrame: number;
}

const isVideoFrame = (picture: CanvasImageSource): picture is VideoFrame =>
  typeof VideoFrame !== "undefined" && picture instanceof VideoFrame;

const sizeOf = (picture: CanvasImageSource): [number, number] =>
  isVideoFrame(picture)
    ? [picture.displayWidth, picture.displayHeight]
    : [(picture as ImageBitmap).width, (picture as ImageBitmap).height];

/** Decoded frames of one clip as small tiles of one canvas, so that no decoder's frame is ever kept. */
export class FrameCacheAtlas {
  readonly atlas = new OffscreenCanvas(0, 0);
  /** Turns frames of videos that were filmed upright. */
  readonly source = new OffscreenCanvas(0, 0);
  private readonly atlasContext = this.atlas.getContext("2d")!;
  private readonly sourceContext = this.source.getContext("2d")!;
  tileWidth = 0;
  tileHeight = 0;
  columns = 0;
  tiles: Tile[] = [];
  /** Degrees, clockwise. */
  rotation: 0 | 90 | 180 | 270 = 0;
  /** Mirrored left to right after turning, as some front cameras store it. */
  mirrored = false;
  /** The frames worth keeping when room is needed. */
  leftFrameIndex = 0;
  rightFrameIndex: number;
  lastInserted = -1;
  displayHintPixels = 0;
  effectivePixels: number | null = null;

  constructor(readonly config: { pixels: number; count: number }) {
    this.rightFrameIndex = config.count - 1;
  }

  velkTileCount(): number {
    return this.tiles.length;
  }

  /** The area at which the frames are about to be shown; tiles needn't be much larger. */
  hintDisplayPixels(pixels: number): void {
    this.displayHintPixels = Math.max(this.displayHintPixels, pixels);
  }

  tilePixelBudget(): number {
    const hint = this.displayHintPixels;
    this.displayHintPixels = 0;
    if (hint === 0) return this.effectivePixels ?? this.config.pixels;
    let budget = SMALLEST_BUDGET;
    while (budget < hint * 1.33 && budget < this.config.pixels) budget *= 2;
    this.effectivePixels = Math.min(budget, this.config.pixels);
    return this.effectivePixels;
  }

  private tileOf(frame: number): Tile | undefined {
    return this.tiles.find((tile) => tile.frameIndex <= frame && frame <= tile.lastFrame);
  }

  has(frame: number): boolean {
    return this.tileOf(frame) !== undefined;
  }

  /** The kept frame nearest to the wanted one, the earlier of two; null when none is near enough. */
  findNearest(frame: number, tolerance: number): number | null {
    let nearest: Tile | null = null;
    let least = tolerance;
    for (const tile of this.tiles) {
      const distance = Math.max(tile.frameIndex - frame, frame - tile.lastFrame, 0);
      if (distance < least || (distance === least && (!nearest || tile.frameIndex < nearest.frameIndex))) {
        nearest = tile;
        least = distance;
      }
    }
    return nearest ? nearest.frameIndex : null;
  }

  findTile(frame: number): { x: number; y: number; width: number; height: number } | undefined {
    const tile = this.tileOf(frame);
    if (!tile) return undefined;
    return {
      x: (tile.tileIndex % this.columns) * this.tileWidth,
      y: Math.floor(tile.tileIndex / this.columns) * this.tileHeight,
      width: this.tileWidth,
      height: this.tileHeight,
    };
  }

  /** Draws the picture into a free tile; the caller may close it afterwards. */
  insert(picture: CanvasImageSource, frame: number): void {
    if (this.has(frame)) return;
    this.evictTiles();
    this.resizeCaches(picture);
    velkPerfCount("decode");
    const drawn = this.rotation === 0 && !this.mirrored ? picture : this.drawRotated(picture);
    this.insertTile(drawn, frame);
    this.lastInserted = frame;
  }

  /** Nothing changes after `frame` up to `lastFrame`: its picture stands for all of them. */
  extend(frame: number, lastFrame: number): void {
    const tile = this.tiles.find(({ frameIndex }) => frameIndex === frame);
    if (tile && lastFrame > tile.lastFrame) tile.lastFrame = lastFrame;
  }

  private insertTile(picture: CanvasImageSource, frame: number) {
    const taken = new Set(this.tiles.map((tile) => tile.tileIndex));
    let tileIndex = 0;
    while (taken.has(tileIndex)) tileIndex++;
    this.tiles.push({ tileIndex, frameIndex: frame, lastFrame: frame });
    const { x, y, width, height } = this.findTile(frame)!;
    this.atlasContext.clearRect(x, y, width, height);
    this.atlasContext.drawImage(picture, x, y, width, height);
  }

  private evictTiles() {
    if (this.tiles.length < this.config.count) return;
    const [left, right] = [this.leftFrameIndex, this.rightFrameIndex];
    this.tiles = this.tiles.filter((tile) => tile.lastFrame >= left && tile.frameIndex <= right);
    // Frames of an irregular recording can share the window with more tiles than there is room for.
    while (this.tiles.length >= this.config.count) this.tiles.shift();
  }

  private resizeCaches(picture: CanvasImageSource) {
    const [frameWidth, frameHeight] = sizeOf(picture);
    const scale = Math.min(1, Math.sqrt(this.tilePixelBudget() / (frameWidth * frameHeight)));
    const [width, height] = this.rotation % 180 === 0 ? [frameWidth, frameHeight] : [frameHeight, frameWidth];
    const tileWidth = Math.max(1, Math.floor(width * scale));
    const tileHeight = Math.max(1, Math.floor(height * scale));
    const columns = Math.ceil(Math.sqrt(this.config.count));
    const rows = Math.ceil(this.config.count / columns);
    const [atlasWidth, atlasHeight] = [tileWidth * columns, tileHeight * rows];
    this.tileWidth = tileWidth;
    this.tileHeight = tileHeight;
    this.columns = columns;
    if (this.atlas.width === atlasWidth && this.atlas.height === atlasHeight) return;
    this.atlas.width = atlasWidth;
    this.atlas.height = atlasHeight;
    // The finest quality samples sixteen pixels for each, which without a graphics card takes longer than decoding.
    this.atlasContext.imageSmoothingEnabled = scale < 1;
    this.atlasContext.imageSmoothingQuality = scale < 0.5 ? "medium" : "low";
    this.tiles = [];
  }

  private drawRotated(picture: CanvasImageSource): OffscreenCanvas {
    const [width, height] = sizeOf(picture);
    const [turnedWidth, turnedHeight] = this.rotation % 180 === 0 ? [width, height] : [height, width];
    const context = this.sourceContext;
    if (this.source.width !== turnedWidth || this.source.height !== turnedHeight) {
      this.source.width = turnedWidth;
      this.source.height = turnedHeight;
      context.imageSmoothingEnabled = false;
    }
    context.clearRect(0, 0, turnedWidth, turnedHeight);
    context.save();
    context.translate(turnedWidth / 2, turnedHeight / 2);
    if (this.mirrored) context.scale(-1, 1);
    context.rotate((this.rotation * Math.PI) / 180);
    context.drawImage(picture, -width / 2, -height / 2, width, height);
    context.restore();
    return this.source;
  }

  dispose(): void {
    for (const canvas of [this.atlas, this.source]) {
      canvas.width = 0;
      canvas.height = 0;
    }
    this.tileWidth = 0;
    this.tileHeight = 0;
    this.columns = 0;
    this.tiles = [];
    this.lastInserted = -1;
  }
}
