import { coveredBox, isSceneStatic, OfflineScene } from "@canvas/offline";
import { registerFramePicture, unregisterFramePicture } from "@document/live";
import { draftStep, quantizeFrame, sourceParity } from "@document/loop";
import { assetsRevision, mediaRevision } from "@document/sources";
import { playedFrames, settleFrame } from "@document/world/animation";
import { type EditorWorld, notePictureChange } from "@document/world/core";
import { positiveModulo } from "@ground/basics";
import { noteDetailed } from "../draw/slot-pictures";
import { type FrameSource, readFrame, watchFrames } from "./shown-frames";
import type { SlotMedia } from "./slot-media";

const LONGEST_SIDE = 2048;

/** Pixels to a unit of a frame. In films small frames are drawn larger than they are: their slot may be, too. */
function scaleOf({ mode }: EditorWorld, width: number, height: number, pixels: number): number {
  const area = width * height;
  const finest = Math.max(
    1,
    Math.min(LONGEST_SIDE / Math.max(width, height), LONGEST_SIDE / Math.sqrt(area)),
  );
  if (mode !== "realtime") return finest;
  // In steps, so that zooming doesn't draw it anew all the time.
  return Math.min(finest, 2 ** (Math.ceil(Math.log2(Math.sqrt(pixels / area)) * 2) / 2));
}

/** The frame of a loop that shows at a time. Films may have more of them than the canvas, and less. */
function loopFrameIndex(seconds: number, length: number, { frameRate, mode }: EditorWorld): number {
  const frame = seconds * frameRate;
  // One that never changes has a single frame.
  const shown = mode === "realtime" || length === 1 ? Math.floor(frame + 1e-3) : settleFrame(frame);
  return positiveModulo(shown, length);
}

/** The keys of the frames that a world is shown in: shown within itself, a frame would never come to an end. */
const showing = new WeakMap<EditorWorld, readonly string[]>();

/** A frame in a world of its own, where it is stepped to any time while it keeps its own on the canvas. */
async function openView(world: EditorWorld, key: string, { entity }: FrameSource) {
  const canvas = new OffscreenCanvas(1, 1);
  const scene = await OfflineScene.open(world, {
    entity,
    mode: "offline-video",
    silent: true,
    isDraft: world.mode === "realtime" || world.isDraft,
    audio: new OfflineAudioContext(2, 1, 48_000),
    canvas,
  });
  showing.set(scene.world, [...(showing.get(world) ?? []), key]);
  const box = (await coveredBox(scene, [0])) ?? { x: 0, y: 0, width: 1, height: 1 };
  const { start, end } = playedFrames(scene.world, scene.root);
  const first = Math.max(0, Math.round(start));
  // One that never changes is drawn once, however long it is shown.
  const length = isSceneStatic(scene.world, scene.root) ? 1 : Math.max(1, Math.round(end) - first);
  let shown = { frame: Number.NaN, scale: 0 };
  registerFramePicture(canvas);
  noteDetailed(canvas);
  return {
    canvas,
    /** Whether it has to be opened anew. */
    get isLost() {
      return scene.hasLostPictures;
    },
    /** Answers false when it showed that already. */
    async show(seconds: number, pixels: number): Promise<boolean> {
      const exact = first + loopFrameIndex(seconds, length, world);
      // While playback stutters it changes half as often, and not all frames change at once.
      const frame = Math.max(0, quantizeFrame(exact, draftStep(world), sourceParity(key)));
      const scale = scaleOf(world, box.width, box.height, pixels);
      if (shown.frame === frame && shown.scale === scale) return false;
      // Photos wait until they are fine enough for it.
      scene.frame(box.x, box.y, scale);
      await scene.step(frame / world.frameRate);
      if (shown.scale !== scale) {
        canvas.width = Math.max(1, Math.round(box.width * scale));
        canvas.height = Math.max(1, Math.round(box.height * scale));
      }
      await scene.drawSharp(false);
      shown = { frame, scale };
      return true;
    },
    dispose() {
      unregisterFramePicture(canvas);
      scene.dispose();
    },
  };
}

/** While a frame is edited, the slots that show it follow this often, but take no more than a share of the time. */
const REFRESH_MS = 150;
const REFRESH_SHARE = 0.2;

/** Shows another frame in a slot, at the slot's time. */
export function createFrameMirrorSampler(world: EditorWorld, key: string): SlotMedia {
  let view: Awaited<ReturnType<typeof openView>> | null = null;
  /** Null while there is no such frame. */
  let content: string | null | undefined;
  let isStale = true;
  let isClosed = false;
  let isAtWork = false;
  let work = Promise.resolve();
  let [seconds, pixels] = [0, 1];
  let timer: ReturnType<typeof setTimeout> | undefined;
  let unwatch = () => {};
  let renewal = { at: 0, took: 0 };
  let version = 0;
  /** Files come and change without any edit. */
  const filesNow = () => assetsRevision(world) + mediaRevision(world);
  let files = filesNow();
  const noteDrawn = () => {
    version++;
    notePictureChange();
  };

  const changed = () => {
    const rested = performance.now() - renewal.at;
    timer ??= setTimeout(
      () => {
        timer = undefined;
        isStale = true;
        void update();
      },
      Math.max(REFRESH_MS, renewal.took / REFRESH_SHARE - rested),
    );
  };

  /** Copies the frame anew when it looks different now. What was shown stays until the copy can be. */
  async function renew(): Promise<void> {
    isStale = false;
    const source = showing.get(world)?.includes(key) ? null : readFrame(world, key);
    const isSame = !view?.isLost && content === (source?.content ?? null);
    if (isSame) return;
    content = source?.content ?? null;
    unwatch();
    unwatch = watchFrames(world, source?.keys ?? [key], changed);
    const next = source && (await openView(world, key, source));
    try {
      await next?.show(seconds, pixels);
    } catch (error) {
      next?.dispose();
      throw error;
    }
    view?.dispose();
    view = next;
    noteDrawn();
  }

  async function bringUpToDate(): Promise<void> {
    try {
      while (!isClosed) {
        if (isStale || view?.isLost) {
          const from = performance.now();
          await renew();
          const at = performance.now();
          renewal = { at, took: at - from };
        } else if (await view?.show(seconds, pixels)) noteDrawn();
        else break;
      }
    } catch (error) {
      if (world.mode !== "realtime") throw error;
      console.error("[velk] a frame can't be shown in a template", error);
    } finally {
      isAtWork = false;
      if (isClosed) view?.dispose();
    }
  }

  function update(): Promise<void> {
    if (isAtWork || isClosed) return work;
    isAtWork = true;
    work = bringUpToDate();
    return work;
  }

  return {
    seek(to) {
      seconds = to;
      const now = filesNow();
      if (now !== files) changed();
      files = now;
      const done = update();
      return world.mode === "realtime" ? null : done;
    },
    picture(wanted) {
      pixels = wanted;
      return view?.canvas ?? null;
    },
    get version() {
      return version;
    },
    close() {
      isClosed = true;
      clearTimeout(timer);
      unwatch();
      if (!isAtWork) view?.dispose();
    },
  };
}
