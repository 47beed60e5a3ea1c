import type { FeedPreference } from "@contracts/orvel-feed";
import { type Accessor, createComputed, createMemo, createSignal, on, untrack } from "solid-js";
import type { OrvelClient } from "../client";
import { type Likes, sendLike } from "../media/reactions/likes";
import type { FeedOutcome } from "./events";
import { type FeedEntry, feedTargetKey } from "./format";
import { createFeedPages } from "./pages";

/** What one person is shown in the feed, and what they do with it. */
export function createFeedStore(
  client: Pick<OrvelClient, "socialFeed" | "feedPreference" | "feedOnboarding" | "react" | "reaction">,
  viewerId: Accessor<string | null | undefined>,
  {
    outcome,
    onLike,
  }: {
    outcome: FeedOutcome;
    /** The service has said how a picture's likes stand. */
    onLike?: (id: string, likes: Likes) => void;
  },
) {
  const [preferences, setPreferences] = createSignal<Readonly<Record<string, FeedPreference>>>({});
  // The same words once more are news.
  const [notice, setNotice] = createSignal("", { equals: false });
  const [wantsFirstSave, setWantsFirstSave] = createSignal(false);
  let hasSaved = false;
  /** Answers to whoever looked on before don't count. Who only leaves has a like sent all the same. */
  let life = new AbortController();
  createComputed(
    on(
      createMemo(viewerId),
      () => {
        life.abort();
        life = new AbortController();
        hasSaved = false;
      },
      { defer: true },
    ),
  );

  const pages = createFeedPages(client, viewerId, () => {
    setPreferences({});
    setWantsFirstSave(false);
    const { signal } = life;
    // The feed doesn't wait for it.
    client.feedOnboarding(signal).then(
      ({ firstSaveGuidance }) => !signal.aborted && setWantsFirstSave(firstSaveGuidance && !hasSaved),
      () => {},
    );
  });
  const liking = new Set<string>();
  const showLikes = (id: string, { liked, count }: Likes) =>
    pages.update(`media:${id}`, (entry) => ({ ...entry, viewerReacted: liked, reactionCount: count }));

  return {
    ...pages,
    /** Shown at once; in the end stands what the service says. */
    async react(entry: FeedEntry): Promise<void> {
      const { targetId: id, targetType, viewerReacted: liked, reactionCount: count } = entry;
      if (targetType !== "media" || liking.has(id)) return;
      const { signal } = life;
      const key = feedTargetKey(entry);
      liking.add(id);
      pages.hold(key, true);
      showLikes(id, { liked: !liked, count: Math.max(0, count + (liked ? -1 : 1)) });
      const likes = await sendLike(client, id, !liked, signal, outcome(entry)).catch(() => null);
      liking.delete(id);
      pages.hold(key, false);
      if (signal.aborted) return;
      showLikes(id, likes ?? { liked, count });
      if (likes) onLike?.(id, likes);
      if (likes && likes.liked !== liked) pages.markDirty();
      else setNotice("Could not update like.");
    },
    /** Somebody has said elsewhere on the page how a picture's likes stand. */
    liked(id: string, likes: Likes): void {
      if (!liking.has(id)) showLikes(id, likes);
    },
    async preference(entry: FeedEntry, preference: FeedPreference, action: "set" | "undo" = "set") {
      const feedEvent = outcome(entry);
      if (!feedEvent) return false;
      const { signal } = life;
      try {
        const { didMutate } = await client.feedPreference({ preference, action, feedEvent });
        if (signal.aborted) return true;
        const key = feedTargetKey(entry);
        setPreferences(({ [key]: _, ...others }) =>
          action === "set" ? { ...others, [key]: preference } : others,
        );
        if (didMutate) pages.markDirty();
        return true;
      } catch {
        if (!signal.aborted) setNotice("Could not update Feed preferences.");
        return false;
      }
    },
    preferences,
    /** The person has saved a picture, here or elsewhere. */
    saved(id: string, isSaved: boolean): void {
      pages.update(`media:${id}`, (entry) => ({ ...entry, viewerSaved: isSaved }));
      if (isSaved && untrack(wantsFirstSave)) setNotice("Reference saved.");
      hasSaved ||= isSaved;
      if (hasSaved) setWantsFirstSave(false);
    },
    notice,
    setNotice,
    /** The picture by which somebody who has never saved one is shown how. */
    guidanceTarget(): string | undefined {
      if (!wantsFirstSave()) return undefined;
      return pages.state().items.find(({ targetType, viewerSaved }) => targetType === "media" && !viewerSaved)
        ?.targetId;
    },
  };
}
export type FeedStore = ReturnType<typeof createFeedStore>;
