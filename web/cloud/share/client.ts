import { currentSession, fetchService } from "@engine/cloud";
import { postStudioJson, readStudioJson } from "@engine/cloud/studio";

export interface ShareLink {
  url: string;
  /** How often somebody has opened it. */
  opened: number;
  /** The service runs on this machine, and no other one reaches it. */
  opensHereOnly: boolean;
}

/** The link to a project as its owner sees it; null while nobody else can view it. */
export const readShareLink = (projectId: string) =>
  readStudioJson<{ link: ShareLink | null }>(`/v1/studio/share?id=${projectId}`);

/** Makes a link, or ends the present one for good. */
export const setShareLink = (projectId: string, on: boolean) =>
  postStudioJson<{ link: ShareLink | null }>("/v1/studio/share", { id: projectId, on });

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
export async function shareApiFetch(path: string, init: RequestInit = {}): Promise<Response> {
  const token = currentSession()?.accessToken;
  const headers = { ...init.headers, ...(token && { Authorization: `Bearer ${token}` }) };
  const { response } = await fetchService(path, { ...init, headers, cache: "no-store" }).catch((error) => {
    init.signal?.throwIfAborted();
    throw new ShareError("offline", error instanceof Error ? error.message : "Network error");
  });
  if (response.ok) return response;
  if (response.status === 404) {
    throw new ShareError("not_found", "This link is off, or the project is gone.");
  }
  throw new ShareError("failed", `HTTP ${response.status}`);
}

const pathOf = (token: string) => `/v1/studio/shared/${token}`;

export interface SharedProject {
  project: { name: string };
  sharedBy: { name: string; avatar_url: string | null } | null;
}

export async function fetchSharedProject(token: string): Promise<SharedProject> {
  const answer = await (await shareApiFetch(pathOf(token))).json().catch(() => null);
  if (typeof answer?.project?.name !== "string") throw new ShareError("failed", "Malformed answer");
  return { project: answer.project, sharedBy: answer.shared_by ?? null };
}

/** The project's newest saved version, packed as it is stored. */
export async function fetchSharedDocument(token: string): Promise<{ bytes: Uint8Array; version: number }> {
  const response = await shareApiFetch(`${pathOf(token)}/doc`);
  const bytes = new Uint8Array(await response.arrayBuffer());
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
  for (let at = 0; at < keys.length; at += KEYS_SIGNED_AT_ONCE) {
    const response = await shareApiFetch(`${pathOf(token)}/sign`, {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ keys: keys.slice(at, at + KEYS_SIGNED_AT_ONCE) }),
      signal,
    }).catch((error) => {
      if (error instanceof ShareError && error.kind !== "offline") {
        throw new ShareError("failed", error.message || "Signing failed");
      }
      throw error;
    });
    const { urls } = (await response.json()) as { urls?: Record<string, string> };
    for (const [key, url] of Object.entries(urls ?? {})) signed.set(key, url);
  }
  return signed;
}
