import { claimHandle } from "@contracts/account";
import { RESERVED_HANDLES } from "@contracts/handles";
import { callProcedure, readRow } from "./backend";
import { type BackendError, serviceOrigin } from "./service";
import { currentUser, type SignedInUser } from "./session";

export const GENERIC_ERROR_MESSAGE = "Something went wrong. Please try again.";

const LEAST_LETTERS = 3;
export const MOST_HANDLE_LETTERS = 24;

export const normalizeHandle = (text: string): string => text.trim().replace(/^@+/, "").toLowerCase();

/** What is wrong with a handle, in words for the person; null when it may be claimed. */
export function handleProblem(text: string): string | null {
  const handle = normalizeHandle(text);
  if (!handle) return "Choose a handle.";
  if (handle.length < LEAST_LETTERS) return `Use at least ${LEAST_LETTERS} characters.`;
  if (handle.length > MOST_HANDLE_LETTERS) return `Use ${MOST_HANDLE_LETTERS} characters or fewer.`;
  if (!/^[a-z0-9][a-z0-9_]*[a-z0-9]$/.test(handle)) {
    return "Use letters, numbers, and underscores. Start and end with a letter or number.";
  }
  return RESERVED_HANDLES.has(handle) ? "That handle is reserved." : null;
}

const saysCode = ({ code, message }: BackendError, text: string) => `${code} ${message}`.includes(text);

/** Makes the handle the person's own; `problem` says why it can't be. */
export async function claimAccountHandle(
  handle: string,
): Promise<{ handle: string; problem: null } | { handle: null; problem: string }> {
  const { data, error } = await callProcedure(claimHandle, { p_handle: handle });
  if (typeof data === "string") return { handle: data, problem: null };
  const refuse = (problem: string) => ({ handle: null, problem });
  if (error && (error.code === "23505" || saysCode(error, "handle_taken"))) {
    return refuse("That handle is taken. Try another.");
  }
  if (error && (error.code === "22023" || saysCode(error, "handle_invalid"))) {
    return refuse(
      "Use 3 to 24 letters, numbers or underscores, starting and ending with a letter or number.",
    );
  }
  return refuse(GENERIC_ERROR_MESSAGE);
}

/** The handle that the person has claimed, or an empty text. */
export async function readOwnHandle(userId: string): Promise<string> {
  const own = [{ column: "user_id", is: "equal", value: userId }] as const;
  const { data } = await readRow<{ handle: string }>("account_handles", ["handle"], own);
  return data?.handle ?? "";
}

const textOf = (value: unknown): string => (typeof value === "string" ? value.trim() : "");

/** First and last name as the person's metadata have them, whoever wrote those. */
export function splitUserName(user: Pick<SignedInUser, "user_metadata"> | null): {
  first: string;
  last: string;
} {
  const known = user?.user_metadata ?? {};
  const [first, last] = [textOf(known.first_name), textOf(known.last_name)];
  if (first || last) return { first, last };
  const [whole = "", ...rest] = (textOf(known.full_name) || textOf(known.name)).split(/\s+/);
  return { first: whole, last: rest.join(" ") };
}

/** What the pages call somebody: their name, else the address that they signed in with. */
export function displayNameOf(user: SignedInUser | null): string {
  const { first, last } = splitUserName(user);
  return `${first} ${last}`.trim() || user?.email || "User";
}

/** Where the photo of whoever is signed in lies, if they have one. Reactive. */
export function resolveAvatarUrl(): string | null {
  const path = textOf(currentUser()?.user_metadata.avatar_url);
  // Other services that know the person give whole addresses.
  if (!path || /^https?:/.test(path)) return path || null;
  return `${serviceOrigin()}/backend/photos/${path}`;
}

/** Where somebody else's photo lies: at the service, which need not be where the page comes from, or elsewhere. */
export const avatarAddress = (url: string | null | undefined): string | null =>
  url?.startsWith("/") ? serviceOrigin() + url : url || null;

/** Whether the person can come in with a password, and not only through another service. */
export const hasPasswordSignIn = (user: SignedInUser | null): boolean =>
  !!(user?.app_metadata.providers ?? [user?.app_metadata.provider]).includes("email");
