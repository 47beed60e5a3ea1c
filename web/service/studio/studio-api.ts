import type { CloudProject } from "@contracts/projects";
import { fetchService, serviceTrouble, studioAuthHeaders } from "@service/session/service";
import { freshSession, noteRefusedToken } from "@service/session/session";

export type StudioErrorKind =
  "unavailable" | "unauthenticated" | "offline" | "deleted" | "conflict" | "too_large" | "locked" | "failed";

export type { CloudProject };

interface ErrorFields {
  status?: number;
  /** The project as the service has it, with a conflict or a lock. */
  project?: CloudProject;
  /** The service's whole answer. */
  detail?: Record<string, unknown>;
}

/** Why a request to the studio service failed; callers decide on the kind. */
export class StudioApiError extends Error {
  override name = "StudioApiError";
  readonly status?: number;
  readonly project?: CloudProject;
  readonly detail?: Record<string, unknown>;
  constructor(
    readonly kind: StudioErrorKind,
    message: string,
    fields: ErrorFields = {},
  ) {
    super(message);
    Object.assign(this, fields);
  }
}

export interface StudioRequest {
  /** Send it only while this account is signed in. */
  ownerId?: string;
  /** Whoever asks needs no account, and doesn't say who they are. */
  isOpen?: boolean;
  method?: string;
  contentType?: string;
  body?: BodyInit;
  signal?: AbortSignal;
}

/** A small question is answered soon or never. */
const PATIENCE_MS = 20_000;

/** Also ends the wait for a service that says nothing. */
export const withinPatience = (signal?: AbortSignal): AbortSignal =>
  AbortSignal.any([AbortSignal.timeout(PATIENCE_MS), ...(signal ? [signal] : [])]);

function describeRefusal(status: number, detail: Record<string, unknown> | null): StudioApiError {
  const code = typeof detail?.error === "string" ? detail.error : "";
  const fields = { status, ...(detail && { detail }) };
  const project = detail?.project as CloudProject | undefined;
  const withProject = project ? { project } : {};
  if (status === 404 && code === "not_found") {
    return new StudioApiError("unavailable", "Cloud projects are not available yet", fields);
  }
  if (status === 401) return new StudioApiError("unauthenticated", "Session expired", { status });
  if (code === "project_deleted") {
    return new StudioApiError("deleted", "This project was deleted on another device", { status });
  }
  if (code === "version_conflict" || code === "version_moved") {
    return new StudioApiError("conflict", "This project changed elsewhere", { status, ...withProject });
  }
  if (status === 413) return new StudioApiError("too_large", "Too large to store", fields);
  if (status === 423 && code === "editing_elsewhere") {
    const message = "A teammate is editing this project";
    return new StudioApiError("locked", message, { ...fields, ...withProject });
  }
  if (code === "viewer_seat") {
    const message = "Viewers can look at team projects but not change them";
    return new StudioApiError("locked", message, fields);
  }
  if (code === "team_ended") {
    return new StudioApiError("locked", "This team has ended, so its projects can’t be changed", fields);
  }
  return new StudioApiError("failed", code || `HTTP ${status}`, fields);
}

/** The access token of whoever is signed in, or null; an error when it can't be renewed just now. */
export async function studioAccessToken(ownerId?: string): Promise<string | null> {
  const { data: session, error } = await freshSession();
  if (error && !session) {
    if (error.code === "offline" || error.status >= 500) throw new StudioApiError("offline", error.message);
    return null;
  }
  return session && (!ownerId || session.user.id === ownerId) ? session.accessToken : null;
}

/** Asks the studio service as the person who is signed in. Every failure is a `StudioApiError`. */
export async function studioApiRequest(
  path: string,
  { ownerId, isOpen, method = "GET", contentType, body, signal }: StudioRequest = {},
): Promise<Response> {
  const token = isOpen ? null : await studioAccessToken(ownerId);
  if (!token && !isOpen) throw new StudioApiError("unauthenticated", "Not signed in");
  const headers = {
    ...studioAuthHeaders(token),
    ...(contentType && { "Content-Type": contentType }),
  };
  const { response, told } = await fetchService(path, { method, headers, body, signal }).catch((error) => {
    if (signal?.aborted && signal.reason?.name === "TimeoutError")
      throw new StudioApiError("offline", "The service doesn’t answer");
    signal?.throwIfAborted();
    throw new StudioApiError("offline", error instanceof Error ? error.message : "Network error");
  });
  if (response.ok) return response;
  if (serviceTrouble() === "offline") {
    throw new StudioApiError("offline", "The service doesn’t answer", { status: response.status });
  }
  if (token && response.status === 401) noteRefusedToken(token);
  throw describeRefusal(response.status, told);
}
