/*
 * Fetches what a share link opens: the project with who shared it, its packed document, and
 * addresses for its media. Each request goes through shareApiFetch, which turns a failed
 * connection or a bad status into a ShareError. Callers tell by its kind whether to wait for the
 * network, give the link up, or report a failure. The media addresses are asked for in batches,
 * one after the other, and gathered into one map.
 */
import type { AnswerTo, Endpoint, Question } from "@contracts/endpoint";
import { readSharedDocument, readSharedProject, signSharedMedia } from "@contracts/shares";
import { currentSession, fetchService, studioAuthHeaders } from "@service/session";
import { requestOf } from "@service/session/request";

/** Why a shared project can't be had. */
export class ShareError extends Error {
  override name = "ShareError";
  constructor(
    readonly kind: "offline" | "not_found" | "failed",
    message: string,
  ) {
    super(message);
  }
}

/** Asks for something that whoever has a link may see, signed in or not. */
async function shareApiFetch<E extends Endpoint & { isOpen: true }>(
  endpoint: E,
  { signal, ...question }: Question<E> & { signal?: AbortSignal },
): Promise<Response> {
  // This is the session's token, not the one in the link. It is undefined for somebody who isn't
  // signed in, and the request goes out all the same.
  const token = currentSession()?.accessToken;
  const { address, contentType, ...init } = requestOf(endpoint, question as Question<E>);
  const headers = {
    ...(contentType && { "Content-Type": contentType }),
    ...studioAuthHeaders(token),
  };
  const { response } = await fetchService(address, { ...init, headers, signal, cache: "no-store" }).catch(
    (error) => {
      // A cancelled request rejects as well. Throwing the signal's own reason first keeps it from
      // being taken for a lost connection.
      signal?.throwIfAborted();
      throw new ShareError("offline", error instanceof Error ? error.message : "Network error");
    },
  );
  if (response.ok) return response;
  if (response.status === 404) {
    throw new ShareError("not_found", "This link is off, or the project is gone.");
  }
  throw new ShareError("failed", `HTTP ${response.status}`);
}

type Shared = AnswerTo<typeof readSharedProject>;
export interface SharedProject {
  project: Shared["project"];
  sharedBy: Shared["shared_by"];
}

export async function fetchSharedProject(token: string): Promise<SharedProject> {
  const response = await shareApiFetch(readSharedProject, { path: { token } });
  // A body that isn't JSON becomes null and so fails the same check as an answer without a name.
  const answer = await response.json().catch(() => null);
  if (typeof answer?.project?.name !== "string") throw new ShareError("failed", "Malformed answer");
  return { project: answer.project, sharedBy: answer.shared_by ?? null };
}

/** The project's newest saved version, packed as it is stored. */
export async function fetchSharedDocument(token: string): Promise<{ bytes: Uint8Array; version: number }> {
  const response = await shareApiFetch(readSharedDocument, { path: { token } });
  const bytes = new Uint8Array(await response.arrayBuffer());
  // A missing or unreadable header gives 0, so 0 means that the version isn't known.
  return { bytes, version: Number(response.headers.get("X-Velk-Doc-Version")) || 0 };
}

const KEYS_SIGNED_AT_ONCE = 500;

/** Addresses under which the media of a shared project can be read; those that it doesn't name are missing. */
export async function signSharedMediaUrls(
  token: string,
  keys: readonly string[],
  signal?: AbortSignal,
): Promise<Map<string, string>> {
  const signed = new Map<string, string>();
  // With 1200 keys this asks three times, for 500, 500 and 200; with none it asks nothing and
  // answers an empty map.
  for (let at = 0; at < keys.length; at += KEYS_SIGNED_AT_ONCE) {
    const body = { keys: keys.slice(at, at + KEYS_SIGNED_AT_ONCE) };
    const response = await shareApiFetch(signSharedMedia, { path: { token }, body, signal }).catch(
      (error) => {
        // Here even "not_found" becomes "failed", with its message kept. "offline" and a cancelled
        // request pass through unchanged, so callers can still tell them apart.
        if (error instanceof ShareError && error.kind !== "offline") {
          throw new ShareError("failed", error.message || "Signing failed");
        }
        throw error;
      },
    );
    const { urls } = (await response.json()) as Partial<AnswerTo<typeof signSharedMedia>>;
    for (const [key, url] of Object.entries(urls ?? {})) signed.set(key, url);
  }
  return signed;
}
