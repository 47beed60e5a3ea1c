import { type AssetRecord, clipSourceFrame } from "@document/sources";
import { playedSpan } from "@document/time";
import { clipRate, isRecordingCamera, playedFrames, workAreaOf } from "@document/world/animation";
import {
  ChildOf,
  type EditorWorld,
  hasComponent,
  isLayer,
  noneOf,
  PaintKind,
  parentOf,
  perWorld,
  queryEntities,
} from "@document/world/core";
import { createSlots } from "@ground/basics";
import { getAudioDecoder, loadAssetPeaks } from "../audio";
import { getEntityAudioBus } from "./audio-bus";
import { getCaptionDecoder } from "./caption";
import { getImageDecoder, hasRoomForPicture } from "./image";
import { getSequenceDecoder } from "./sequence";
import { assetOf, type DecoderSlot, dropDecoder, heldDecoder } from "./slots";
import { type HeardFrames, type SurfaceSound, surfaceSoundDecoder } from "./surface-sound";
import { ensureVideoDecoder } from "./video";

/** Frames around a clip in which its decoders are kept ready. */
const NEAR_FRAMES = 15;
/** Before a loop starts over, the first picture after the jump is made ready. */
const LOOP_PREROLL_FRAMES = 60;
/** What begins within this time has its models and pictures loaded: on a slow machine they take seconds. */
const LOAD_AHEAD_SECONDS = 20;
/** Of many photos, a film waits for those that begin within this time. */
const WAIT_AHEAD_SECONDS = 2;
/** Frames of sound that are scheduled ahead. */
const AUDIO_AHEAD_FRAMES = 15;

/** From one picture of a film to the next. */
const filmStep = ({ frameRate, timestamp }: EditorWorld): number => (timestamp.delta * frameRate) / 1000;

/** How far the playhead comes until the scheduled sound ends. A film has to have it until its next picture at least. */
const audioAheadFrames = (world: EditorWorld, root: number): number =>
  world.mode === "realtime"
    ? AUDIO_AHEAD_FRAMES * speedOf(world, root)
    : Math.max(AUDIO_AHEAD_FRAMES, 2 * filmStep(world));

const MAX_DRIFT_SECONDS = 0.03;

interface Host {
  whenReady?(seconds?: number): Promise<unknown> | null | undefined;
  seek?(): Promise<unknown> | null;
  hasPictures?(): boolean;
  loadAhead?(): void;
  sound?(): SurfaceSound | null;
}

/** Notes work under way for offline renderers, which wait for it; the editor goes on without. */
function pend(world: EditorWorld, work: Promise<unknown> | null | undefined): void {
  if (work) world.promises?.push(work);
}

/** Fills that are shown, in drawing order. */
function liveFills(world: EditorWorld, eid: number): readonly number[] {
  const { Paint, Deleted, Hidden } = world.components;
  return queryEntities(world, [Paint, noneOf(Deleted, Hidden), ChildOf(eid)]);
}

/** Whether the clip is shown, or in the editor will be in a moment. */
function isDue(world: EditorWorld, root: number, clip: number): boolean {
  const { Computed } = world.components;
  if (Computed.visibility[clip] === 1) return true;
  if (world.mode !== "realtime") return false;
  const frame = Computed.localTime[root] ?? 0;
  return (
    frame >= (Computed.start[clip] ?? 0) - NEAR_FRAMES && frame < (Computed.end[clip] ?? 0) + NEAR_FRAMES
  );
}

/** The frame from which a scene or its loop starts over: its last one when it plays backwards. */
function firstPlayedFrame(world: EditorWorld, root: number): number {
  const { start, end } = workAreaOf(world, root) ?? playedFrames(world, root);
  return speedOf(world, root) < 0 ? Math.max(start, end - 1) : start;
}

/** Whether it is about to do so. A scene that rests does once it is played. */
function isStartingOver(world: EditorWorld, root: number): boolean {
  const { Computed, Playback } = world.components;
  if (world.mode !== "realtime" || (Playback.playing[root] === 1 && Playback.loop[root] !== 1)) return false;
  const { start, end } = workAreaOf(world, root) ?? playedFrames(world, root);
  const frame = Computed.localTime[root] ?? 0;
  return end > start && (speedOf(world, root) < 0 ? frame - start : end - frame) <= LOOP_PREROLL_FRAMES;
}

