import { createSignal } from "solid-js";

/** What goes out to the service one at a time, wherever in Orvel it is done. */
export type MediaChange = "like" | "report" | "edit";

/**
 * The one lock for what somebody does to pictures: likes, reports and edits. Each kind has its own turn, so that a
 * report whose answer never comes doesn't keep anybody from liking something.
 */
export function createMediaChangeLock() {
  const [taken, setTaken] = createSignal<ReadonlyMap<MediaChange, string>>(new Map());
  return {
    /** The picture that such a change is on its way for. */
    holder: (change: MediaChange): string | undefined => taken().get(change),
    /** Gives what ends the change, or null while another one of its kind is on its way. */
    take(change: MediaChange, mediaId: string): (() => void) | null {
      if (taken().has(change)) return null;
      setTaken((before) => new Map(before).set(change, mediaId));
      return () =>
        setTaken((before) => {
          const after = new Map(before);
          after.delete(change);
          return after;
        });
    },
  };
}
export type MediaChangeLock = ReturnType<typeof createMediaChangeLock>;
