import { hasComponent, onComponent, parentOf } from "./entities";
import { services } from "./services";
import { setComponent } from "./set-component";
import type { EditorWorld } from "./world";

type Params = Record<string, unknown>;

/** What following a template's clip needs of the template runtime. */
export interface TemplateClips {
  /** Whether an entity is the live host of a template, and of which kind. */
  hostKind(world: EditorWorld, eid: number): "scene" | "layer" | null;
  /** Whether a template layer is all that its frame shows, so that both last equally long. */
  isOwnClip(world: EditorWorld, layer: number): boolean;
  /** The parameters that a host shows now, unsaved changes included. */
  readParams(world: EditorWorld, host: number): Promise<Params>;
  /** The duration among the unsaved changes of a template key. */
  liveDuration(key: string): number | undefined;
  /** How long one loop takes with these parameters. */
  loopSeconds(world: EditorWorld, host: number, params: Params): number;
  setLength(world: EditorWorld, host: number, seconds: number): void;
  /** Shows the parameters at once and saves them with the template. */
  persist(world: EditorWorld, host: number, params: Params): Promise<void>;
}

/** Frames per second in which templates count their clips. */
const TEMPLATE_CLIP_RATE = 30;
/** A clip that is being dragged changes many times a second; its template is saved once it rests. */
const SETTLE_MS = 300;

/** Makes the duration of a template follow its clip, when the clip is trimmed in the timeline. */
export function followTemplateTrims(world: EditorWorld): void {
  const { Deleted, Delay, Key, Trim, TrimDragOrigin } = world.components;
  const timers = new Map<number, ReturnType<typeof setTimeout>>();

  const clipFrames = (clip: number) => Math.max(1, Math.round(Trim.end[clip] - Trim.start[clip]));
  const inSeconds = (frames: number) => Math.round((frames / TEMPLATE_CLIP_RATE) * 100) / 100;
  const settle = (host: number, what: string, work: (clips: TemplateClips) => Promise<void>) => {
    clearTimeout(timers.get(host));
    const run = async () => {
      timers.delete(host);
      if (!services.templateClips || hasComponent(world, host, Deleted)) return;
      try {
        await work(services.templateClips);
      } catch (error) {
        console.error(`[velk] following the ${what} clip into Duration failed`, error);
      }
    };
    timers.set(host, setTimeout(run, SETTLE_MS));
  };
  const isClose = (a: unknown, b: number) => typeof a === "number" && Math.abs(a - b) < 0.005;
  const save = async (clips: TemplateClips, host: number, params: Params, duration: number) => {
    if (isClose(params.duration, duration)) return;
    const { __dockDrag, ...kept } = params;
    await clips.persist(world, host, { ...kept, duration });
  };

  function followLayer(layer: number, clips: TemplateClips): void {
    if (hasComponent(world, layer, Deleted) || !clips.isOwnClip(world, layer)) return;
    const frames = clipFrames(layer);
    const frame = parentOf(world, layer);
    const end = Math.max(0, Math.round(Delay[layer] ?? 0)) + frames;
    if (frame !== null && (Trim.start[frame] !== 0 || Trim.end[frame] !== end)) {
      setComponent(world, frame, Trim, { start: 0, end }, false);
    }
    const seconds = inSeconds(frames);
    if (!Key[layer] || isClose(clips.liveDuration(Key[layer]), seconds)) return;
    settle(layer, "dock", async (clips) => save(clips, layer, await clips.readParams(world, layer), seconds));
  }

  function followFrame(frame: number, surface: number): void {
    if (hasComponent(world, frame, Deleted) || !Key[frame]) return;
    const seconds = inSeconds(clipFrames(surface));
    settle(frame, "frame", async (clips) => {
      const params = await clips.readParams(world, frame);
      // Some templates last as long as their content does, whatever the clip says.
      const loop = clips.loopSeconds(world, frame, { ...params, duration: seconds });
      if (Math.abs(loop - seconds) > 0.01) {
        clips.setLength(world, frame, clips.loopSeconds(world, frame, params));
      } else await save(clips, frame, params, seconds);
    });
  }

  onComponent(world, "set", Trim, (eid) => {
    const clips = services.templateClips;
    if (!clips || world.mode !== "realtime" || world.suspended.rows) return;
    const parent = parentOf(world, eid);
    const isDraggedSurface =
      hasComponent(world, eid, TrimDragOrigin) &&
      parent !== null &&
      clips.hostKind(world, parent) === "scene" &&
      services.drawingSurfaceOf(world, parent) === eid;
    if (isDraggedSurface) queueMicrotask(() => followFrame(parent, eid));
    else if (clips.hostKind(world, eid) === "layer" && services.drawingSurfaceOf(world, eid) === eid) {
      queueMicrotask(() => followLayer(eid, clips));
    }
  });
}
