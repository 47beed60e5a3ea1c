/*
 * Passes requests of pages on to the service and keeps a book of what each page has running. A
 * fetch is validated, entered under the page's id with an abort handle, and taken out once it
 * settles; cancelling aborts one entry, and a page that goes away has all of its own aborted.
 * Orvel and the platform each have a proxy with its own validator and book, so ids and limits
 * don't mix.
 */
import { MAIN_CHANNELS as C } from "@contracts/channels";
import { ORVEL_VIEWER_HEADER } from "@contracts/orvel";
import type { Sender } from "../../ground";
import type { Handlers } from "../../main/main-bridge";
import { type AskService, passOn, REQUEST_MS, readAtMost, within } from "../outgoing/outgoing";
import { type Owner, watchPages } from "../pages";
import {
  type OrvelHttpRequest,
  type ValidateOrvelRequest,
  validateOrvelHttpRequest,
  validatePlatformRequest,
} from "./requests";

const ORVEL_JSON_LIMIT = 2 * 2 ** 20;
const ORVEL_IMAGE_LIMIT = 8 * 2 ** 20;
/** Of one page. */
const MOST_AT_ONCE = 12;

export interface OrvelHttpAnswer {
  status: number;
  /** "" when it isn't told. */
  contentType: string;
  /** Whom the answer is for. */
  viewerId: string | null;
  bytes: Uint8Array;
}

/** Asks Orvel in a person's name. An answer that says no is an answer, too. */
export async function fetchOrvelHttp(
  request: OrvelHttpRequest,
  ask: AskService,
  signal: AbortSignal,
): Promise<OrvelHttpAnswer> {
  try {
    // The body is read in here too, so the time limit and the signal hold until its last byte.
    return await within(REQUEST_MS, signal, async (signal) => {
      const accept = request.display ? "image/*" : "application/json";
      const response = await passOn(ask, request, { Accept: accept }, signal);
      // A picture's refusal is held to the JSON limit: a 404 of 3 MiB fails, a picture of that
      // size passes.
      const limit = request.display && response.ok ? ORVEL_IMAGE_LIMIT : ORVEL_JSON_LIMIT;
      const { status, headers } = response;
      return {
        status,
        contentType: (headers.get("content-type") ?? "").split(";", 1)[0]!.trim().toLowerCase(),
        viewerId: headers.get(ORVEL_VIEWER_HEADER),
        bytes: await readAtMost(limit, response),
      };
    });
  } catch {
    // An abort, a timeout and an oversized body all end in this one message.
    throw new Error("Orvel is unavailable. Please try again.");
  }
}

/** Keeps apart what each page asks, so that it can take its own requests back. */
export function createOrvelProxy(ask: AskService, validate: ValidateOrvelRequest = validateOrvelHttpRequest) {
  const running = new Map<number, Map<string, AbortController>>();
  return {
    async fetch(owner: number, asked: unknown): Promise<OrvelHttpAnswer> {
      const request = validate(asked);
      const own = running.get(owner) ?? new Map<string, AbortController>();
      // A second request with the same id would replace the first one's handle, and the first
      // could no longer be cancelled.
      if (own.has(request.id) || own.size >= MOST_AT_ONCE) {
        throw new Error("Orvel is busy. Please try again.");
      }
      const handle = new AbortController();
      // Nothing is awaited before this, so requests made in one go are all counted.
      running.set(owner, own.set(request.id, handle));
      try {
        return await fetchOrvelHttp(request, ask, handle.signal);
      } finally {
        own.delete(request.id);
        // After `dispose` the same owner may have a new map; an old request that ends late must
        // not remove that one.
        if (own.size === 0 && running.get(owner) === own) running.delete(owner);
      }
    },
    cancel: (owner: number, id: unknown): void =>
      running
        .get(owner)
        ?.get(id as string)
        ?.abort(),
    dispose(owner: number): void {
      for (const handle of running.get(owner)?.values() ?? []) handle.abort();
      running.delete(owner);
    },
  };
}

/** What pages ask Orvel, and the rest of the platform for it. */
export function orvelProxyHandlers(ask: AskService): Handlers {
  const orvel = createOrvelProxy(ask);
  const platform = createOrvelProxy(ask, validatePlatformRequest);
  const watch = watchPages<Owner>(({ id }) => {
    orvel.dispose(id);
    platform.dispose(id);
  });
  const fetchWith =
    (proxy: typeof orvel) =>
    (data: unknown, { view }: Sender) => {
      // Watched before asking, so that a page leaving midway has its requests aborted.
      watch(view);
      return proxy.fetch(view.id, data);
    };
  // Without data or an id the lookup finds nothing, and nothing happens.
  const cancelWith =
    (proxy: typeof orvel) =>
    (data: unknown, { view }: Sender) =>
      proxy.cancel(view.id, (data as { id?: unknown } | null)?.id);
  return {
    [C.ORVEL_FETCH]: fetchWith(orvel),
    [C.ORVEL_CANCEL]: cancelWith(orvel),
    [C.ORVEL_PLATFORM_FETCH]: fetchWith(platform),
    [C.ORVEL_PLATFORM_CANCEL]: cancelWith(platform),
  };
}