function isAtFrame(world: EditorWorld, clip: number, frame: number): boolean {
  const { start, end } = world.components.Computed;
  return (start[clip] ?? 0) <= frame && frame < (end[clip] ?? 0);
}

/** Whether the editor's playhead may soon come to the clip. */
function isComing(world: EditorWorld, root: number, clip: number): boolean {
  if (world.mode !== "realtime") return false;
  const { Computed } = world.components;
  const frame = Computed.localTime[root] ?? 0;
  const isBackwards = speedOf(world, root) < 0;
  const comesIn = isBackwards ? frame - (Computed.end[clip] ?? 0) : (Computed.start[clip] ?? 0) - frame;
  if (comesIn > 0 && comesIn < LOAD_AHEAD_SECONDS * world.frameRate) return true;
  return isBackwards && isAtFrame(world, clip, firstPlayedFrame(world, root));
}

/** Whether the playhead is far from a clip. What a scene or its loop begins with is never far: it may start over. */
function isFar(world: EditorWorld, root: number, clip: number): boolean {
  const { Computed } = world.components;
  if (Computed.visibility[clip] === 1) return false;
  const frame = Computed.localTime[root] ?? 0;
  const reach = LOAD_AHEAD_SECONDS * world.frameRate;
  // A film doesn't go back.
  const reachBack = world.mode === "realtime" ? reach : 0;
  if (frame >= (Computed.start[clip] ?? 0) - reach && frame < (Computed.end[clip] ?? 0) + reachBack)
    return false;
  return !isAtFrame(world, clip, firstPlayedFrame(world, root));
}

/** Whether a film comes to the clip in a moment. */
function isNext(world: EditorWorld, root: number, clip: number): boolean {
  const { localTime, start } = world.components.Computed;
  const startsIn = (start[clip] ?? 0) - (localTime[root] ?? 0);
  return (
    world.mode !== "realtime" &&
    !world.velkStill &&
    startsIn > 0 &&
    startsIn <= WAIT_AHEAD_SECONDS * world.frameRate
  );
}

/** Whether a film or sound can be opened later: a long timeline has thousands. */
function canWait(world: EditorWorld, root: number, clip: number, source: number, slot: DecoderSlot): boolean {
  return world.mode === "realtime" && !heldDecoder(world, source, slot) && isFar(world, root, clip);
}

/** Brings the media of an entity and all within it to the playhead. Runs in every frame and waits for nothing. */
export function syncEntityMedia(world: EditorWorld, root: number, eid: number): void {
  if (eid === root) alignSound(world, root);
  const { Hidden, Culled, Caption, Audio, Computed, Paint, HtmlHost, SurfaceHost, Deleted } =
    world.components;
  const hidden = hasComponent(world, eid, Hidden) || hasComponent(world, eid, Culled);
  const active = !hidden && world.mode !== "offline-audio";
  let videoFill: number | null = null;
  if (!hidden) {
    for (const fill of liveFills(world, eid)) {
      const kind = Paint[fill];
      if (kind === PaintKind.VIDEO) videoFill = fill;
      if (kind === PaintKind.SURFACE) syncSurfaceSound(world, root, eid, fill);
      if (!active) continue;
      if (kind === PaintKind.VIDEO) syncVideoFill(world, root, eid, fill);
      else if (kind === PaintKind.SEQUENCE) syncSequenceFill(world, root, eid, fill);
      else if (kind === PaintKind.IMAGE) syncImageFill(world, root, eid, fill);
      else if (kind === PaintKind.SURFACE) {
        if (isDue(world, root, eid)) pend(world, (SurfaceHost[fill] as Host | undefined)?.seek?.());
        else if (isComing(world, root, eid)) (SurfaceHost[fill] as Host | undefined)?.loadAhead?.();
      } else if (kind === PaintKind.HTML) {
        if (world.mode !== "realtime" && Computed.visibility[eid] === 1) {
          pend(
            world,
            (HtmlHost[fill] as Host | undefined)?.whenReady?.(Computed.localTimeInSeconds[root] ?? 0),
          );
        }
      } else if (kind === PaintKind.WAVEFORM) {
        const asset = assetOf(world, fill);
        if (asset) pend(world, loadAssetPeaks(asset));
      }
    }
  }
  if (active) {
    if (isDue(world, root, eid)) pend(world, shaderReadiness.collectEffectReadiness(world, eid));
    if (hasComponent(world, eid, Caption)) {
      const seconds = (Computed.localTime[eid] ?? 0) / world.frameRate;
      const captions = getCaptionDecoder(world, eid);
      captions?.seekTo(world, eid, seconds);
      if (captions && !captions.ready) {
        pend(
          world,
          captions.initialized.then(() => captions.seekTo(world, eid, seconds)),
        );
      }
    }
  }
  if (videoFill !== null || hasComponent(world, eid, Audio)) {
    syncEntityAudio(world, root, eid, videoFill);
  }
  for (const child of queryEntities(world, [noneOf(Deleted, Hidden), ChildOf(eid)])) {
    if (isLayer(world, child)) syncEntityMedia(world, root, child);
  }
}

