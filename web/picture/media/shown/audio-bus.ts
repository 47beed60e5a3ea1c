import { attachComponent, type EditorWorld, hasComponent, parentOf } from "@document/world/core";

/** The sound of one entity and all within it: a gain that feeds the parent's. */
export class EntityAudioNode {
  readonly gain: GainNode;
  input: AudioNode;
  private destination: AudioNode | null = null;
  private shownGain = 1;
  /** When a film first asked for its volume, in seconds of the sound. */
  private firstFrame: number | undefined;

  constructor(
    readonly context: BaseAudioContext,
    readonly eid: number,
    readonly world: EditorWorld,
  ) {
    this.gain = context.createGain();
    this.input = this.gain;
  }

  getGain(): GainNode {
    return this.gain;
  }

  /** The gain factor for the entity's volume, which counts in decibels. */
  getVolume(): number {
    const { Computed, Muted } = this.world.components;
    const decibels = Computed.volume[this.eid] ?? 0;
    if (hasComponent(this.world, this.eid, Muted) || decibels === Number.NEGATIVE_INFINITY) return 0;
    return 10 ** (decibels / 20);
  }

  sync(): void {
    this.setGain(this.getVolume());
  }

  mute(): void {
    this.setGain(0);
  }

  private setGain(value: number): void {
    const { gain } = this.gain;
    if (this.world.mode === "realtime") gain.value = value;
    else {
      // A film's sound is rendered later than its frames, so each volume says from when on it counts. That of the first
      // frame always did: a clip may have begun since the one before.
      const now = soundTime(this.world, this.eid);
      this.firstFrame ??= now;
      if (value !== this.shownGain) gain.setValueAtTime(value, now === this.firstFrame ? 0 : now);
    }
    this.shownGain = value;
  }

  /** Leads to another node than before. Meters that listen stay. */
  connect(destination: AudioNode): void {
    if (this.destination === destination) return;
    if (this.destination) this.gain.disconnect(this.destination);
    this.gain.connect(destination);
    this.destination = destination;
  }

  disconnect(): void {
    try {
      this.gain.disconnect();
    } catch {
      // It was not connected.
    }
    this.destination = null;
    this.input = this.gain;
  }
}

/** Where the present frame stands in the world's sound, in seconds. */
function soundTime(world: EditorWorld, eid: number): number {
  const { AudioPlayback, Computed } = world.components;
  const [root] = rootToEntityChain(world, eid);
  const played =
    (Computed.localTimeInSeconds[root] ?? 0) - (AudioPlayback.timelineOffsetInSeconds[root] ?? 0);
  return Math.max(0, played + (AudioPlayback.contextOffsetInSeconds[root] ?? 0));
}

/** The entity's ancestors from the root down, the entity last. */
export function rootToEntityChain(world: EditorWorld, eid: number): number[] {
  const chain: number[] = [];
  for (let at: number | null = eid; at !== null; at = parentOf(world, at)) chain.unshift(at);
  return chain;
}

/**
 * The entity's bus, leading through those of its ancestors, which are made as needed. Whatever was heard before may lie in
 * another group by now.
 */
export function getEntityAudioBus(world: EditorWorld, eid: number): EntityAudioNode {
  const { AudioBus } = world.components;
  let destination: AudioNode = world.audio.destination;
  for (const link of rootToEntityChain(world, eid)) {
    let bus = AudioBus[link] as EntityAudioNode | undefined;
    if (!bus) {
      bus = new EntityAudioNode(world.audio, link, world);
      bus.sync();
      attachComponent(world, link, AudioBus, false);
      AudioBus[link] = bus;
    }
    bus.connect(destination);
    destination = bus.input;
  }
  return AudioBus[eid] as EntityAudioNode;
}
