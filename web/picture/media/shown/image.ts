import { type AssetRecord, noteMediaFault, readAssetFile } from "@document/sources";
import { touchesCanvas } from "@document/transforms";
import { type EditorWorld, notePictureChange, parentOf, perWorld, queryEntities } from "@document/world/core";
import { createPlaces, pause } from "@ground/basics";
import { drawingAddress, notePlayheadPicture } from "../decode";
import { decodeImageWithFallback } from "./image-decode";
import { assetOf, dropDecoder, heldDecoder, holdDecoder } from "./slots";
import { closeStill, halvingsFor, keepHalved } from "./smaller";
import { svgTintOf } from "./svg-tint";

export interface ImageDecoder {
  readonly assetId: string;
  readonly ready: boolean;
  readonly failed: boolean;
  /** A drawing of one colour, which can be shown in another. */
  readonly isTintable: boolean;
  /** The picture's own size. Where there are many large ones, it may be held smaller. */
  readonly width: number;
  readonly height: number;
  init(): Promise<void>;
  /**
   * The picture as it is held; the size is that of the box to fill. `scale` tells how many pixels are shown for each of the
   * picture's own. If it is held too small for that, a finer one comes soon.
   */
  getBitmap(width: number, height: number, scale?: number): ImageBitmap | HTMLImageElement | null;
  dispose(): void;
}

type Picture = ImageBitmap | HTMLImageElement;

/** Drawings stay drawings, so that they are sharp at any size. */
async function decodeDrawing(asset: AssetRecord): Promise<HTMLImageElement> {
  const bytes = withSize(await (await readAssetFile(asset)).text(), asset);
  const element = new Image();
  element.src = drawingAddress(bytes);
  await element.decode();
  element.width = asset.width ?? element.naturalWidth;
  element.height = asset.height ?? element.naturalHeight;
  return element;
}

const decodePicture = (asset: AssetRecord): Promise<Picture> =>
  asset.mimeType === "image/svg+xml" ? decodeDrawing(asset) : decodeImageWithFallback(asset);

function release(picture: Picture | null): void {
  if (picture instanceof ImageBitmap) closeStill(picture);
}

/** Each takes its full size until it is there, however small it is held then. */
const inTurn = createPlaces(4);
/** Who zoomed in on a picture may have gone on to another one before its turn came. */
const WISH_LASTS_MS = 1000;
const RETRY_MS = 5000;
let turns = 0;

class PictureDecoder implements ImageDecoder {
  failed = false;
  isTintable = false;
  width: number;
  height: number;
  private picture: Picture | null = null;
  /** How often it was halved to be held as it is. */
  private halvings = 0;
  /** The largest scale at which it was last shown; 0 when it never was. */
  shownScale = 0;
  /** The time of the frame in which that was, and its turn among all pictures: higher layers come later. */
  shownAt = -1;
  turn = 0;
  /** Whether it was shown since `makeRoom`. */
  isShown = false;
  refining: Promise<void> | null = null;
  private finerWishedAt = 0;
  private disposed = false;

  constructor(
    private readonly world: EditorWorld,
    private readonly asset: AssetRecord,
  ) {
    this.width = asset.width ?? 0;
    this.height = asset.height ?? 0;
  }

  get assetId(): string {
    return this.asset.id;
  }

  get ready(): boolean {
    return this.picture !== null;
  }

  async init(): Promise<void> {
    // The same file's small pictures for lists and timeline come after it.
    notePlayheadPicture(this, true);
    try {
      const decode = async () => (this.disposed ? null : decodePicture(this.asset));
      const decoded = isCrowded(this.world) ? inTurn(decode) : decode();
      const [picture, { isShown }] = await Promise.all([decoded, svgTintOf(this.asset)]);
      this.isTintable = isShown;
      this.hold(picture);
    } catch (error) {
      noteMediaFault(this.asset, "Error decoding image", error);
      this.fail();
    }
    notePlayheadPicture(this, false);
    notePictureChange();
  }

  private fail(): void {
    this.failed = true;
    release(this.picture);
    this.picture = null;
    // Nobody has to wait for a finer one any more.
    this.halvings = 0;
  }

  private hold(picture: Picture | null): void {
    if (this.disposed) release(picture);
    else if (picture) {
      release(this.picture);
      this.picture = picture;
      this.halvings = 0;
      this.width = picture.width;
      this.height = picture.height;
      makeRoom(this.world);
    }
  }

  getBitmap(_width: number, _height: number, scale = 1): Picture | null {
    if (scale > 0) {
      this.shownScale = this.isShown ? Math.max(this.shownScale, scale) : scale;
      this.shownAt = this.world.timestamp.now;
      this.turn = ++turns;
      this.isShown = true;
    }
    if (scale > 0 && halvingsFor(scale) < this.halvings) {
      this.finerWishedAt = performance.now();
      this.world.isTrial = this.world.mode !== "realtime";
      this.refining ??= this.refine();
    }
    return this.picture;
  }