/** Where a clip's footage is at the playhead. */
function footageFrame(world: EditorWorld, clip: number): number {
  const { Computed } = world.components;
  // Beside the scenes a clip is its own clock, which runs when it played in the scene that it was taken from.
  const late = parentOf(world, clip) === null ? (Computed.delay[clip] ?? 0) : 0;
  return clipSourceFrame(world, clip, (Computed.localTime[clip] ?? 0) - late);
}

export function syncVideoFill(world: EditorWorld, root: number, clip: number, fill: number): void {
  if (isFar(world, root, clip)) {
    // A film may have thousands of clips: each is open only for its time. Those that it begins with stay, as a scene that
    // is shown within another starts over.
    if (world.mode !== "realtime") dropDecoder(world, fill, "VideoDecoder");
    if (!heldDecoder(world, fill, "VideoDecoder")) return;
  }
  const decoder = ensureVideoDecoder(world, fill);
  if (!decoder) return;
  const { Computed } = world.components;
  const first = firstPlayedFrame(world, root);
  if (Computed.visibility[clip] !== 1 && isStartingOver(world, root) && isAtFrame(world, clip, first)) {
    const frame = (first - (Computed.delay[clip] ?? 0)) * clipRate(world, clip);
    pend(world, decoder.seekTo(clipSourceFrame(world, clip, frame), world.frameRate) ?? null);
  } else if (isDue(world, root, clip)) {
    pend(world, decoder.seekTo(footageFrame(world, clip), world.frameRate) ?? null);
  } else if (isNext(world, root, clip)) {
    // Up to its first frame, all since the last key frame have to be decoded.
    void decoder.seekTo(footageFrame(world, clip), world.frameRate);
  }
}

export function syncSequenceFill(world: EditorWorld, root: number, clip: number, fill: number): void {
  const decoder = getSequenceDecoder(world, fill, world.mode === "realtime");
  if (!decoder || !isDue(world, root, clip)) return;
  const frame = footageFrame(world, clip);
  pend(world, decoder.seekTo(frame, world.frameRate));
}

/**
 * The root's frames in which a clip is to be scheduled now; null while it is silent. Begun with its picture, a sound would
 * leave a hole at every cut: the editor schedules it ahead. A film's sound is mixed up to its present frame and no further,
 * so there it may have begun since the one before.
 */
function heardNow(world: EditorWorld, root: number, clip: number): HeardFrames | null {
  const { Computed, Playback } = world.components;
  if (Playback.playing[root] !== 1 || speedOf(world, root) < 0) return null;
  const isFilm = world.mode !== "realtime";
  const frame = Computed.localTime[root] ?? 0;
  const since = isFilm ? frame - filmStep(world) : frame;
  const span = playedSpan(world, root, clip);
  if (span.end <= since || span.start > (isFilm ? frame : frame + AUDIO_AHEAD_FRAMES)) return null;
  // That of a recording rests while the recording does.
  if (isRecordingCamera(world, clip) && Computed.visibility[clip] !== 1) return null;
  return { from: Math.max(span.start, since), to: frame + audioAheadFrames(world, root), span };
}

function syncSurfaceSound(world: EditorWorld, root: number, clip: number, fill: number): void {
  if (hasComponent(world, clip, world.components.Muted)) return;
  const sound = (world.components.SurfaceHost[fill] as Host | undefined)?.sound?.() ?? null;
  const decoder = surfaceSoundDecoder(world, fill, sound);
  if (!sound || !decoder) return;
  const heard = decoder.ready ? heardNow(world, root, clip) : null;
  if (!decoder.ready) pendSound(world, decoder, decoder.initialized);
  else if (!heard) decoder.reset();
  else {
    const speed = speedOf(world, root);
    pendSound(world, decoder, decoder.playAhead(world, { root, clip, speed, heard }, sound.parts));
  }
}

