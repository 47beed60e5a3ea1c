import { type EditorWorld, noneOf, notePictureChange, queryEntities } from "@document/world/core";
import { releaseShownMedia } from "./lost-pictures";

/** Whoever only looks something up elsewhere comes back to all that was there. */
const HIDDEN_MS = 3000;

/**
 * Lets go of films, pictures and scenes in space while nobody sees the page, such as a project's tab behind others. They
 * open again when they are drawn. Returns what ends it.
 */
export function releaseWhileHidden(world: EditorWorld): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const release = () => {
    const { Deleted, Playback } = world.components;
    const isPlaying = queryEntities(world, [Playback, noneOf(Deleted)]).some(
      (eid) => Playback.playing[eid] === 1,
    );
    if (!isPlaying) releaseShownMedia(world);
  };
  const follow = () => {
    clearTimeout(timer);
    if (document.hidden) timer = setTimeout(release, HIDDEN_MS);
    else notePictureChange();
  };
  document.addEventListener("visibilitychange", follow);
  return () => {
    clearTimeout(timer);
    document.removeEventListener("visibilitychange", follow);
  };
}
