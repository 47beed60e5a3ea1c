import type { LiveAssetValue, LiveEditOp } from "@contracts/live-room";
import type { LiveAssets } from "./engine-host";

/** What tells one value from another: where its file lies may differ between devices. */
const fingerprintOf = ({ record, remote, inline, gap }: LiveAssetValue) => {
  const fields = Object.entries(record).sort(([a], [b]) => (a < b ? -1 : 1));
  return JSON.stringify([fields, remote?.key, inline?.text, gap?.reason]);
};

/** The files that the room had when this copy came. */
export interface RoomFiles {
  values: ReadonlyMap<string, LiveAssetValue>;
  /** Where the journal has those that the person changed without the others. */
  touched: readonly string[];
  /** Whether it is known what others had before. */
  hasBase: boolean;
}

/** Keeps files, folders and fonts the same for everybody in the room. */
export function createSharedFiles(assets: LiveAssets) {
  /** Fingerprints by id, as the others know the files. */
  const known = new Map<string, string>();
  /** As they were here when last looked at; null before that. */
  let own: ReadonlyMap<string, string> | null = null;
  let room: RoomFiles | null = null;
  let isDirty = false;

  /** Brings both copies together. Answers the own one as it would be if the person had changed nothing. */
  function meet({ values, touched, hasBase }: RoomFiles, now: ReadonlyMap<string, string>) {
    const unchanged = new Map<string, string>();
    const keys = touched.map((place) => place.slice(place.indexOf("/") + 1));
    const isTouched = (id: string) => keys.some((key) => id === key || id.startsWith(`font:${key}|`));
    known.clear();
    for (const [id, value] of values) {
      const fingerprint = fingerprintOf(value);
      known.set(id, fingerprint);
      const here = now.get(id);
      if (isTouched(id)) unchanged.set(id, fingerprint);
      else {
        if (here !== undefined) unchanged.set(id, here);
        if (here !== fingerprint) void assets.apply(id, value);
      }
    }
    // Others removed these; whatever still uses them here keeps them.
    for (const [id, fingerprint] of now) {
      if (hasBase && !values.has(id) && !isTouched(id)) unchanged.set(id, fingerprint);
    }
    return unchanged;
  }

  return {
    changed: () => void (isDirty = true),
    /** The room's files, to be compared as soon as the own ones are known. */
    enter(files: RoomFiles): void {
      room = files;
      own = null;
      isDirty = true;
    },
    /** What the person changed since this was asked last. `onMet` hears when the room's files were compared. */
    findChanges(onMet: (touched: readonly string[]) => void): LiveEditOp[] {
      const { values } = assets;
      if (!isDirty || !values) return [];
      isDirty = false;
      const now = new Map(Array.from(values, ([id, value]) => [id, fingerprintOf(value)]));
      const before = own ?? (room ? meet(room, now) : now);
      const ops: LiveEditOp[] = [];
      for (const id of new Set([...now.keys(), ...before.keys()])) {
        const fingerprint = now.get(id);
        // What others changed isn't in place at once.
        if (fingerprint === before.get(id) || fingerprint === known.get(id)) continue;
        if (fingerprint === undefined) known.delete(id);
        else known.set(id, fingerprint);
        ops.push({ k: "asset", a: id, v: values.get(id) ?? null });
      }
      own = now;
      if (room) onMet(room.touched);
      room = null;
      return ops;
    },
    /** Somebody else changed a file, or removed it with null. */
    take(id: string, value: LiveAssetValue | null): void {
      const fingerprint = value ? fingerprintOf(value) : undefined;
      if (known.get(id) === fingerprint && fingerprint !== undefined) return;
      if (fingerprint === undefined) known.delete(id);
      else known.set(id, fingerprint);
      void assets.apply(id, value);
    },
  };
}