export function syncEntityAudio(
  world: EditorWorld,
  root: number,
  clip: number,
  videoFill: number | null,
): void {
  const { Muted, Computed, AudioPlayback } = world.components;
  if (hasComponent(world, clip, Muted)) return;
  const source = videoFill ?? clip;
  if (canWait(world, root, clip, source, "AudioDecoder")) return;
  const record = getAudioDecoder(world, source);
  if (!record) return;
  const { decoder, initPromise } = record;
  if (!decoder.ready) {
    pendSound(world, decoder, initPromise);
    return;
  }
  const heard = heardNow(world, root, clip);
  if (!heard) {
    decoder.reset();
    return;
  }
  const fps = world.frameRate;
  const speed = speedOf(world, root);
  const delay = Computed.delay[clip] ?? 0;
  const rate = clipRate(world, clip);
  /** Seconds of the file. */
  const inFile = (frame: number) => ((frame - delay) * rate) / fps;
  const from = inFile(heard.from);
  const played = decoder.playTo(getEntityAudioBus(world, clip), {
    relativeFrom: from,
    // A slowed sound comes late out of its stretching.
    relativeTo: Math.max(inFile(heard.to), from + (heard.to - heard.from) / fps),
    trimStart: inFile(heard.span.start),
    trimEnd: inFile(heard.span.end),
    playbackRate: rate * speed,
    currentTime: (Computed.localTime[root] ?? 0) / fps,
    relativeDelay:
      (AudioPlayback.contextOffsetInSeconds[root] ?? 0) +
      (delay / fps - (AudioPlayback.timelineOffsetInSeconds[root] ?? 0)) / speed,
  });
  pendSound(world, decoder, played);
}

/** A film without a sound that it should have is none: it fails, and says which file is to blame. */
function pendSound(
  world: EditorWorld,
  { asset }: { asset: AssetRecord },
  work: Promise<unknown> | null,
): void {
  if (!world.promises) return;
  const named = work?.catch((cause) => {
    const name = asset.name || "a file";
    throw new Error(`The sound of “${name}” can’t be read. Replace it or mute its layer, and export again.`, {
      cause,
    });
  });
  pend(world, named);
}

const drifts = perWorld(() => new Map<number, number>());

/**
 * Sound runs on the audio context's clock, pictures on the screen's. When a stall or a slow machine has taken them
 * apart, the sound starts again where the picture is.
 */
function alignSound(world: EditorWorld, root: number): void {
  const { AudioPlayback, Computed, Playback } = world.components;
  if (world.mode !== "realtime" || Playback.playing[root] !== 1 || world.audio.state !== "running") return;
  const drifting = drifts(world);
  // What the frame shows belongs to the moment it was begun for, not to when its turn came.
  const now = world.audio.currentTime - (performance.now() - world.timestamp.now) / 1000;
  const seconds = Computed.localTimeInSeconds[root] ?? 0;
  const shown = (seconds - (AudioPlayback.timelineOffsetInSeconds[root] ?? 0)) / speedOf(world, root);
  const drift = now - (AudioPlayback.contextOffsetInSeconds[root] ?? 0) - shown;
  // Both clocks move in steps of their own: only what lasts counts.
  const smoothed = (drifting.get(root) ?? 0) * 0.9 + drift * 0.1;
  drifting.set(root, smoothed);
  if (Math.abs(smoothed) < MAX_DRIFT_SECONDS) return;
  AudioPlayback.contextOffsetInSeconds[root] = now;
  AudioPlayback.timelineOffsetInSeconds[root] = seconds;
  drifting.set(root, 0);
}

const speedOf = (world: EditorWorld, root: number): number =>
  (world.mode === "realtime" && world.components.Playback.speed[root]) || 1;

/** Silences an entity and the sounding layers within it; they start again with the next frame that plays. */
export function resetAudioDecoders(world: EditorWorld, eid: number): void {
  const { AudioDecoder, Deleted } = world.components;
  heldDecoder<{ reset(): void }>(world, eid, "AudioDecoder")?.reset();
  for (const child of queryEntities(world, [noneOf(Deleted), ChildOf(eid)])) {
    if (hasComponent(world, child, AudioDecoder) || isLayer(world, child)) resetAudioDecoders(world, child);
  }
}

