import { type SignedInUser, savePhoto } from "@contracts/account";
import type { AnswerTo, Endpoint, Question } from "@contracts/endpoint";
import type { SessionRecord, SignInProvider } from "@contracts/sign-in";
import * as auth from "@contracts/sign-in";
import { createSignal, type Signal } from "solid-js";
import { addressOf } from "./request";
import { type Answer, askBackend, BackendError } from "./service";

export type { SignedInUser, SignInProvider };

export interface Session {
  accessToken: string;
  refreshToken: string;
  /** When the access token ends by this device's clock, in milliseconds. */
  expiresAt: number;
  user: SignedInUser;
}

export type AuthEvent = "SIGNED_IN" | "SIGNED_OUT" | "TOKEN_REFRESHED" | "USER_UPDATED";
type AuthListener = (event: AuthEvent, session: Session | null, before: Session | null) => void;

const STORAGE_KEY = "velk.session";
/** Stands in the place of a session that the service has ended, so that the other tabs know that nobody signed out. */
const ENDED_SESSION = JSON.stringify("ended");
const LOCK = "velk-session";
/** A request that is on its way when the token ends must still arrive. */
const MARGIN_MS = 60_000;

const isOver = (session: Session) => session.expiresAt - MARGIN_MS < Date.now();

const ENDED = new Set([
  "refresh_token_not_found",
  "refresh_token_already_used",
  "session_not_found",
  "session_expired",
]);
/** Whether the sign-in is over, and only a new one helps. */
export const isSessionEndedError = (error: unknown): boolean =>
  error instanceof BackendError && ENDED.has(error.code);

function readStored(): Session | null {
  try {
    const session = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? "null") as Session | null;
    const isWhole = session?.accessToken && session.refreshToken && typeof session.user?.id === "string";
    return isWhole ? session : null;
  } catch {
    return null;
  }
}

