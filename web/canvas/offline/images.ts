import { formatCompactTimecode } from "@document/time";
import { ChildOf, type EditorWorld, hasComponent, noneOf, queryEntities } from "@document/world/core";
import { formatDimensions } from "@ground/basics";
import { createLayerCanvas, dataAddress, readCanvas } from "@ground/page";
import { coveredBox } from "./bounds";
import { fillEdges, paintGround } from "./ground";
import { OfflineScene } from "./scene";

export interface ImageEncoderOptions {
  /** A frame, a layer or a group. */
  eid: number;
  /** Counted from the start of a layer, or from the first frame of a scene. */
  frames: readonly number[];
  /** Leaves the entity's own fills out, so that the ground shows through. */
  omitRootFills?: boolean;
  /** Layers in it that are left out. */
  omit?: ReadonlySet<number>;
  /** Height of the images in pixels, if no scale is given. */
  resolution?: number;
  /** Pixels per unit. */
  scale?: number;
  type?: string;
  quality?: number;
  /** A colour behind everything. */
  matte?: string;
  /** Answer blobs instead of base64 texts. */
  blob?: boolean;
  /** Fail when a picture or film can't be drawn. */
  strictMedia?: boolean;
}

export interface EncodedImage {
  /** Empty when a blob was asked for. */
  base64: string;
  timecode: string;
  blob?: Blob;
  width?: number;
  height?: number;
}

export type ImagesResult =
  { type: "success"; data: EncodedImage[] } | { type: "canceled" } | { type: "error"; error: Error };

export interface ImageEncoder {
  /** Runs once. */
  render(): Promise<ImagesResult>;
  cancel(): void;
  /** Another height in pixels for all images; without one, as the options say. */
  resize(height?: number): void;
  /** What the entity covers over all the frames, in its own units. */
  readonly bounds: { width: number; height: number };
}

/** The entity shows nowhere in the frames that were asked for. */
export class UnseenError extends Error {}

/** Browsers cut off without a word what is longer. */
const LONGEST_WEBP = 16_383;

function assertFormatHolds(type: string | undefined, { width, height }: OffscreenCanvas): void {
  if (type !== "image/webp" || Math.max(width, height) <= LONGEST_WEBP) return;
  const size = formatDimensions(width, height);
  throw new Error(`${size} is more than this format holds. Choose a smaller size or another format.`);
}

const dataTextOf = async (blob: Blob) => (await dataAddress(blob)).split(",")[1] ?? "";

const rootFills = (world: EditorWorld, { Paint, Stroke }: EditorWorld["components"], eid: number) =>
  new Set(queryEntities(world, [Paint, noneOf(Stroke), ChildOf(eid)]));

/** Renders frames of an entity to images, all of one size, without touching the open project. */
export async function createImageEncoder(
  world: EditorWorld,
  options: ImageEncoderOptions,
): Promise<ImageEncoder> {
  const { eid, frames, omitRootFills, resolution, type, quality, matte, blob: wantsBlob } = options;
  if (!frames.length) throw new Error("No frames requested");
  const { Deleted, Geometry, Group, Scene } = world.components;
  const exists = [Geometry, Group].some((kind) => hasComponent(world, eid, kind));
  if (!exists || hasComponent(world, eid, Deleted)) throw new Error(`No such entity: ${eid}`);

  const canvas = createLayerCanvas(2, 2);
  const scene = await OfflineScene.open(world, {
    entity: eid,
    mode: "offline-video",
    still: true,
    audio: new OfflineAudioContext(2, 1, 48_000),
    canvas,
    omit: omitRootFills ? rootFills(world, world.components, eid) : options.omit,
  });
  const rate = world.frameRate;
  let canceled = false;

  try {
    // A scene is always there; a layer only within its own time, on the clock of what it lies in.
    const base = hasComponent(world, eid, Scene) ? 0 : scene.startInGroup();
    const secondsOf = (frame: number) => (base + frame) / rate;
    const box = await coveredBox(scene, frames.map(secondsOf));
    if (!box) throw new UnseenError("Entity is not visible at any of the requested frames");
    const bounds = { width: Math.max(1, box.width), height: Math.max(1, box.height) };
    const ownScale = options.scale && options.scale > 0 ? options.scale : null;
    const resize = (scale: number) => {
      scene.frame(box.x, box.y, scale);
      canvas.width = Math.max(1, Math.round(bounds.width * scale));
      canvas.height = Math.max(1, Math.round(bounds.height * scale));
    };
    resize(ownScale ?? (resolution ? resolution / bounds.height : 1));

    const encode = async (frame: number): Promise<EncodedImage> => {
      if (matte) paintGround(scene, matte);
      const timecode = formatCompactTimecode(frame / rate, rate);
      const blob = await readCanvas(canvas, type ?? "image/png", quality);
      if (!type && !wantsBlob) return { base64: await dataTextOf(blob), timecode };
      const size = { width: canvas.width, height: canvas.height };
      if (wantsBlob) return { base64: "", timecode, blob, ...size };
      return { base64: await dataTextOf(blob), timecode, ...size };
    };

    return {
      bounds,
      cancel() {
        canceled = true;
      },
      resize: (height) => resize(height ? height / bounds.height : (ownScale ?? 1)),
      async render() {
        try {
          assertFormatHolds(type, canvas);
          const data: EncodedImage[] = [];
          for (const frame of frames) {
            if (canceled) return { type: "canceled" };
            await scene.step(secondsOf(frame));
            await scene.drawSharp(options.strictMedia ?? false);
            fillEdges(scene);
            data.push(await encode(frame));
          }
          return { type: "success", data };
        } catch (error) {
          return { type: "error", error: error instanceof Error ? error : new Error("Unknown error") };
        } finally {
          scene.dispose();
        }
      },
    };
  } catch (error) {
    scene.dispose();
    throw error;
  }
}
