import { isDesktopApp } from "@ground/page";
import { type Answer, serviceTrouble } from "./service";
import { freshSession, isSessionEndedError, refreshSessionToken, type Session } from "./session";

const ENDPOINT = "/orvel/api/platform/session";
const LOCK = "velk-orvel-session-bridge";
const ATTEMPTS = 5;

export class OrvelSessionRefusedError extends Error {
  override name = "OrvelSessionRefusedError";
  constructor() {
    super("Orvel refused the Velk session");
  }
}

export class OrvelSignInEndedError extends Error {
  override name = "OrvelSignInEndedError";
  constructor() {
    super("The Velk sign-in has ended");
  }
}

/** What the hand-off needs of the sign-in. */
export interface OrvelAuth {
  session(): Promise<Answer<Session | null>>;
  refresh(): Promise<Answer<Session | null>>;
}

const ownAuth: OrvelAuth = { session: freshSession, refresh: refreshSessionToken };

export interface HandOff {
  userId: string | null;
  accessToken: string | null;
}

interface HandOffOptions {
  signal?: AbortSignal;
  /** Runs the work while no other page does the same. */
  exclusive?: <T>(work: () => Promise<T>) => Promise<T>;
  fetcher?: typeof fetch;
}

function alone<T>(work: () => Promise<T>): Promise<T> {
  if (!navigator.locks) return Promise.reject(new Error("Session lock unavailable"));
  return navigator.locks.request(LOCK, work) as Promise<T>;
}

async function readIdentity(auth: OrvelAuth): Promise<HandOff> {
  const { data: session, error } = await auth.session();
  if (error) throw error;
  if (!session) return { userId: null, accessToken: null };
  const { accessToken, user } = session;
  if (!user?.id || !accessToken) throw new Error("Invalid Velk session");
  return { userId: user.id, accessToken };
}

/**
 * Gives Orvel, which keeps a session of its own, the person who is signed in here. All pages do it one after the other;
 * a sign-in that changes meanwhile is handed over again. Null when it was called off before it began.
 */
export function handOffSessionToOrvel(
  auth: OrvelAuth = ownAuth,
  { signal, exclusive = alone, fetcher = fetch }: HandOffOptions = {},
): Promise<HandOff | null> {
  return exclusive(async () => {
    if (signal?.aborted) return null;
    for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
      const identity = await readIdentity(auth);
      if (attempt === 0 && signal?.aborted) return null;
      const isSignedIn = identity.userId !== null;
      const { status } = await fetcher(ENDPOINT, {
        method: isSignedIn ? "POST" : "DELETE",
        headers: {
          "x-velk-orvel-session": "1",
          ...(isSignedIn && { "Content-Type": "application/json" }),
        },
        body: isSignedIn ? JSON.stringify(identity) : undefined,
        credentials: "same-origin",
        cache: "no-store",
        redirect: "error",
        signal,
      });
      if (status === 401 && isSignedIn) throw new OrvelSessionRefusedError();
      if (status !== 204) throw new Error("Orvel session unavailable");
      noteHandOver(isSignedIn);
      const now = await readIdentity(auth);
      if (now.userId === identity.userId && now.accessToken === identity.accessToken) return identity;
    }
    throw new Error("Velk session changed during handoff");
  });
}

/** Whether Orvel's session belongs to the person; a view of theirs opens only then. */
export async function confirmSessionUser(
  session: Session | null,
  signal?: AbortSignal,
  auth: OrvelAuth = ownAuth,
  options: HandOffOptions = {},
): Promise<boolean> {
  if (!session || isDesktopApp() || serviceTrouble() === "not_configured") return false;
  const handOff = () => handOffSessionToOrvel(auth, { ...options, signal });
  let result: HandOff | null;
  try {
    result = await handOff();
  } catch (refusal) {
    if (!(refusal instanceof OrvelSessionRefusedError) || signal?.aborted) throw refusal;
    const before = await readIdentity(auth);
    const { data: renewed, error } = await auth.refresh();
    if (signal?.aborted) return false;
    if (isSessionEndedError(error)) throw new OrvelSignInEndedError();
    if (!renewed || renewed.accessToken === before.accessToken) throw refusal;
    result = await handOff();
  }
  return !signal?.aborted && result?.userId === session.user.id;
}

const HANDED_OVER_KEY = "velk-orvel:handed-over";

/**
 * Hands the session over in the next turn, where Orvel has been opened before. Whoever opens it finds out whether that
 * went well.
 */
export function scheduleOrvelHandOff(): void {
  if (!isDesktopApp() && hasHandedOver()) setTimeout(() => handOffSessionToOrvel().catch(() => {}));
}

/** Nobody else has to wake the service for Orvel. */
function hasHandedOver(): boolean {
  try {
    return localStorage.getItem(HANDED_OVER_KEY) !== null;
  } catch {
    return true;
  }
}
function noteHandOver(isSignedIn: boolean): void {
  try {
    if (isSignedIn) localStorage.setItem(HANDED_OVER_KEY, "1");
    else localStorage.removeItem(HANDED_OVER_KEY);
  } catch {
    // Then it is handed over each time.
  }
}