const listeners = new Set<AuthListener>();
/** Hears of every change of the session, whichever tab made it. */
export function onAuthEvent(listener: AuthListener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

let cell: Signal<Session | null> | undefined;
/** The session opens with the first question: the module also loads where there is no storage. */
function held(): Signal<Session | null> {
  if (!cell) {
    cell = createSignal(readStored());
    addEventListener("storage", ({ key, newValue }) => {
      if (key !== STORAGE_KEY && key !== null) return;
      if (newValue === ENDED_SESSION) setEnded(true);
      adopt(readStored());
    });
  }
  return cell;
}

/** Who is signed in on this device. Reactive. */
export const currentSession = (): Session | null => held()[0]();
export const currentUser = (): SignedInUser | null => currentSession()?.user ?? null;

function eventOf(before: Session | null, next: Session | null): AuthEvent | null {
  if (!next) return before && "SIGNED_OUT";
  if (before?.user.id !== next.user.id) return "SIGNED_IN";
  if (before.accessToken !== next.accessToken) return "TOKEN_REFRESHED";
  return JSON.stringify(before.user) === JSON.stringify(next.user) ? null : "USER_UPDATED";
}

const [hasEnded, setEnded] = createSignal(false);
/** The service has ended the sign-in, and nobody has signed in since. Reactive. */
export const signInHasEnded = hasEnded;

/** Takes over what is stored now, and tells of it. */
function adopt(next: Session | null): Session | null {
  if (next) setEnded(false);
  const [read, write] = held();
  const before = read();
  const event = eventOf(before, next);
  if (!event) return next;
  write(next);
  for (const listener of [...listeners]) listener(event, next, before);
  return next;
}

function keep(session: Session | null): Session | null {
  try {
    if (session) localStorage.setItem(STORAGE_KEY, JSON.stringify(session));
    else if (hasEnded()) localStorage.setItem(STORAGE_KEY, ENDED_SESSION);
    else localStorage.removeItem(STORAGE_KEY);
  } catch (error) {
    console.warn("[velk/session] the sign-in can't be stored and ends with this page", error);
  }
  return adopt(session);
}

type BackendEndpoint = Endpoint & { name: `${"GET" | "POST"} /backend/${string}` };
const placeOf = <E extends BackendEndpoint>(endpoint: E, question: Question<E>) =>
  addressOf(endpoint, question).slice("/backend".length);

/** Asks the backend what nobody needs to be signed in for. */
const askOpenly = <E extends BackendEndpoint & { isOpen: true }>(
  endpoint: E,
  question: Question<E> & { body?: object },
): Promise<Answer<AnswerTo<E>>> => askBackend(placeOf(endpoint, question), { body: question.body });

const sessionOf = (record: SessionRecord): Session => ({
  accessToken: record.access_token,
  refreshToken: record.refresh_token,
  expiresAt: Date.now() + record.expires_in * 1000,
  user: record.user,
});

const withLock = <T>(run: () => Promise<T>): Promise<T> =>
  // Without a secure origin a page has no locks; the service forgives two refreshes at the same moment.
  navigator.locks ? (navigator.locks.request(LOCK, run) as Promise<T>) : run();

/**
 * Replaces a session whose access token has ended. A refresh token works once, so the tabs take turns, and whoever
 * comes second finds what the first one got.
 */
const renew = (stale: Session): Promise<Answer<Session | null>> =>
  withLock(async () => {
    const stored = readStored();
    const isNewer = stored?.accessToken !== stale.accessToken;
    if (!stored || (isNewer && !isOver(stored))) return { data: adopt(stored), error: null };
    const body = { refresh_token: stored.refreshToken };
    const { data, error } = await askOpenly(auth.refreshSession, { body });
    // Somebody may have signed out, or in as another one, meanwhile.
    if (readStored()?.refreshToken !== stored.refreshToken) return { data: adopt(readStored()), error: null };
    if (error && isSessionEndedError(error)) {
      setEnded(true);
      keep(null);
    }
    return error ? { data: null, error } : { data: keep(sessionOf(data.session)), error: null };
  });

/** The session with a token that works for a while yet; the error says why there is none although somebody signed in. */
export async function freshSession(): Promise<Answer<Session | null>> {
  const session = currentSession();
  return session && isOver(session) ? renew(session) : { data: session, error: null };
}

/** Asks for a new token although the present one seems good: the service has refused it. */
export async function refreshSessionToken(): Promise<Answer<Session | null>> {
  const session = currentSession();
  return session ? renew(session) : { data: null, error: null };
}

/** Asks the backend as the person who is signed in. */
export async function askAsUser<T>(path: string, body?: object): Promise<Answer<T>> {
  const { data: session, error } = await freshSession();
  if (error) return { data: null, error };
  if (!session) return { data: null, error: new BackendError("session_not_found", "Not signed in") };
  const answer = await askBackend<T>(path, { body, token: session.accessToken });
  if (answer.error?.status === 401) noteRefusedToken(session.accessToken);
  return answer;
}

/** The same for an endpoint of the contracts. What went wrong stands in the answer. */
export const askOrError = <E extends BackendEndpoint>(
  endpoint: E,
  question: Question<E> & { body?: object },
): Promise<Answer<AnswerTo<E>>> => askAsUser(placeOf(endpoint, question), question.body);

/** A token that should be good was refused: the sign-in may have been ended elsewhere. */
export function noteRefusedToken(accessToken: string): void {
  if (currentSession()?.accessToken === accessToken) void refreshSessionToken();
}

// Signing in and out

async function enter(
  asked: Promise<Answer<{ session: SessionRecord | null }>>,
): Promise<Answer<Session | null>> {
  const { data, error } = await asked;
  if (error) return { data: null, error };
  return { data: data.session && keep(sessionOf(data.session)), error: null };
}

export const signInWithPassword = (email: string, password: string) =>
  enter(askOpenly(auth.signIn, { body: { email, password } }));

/** Without a session in the answer, a mail has to be confirmed first. */
export const signUp = (email: string, password: string, returnAddress: string) =>
  enter(askOpenly(auth.signUp, { body: { email, password, redirect_to: returnAddress } }));

/** Whose account a mailed link leads into. */
export const readMailedLink = (tokenHash: string) =>
  askOpenly(auth.readMailedLink, { body: { token_hash: tokenHash } });

/** Chooses an account's password by a mailed link and signs in to it, which signs out all its other devices. */
export const redeemMailedLink = (tokenHash: string, password: string) =>
  enter(askOpenly(auth.redeemMailedLink, { body: { token_hash: tokenHash, password } }));

export const sendPasswordReset = (email: string, returnAddress: string) =>
  askOpenly(auth.recoverPassword, { body: { email, redirect_to: returnAddress } });

const VERIFIER_KEY = "velk.session.verifier";
/** As long as a code works. */
const VERIFIER_MS = 60 * 60 * 1000;

/** A text that only this device knows, and what the service learns of it: a code is no good in other hands. */
async function makeChallenge(): Promise<string> {
  const verifier = btoa(String.fromCharCode(...crypto.getRandomValues(new Uint8Array(33))))
    .replaceAll("+", "-")
    .replaceAll("/", "_");
  localStorage.setItem(VERIFIER_KEY, `${verifier} ${Date.now()}`);
  const hash = await crypto.subtle.digest("SHA-256", new TextEncoder().encode(verifier));
  return btoa(String.fromCharCode(...new Uint8Array(hash)))
    .replaceAll("+", "-")
    .replaceAll("/", "_")
    .replace(/=+$/, "");
}

/** The address at which the person signs in with the provider. It leads back with a code. */
export async function providerAddress(
  provider: SignInProvider,
  returnAddress: string,
): Promise<Answer<{ url: string }>> {
  const query = { provider, redirect_to: returnAddress, code_challenge: await makeChallenge() };
  return askOpenly(auth.askProvider, { query });
}

export const sendSignInLink = async (email: string, returnAddress: string) =>
  askOpenly(auth.mailSignInLink, {
    body: { email, redirect_to: returnAddress, code_challenge: await makeChallenge() },
  });

/** Signs in with a code, if this device has asked for one: anybody can send a link with a code of their own. */
export async function exchangeSignInCode(code: string): Promise<Answer<Session | null>> {
  const [verifier, madeAt] = localStorage.getItem(VERIFIER_KEY)?.split(" ") ?? [];
  if (!verifier || !(Date.now() - Number(madeAt) < VERIFIER_MS)) {
    const message = "This sign-in was started on another device. Start it again here.";
    return { data: null, error: new BackendError("unknown_sign_in", message) };
  }
  localStorage.removeItem(VERIFIER_KEY);
  return enter(askOpenly(auth.exchangeCode, { body: { code, code_verifier: verifier } }));
}

/** Signs out on this device, whether or not the service can be told. */
export async function signOutLocally(): Promise<void> {
  const session = currentSession();
  keep(null);
  const body = { scope: "local" } as const;
  if (session) {
    await askBackend(placeOf(auth.signOut, { body }), { body, token: session.accessToken });
  }
}

const takeUser = (answer: Answer<{ user: SignedInUser }>) => {
  if (answer.data) keepUser(answer.data.user);
  return answer;
};

type UserChange =
  | { data: Record<string, unknown> }
  | { password: string; current_password: string }
  // The address that the account has already needs no password: the link confirms it.
  | { email: string; current_password?: string; redirect_to: string };

/**
 * Adds to what the person tells about themselves, changes the password, which signs out all other devices, or mails a
 * link to a new address, which holds once it was followed.
 */
export const updateUser = async (change: UserChange): Promise<Answer<{ user: SignedInUser }>> =>
  takeUser(await askOrError(auth.updateUser, { body: change }));

/** Takes the address into use that a mailed link confirms. */
export const confirmNewAddress = async (tokenHash: string): Promise<Answer<{ user: SignedInUser }>> =>
  takeUser(await askOrError(auth.confirmEmail, { body: { token_hash: tokenHash } }));

/** Takes a small picture in place of the person's photo. */
export const saveProfilePhoto = async (photo: Blob): Promise<Answer<{ user: SignedInUser }>> =>
  takeUser(await askOrError(savePhoto, { body: photo }));

/** The address at which another service connects to this account. */
export const connectAddress = (provider: SignInProvider, password: string, returnAddress: string) =>
  askOrError(auth.connectProvider, {
    body: { provider, current_password: password, redirect_to: returnAddress },
  });

export const disconnectProvider = async (provider: SignInProvider): Promise<Answer<{ user: SignedInUser }>> =>
  takeUser(await askOrError(auth.disconnectProvider, { body: { provider } }));

/** Deletes the account with all that is in it, which ends the sign-in. One without a password needs none. */
export async function deleteAccount(password: string): Promise<Answer<unknown>> {
  const answer = await askOrError(auth.deleteAccount, { body: { password } });
  if (!answer.error) keep(null);
  return answer;
}

/** Reads the user again. */
export async function refreshUser(): Promise<void> {
  const { data } = await askOrError(auth.readUser, {});
  if (data) keepUser(data.user);
}

function keepUser(user: SignedInUser): void {
  const session = readStored();
  if (session?.user.id === user.id) keep({ ...session, user });
}
