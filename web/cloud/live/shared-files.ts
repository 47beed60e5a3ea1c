import type { LiveAssetValue, LiveEditOp } from "@contracts/live-room";
import type { LiveAssets } from "./engine-host";

/** What tells one value from another: where its file lies may differ between devices. */
const fingerprintOf = ({ record, remote, inline, gap }: LiveAssetValue) => {
  const fields = Object.entries(record).sort(([a], [b]) => (a < b ? -1 : 1));
  return JSON.stringify([fields, remote?.key, inline?.text, gap?.reason]);
};

/** Keeps files, folders and fonts the same for everybody in the room. */
export function createSharedFiles(assets: LiveAssets) {
  /** Fingerprints by id, as the others know the files. */
  const known = new Map<string, string>();
  /** As they were here when last looked at; null before that. */
  let own: ReadonlyMap<string, string> | null = null;
  /** Keys of those that the person changed without the others. */
  let touched: readonly string[] = [];
  let isDirty = false;
  const isTouched = (id: string) => touched.some((key) => id === key || id.startsWith(`font:${key}|`));

  return {
    changed: () => void (isDirty = true),
    /** The device has written down where those lie of which the others haven't heard. */
    noteTouched(places: readonly string[]): void {
      touched = places.flatMap((place) => (place.includes("/") ? place.slice(place.indexOf("/") + 1) : []));
    },
    /** What the person changed since this was asked last. */
    findChanges(): LiveEditOp[] {
      const { values } = assets;
      if (!isDirty || !values) return [];
      isDirty = false;
      const now = new Map(Array.from(values, ([id, value]) => [id, fingerprintOf(value)]));
      const before = own ?? new Map([...now].filter(([id]) => !isTouched(id)));
      const gone = own ? [] : touched.filter((key) => !now.has(key) && !key.includes(" "));
      const ops: LiveEditOp[] = [];
      for (const id of new Set([...now.keys(), ...before.keys(), ...gone])) {
        const fingerprint = now.get(id);
        // What others changed isn't in place at once.
        if (fingerprint === before.get(id) && !gone.includes(id)) continue;
        if (fingerprint === known.get(id) && fingerprint !== undefined) continue;
        if (fingerprint === undefined) known.delete(id);
        else known.set(id, fingerprint);
        ops.push({ k: "asset", a: id, v: values.get(id) ?? null });
      }
      own = now;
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
