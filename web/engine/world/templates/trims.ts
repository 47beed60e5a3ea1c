import { hasComponent, onComponent, parentOf } from "../core/entities";
import { setComponent } from "../core/set-component";
import type { EditorWorld } from "../core/world";
import { templates } from "./services";

/** Frames per second in which templates count their templates. */
const TEMPLATE_CLIP_RATE = 30;
/** A clip that is being dragged changes many times a second; its template is saved once it rests. */
const SETTLE_MS = 300;

/** Makes the duration of a template follow its clip, when the clip is trimmed in the timeline. */
export function followTemplateTrims(world: EditorWorld): void {
  const { Deleted, Delay, Key, Trim, TrimDragOrigin } = world.components;
  const timers = new Map<number, ReturnType<typeof setTimeout>>();
  /** The layers whose clips are being dragged and that templates draw into, by their frames. */
  const dragged = new Map<number, number>();

  const clipFrames = (clip: number) => Math.max(1, Math.round(Trim.end[clip] - Trim.start[clip]));
  const inSeconds = (frames: number) => Math.round((frames / TEMPLATE_CLIP_RATE) * 100) / 100;
  const settle = (host: number, work: () => Promise<void>) => {
    clearTimeout(timers.get(host));
    const run = async () => {
      timers.delete(host);
      if (hasComponent(world, host, Deleted)) return;
      try {
        await work();
      } catch (error) {
        console.error("[velk] following the dock clip into Duration failed", error);
      }
    };
    timers.set(host, setTimeout(run, SETTLE_MS));
  };
  const isClose = (a: unknown, b: number) => typeof a === "number" && Math.abs(a - b) < 0.005;
  const save = async (host: number, params: Record<string, unknown>, duration: number) => {
    if (isClose(params.duration, duration)) return;
    const { __dockDrag, ...kept } = params;
    await templates.persist(world, host, { ...kept, duration });
  };

  function followLayer(layer: number): void {
    if (hasComponent(world, layer, Deleted) || !templates.isOwnClip(world, layer)) return;
    const frames = clipFrames(layer);
    const frame = parentOf(world, layer);
    const end = Math.max(0, Math.round(Delay[layer] ?? 0)) + frames;
    if (frame !== null && (Trim.start[frame] !== 0 || Trim.end[frame] !== end)) {
      setComponent(world, frame, Trim, { start: 0, end }, false);
    }
    const seconds = inSeconds(frames);
    if (!Key[layer] || isClose(templates.liveDuration(Key[layer]), seconds)) return;
    settle(layer, async () => save(layer, await templates.readParams(world, layer), seconds));
  }

  // One undo brings back the clip and the duration that followed it.
  world.history.velkOnStepEnd(() => {
    const frames = [...dragged];
    dragged.clear();
    for (const [frame, surface] of frames) {
      if (hasComponent(world, frame, Deleted) || !Key[frame]) continue;
      templates.setDuration(world, frame, inSeconds(clipFrames(surface)));
    }
  });
  world.history.velkOnRollback(
    () => {},
    () => dragged.clear(),
  );

  onComponent(world, "set", Trim, (eid) => {
    if (world.mode !== "realtime" || world.suspended.rows) return;
    const parent = parentOf(world, eid);
    const isDraggedSurface =
      hasComponent(world, eid, TrimDragOrigin) &&
      parent !== null &&
      templates.hostKind(world, parent) === "scene" &&
      templates.drawingSurfaceOf(world, parent) === eid;
    if (isDraggedSurface) dragged.set(parent, eid);
    else if (templates.hostKind(world, eid) === "layer" && templates.drawingSurfaceOf(world, eid) === eid) {
      queueMicrotask(() => followLayer(eid));
    }
  });
}
