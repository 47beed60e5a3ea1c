import { isDraftPlaybackActive, updateDraftPlayback, velkPerfDraft, velkPerfEnabled } from "@document/loop";
import {
  advancePlaybackClock,
  getTransitionWindow,
  removeStrayTransitions,
  settleFrame,
  shownRootFrame,
  stepToSceneFps,
} from "@document/world/animation";
import {
  ancestorsOf,
  anyOf,
  ChildOf,
  type EditorWorld,
  hasComponent,
  noneOf,
  parentOf,
  queryEntities,
  rootOf,
} from "@document/world/core";
import { computeTemplateCameraTime } from "@document/world/templates/camera";
import { createSlots } from "@ground/basics";
import { mediaToMove } from "./still-media";

/** The media behind the layers, offered by whoever decodes them. */
export interface MediaSync {
  /** Brings the decoders of a layer and everything below it to the present times. */
  syncEntityMedia(world: EditorWorld, root: number, eid: number): void;
}
/** A layer's place in the audio graph. */
interface AudioNodeControl {
  sync(): void;
  mute(): void;
}

export const mediaSync = createSlots<{ sync: MediaSync | null }>("media", { sync: null });

/** Worlds whose clocks stand where the next frame shows them. */
const areAdvanced = new WeakSet<EditorWorld>();

/**
 * Moves the clocks on by one frame of the screen. An engine does that first: as long as none comes to another frame of
 * the film, there may be nothing else to do.
 */
export function advanceClocks(world: EditorWorld): void {
  areAdvanced.add(world);
  updateDraftPlayback(world);
  if (velkPerfEnabled()) velkPerfDraft(isDraftPlaybackActive(world));
  const { Playback, Deleted } = world.components;
  for (const clock of queryEntities(world, [Playback, noneOf(Deleted)])) advancePlaybackClock(world, clock);
  for (const program of world.running) program.advance();
}

/**
 * Playback's step of the frame: clocks, then every layer's local time and visibility, then its media.
 * Everything later in the frame reads `Computed.localTime` and `Computed.visibility` as written here.
 */
export function runTimeSystem(world: EditorWorld): void {
  if (!areAdvanced.has(world)) advanceClocks(world);
  areAdvanced.delete(world);
  const roots = rootLayers(world);
  for (const root of roots) updateLocalTimes(world, root, root);
  // Before the media: a film that comes in needs its first picture by now.
  showTransitions(world);
  const isMoving = mediaToMove(world);
  for (const root of roots) if (isMoving(root)) mediaSync.sync?.syncEntityMedia(world, root, root);
  syncAudioBuses(world);
}

/** Times and visibility alone, for renderers that drive the media themselves. */
export function refreshLocalTimes(world: EditorWorld): void {
  for (const root of rootLayers(world)) updateLocalTimes(world, root, root);
  showTransitions(world);
}

function rootLayers(world: EditorWorld): readonly number[] {
  const { Geometry, Group, AdjustmentLayer, Deleted } = world.components;
  return queryEntities(world, [anyOf(Geometry, Group, AdjustmentLayer), noneOf(Deleted, ChildOf("*"))]);
}

/** Whether no time passes for a layer: beside the scenes all of a group shows, as it did before it was grouped. */
export function restsBesideScenes(world: EditorWorld, eid: number): boolean {
  const root = rootOf(world, eid);
  return world.mode === "realtime" && !hasComponent(world, root, world.components.Scene);
}

/** Writes the local time and the visibility of a layer and everything below it, on the root's clock. */
export function updateLocalTimes(world: EditorWorld, root: number, eid: number): void {
  const rootFrame = stepToSceneFps(world, root, world.components.Computed.localTime[root] ?? 0);
  placeInTime(world, root, eid, rootFrame, restsBesideScenes(world, root));
}

