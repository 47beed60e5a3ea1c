import { notePlayheadPicture } from "@engine/media/decode";
import { type AssetRecord, noteMediaFault, readAssetFile } from "@engine/media/source";
import { type EditorWorld, notePictureChange, perWorld } from "@engine/world/core";
import { decodeImageWithFallback } from "./image-decode";
import { assetOf, dropDecoder, heldDecoder, holdDecoder } from "./slots";
import { svgTintOf } from "./svg-tint";

export interface ImageDecoder {
  readonly assetId: string;
  readonly ready: boolean;
  readonly failed: boolean;
  /** A drawing of one colour, which can be shown in another. */
  readonly isTintable: boolean;
  init(): Promise<void>;
  /** The size is that of the box to fill; pictures come as they are. */
  getBitmap(width: number, height: number): ImageBitmap | HTMLImageElement | null;
  dispose(): void;
}

type Picture = ImageBitmap | HTMLImageElement;

/** Drawings stay drawings, so that they are sharp at any size. */
async function decodeDrawing(asset: AssetRecord): Promise<HTMLImageElement> {
  const bytes = withSize(await (await readAssetFile(asset)).text(), asset);
  const element = new Image();
  // An object address would taint the canvas when the drawing embeds foreign content.
  element.src = `data:image/svg+xml;base64,${base64(bytes)}`;
  await element.decode();
  element.width = asset.width ?? element.naturalWidth;
  element.height = asset.height ?? element.naturalHeight;
  return element;
}

const decodePicture = (asset: AssetRecord): Promise<Picture> =>
  asset.mimeType === "image/svg+xml" ? decodeDrawing(asset) : decodeImageWithFallback(asset);

function release(picture: Picture | null): void {
  if (picture instanceof ImageBitmap) picture.close();
}

class PictureDecoder implements ImageDecoder {
  failed = false;
  isTintable = false;
  private picture: Picture | null = null;
  private disposed = false;

  constructor(private readonly asset: AssetRecord) {}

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
      const [picture, { tintable }] = await Promise.all([decodePicture(this.asset), svgTintOf(this.asset)]);
      this.isTintable = tintable;
      if (this.disposed) release(picture);
      else this.picture = picture;
    } catch (error) {
      noteMediaFault(this.asset, "Error decoding image", error);
      this.failed = true;
    }
    notePlayheadPicture(this, false);
    notePictureChange();
  }

  getBitmap(): Picture | null {
    return this.picture;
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

function base64(bytes: Uint8Array): string {
  let text = "";
  for (let at = 0; at < bytes.length; at += 0x8000) {
    text += String.fromCharCode(...bytes.subarray(at, at + 0x8000));
  }
  return btoa(text);
}

interface SharedEntry {
  asset: AssetRecord;
  decoder: ImageDecoder;
  initPromise: Promise<void>;
  refs: number;
}

/** One decoded picture for every asset of a world, however many layers paint it. */
const sharedByWorld = perWorld(() => ({ entries: new Map<string, SharedEntry>(), pixels: 0 }));
type SharedPictures = ReturnType<typeof sharedByWorld>;

/** What pictures may take that aren't shown soon, at 4 bytes a pixel: ten large photos, or a thousand small pictures. */
const COMMON_PIXELS = 128_000_000;

const pixelsOf = ({ width = 0, height = 0 }: AssetRecord) => width * height;

/** Whether the picture of a fill has room beside all others. */
export function hasRoomForPicture(world: EditorWorld, eid: number): boolean {
  const { entries, pixels } = sharedByWorld(world);
  const asset = assetOf(world, eid);
  return pixels + (asset && !entries.has(asset.id) ? pixelsOf(asset) : 0) <= COMMON_PIXELS;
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

  init(): Promise<void> {
    return this.entry.initPromise;
  }

  getBitmap(width: number, height: number): ImageBitmap | HTMLImageElement | null {
    return this.entry.decoder.getBitmap(width, height);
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
    const decoder = new PictureDecoder(asset);
    entry = { asset, decoder, initPromise: decoder.init(), refs: 0 };
    shared.entries.set(asset.id, entry);
    shared.pixels += pixelsOf(asset);
  }
  entry.refs += 1;
  return { decoder: new SharedImageDecoderHandle(entry, shared), initPromise: entry.initPromise };
}
