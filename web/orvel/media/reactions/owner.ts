/*
 * Keeps the draft of one picture's words and carries its saving or deletion to the service.
 * Opening fills the state, typing and arming alter it, and both kinds of change go through
 * confirm, which takes the lock's edit turn, marks the state as pending, and then either clears it
 * or puts an error there. A lost answer doesn't count as a failed change: unless the service
 * refused, the picture is read again and decides.
 */
import { normalizeReferenceLink, ORVEL_MEDIA_LIMITS } from "@contracts/orvel";
import { limitSignal } from "@ground/basics";
import { type Accessor, createSignal, onCleanup, untrack } from "solid-js";
import { CHANGE_MS, READ_MS } from "../../changes/latest";
import { type MediaItem, type OrvelClient, statusOf } from "../../client";
import type { MediaCollection } from "../../lists/collection";
import type { MediaChangeLock } from "./lock";
import { createShortNotice } from "./notice";

type Words = Record<keyof typeof ORVEL_MEDIA_LIMITS, string>;
export interface OwnerState extends Words {
  id: string;
  /** What stood there when the picture was opened: another device may have changed it since. */
  before: Words;
  label: string;
  open: boolean;
  /** Asks whether the picture is really to be deleted. */
  armed: boolean;
  pending: "save" | "delete" | null;
  error: string;
}

const FIELDS = ["title", "description", "sourceUrl"] as const;

function errorText(reason: unknown, change: "save" | "delete"): string {
  const status = statusOf(reason);
  if (status === 401) return "Your session has expired. Sign in again before retrying.";
  if (status === 403 || status === 404) {
    return "This upload is unavailable or you no longer have permission to change it.";
  }
  if (status === 429) return "Too many changes. Wait a little before trying again.";
  const what = change === "save" ? "this update" : "deletion";
  return `Could not confirm ${what}. It may have completed. Try again.`;
}

/** The service has said no, and nothing has changed. */
const isRefusal = (reason: unknown) => [400, 401, 403, 404, 429].includes(statusOf(reason));

