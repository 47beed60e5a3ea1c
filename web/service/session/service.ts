import type { ServiceStatus } from "@contracts/service";
import { SERVICE_ORIGIN } from "@ground/settings";
import { createSignal } from "solid-js";

/** Where the service behind the pages answers. */
export const serviceOrigin = (): string => SERVICE_ORIGIN ?? location.origin;

/** Whether an address that others gave may be shown or followed: a public one, or one of the service itself. */
export function isSafeAddress(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, origin } = new URL(address);
  return protocol === "https:" || origin === new URL(serviceOrigin()).origin;
}

/** Whether asking makes sense: a service on this same machine answers without any network. */
export const mayReachService = (): boolean =>
  navigator.onLine || /^(localhost|127\.[\d.]+|\[::1\])$/.test(new URL(serviceOrigin()).hostname);

export type ServiceTrouble = "not_configured" | "offline";

const [trouble, setTrouble] = createSignal<ServiceTrouble | null>(null);
/** Why the service didn't answer the last request; null when it did, or before anything was asked. Reactive. */
export const serviceTrouble = trouble;

/** What went wrong with a request: the service's own code, or a `ServiceTrouble`. */
export class BackendError extends Error {
  override name = "BackendError";
  constructor(
    readonly code: string,
    message: string,
    readonly status = 0,
  ) {
    super(message);
  }
}

const TROUBLE_TEXT: Record<ServiceTrouble, string> = {
  not_configured: "Sign-in is not configured.",
  offline: "Accounts can’t be reached just now. Check your connection and try again.",
};

/** Database work that starts with the request may take a while; one that hangs must end. */
const TIMEOUT_MS = 60_000;

/**
 * Sends a request to the service and notes whether it is there. Where no service stands behind the pages, their own
 * server answers, and never with a record.
 */
export async function fetchService(
  path: string,
  init: RequestInit,
): Promise<{ response: Response; told: Record<string, unknown> | null }> {
  let response: Response;
  try {
    response = await fetch(serviceOrigin() + path, { credentials: "omit", redirect: "error", ...init });
  } catch (error) {
    const isGivenUp = init.signal?.aborted && (error as Error).name !== "TimeoutError";
    if (!isGivenUp) setTrouble("offline");
    throw error;
  }
  if (response.ok) {
    setTrouble(null);
    return { response, told: null };
  }
  const told: unknown = await response.json().catch(() => null);
  const record = told !== null && typeof told === "object" ? (told as Record<string, unknown>) : null;
  const isDown = record?.error === "service_down" || (!record && response.status >= 500);
  setTrouble(isDown ? "offline" : record ? null : "not_configured");
  return { response, told: record };
}

export type Answer<T> = { data: T; error: null } | { data: null; error: BackendError };

const refusal = (error: BackendError) => ({ data: null, error });

/** Says who asks; without a token nobody. */
export const studioAuthHeaders = (token: string | null | undefined): Record<string, string> =>
  token ? { Authorization: `Bearer ${token}` } : {};

/** Asks the hosted backend; a body is sent as JSON, or as the file that it is. What went wrong stands in the answer. */
export async function askBackend<T>(
  path: string,
  { body, token }: { body?: object | undefined; token?: string } = {},
): Promise<Answer<T>> {
  const isJson = body !== undefined && !(body instanceof Blob);
  try {
    const { response, told } = await fetchService(`/backend${path}`, {
      method: body === undefined ? "GET" : "POST",
      headers: {
        ...(isJson && { "Content-Type": "application/json" }),
        ...studioAuthHeaders(token),
      },
      body: isJson ? JSON.stringify(body) : body,
      signal: AbortSignal.timeout(TIMEOUT_MS),
    });
    if (response.ok) return { data: (await response.json()) as T, error: null };
    const kind = serviceTrouble();
    if (kind) return refusal(new BackendError(kind, TROUBLE_TEXT[kind], response.status));
    const code = typeof told?.error === "string" ? told.error : `http_${response.status}`;
    const message = typeof told?.message === "string" ? told.message : code;
    return refusal(new BackendError(code, message, response.status));
  } catch {
    return refusal(new BackendError("offline", TROUBLE_TEXT.offline));
  }
}

const [status, setStatus] = createSignal<Partial<ServiceStatus> | null>(null, {
  equals: (before, now) => JSON.stringify(before) === JSON.stringify(now),
});
/** What the service has said of itself; null until it has. Reactive. */
export const serviceStatus = status;

let asking: Promise<Answer<Partial<ServiceStatus>>> | undefined;

/** Finds out whether there is a service, and what it offers. */
export function readServiceStatus(): Promise<Answer<Partial<ServiceStatus>>> {
  asking ??= askBackend<Partial<ServiceStatus>>("/status").then((answer) => {
    asking = undefined;
    if (answer.data) setStatus(answer.data);
    if (answer.data?.configured === false) setTrouble("not_configured");
    return answer;
  });
  return asking;
}

/** The same for whoever can go by what the service has said before. */
export async function knowServiceStatus(): Promise<void> {
  if (!status()) await readServiceStatus();
}

/** Names of the other accounts by which people can sign in; null until a service has said so. Reactive. */
export const knownProviders = (): readonly string[] | null =>
  status()?.configured === false ? null : status() && (status()!.providers ?? []);

/** Whether mails leave the service. Otherwise they lie in its outbox, for whoever has started it. Reactive. */
export const sendsMails = (): boolean => status()?.mails !== false;

/** Whether a service stands behind the pages, where asking for what isn't there would fail. One out of reach does. */
export async function hasService(): Promise<boolean> {
  if (trouble() !== "not_configured") await knowServiceStatus();
  return trouble() !== "not_configured";
}
