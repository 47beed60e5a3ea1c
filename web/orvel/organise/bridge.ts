/*
 * Answers requests that reach this window as messages: hear filters them, answer gives each its
 * own AbortController, run picks the work by op, and one result goes back under the request's id
 * unless the bridge was ended meanwhile. The library and propose requests share the held snapshot,
 * because a plan is checked against the boards as they were read. propose first makes sure that
 * this snapshot is current, may ask the person about lost saves, then applies the plan and drops
 * the snapshot. Ending the bridge aborts a library read and the requests under way.
 */
import { normalizeSearchQuery } from "@contracts/orvel";
import { ORVEL_DESKTOP_PAGE_CHANNEL } from "@contracts/orvel-desktop";
import {
  ORVEL_ORGANISE_MAX_BYTES,
  ORVEL_ORGANISE_PAGE,
  type OrvelOrganiseIn,
  validOrvelOrganiseIn,
} from "@contracts/orvel-organise";
import { isRecord } from "@contracts/values";
import { batch } from "solid-js";
import type { MediaItem, OrvelClient } from "../client";
import { organiseDesktopMode, postOrganiseOut } from "./desktop";
import { inLanes } from "./lanes";
import { colorsOf, sourceOf } from "./library";
import type { Organiser } from "./organiser";
import { validateOrganisePlan } from "./plan";
import { findLostSaves } from "./preview";
import type { OrganiseSnapshot } from "./record";
import { OrganiseError, organiseFailureText } from "./run/errors";

const LONGEST_ERROR = 2000;
const LOSS_QUESTION_MS = 110_000;
const THUMBNAIL = { side: 96, quality: 0.72 };
const MOST_PICTURES = 40;
const PICTURES_AT_ONCE = 6;
const SEARCH = { query: 200, found: 24, mostFound: 40, description: 300, tags: 12 };

/** A small JPEG as a data address; null when there is no picture at the address. */
async function organiseThumbnail(address: string, signal: AbortSignal): Promise<string | null> {
  const answer = await fetch(address, { credentials: "same-origin", signal });
  // A page or error text in the picture's place counts as no picture, so that createImageBitmap
  // isn't given something it can't decode.
  if (!answer.ok || !answer.headers.get("content-type")?.startsWith("image/")) return null;
  const bitmap = await createImageBitmap(await answer.blob());
  try {
    // The shorter side becomes 96 pixels and a smaller picture isn't enlarged: 1920 × 1080 gives a
    // scale of 96 / 1080 and a canvas of 171 × 96.
    const scale = Math.min(1, THUMBNAIL.side / Math.min(bitmap.width, bitmap.height));
    const canvas = document.createElement("canvas");
    canvas.width = Math.max(1, Math.round(bitmap.width * scale));
    canvas.height = Math.max(1, Math.round(bitmap.height * scale));
    canvas.getContext("2d")?.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
    return canvas.toDataURL("image/jpeg", THUMBNAIL.quality);
  } finally {
    // Frees the decoded pixels at once, also when drawing or encoding throws, instead of leaving
    // them to garbage collection.
    bitmap.close();
  }
}

/**
 * Anything but an array gives an empty list; entries that aren't strings and repeated ones drop
 * out, and the order stays.
 */
const textsOf = (value: unknown): string[] =>
  Array.isArray(value) ? [...new Set(value.filter((entry) => typeof entry === "string"))] : [];

function describeFound(media: MediaItem) {
  const { description, tags = [] } = media;
  const source = sourceOf(media);
  return {
    id: media.id,
    title: media.title.trim() || "Untitled",
    ...(description && { description: description.slice(0, SEARCH.description) }),
    ...(tags.length > 0 && { tags: tags.slice(0, SEARCH.tags) }),
    type: media.mediaType,
    colors: colorsOf(media),
    ...(source && { source }),
  };
}

