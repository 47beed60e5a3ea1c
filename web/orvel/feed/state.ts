/*
 * Builds the feed's store, its outcomes and its event batcher from one root and ties them to
 * likes, boards and follows. Likes go both ways: the store confirms its own outward and hears of
 * those given elsewhere.
 */
import { createEffect, on } from "solid-js";
import { useBoards } from "../boards/state";
import { useReactions } from "../media/reactions/state";
import { useProfile } from "../profile/state";
import { sharedInOrvel } from "../root/context";
import { createFeedEventBatcher, createFeedOutcome } from "./events";
import { createFeedStore } from "./store";

const uuid = () => crypto.randomUUID();

/** What the person is shown in the feed, and what is told of how they look at it. */
export const useFeed = sharedInOrvel((root) => {
  const { client, viewer } = root;
  const outcome = createFeedOutcome({ storage: localStorage, uuid, now: () => new Date() });
  const { likes } = useReactions(root);
  const store = createFeedStore(client, () => viewer().id, { outcome, onLike: likes.confirm });
  likes.listen(store.liked);
  // Takes its session id from outcome, so that both speak of the same session.
  const events = createFeedEventBatcher({ send: client.feedEvents, uuid, sessionId: outcome.sessionId });
  useBoards(root).listen({
    saved({ itemId, saved }) {
      if (saved !== undefined) store.saved(itemId, saved);
      // Marked even if the saved state is unknown.
      store.markDirty();
    },
  });
  // Deferred, or the follows found at the start would already count as a change.
  createEffect(on(useProfile(root).followed, store.markDirty, { defer: true }));
  return { store, events, outcome };
});
