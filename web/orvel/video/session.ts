/** Where a film was, for when it is shown again. */
export interface PlaybackSnapshot {
  /** In seconds, as is the duration. */
  time: number;
  playing: boolean;
  duration?: number;
}

const isAbove0 = (value: number | undefined): value is number => Number.isFinite(value) && value! > 0;

/** Remembers films by key, those that were asked for last. */
export function createPlaybackSession(capacity = 128) {
  const known = new Map<string, PlaybackSnapshot>();
  let generation = 0;
  const keep = (key: string, snapshot: PlaybackSnapshot) => {
    known.delete(key);
    known.set(key, snapshot);
  };
  return {
    /** Whoever writes says since when: after `clear` nothing older is taken. */
    generation: () => generation,
    read(key: string): PlaybackSnapshot | null {
      const snapshot = known.get(key);
      if (snapshot) keep(key, snapshot);
      return snapshot ?? null;
    },
    write(key: string, { time, playing, duration }: PlaybackSnapshot, since: number): void {
      if (since !== generation || !Number.isFinite(time) || time < 0) return;
      keep(key, { time, playing, ...(isAbove0(duration) && { duration }) });
      while (known.size > capacity) known.delete(known.keys().next().value!);
    },
    clear(): void {
      generation++;
      known.clear();
    },
  };
}
export type PlaybackSession = ReturnType<typeof createPlaybackSession>;
