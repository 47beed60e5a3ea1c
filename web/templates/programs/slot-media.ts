import { referencedFrameKey } from "@document/commands";
import { type AssetRecord, awaitedPictureOf } from "@document/sources";
import type { EditorWorld } from "@document/world/core";
import { pictureAt } from "@picture/media/decode";
import { openPicture, openVideo } from "@picture/media/shown";
import { fullFrames } from "@picture/paint";
import type { PictureSize } from "../draw/cards";
import type { Drawable } from "../draw/picture";
import { createFrameMirrorSampler } from "./frame-media";
import { isPhoto, openShownPhoto } from "./shown-photos";

/** The photo or film in one slot of a template. */
export interface SlotMedia {
  /**
   * Brings a film to a second of it. Offline renderers wait for what it answers: then it is fine enough to be shown with
   * so many pixels.
   */
  seek(seconds: number, pixels: number): Promise<unknown> | null;
  /** Null until it is there. `pixels` tells how large it may be shown. */
  picture(pixels: number): Drawable | null;
  /** Its file can't be read: the picture never comes. */
  readonly hasFailed?: boolean;
  /** A drawing of one colour, which can be shown in another. */
  readonly isTintable?: boolean;
  /** That of its file: what shows of a film may be a smaller copy. */
  readonly size?: PictureSize;
  /** Rises when the picture is drawn anew into the canvas that showed it before. */
  readonly version?: number;
  close(): void;
}

const DEFAULT_RATE = 30;

function createVideoCardSampler(world: EditorWorld, asset: AssetRecord): SlotMedia {
  const film = openVideo(world, asset);
  const rate = asset.frameRate || DEFAULT_RATE;
  const frames = Math.max(1, Math.round((asset.duration ?? 0) * rate));
  return {
    size: sizeOf(asset),
    seek(seconds) {
      const frame = pictureAt(seconds, rate) % frames;
      return film.seekTo(frame < 0 ? frame + frames : frame, rate) ?? null;
    },
    picture(pixels) {
      if ("hintDisplayPixels" in film) film.hintDisplayPixels(pixels);
      const frame = film.toBitmap();
      return frame && world.mode === "realtime"
        ? fullFrames.requestFullFrame(world.mode, frame, pixels)
        : frame;
    },
    get hasFailed() {
      return film.errored;
    },
    get version() {
      return "pictureCount" in film ? film.pictureCount : 0;
    },
    close: () => film.dispose(),
  };
}

const sizeOf = ({ width = 0, height = 0 }: AssetRecord): PictureSize | undefined =>
  width > 0 && height > 0 ? { width, height } : undefined;

function openPhoto(world: EditorWorld, asset: AssetRecord): SlotMedia {
  if (isPhoto(asset)) {
    const photo = openShownPhoto(world, asset);
    return {
      size: sizeOf(asset),
      seek: (_seconds, pixels) => (world.mode === "realtime" ? null : photo.whenFine(pixels)),
      picture: photo.picture,
      get hasFailed() {
        return photo.hasFailed;
      },
      close: photo.close,
    };
  }
  const { decoder, initPromise } = openPicture(world, asset);
  const { width = 1, height = 1 } = asset;
  return {
    seek: () => (decoder.ready || decoder.failed ? null : initPromise),
    picture: () => decoder.getBitmap(width, height),
    get hasFailed() {
      return decoder.failed;
    },
    get isTintable() {
      return decoder.isTintable;
    },
    close: () => decoder.dispose(),
  };
}

/** Until a file is on this device, its small picture stands for it. */
const openAwaited = (world: EditorWorld, asset: AssetRecord): SlotMedia => ({
  size: sizeOf(asset),
  seek: () => null,
  picture: () => awaitedPictureOf(world, asset.id) ?? null,
  close() {},
});

/** Opens the media of a slot when it is first needed, and anew when its file was exchanged. */
export function slotMediaOf(
  world: EditorWorld,
  image: string,
): { readonly current: SlotMedia | null; close(): void } {
  const key = referencedFrameKey(image);
  return key === null ? assetMedia(world, image) : frameMedia(world, key);
}

function frameMedia(world: EditorWorld, key: string) {
  let opened: SlotMedia | null = null;
  return {
    get current(): SlotMedia {
      opened ??= createFrameMirrorSampler(world, key);
      return opened;
    },
    close() {
      opened?.close();
      opened = null;
    },
  };
}

/** A file that couldn't be read may have been on its way, or on a drive that slept. */
const RETRY_MS = 1500;

function assetMedia(world: EditorWorld, assetId: string) {
  let opened: { asset: AssetRecord; media: SlotMedia } | null = null;
  let openedAt = 0;
  const close = () => {
    opened?.media.close();
    opened = null;
  };
  return {
    close,
    get current(): SlotMedia | null {
      const asset = world.assets.get(assetId);
      if (opened && opened.asset !== asset) close();
      const isLost = world.mode === "realtime" && asset?.type === "VIDEO" && opened?.media.hasFailed;
      if (isLost && performance.now() - openedAt > RETRY_MS) close();
      if (!opened && asset?.velkGap) {
        if (awaitedPictureOf(world, assetId)) opened = { asset, media: openAwaited(world, asset) };
      } else if (!opened && asset) {
        openedAt = performance.now();
        if (asset.type === "VIDEO") opened = { asset, media: createVideoCardSampler(world, asset) };
        else if (asset.type === "IMAGE") opened = { asset, media: openPhoto(world, asset) };
      }
      return opened?.media ?? null;
    },
  };
}
