/*
 * Starts, renews and checks sessions. A session is a row in sign_ins with refresh tokens, kept as
 * hashes, and a signed access token that isn't stored. startSession and refreshSession write their
 * rows in a transaction and then let describeSession build the answer. personOf checks the
 * signature and then looks for the row, so deleting the row ends the session for both kinds of
 * token.
 */
import { randomUUID } from "node:crypto";
import type { Database, Queries } from "../db";
import { hashToken, isSigned, newToken, signText } from "../db/secrets";
import { type Person, refuse, type Service } from "../server";
import { type Asking, noteSender } from "./attempts";

const ACCESS_SECONDS = 60 * 60;
/** Two tabs may refresh with the same token at the same moment. */
const REUSE_SECONDS = 10;

/** From each use. */
const LIFETIME = "interval '90 days'";
const LONGEST_LIFETIME = "interval '1 year'";

export interface User {
  id: string;
  email: string;
  email_confirmed_at: string | null;
  is_anonymous: false;
  identities: { provider: string }[];
  app_metadata: { provider: string; providers: string[] };
  user_metadata: Record<string, unknown>;
  created_at: string;
}

export async function readUser(db: Queries, id: string): Promise<User> {
  const [row] = await db.query<{
    email: string;
    email_confirmed_at: Date | null;
    metadata: Record<string, unknown>;
    created_at: Date;
    has_password: boolean;
    providers: string | null;
  }>(
    `select email, email_confirmed_at, metadata, created_at, password_hash is not null as has_password,
       (select string_agg(provider, ',' order by provider) from identities where person_id = people.id) as providers
     from people where id = $1`,
    [id],
  );
  if (!row) return refuse(401, "session_not_found", { message: "This account no longer exists." });
  // A password counts as the provider "email" and comes first: with a password, Apple and Google
  // the list is email, apple, google, and email becomes the main one.
  const providers = [...(row.has_password ? ["email"] : []), ...(row.providers?.split(",") ?? [])];
  return {
    id,
    email: row.email,
    email_confirmed_at: row.email_confirmed_at?.toISOString() ?? null,
    is_anonymous: false,
    identities: providers.map((provider) => ({ provider })),
    app_metadata: { provider: providers[0] ?? "email", providers },
    user_metadata: row.metadata,
    created_at: row.created_at.toISOString(),
  };
}

async function describeSession(db: Database, { id, signInId }: Person, refreshToken: string) {
  const expiresAt = Math.floor(Date.now() / 1000) + ACCESS_SECONDS;
  // personOf splits this at the dots and checks the signature over the same three parts, so order
  // and number must match there.
  const claims = `${signInId}.${id}.${expiresAt}`;
  return {
    access_token: `${claims}.${await signText(db, "access", claims)}`,
    token_type: "bearer",
    expires_in: ACCESS_SECONDS,
    expires_at: expiresAt,
    refresh_token: refreshToken,
    user: await readUser(db, id),
  };
}

/** Signs a person in who has proven who they are. */
export async function startSession(call: Asking, personId: string) {
  const { db } = call;
  const person = { id: personId, signInId: randomUUID() };
  const { token, hash } = newToken();
  // The sign-in, its first refresh token and the note on the sender are saved together or not at
  // all.
  await db.transaction(async (queries) => {
    const { query } = queries;
    await query(`insert into sign_ins (id, person_id, expires_at) values ($1, $2, now() + ${LIFETIME})`, [
      person.signInId,
      personId,
    ]);
    await query("insert into refresh_tokens (hash, sign_in_id) values ($1, $2)", [hash, person.signInId]);
    await noteSender(call, queries, personId);
  });
  return describeSession(db, person, token);
}

/**
 * A new session for a refresh token, which is used up by that. A used one in another hand means that it was stolen:
 * then the whole sign-in ends. It comes again in the same hand when the answer got lost: then nobody has used what was
 * in it, and nobody may any more.
 */
export async function refreshSession(db: Database, refreshToken: string) {
  const next = newToken();
  // Failures come back as text instead of being thrown in here, since a throw would roll back the
  // delete that ends the sign-in.
  const outcome = await db.transaction(async ({ query }): Promise<Person | string> => {
    // The lock on the sign-in's row makes refreshes of one sign-in take turns. A token is unheard
    // when it has successors and none of them was used.
    const [found] = await query<{
      id: string;
      person_id: string;
      is_over: boolean;
      is_late: boolean;
      is_unheard: boolean;
    }>(
      `select s.id, s.person_id, s.expires_at < now() as is_over,
         coalesce(t.used_at < now() - interval '${REUSE_SECONDS} seconds', false) as is_late,
         (select count(*) > 0 and count(used_at) = 0 from refresh_tokens where parent = t.hash) as is_unheard
       from refresh_tokens t join sign_ins s on s.id = t.sign_in_id
       where t.hash = $1 for update of s`,
      [hashToken(refreshToken)],
    );
    if (!found) return "refresh_token_not_found";
    // Say a token was first used at 10:00:00. At 10:00:05 it still works. At 10:01:00 it works
    // only if its successors are all unused; otherwise the sign-in is deleted.
    if (found.is_over || (found.is_late && !found.is_unheard)) {
      await query("delete from sign_ins where id = $1", [found.id]);
      return found.is_over ? "session_expired" : "refresh_token_already_used";
    }
    const hash = hashToken(refreshToken);
    if (found.is_late) {
      // The lost successors are marked as used. Without a parent they stay out of the next
      // is_unheard count, where a used one would make a second lost answer look like theft.
      await query("update refresh_tokens set used_at = now(), parent = null where parent = $1", [hash]);
    }
    // The first use keeps its time, so repeating a token doesn't stretch the ten seconds.
    await query("update refresh_tokens set used_at = coalesce(used_at, now()) where hash = $1", [hash]);
    await query("insert into refresh_tokens (hash, sign_in_id, parent) values ($1, $2, $3)", [
      next.hash,
      found.id,
      hash,
    ]);
    // The year runs from the start: a sign-in refreshed on day 300 lasts until about day 365, not
    // 390.
    await query(
      `update sign_ins set expires_at = least(now() + ${LIFETIME}, started_at + ${LONGEST_LIFETIME}) where id = $1`,
      [found.id],
    );
    return { id: found.person_id, signInId: found.id };
  });
  if (typeof outcome === "string") {
    return refuse(400, outcome, { message: "This sign-in has ended. Sign in again." });
  }
  return describeSession(db, outcome, next.token);
}

/** Whose access token it is; null when it is no good or its sign-in has ended. */
export async function personOf({ db }: Service, token: string): Promise<Person | null> {
  const [signInId, id, expiresAt, signature, ...rest] = token.split(".");
  if (!signInId || !id || !expiresAt || !signature || rest.length > 0) return null;
  if (!(await isSigned(db, "access", `${signInId}.${id}.${expiresAt}`, signature))) return null;
  if (Number(expiresAt) * 1000 < Date.now()) return null;
  // The signed token alone would hold for up to an hour; this lookup stops it as soon as its
  // sign-in has ended.
  const [found] = await db.query("select from sign_ins where id = $1 and expires_at > now()", [signInId]);
  return found ? { id, signInId } : null;
}