  private async refine(): Promise<void> {
    const isWished = () =>
      this.world.mode !== "realtime" ||
      (performance.now() - this.finerWishedAt < WISH_LASTS_MS &&
        (neededAfterFrame(this.world).get(this) ?? Infinity) < this.halvings);
    try {
      // What lies above it is drawn after it.
      await Promise.resolve();
      const picture = await inTurn(async () => (isWished() ? decodePicture(this.asset) : null));
      this.hold(picture);
      if (picture) notePictureChange();
    } catch (error) {
      noteMediaFault(this.asset, "Error decoding image", error);
      if (this.world.mode === "realtime") await pause(RETRY_MS);
      else this.fail();
    }
    this.refining = null;
  }

  get heldPixels(): number {
    return this.picture instanceof ImageBitmap ? this.picture.width * this.picture.height : 0;
  }

  /** Goes on holding only the picture halved so often. */
  shrink(halvings: number): void {
    if (!(this.picture instanceof ImageBitmap) || halvings <= this.halvings) return;
    this.picture = keepHalved(this.picture, halvings - this.halvings);
    this.halvings = halvings;
  }

  dispose(): void {
    this.disposed = true;
    release(this.picture);
    this.picture = null;
  }
}

/** Without a size of its own a drawing takes one from each canvas that shows a part of it: it gets the asset's. */
function withSize(text: string, { width, height }: AssetRecord): Uint8Array {
  const drawing = new DOMParser().parseFromString(text, "image/svg+xml");
  const root = drawing.documentElement;
  const isSized = ["width", "height"].every((side) => /^[\d.]+(px)?$/.test(root.getAttribute(side) ?? ""));
  const isBroken = root.nodeName === "parsererror" || root.querySelector("parsererror") !== null;
  if (isSized || isBroken || !width || !height) return new TextEncoder().encode(text);
  root.setAttribute("width", `${width}`);
  root.setAttribute("height", `${height}`);
  return new TextEncoder().encode(new XMLSerializer().serializeToString(drawing));
}

interface SharedEntry {
  asset: AssetRecord;
  decoder: PictureDecoder;
  initPromise: Promise<void>;
  refs: number;
}

/** One decoded picture for every asset of a world, however many layers paint it. */
const sharedByWorld = perWorld(() => ({ entries: new Map<string, SharedEntry>(), pixels: 0 }));
type SharedPictures = ReturnType<typeof sharedByWorld>;

/** What pictures may take beside those that are shown soon, at 4 bytes a pixel: ten large photos, or a thousand small ones. */
export const pictureRoom = { pixels: 128_000_000 };
/** Out of view, a photo stays this wide or high at least. */
const LEAST_SIDE = 256;

const pixelsOf = ({ width = 0, height = 0 }: AssetRecord) => width * height;

/** Whether the picture of a fill has room beside all others. */
export function hasRoomForPicture(world: EditorWorld, eid: number): boolean {
  const { entries, pixels } = sharedByWorld(world);
  const asset = assetOf(world, eid);
  return pixels + (asset && !entries.has(asset.id) ? pixelsOf(asset) : 0) <= pictureRoom.pixels;
}

/** Whether the pictures would take more, each held in its own size. */
const isCrowded = (world: EditorWorld): boolean => sharedByWorld(world).pixels > pictureRoom.pixels;

/** The pictures that only layers outside the view have. */
function picturesOutOfView(world: EditorWorld): Set<PictureDecoder> {
  const { Computed, ImageDecoder } = world.components;
  const users = new Map<SharedEntry, number>();
  for (const fill of queryEntities(world, [ImageDecoder])) {
    const entry = heldDecoder<SharedImageDecoderHandle>(world, fill, "ImageDecoder")?.entry;
    const layer = parentOf(world, fill);
    // What is shown at another time comes back as it was.
    if (!entry || layer === null || Computed.visibility[layer] !== 1 || touchesCanvas(world, layer)) continue;
    users.set(entry, (users.get(entry) ?? 0) + 1);
  }
  return new Set([...users].filter(([{ refs }, count]) => refs === count).map(([{ decoder }]) => decoder));
}

/** How often each picture can be halved and is still as fine as it is seen, those shown last first. */
function neededHalvings(world: EditorWorld): Map<PictureDecoder, number> {
  const outOfView = picturesOutOfView(world);
  const decoders = [...sharedByWorld(world).entries.values()].map(({ decoder }) => decoder);
  decoders.sort((a, b) => b.turn - a.turn);
  const drawnAt = Math.max(...decoders.map(({ shownAt }) => shownAt));
  let pixels = 0;
  return new Map(
    decoders.map((decoder) => {
      const { width, height, shownAt, shownScale } = decoder;
      const most = halvingsFor(LEAST_SIDE / Math.max(width, height));
      const isSeen = shownAt === drawnAt || !outOfView.has(decoder);
      const needed = isSeen ? Math.min(most, halvingsFor(shownScale || 1)) : most;
      pixels += (width * height) / 4 ** needed;
      // So many can only lie on top of each other. Films wait for each.
      const canWait = world.mode === "realtime" || !shownScale;
      return [decoder, canWait && pixels > 2 * pictureRoom.pixels ? most : needed];
    }),
  );
}

