import { createSignal } from "solid-js";
import type { MediaItem } from "../../client";
import { sharedInOrvel } from "../../root/context";
import { createLikeStore } from "./likes";
import { createMediaChangeLock } from "./lock";
import { createMediaOwnerEditor } from "./owner";
import { createMediaReporter } from "./reports";

/** What somebody does to pictures, for all of Orvel: likes, reports, and changes of their own ones. */
export const useReactions = sharedInOrvel(({ client, viewer, collection, place, closeMedia }) => {
  const lock = createMediaChangeLock();
  const [trigger, setTrigger] = createSignal<HTMLElement>();
  const reports = createMediaReporter(client, lock);
  const shown = {
    update: collection.update,
    remove(id: string): void {
      collection.remove(id);
      // Who has deleted it knows that it has gone.
      if (place.mediaId() === id) closeMedia();
    },
  };
  const owner = createMediaOwnerEditor(client, () => viewer().id, shown, lock);
  return {
    lock,
    likes: createLikeStore(client, lock),
    reports,
    owner,
    /** Which has opened a dialog, and gets the focus back. */
    trigger,
    report: (item: MediaItem, from: HTMLElement) => void (reports.open(item) && setTrigger(from)),
    edit: (item: MediaItem, from: HTMLElement) => void (owner.open(item) && setTrigger(from)),
  };
});
