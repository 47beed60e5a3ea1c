import { type AssetRecord, noteMediaFault } from "@document/sources";
import { clipRate } from "@document/world/animation";
import type { EditorWorld, FrameSpan } from "@document/world/core";
import type { TrimSegment } from "@document/world/templates";
import { AudioClipDecoder } from "../audio";
import { getEntityAudioBus } from "./audio-bus";
import { dropDecoder, heldDecoder, holdDecoder } from "./slots";

/** A film that is heard with what a surface draws: its stretches, in seconds of the surface's layer. */
export interface SurfaceSound {
  asset: AssetRecord;
  parts: readonly TrimSegment[];
}

/** What is to be scheduled of a clip, in frames of its root. */
export interface HeardFrames {
  from: number;
  to: number;
  /** The frames in which it plays. */
  span: FrameSpan;
}

/** Plays stretches of one film. They take turns, so that the next one is ready before the last one has ended. */
class SurfaceSoundDecoder {
  private readonly turns: readonly AudioClipDecoder[];
  readonly initialized: Promise<unknown>;

  constructor(
    readonly asset: AssetRecord,
    context: BaseAudioContext,
  ) {
    this.turns = [new AudioClipDecoder(asset), new AudioClipDecoder(asset)];
    for (const decoder of this.turns) decoder.prime(context);
    this.initialized = Promise.all(this.turns.map((decoder) => decoder.init()));
    this.initialized.catch((error) => noteMediaFault(asset, "Error initializing audio decoder", error));
  }

  get ready(): boolean {
    return this.turns.every(({ ready }) => ready);
  }

  /** Schedules what is heard in some frames. */
  playAhead(
    world: EditorWorld,
    { root, clip, speed, heard }: { root: number; clip: number; speed: number; heard: HeardFrames },
    parts: readonly TrimSegment[],
  ): Promise<unknown> {
    const { AudioPlayback, Computed } = world.components;
    const secondsOf = (frames: number | undefined) => (frames ?? 0) / world.frameRate;
    const now = secondsOf(heard.from);
    const ownRate = clipRate(world, clip);
    const played: Promise<void>[] = [];
    for (const [index, { at, in: first, out: last, rate = 1 }] of parts.entries()) {
      const pace = ownRate * rate;
      /** When the file's beginning would play. */
      const begin = secondsOf(Computed.delay[clip]) + (at - first / rate) / ownRate;
      const inFile = (seconds: number) => (seconds - begin) * pace;
      const trimStart = Math.max(first, inFile(secondsOf(heard.span.start)));
      const trimEnd = Math.min(last, inFile(secondsOf(heard.span.end)));
      const reach = inFile(secondsOf(heard.to));
      if (inFile(now) >= trimEnd || reach <= trimStart || played.length === this.turns.length) continue;
      const window = {
        relativeFrom: Math.max(trimStart, inFile(now)),
        relativeTo: reach,
        trimStart,
        trimEnd,
        playbackRate: pace * speed,
        currentTime: secondsOf(Computed.localTime[root]),
        relativeDelay:
          (AudioPlayback.contextOffsetInSeconds[root] ?? 0) +
          (begin - (AudioPlayback.timelineOffsetInSeconds[root] ?? 0)) / speed,
      };
      played.push(this.turns[index % 2]!.playTo(getEntityAudioBus(world, clip), window));
    }
    return Promise.all(played);
  }

  reset(): void {
    for (const decoder of this.turns) decoder.reset();
  }

  dispose(): void {
    for (const decoder of this.turns) decoder.dispose();
  }
}

/** The decoder of a surface's fill; null when nothing is heard with it. */
export function surfaceSoundDecoder(
  world: EditorWorld,
  fill: number,
  sound: SurfaceSound | null,
): SurfaceSoundDecoder | null {
  const held = heldDecoder<SurfaceSoundDecoder>(world, fill, "AudioDecoder");
  if (held && held.asset === sound?.asset) return held;
  dropDecoder(world, fill, "AudioDecoder");
  if (!sound) return null;
  const decoder = new SurfaceSoundDecoder(sound.asset, world.audio);
  holdDecoder(world, fill, "AudioDecoder", decoder);
  return decoder;
}

/** What is heard with the surfaces of a layer. */
export function surfaceSoundOf(world: EditorWorld, layer: number): SurfaceSound | null {
  const { Cache, SurfaceHost } = world.components;
  for (const fill of Cache.fills[layer] ?? []) {
    const sound = (SurfaceHost[fill] as { sound?(): SurfaceSound | null } | undefined)?.sound?.();
    if (sound) return sound;
  }
  return null;
}