/** The library without what makes it too long for a message: words first, then the oldest saves. */
export function fitLibrary(
  { boards, items, truncated }: OrganiseSnapshot,
  most = ORVEL_ORGANISE_MAX_BYTES - 1000,
): OrganiseSnapshot {
  const isFit = (snapshot: OrganiseSnapshot) => JSON.stringify(snapshot).length <= most;
  const plain = items.map(({ description, ...item }) => item);
  const bare = plain.map(({ tags, ...item }) => item);
  // From the richest form to the barest. The first that fits keeps its truncated mark as it was,
  // since no save is missing from it.
  for (const shorter of [items, plain, bare]) {
    const snapshot = { boards, items: shorter, truncated };
    if (isFit(snapshot)) return snapshot;
  }
  let kept = bare;
  let snapshot: OrganiseSnapshot;
  do {
    // Each round drops the last tenth, 3000 then 2700 then 2430. Rounding down makes even a single
    // item go, so the loop ends with an empty list at the latest.
    kept = kept.slice(0, Math.floor(kept.length * 0.9));
    snapshot = { boards, items: kept, truncated: true };
  } while (kept.length > 0 && !isFit(snapshot));
  return snapshot;
}

/** Answers the chat beside this page; calling the answer ends that. */
export function installOrganiseBridge(client: Pick<OrvelClient, "search">, organiser: Organiser): () => void {
  // Elsewhere nothing listens, and the caller still gets a function that it can call at the end.
  if (organiseDesktopMode() !== "mac") return () => {};
  const running = new Set<AbortController>();
  // Set by library and propose; null before the first read, after a plan was applied and when the
  // boards have changed since.
  let held: OrganiseSnapshot | null = null;
  let reading: Promise<OrganiseSnapshot> | undefined;
  const life = new AbortController();
  /** A long library may take longer than the chat waits: whoever asks again gets what is on its way. */
  function read(): Promise<OrganiseSnapshot> {
    // This read may serve several requests, so it hangs on the bridge's life and not on the signal
    // of one of them. Clearing it afterwards, also after a failure, lets the next request read
    // anew.
    reading ??= organiser.read(life.signal).finally(() => {
      reading = undefined;
    });
    return reading;
  }

  async function pictures(ids: readonly string[], signal: AbortSignal): Promise<Record<string, string>> {
    // A picture that fails or has no address gives an empty list, which flat() removes: its id is
    // then absent from the answer, and the others still arrive.
    const found = await inLanes(ids.slice(0, MOST_PICTURES), PICTURES_AT_ONCE, async (id) => {
      const address = organiser.picture(id);
      const picture = address && (await organiseThumbnail(address, signal).catch(() => null));
      return picture ? [[id, picture] as const] : [];
    });
    return Object.fromEntries(found.flat());
  }

  async function search(input: Record<string, unknown>, signal: AbortSignal) {
    const query = typeof input.query === "string" ? input.query.trim().slice(0, SEARCH.query) : "";
    if (!query) throw new OrganiseError("Say what to search for.");
    // Nothing of it is left for the search: it would find everything.
    if (!normalizeSearchQuery(query)) return [];
    const type = input.type === "image" || input.type === "video" ? input.type : "all";
    // Zero and NaN count as not given: 0 or 0.5 gives 24, while -3 becomes 1, 7.9 becomes 7 and
    // 100 becomes 40.
    const asked = (typeof input.limit === "number" && Math.floor(input.limit)) || SEARCH.found;
    const limit = Math.min(SEARCH.mostFound, Math.max(1, asked));
    const filters = { type, source: null, owner: null } as const;
    const { items } = await client.search({ query, color: null, filters }, signal, undefined, limit);
    organiser.remember(items);
    return items.slice(0, limit).map(describeFound);
  }

  async function propose(input: Record<string, unknown>, signal: AbortSignal) {
    // The person may have moved saves since, here or elsewhere: what is lost would be told wrongly.
    if (held && !(await organiser.isCurrent(held, signal))) held = null;
    held ??= await read();
    // Other requests can replace held while this one waits for the person. The check, the question
    // and the plan shown must all rest on the same snapshot.
    const snapshot = held;
    // Called before the plan is checked and again after the question, because another plan may
    // have started while the person was deciding.
    const refuseWhileBusy = () => {
      if (!organiser.busy()) return;
      throw new OrganiseError(
        "The member is applying another plan right now. Wait until it finishes, then try again.",
      );
    };
    refuseWhileBusy();
    const plan = validateOrganisePlan(input.plan, snapshot, new Set(textsOf(input.known)));
    const loss = findLostSaves(plan, snapshot);
    if (loss.items.length > 0 || loss.uncertain) {
      const deleting = snapshot.boards.filter(({ id }) => plan.delete?.includes(id)).map(({ name }) => name);
      const isWanted = await organiser.confirmLoss(loss, deleting, LOSS_QUESTION_MS);
      // A refusal is a proper answer, not an error. The snapshot stays held, and the next proposal
      // tests again whether it is current.
      if (!isWanted) return { applied: false, declined: true, lost: loss.items.length };
      refuseWhileBusy();
    }
    // At once: the plan isn't shown in between.
    await batch(() => {
      organiser.show(plan, snapshot);
      return organiser.apply();
    });
    // Applying may have changed the boards, even where it failed, so the next request has to read
    // them again.
    held = null;
    const state = organiser.state();
    // Success is judged by the organiser's state. A plan that fell back to its preview brings the
    // reason along, which becomes the request's error.
    if (state?.phase !== "applied") {
      const error = state?.phase === "preview" ? state.error : undefined;
      throw new OrganiseError(error ?? "Nothing was changed.");
    }
    const { boards, placements, record, error } = state;
    return {
      ...{ applied: true, boards: boards.length, placements, created: record.created.length },
      ...{ placed: record.added.length + record.removed.length, deleted: record.deleted.length },
      ...(error && { error }),
    };
  }

  async function run({ op, input }: OrvelOrganiseIn, signal: AbortSignal): Promise<unknown> {
    const fields = isRecord(input) ? input : {};
    switch (op) {
      case "library":
        // Reads again even when a snapshot is held. The full one is kept for checking plans, while
        // the chat gets the shortened one.
        held = await read();
        return fitLibrary(held);
      case "pictures":
        return pictures(textsOf(fields.ids), signal);
      case "search":
        return search(fields, signal);
      case "propose":
        return propose(fields, signal);
    }
  }

  async function answer(request: OrvelOrganiseIn): Promise<void> {
    const stop = new AbortController();
    running.add(stop);
    const { id } = request;
    try {
      const data = await run(request, stop.signal);
      if (!stop.signal.aborted) postOrganiseOut({ kind: "result", id, ok: true, data });
    } catch (error) {
      // After the bridge has ended nobody is answered, neither with a result nor with an error.
      if (stop.signal.aborted) return;
      const text = error instanceof Error ? organiseFailureText(error) : "That did not work.";
      postOrganiseOut({ kind: "result", id, ok: false, error: text.slice(0, LONGEST_ERROR) });
    } finally {
      running.delete(stop);
    }
  }
  function hear({ source, origin, data }: MessageEvent): void {
    // Messages from other windows, frames or origins are ignored. The bridge's own answers pass
    // through this window too, and the type check below keeps them from being taken for requests.
    if (source !== window || origin !== location.origin || !isRecord(data)) return;
    if (data.channel !== ORVEL_DESKTOP_PAGE_CHANNEL || data.type !== ORVEL_ORGANISE_PAGE.in) return;
    if (validOrvelOrganiseIn(data.message)) void answer(data.message);
  }
  addEventListener("message", hear);
  return () => {
    // The listener goes first, so that no new request can start after the running ones were
    // aborted.
    removeEventListener("message", hear);
    life.abort();
    for (const stop of running) stop.abort();
  };
}
