import type { IncomingMessage } from "node:http";
import type { Database, Queries } from "../db";
import { hashToken } from "../db/secrets";
import { LIMITS, refuse, type Service, senderOf } from "../server";

/** A request, and what it takes to answer it. */
export type Asking = Service & { readonly request: IncomingMessage };
type Span = "15 minutes" | "1 hour" | "1 day";

/** Counts one more, and gives how many there were within the span. */
async function count(db: Database, key: string, span: Span): Promise<number> {
  const [row] = await db.query<{ count: number }>(
    `insert into attempts (key, count, until) values ($1, 1, now() + $2::text::interval)
     on conflict (key) do update set
       count = case when attempts.until < now() then 1 else attempts.count + 1 end,
       until = case when attempts.until < now() then excluded.until else attempts.until end
     returning count`,
    [key, span],
  );
  return row!.count;
}

const hashSender = (call: Asking, personId: string) =>
  hashToken(`${personId} ${senderOf(call.settings, call.request)}`);

/** Remembers from where somebody has signed in. */
export const noteSender = (call: Asking, { query }: Queries, personId: string) =>
  query(
    `insert into known_senders (hash, person_id) values ($1, $2)
     on conflict (hash) do update set seen_at = now()`,
    [hashSender(call, personId), personId],
  );

async function isKnownSender(call: Asking, personId: string | undefined): Promise<boolean> {
  if (!personId) return false;
  const [known] = await call.db.query("select from known_senders where hash = $1", [
    hashSender(call, personId),
  ]);
  return !!known;
}

/**
 * Counts an attempt, and refuses it when there were too many: for one address from one sender, or from one sender
 * altogether. Gives a function that takes the count back, for an attempt that was right.
 */
export async function countAttempt(call: Asking, what: string, address: string) {
  const sender = senderOf(call.settings, call.request);
  const limits = {
    [`${what} ${sender} ${address}`]: LIMITS.attemptsForAddress,
    [`${what} ${sender}`]: LIMITS.attemptsOfSender,
  };
  for (const [key, most] of Object.entries(limits)) {
    if ((await count(call.db, key, "15 minutes")) <= most) continue;
    const message = "Too many attempts. Wait a quarter of an hour and try again.";
    refuse(429, "too_many_attempts", { message });
  }
  return () => takeBack(call.db, Object.keys(limits));
}

const takeBack = async (db: Database, keys: readonly string[]): Promise<void> => {
  for (const key of keys) {
    await db.query("update attempts set count = count - 1 where key = $1 and count > 0", [key]);
  }
};

/**
 * The same for a password. Many senders together may guess at one account only so often, whether or not it exists. Who
 * has signed in from this sender before is not kept out by that, and a mailed link lets everybody in.
 */
export async function countGuess(call: Asking, address: string, personId: string | undefined) {
  const takeBackAttempt = await countAttempt(call, "sign-in", address);
  if (await isKnownSender(call, personId)) return takeBackAttempt;
  const key = `sign-in ${address}`;
  if ((await count(call.db, key, "1 hour")) > LIMITS.guesses) {
    const message = "Too many wrong passwords for this account. Have a link mailed to you, or wait an hour.";
    refuse(429, "too_many_guesses", { message });
  }
  return async () => {
    await takeBackAttempt();
    await takeBack(call.db, [key]);
  };
}

/**
 * Whether another link for the same purpose may be mailed to an address. After so many within an hour there are some
 * that still work.
 */
export const mayMailLink = async (db: Database, purpose: string, address: string): Promise<boolean> =>
  (await count(db, `${purpose} links ${address}`, "1 hour")) <= LIMITS.mailedLinks;

/** Refuses mails to strangers with one's own words after so many within a day. */
export async function countInvitation(db: Database, personId: string, most: number): Promise<void> {
  if ((await count(db, `invitations ${personId}`, "1 day")) <= most) return;
  const message = "You have invited many people today. Wait until some have joined, or until tomorrow.";
  refuse(429, "too_many_invitations", { message });
}

/** For whoever has used such a link, which has made the others useless. */
export const forgetMailedLinks = ({ query }: Queries, purpose: string, address: string) =>
  query("delete from attempts where key = $1", [`${purpose} links ${address}`]);