/** The one picture of their own that somebody is changing or deleting. */
export function createMediaOwnerEditor(
  client: Pick<OrvelClient, "update" | "remove" | "image">,
  viewerId: Accessor<string | undefined>,
  collection: Pick<MediaCollection, "update"> & { remove(id: string): void },
  lock: MediaChangeLock,
) {
  const [state, setState] = createSignal<OwnerState | null>(null);
  const [notice, tell] = createShortNotice();
  const life = new AbortController();
  onCleanup(() => life.abort());

  // Drops edits while a change is on its way, so that the draft stays what was sent. An accepted
  // edit also clears the last error.
  const change = (fields: Partial<OwnerState>) => {
    setState((now) => (now && !now.pending ? { ...now, ...fields, error: "" } : now));
  };
  /** Brings the link into the form that is stored; false when it is none. */
  function normalize(): boolean {
    const now = untrack(state);
    if (!now || now.pending || now.armed) return false;
    const link = now.sourceUrl.trim() && normalizeReferenceLink(now.sourceUrl);
    const isRight = link !== null && link.length <= ORVEL_MEDIA_LIMITS.sourceUrl;
    setState({ ...now, ...(isRight ? { sourceUrl: link } : { error: "Use a valid link." }) });
    return isRight;
  }

  async function confirm(
    kind: "save" | "delete",
    act: (now: OwnerState, signal: AbortSignal) => Promise<void>,
  ) {
    const now = untrack(state);
    if (life.signal.aborted || !viewerId() || !now?.open || now.pending) return;
    // The turn is taken before the state is marked, so that a turn held elsewhere leaves the draft
    // as it was.
    const free = lock.take("edit", now.id);
    if (!free) return;
    tell("");
    setState({ ...now, pending: kind, error: "" });
    try {
      await act(now, limitSignal(life.signal, CHANGE_MS));
      if (life.signal.aborted) return;
      setState(null);
      tell(`Media ${kind === "save" ? "updated" : "deleted"}. ${now.label}`);
    } catch (reason) {
      if (life.signal.aborted) return;
      const error = errorText(reason, kind);
      // Somebody who dismissed the dialog meanwhile can't see the state's error, so it is told as
      // a notice. The draft stays, and opening the same picture brings back both words and error.
      if (!untrack(state)?.open) tell(`${error} ${now.label}`);
      setState((before) => before && { ...before, pending: null, error });
    } finally {
      // Runs after the early returns too; otherwise the edit turn would stay taken for all
      // pictures.
      free();
    }
  }

  /** Where the answer was lost, the picture itself says what has become of it. */
  async function saveWords({ id, before, ...now }: OwnerState, signal: AbortSignal) {
    // Only what differs from the words at opening is sent, so a description written on another
    // device survives when just the title was changed here.
    const changed = FIELDS.filter((name) => now[name].trim() !== before[name]);
    const wanted: Partial<Words> = Object.fromEntries(changed.map((name) => [name, now[name].trim()]));
    try {
      const { media } = await client.update(id, wanted, signal);
      return { title: media.title, description: media.description, sourceUrl: media.sourceUrl };
    } catch (reason) {
      if (isRefusal(reason)) throw reason;
      // Gets a time limit of its own, because the update may have failed by using up the first
      // one.
      const found = await client.image(id, limitSignal(life.signal, READ_MS));
      // Success needs every sent field to read back as wanted; a removed link may come back
      // missing, hence the empty string. Otherwise the first error goes on to confirm.
      if (changed.some((name) => (found[name] ?? "") !== wanted[name])) throw reason;
      return wanted;
    }
  }
  async function removeMedia({ id }: OwnerState, signal: AbortSignal): Promise<void> {
    try {
      await client.remove(id, signal);
    } catch (reason) {
      // One that has gone already may have gone by a request whose answer was lost.
      if (isRefusal(reason) && statusOf(reason) !== 404) throw reason;
      const look = client.image(id, limitSignal(life.signal, READ_MS));
      // Only a 404 here proves the deletion. A picture that still loads, or a read that fails
      // otherwise, rethrows the first error.
      const isGone = await look.then(
        () => false,
        (error) => statusOf(error) === 404,
      );
      if (!isGone) throw reason;
    }
  }

  return {
    state,
    notice,
    normalize,
    /** Whether the item can be changed by whoever looks on, just now. */
    open(item: MediaItem): boolean {
      const now = untrack(state);
      const isOwn = !!item.ownerId && item.ownerId === viewerId();
      if (life.signal.aborted || !isOwn || (now?.pending && now.id !== item.id)) return false;
      tell("");
      if (now?.id === item.id) setState({ ...now, open: true });
      else {
        const words = {
          title: item.title,
          description: item.description ?? "",
          sourceUrl: item.sourceUrl ?? "",
        };
        const label = item.title.trim() || "Untitled media";
        const fresh = { ...words, before: words, open: true, armed: false, pending: null, error: "" };
        setState({ id: item.id, label, ...fresh });
      }
      return true;
    },
    field(name: keyof Words, value: string): void {
      if (!state()?.armed) change({ [name]: value.slice(0, ORVEL_MEDIA_LIMITS[name]) });
    },
    arm: (armed: boolean) => change({ armed }),
    async save(): Promise<void> {
      if (untrack(state)?.armed || !normalize()) return;
      await confirm("save", async (now, signal) => collection.update(now.id, await saveWords(now, signal)));
    },
    async remove(): Promise<void> {
      // Stays armed after a failure, so that the next press tries again without asking anew.
      if (!untrack(state)?.armed) return;
      await confirm("delete", async (now, signal) => {
        await removeMedia(now, signal);
        collection.remove(now.id);
      });
    },
    // Closing and dismissing both throw the draft away, unless a change is on its way: then
    // closing does nothing and dismissing only hides it, so that confirm can still report the
    // outcome.
    close: () => void setState((now) => (now?.pending ? now : null)),
    dismiss: () => void setState((now) => (now?.pending ? { ...now, open: false } : null)),
  };
}
export type MediaOwnerEditor = ReturnType<typeof createMediaOwnerEditor>;