const neededByWorld = perWorld(() => ({ at: Number.NaN, halvings: new Map<PictureDecoder, number>() }));

/** The same for all pictures that a frame showed too small: each of them asks. */
function neededAfterFrame(world: EditorWorld): ReadonlyMap<PictureDecoder, number> {
  const needed = neededByWorld(world);
  if (needed.at !== world.timestamp.now) {
    needed.at = world.timestamp.now;
    needed.halvings = neededHalvings(world);
  }
  return needed.halvings;
}

/**
 * A board of photos would end the page, with some 50 MB each. When they take too much, they are held only as large as they
 * are seen, the lowest first.
 */
function makeRoom(world: EditorWorld): void {
  if (!isCrowded(world)) return;
  const needed = [...neededHalvings(world)].reverse();
  let pixels = needed.reduce((sum, [{ heldPixels }]) => sum + heldPixels, 0);
  if (pixels <= pictureRoom.pixels) return;
  for (const [decoder, halvings] of needed) {
    if (!decoder.heldPixels) continue;
    decoder.isShown = false;
    if (pixels <= pictureRoom.pixels) continue;
    pixels -= decoder.heldPixels;
    decoder.shrink(halvings);
    pixels += decoder.heldPixels;
  }
}

/** Whether pictures are to be shown now and still on their way that all together have no room in their own size. */
export function awaitsManyPictures(world: EditorWorld): boolean {
  if (!isCrowded(world)) return false;
  const { Computed, ImageDecoder } = world.components;
  return queryEntities(world, [ImageDecoder]).some((fill) => {
    const decoder = heldDecoder<ImageDecoder>(world, fill, "ImageDecoder");
    const layer = parentOf(world, fill);
    return decoder && !decoder.ready && !decoder.failed && layer !== null && Computed.visibility[layer] === 1;
  });
}

/** Fulfils once pictures that were shown larger than they are held are there in that size; null when there are none. */
export function finerPictures(world: EditorWorld): Promise<unknown> | null {
  const refining = [...sharedByWorld(world).entries.values()].flatMap(
    ({ decoder }) => decoder.refining ?? [],
  );
  return refining.length > 0 ? Promise.all(refining) : null;
}

class SharedImageDecoderHandle implements ImageDecoder {
  released = false;

  constructor(
    readonly entry: SharedEntry,
    readonly shared: SharedPictures,
  ) {}

  get assetId(): string {
    return this.entry.decoder.assetId;
  }

  get ready(): boolean {
    return this.entry.decoder.ready;
  }

  get failed(): boolean {
    return this.entry.decoder.failed;
  }

  get isTintable(): boolean {
    return this.entry.decoder.isTintable;
  }

  get width(): number {
    return this.entry.decoder.width;
  }

  get height(): number {
    return this.entry.decoder.height;
  }

  init(): Promise<void> {
    return this.entry.initPromise;
  }

  getBitmap(width: number, height: number, scale?: number): ImageBitmap | HTMLImageElement | null {
    return this.entry.decoder.getBitmap(width, height, scale);
  }

  dispose(): void {
    if (this.released) return;
    this.released = true;
    this.entry.refs -= 1;
    if (this.entry.refs > 0) return;
    const { entries } = this.shared;
    if (entries.get(this.assetId) === this.entry) entries.delete(this.assetId);
    this.shared.pixels -= pixelsOf(this.entry.asset);
    this.entry.decoder.dispose();
  }
}

/** The picture of a fill. `initPromise` is there when its decoding has just begun for this fill. */
export function getImageDecoder(
  world: EditorWorld,
  eid: number,
): { decoder: ImageDecoder; initPromise: Promise<void> | null } | null {
  const asset = assetOf(world, eid);
  if (asset === undefined) return null;
  if (asset?.type !== "IMAGE") {
    dropDecoder(world, eid, "ImageDecoder");
    return null;
  }
  const current = heldDecoder<ImageDecoder>(world, eid, "ImageDecoder");
  if (current?.assetId === asset.id) return { decoder: current, initPromise: null };
  dropDecoder(world, eid, "ImageDecoder");
  const opened = openPicture(world, asset);
  holdDecoder(world, eid, "ImageDecoder", opened.decoder);
  return opened;
}

/** A picture of the project for whoever draws it without a fill; close it with `dispose`. */
export function openPicture(
  world: EditorWorld,
  asset: AssetRecord,
): { decoder: ImageDecoder; initPromise: Promise<void> } {
  const shared = sharedByWorld(world);
  let entry = shared.entries.get(asset.id);
  // Its file was exchanged, or came only now: who still holds the old picture lets go of it by themselves.
  if (entry?.asset !== asset) {
    shared.pixels += pixelsOf(asset);
    const decoder = new PictureDecoder(world, asset);
    entry = { asset, decoder, initPromise: decoder.init(), refs: 0 };
    shared.entries.set(asset.id, entry);
  }
  entry.refs += 1;
  return { decoder: new SharedImageDecoderHandle(entry, shared), initPromise: entry.initPromise };
}