/** For whoever draws effects and shader fills: fulfils once a layer's can be drawn, null when they can already. */
export const shaderReadiness = createSlots<{
  collectEffectReadiness: (world: EditorWorld, layer: number) => Promise<unknown> | null;
}>("shader readiness", { collectEffectReadiness: () => null });

/** Photos take some 50 MB each: of many, those far from the playhead make room for others. */
function syncImageFill(world: EditorWorld, root: number, clip: number, fill: number): void {
  const { Computed, Selected } = world.components;
  const startsIn = (Computed.start[clip] ?? 0) - (Computed.localTime[root] ?? 0);
  // While another clip passes into it, it is seen long before it starts.
  const isSeen = Computed.visibility[clip] === 1;
  if (isSeen || hasRoomForPicture(world, fill)) pendImage(world, fill);
  else if (isFar(world, root, clip)) {
    // Panels show what effects and animations would make of a selected layer.
    if (!hasComponent(world, clip, Selected)) dropDecoder(world, fill, "ImageDecoder");
  }
  // A film goes on while the next ones are decoded.
  else if (startsIn > WAIT_AHEAD_SECONDS * world.frameRate) getImageDecoder(world, fill);
  else pendImage(world, fill);
}

function pendImage(world: EditorWorld, fill: number) {
  const image = getImageDecoder(world, fill);
  if (image && !image.decoder.ready && !image.decoder.failed) {
    pend(world, image.initPromise ?? image.decoder.init());
  }
}

/** Every shown fill below the roots, with the layer that has it. */
function* shownFills(world: EditorWorld, roots: readonly number[]): Generator<[number, number]> {
  const { Deleted, Hidden } = world.components;
  for (const eid of roots) {
    if (hasComponent(world, eid, Hidden)) continue;
    for (const fill of liveFills(world, eid)) yield [eid, fill];
    const children = queryEntities(world, [noneOf(Deleted, Hidden), ChildOf(eid)]);
    yield* shownFills(
      world,
      children.filter((child) => isLayer(world, child)),
    );
  }
}

/** The names of pictures that can't be drawn yet, or not at all. */
export function listPendingImageDecodes(world: EditorWorld, roots: readonly number[]): string[] {
  const { Paint, AssetId, Computed } = world.components;
  const pending: string[] = [];
  for (const [eid, fill] of shownFills(world, roots)) {
    if (Computed.visibility[eid] !== 1) continue;
    const decoder = Paint[fill] === PaintKind.IMAGE ? getImageDecoder(world, fill)?.decoder : null;
    if (!decoder || decoder.ready) continue;
    const name = world.assets.get(AssetId[fill]!)?.name ?? AssetId[fill] ?? "?";
    pending.push(decoder.failed ? `${name} (failed)` : name);
  }
  return pending;
}

export function countVideosWithoutFrame(world: EditorWorld, roots: readonly number[]): number {
  const { Paint, Computed } = world.components;
  let count = 0;
  for (const [eid, fill] of shownFills(world, roots)) {
    if (Paint[fill] !== PaintKind.VIDEO || Computed.visibility[eid] !== 1) continue;
    const decoder = ensureVideoDecoder(world, fill);
    if (decoder && !decoder.errored && !decoder.toBitmap()) count += 1;
  }
  return count;
}

/**
 * Opens pictures and brings films in templates to the playhead, also outside the view, where both rest. Tells
 * whether all are there.
 */
export function bringShownMedia(world: EditorWorld, roots: readonly number[]): boolean {
  const { Paint, Computed, SurfaceHost } = world.components;
  let areThere = true;
  for (const [eid, fill] of shownFills(world, roots)) {
    if (Computed.visibility[eid] !== 1) continue;
    if (Paint[fill] === PaintKind.IMAGE) {
      const image = getImageDecoder(world, fill)?.decoder;
      if (image && !image.ready && !image.failed) areThere = false;
    }
    if (Paint[fill] !== PaintKind.SURFACE) continue;
    const host = SurfaceHost[fill] as Host | undefined;
    host?.seek?.();
    if (host?.hasPictures?.() === false) areThere = false;
  }
  return areThere;
}
