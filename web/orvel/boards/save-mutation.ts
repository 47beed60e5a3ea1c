import { batch, createSignal, onCleanup } from "solid-js";
import { CHANGE_MS, READ_MS } from "../changes/latest";
import { type OrvelClient, statusOf } from "../client";

const SAVE_FAILED = "Could not save this. Try again.";
const FOREIGN_PRIVATE = "This picture is private. You can save it to private boards of your own.";
const REMOVE_FAILED = "Could not remove this. Try again.";
const REMOVE_REFUSED = "It is still there: you can’t change this board any more.";
const UNCONFIRMED = "Could not confirm the change. Open this list again to check.";
export const CREATED_SAVE_FAILED = "The board is there, but this could not be saved to it. Try again.";

export interface SaveState {
  pending: boolean;
  itemId: string;
  boardId: string;
  /** What was wanted. */
  saved: boolean;
  error: string;
  errorKind?: "write" | "confirmation";
}
/** Where a change has led; without a board where nobody knows. */
export interface SaveResult {
  itemId: string;
  boardId?: string;
  inBoard?: boolean;
  /** On any board. */
  saved?: boolean;
}

/** The ids of the person's boards that hold an item. Silence fails, too. */
export function readMembership(
  client: Pick<OrvelClient, "membership">,
  itemId: string,
  signal?: AbortSignal,
): Promise<string[]> {
  const limit = AbortSignal.timeout(READ_MS);
  return client.membership(itemId, signal ? AbortSignal.any([signal, limit]) : limit);
}

/** Saves to boards and takes back, one change at a time. What the service then says counts, not its answer. */
export function createSaveMutation(
  client: Pick<OrvelClient, "save" | "membership">,
  onSaved: (itemId: string, saved: boolean) => void,
  onResult?: (result: SaveResult) => void,
) {
  const [state, setState] = createSignal<SaveState>({
    pending: false,
    itemId: "",
    boardId: "",
    saved: false,
    error: "",
  });
  const [revision, setRevision] = createSignal(0);
  const advance = () => setRevision((before) => before + 1);
  const life = new AbortController();
  onCleanup(() => life.abort());

  const clearConfirmation = (itemId: string) =>
    setState((now) => {
      if (now.pending || now.itemId !== itemId || now.errorKind !== "confirmation") return now;
      const { errorKind: _, ...rest } = now;
      return { ...rest, error: "" };
    });

  return {
    state,
    /** Moves with every change, also with those that others confirm. */
    revision,
    /** Answers the boards that now hold the item, where that can be read. */
    async toggle(
      itemId: string,
      boardId: string,
      saved: boolean,
      failureText = saved ? SAVE_FAILED : REMOVE_FAILED,
    ): Promise<string[] | undefined> {
      if (state().pending || life.signal.aborted) return;
      const asked = { itemId, boardId, saved };
      setState({ ...asked, pending: true, error: "" });
      // A change that has begun isn't cut off. Where no answer comes, the boards tell what has become of it.
      const silence = new Promise((resolve) => setTimeout(resolve, CHANGE_MS));
      let refusal: string | undefined;
      const changed = client.save(itemId, boardId, saved).catch((error) => {
        const status = statusOf(error);
        if (saved && status === 403) refusal = FOREIGN_PRIVATE;
        if (!saved && (status === 403 || status === 404)) refusal = REMOVE_REFUSED;
      });
      await Promise.race([changed, silence]);
      let membership: string[] | undefined;
      let failure: Pick<SaveState, "error" | "errorKind"> = { error: "" };
      try {
        membership = await readMembership(client, itemId, life.signal);
        // Whoever may no longer change a board isn't told what is on it.
        if (membership.includes(boardId) !== saved || (refusal && !saved))
          failure = { error: refusal ?? failureText, errorKind: "write" };
      } catch {
        failure = { error: UNCONFIRMED, errorKind: "confirmation" };
      }
      if (life.signal.aborted) return membership;
      batch(() => {
        setState({ ...asked, pending: false, ...failure });
        if (membership) {
          const isSaved = membership.length > 0;
          onSaved(itemId, isSaved);
          const place = refusal && !saved ? {} : { boardId, inBoard: membership.includes(boardId) };
          onResult?.({ itemId, ...place, saved: isSaved });
        } else onResult?.({ itemId });
        advance();
      });
      return membership;
    },
    /** Another part of the page has read where the item is. */
    confirm(itemId: string, membership: readonly string[]): void {
      batch(() => {
        clearConfirmation(itemId);
        onSaved(itemId, membership.length > 0);
        onResult?.({ itemId });
        advance();
      });
    },
    membershipConfirmed: (itemId: string) => void clearConfirmation(itemId),
    /** The item was saved to a board that was made for it. */
    createdSaveConfirmed(itemId: string): void {
      batch(() => {
        onSaved(itemId, true);
        onResult?.({ itemId });
        advance();
      });
    },
    boardsRemoved: () => void advance(),
  };
}
export type SaveMutation = ReturnType<typeof createSaveMutation>;