function placeInTime(world: EditorWorld, root: number, eid: number, rootFrame: number, rests: boolean): void {
  const { Computed, Dragging, PlaybackRate, Cache, Deleted } = world.components;
  if (eid === root || hasComponent(world, eid, Dragging)) {
    Computed.visibility[eid] = 1;
  } else if (rests) {
    Computed.visibility[eid] = 1;
    Computed.localTime[eid] = 0;
  } else {
    const rate = hasComponent(world, eid, PlaybackRate) ? (PlaybackRate[eid] ?? 1) : 1;
    Computed.localTime[eid] = settleFrame((rootFrame - (Computed.delay[eid] ?? 0)) * rate);
    const start = Computed.start[eid] ?? 0;
    const end = Computed.end[eid] ?? 0;
    const rootEnd = Computed.end[root] ?? Computed.duration[root];
    // A clip that reaches the root's end still shows on that last frame, or stopping there would empty the scene.
    const visible = rootFrame >= start && (end === rootEnd ? rootFrame <= end : rootFrame < end);
    Computed.visibility[eid] = visible ? 1 : 0;
    const camera = computeTemplateCameraTime(world, eid, rootFrame);
    if (camera) {
      Computed.localTime[eid] = camera.localFrame;
      Computed.visibility[eid] = camera.visible ? 1 : 0;
    }
  }
  for (const list of [Cache.children[eid], Cache.masks[eid]])
    for (const child of list ?? [])
      if (!hasComponent(world, child, Deleted)) placeInTime(world, root, child, rootFrame, rests);
}

/** Two clips of a sequence overlap while one passes into the other. */
function showTransitions(world: EditorWorld): void {
  const { Transition, Sequential, Computed, Cache, Deleted } = world.components;
  // A step that is still open may put its clips back.
  if (!world.history.isTransacting) removeStrayTransitions(world, false);
  for (const clip of queryEntities(world, [Transition, noneOf(Deleted)])) {
    const parent = parentOf(world, clip);
    if (parent === null || !hasComponent(world, parent, Sequential)) continue;
    const next = Cache.children[parent]?.find(
      (sibling) =>
        Computed.start[sibling] === Computed.end[clip] &&
        sibling !== clip &&
        !hasComponent(world, sibling, Deleted),
    );
    if (next === undefined) continue;
    const { start, end } = getTransitionWindow(world, clip, next);
    const frame = shownRootFrame(world, clip);
    if (frame < start || frame >= end) continue;
    showBeyondCut(world, clip, frame);
    showBeyondCut(world, next, frame);
  }
}

/** What lies in a clip rests at its first or last frame while the clip itself doesn't play. */
function showBeyondCut(world: EditorWorld, clip: number, frame: number): void {
  const { Computed, Cache } = world.components;
  const [start, end] = [Computed.start[clip] ?? 0, Computed.end[clip] ?? 0];
  if (Cache.children[clip]?.length && (frame < start || frame >= end)) {
    const root = rootOf(world, clip);
    placeInTime(world, root, clip, frame < start ? start : end - 1, restsBesideScenes(world, clip));
  }
  Computed.visibility[clip] = 1;
}

/**
 * Gains follow the volumes. While something is soloed, only its chain from the root down is heard, and what lies in
 * it when it makes no sound itself, as a group.
 */
function syncAudioBuses(world: EditorWorld): void {
  const { AudioBus, AudioDecoder, Cache, Soloed, Deleted } = world.components;
  const sounding = queryEntities(world, [AudioBus, noneOf(Deleted)]);
  const audible = new Set<number>();
  const openSolos = new Set<number>();
  for (const eid of sounding) {
    (AudioBus[eid] as AudioNodeControl).sync();
    if (!hasComponent(world, eid, Soloed)) continue;
    for (const link of [eid, ...ancestorsOf(world, eid)]) audible.add(link);
    const sources = [eid, ...(Cache.fills[eid] ?? [])];
    if (!sources.some((source) => hasComponent(world, source, AudioDecoder))) openSolos.add(eid);
  }
  if (audible.size === 0) return;
  for (const eid of sounding) {
    if (audible.has(eid) || ancestorsOf(world, eid).some((above) => openSolos.has(above))) continue;
    (AudioBus[eid] as AudioNodeControl).mute();
  }
}
