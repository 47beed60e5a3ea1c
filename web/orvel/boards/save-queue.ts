import { createEffect, createRoot, createSignal, onCleanup, untrack } from "solid-js";
import type { MediaItem } from "../client";
import type { SaveMutation } from "./save-mutation";

/** What the person has pressed in a list of boards. */
export interface SaveWish {
  item: MediaItem;
  boardId: string;
  saved: boolean;
  /** Tells the service where the person has seen the picture, if that was in the feed. */
  outcome?: (() => unknown) | undefined;
}

/**
 * Changes one after the other on which boards pictures are. People press faster than the service answers, and go on to
 * the next picture: nothing that they have pressed is lost, also where its list of boards has closed.
 */
export function createSaveQueue(
  saves: Pick<SaveMutation, "state" | "toggle">,
  /** Sends one without waiting for what becomes of it. */
  send: (wish: SaveWish) => void,
  onFailed: (wish: SaveWish, error: string) => void,
) {
  /** The one that is under way comes first. */
  const [waiting, setWaiting] = createSignal<readonly SaveWish[]>([]);
  let last: Promise<unknown> = Promise.resolve();
  let sent: SaveWish | undefined;
  // Whoever leaves Orvel has pressed all the same. Of several presses on one board the last counts: all go at once.
  onCleanup(() => {
    const wishes = new Map(untrack(waiting).map((wish) => [`${wish.item.id} ${wish.boardId}`, wish]));
    for (const wish of wishes.values()) if (wish !== sent) send(wish);
  });

  /** Others change boards, too. */
  const isFree = () =>
    new Promise<void>((done) =>
      createRoot((dispose) =>
        createEffect(() => {
          if (saves.state().pending) return;
          dispose();
          done();
        }),
      ),
    );

  return {
    waiting,
    /** Answers the boards that hold the picture then, where that can be read. */
    add(wish: SaveWish, failureText?: string): Promise<string[] | undefined> {
      setWaiting((all) => [...all, wish]);
      const turn = last.then(async () => {
        await isFree();
        sent = wish;
        const boards = await saves.toggle(wish.item.id, wish.boardId, wish.saved, failureText);
        const { error } = saves.state();
        setWaiting((all) => all.filter((one) => one !== wish));
        if (error) onFailed(wish, error);
        return boards;
      });
      last = turn.catch(() => {});
      return turn;
    },
  };
}
export type SaveQueue = ReturnType<typeof createSaveQueue>;
