import type { Database } from "../db";
import { hashToken, newToken } from "../db/secrets";
import { refuse, type Settings } from "../server";

/**
 * "confirm" and "recovery" links arrive as the same thing. A "code" proves the address that it was mailed to, a
 * "provider" code only that a provider knows the person.
 */
export type LinkKind = "confirm" | "recovery" | "email_change" | "code" | "provider";

interface LinkToken {
  person_id: string;
  email: string | null;
  password_hash: string | null;
  challenge: string | null;
  kind: LinkKind;
}

const HOURS: Record<LinkKind, number> = { confirm: 24, recovery: 1, email_change: 24, code: 1, provider: 1 };

/** The address with the token; it works once. */
export async function makeLink(
  db: Database,
  address: URL,
  kind: LinkKind,
  personId: string,
  effect: { email?: string; passwordHash?: string; challenge?: string } = {},
): Promise<string> {
  const { token, hash } = newToken();
  await db.query(
    `insert into link_tokens (hash, person_id, kind, email, password_hash, challenge, expires_at)
     values ($1, $2, $3, $4, $5, $6, now() + interval '${HOURS[kind]} hours')`,
    [hash, personId, kind, effect.email ?? null, effect.passwordHash ?? null, effect.challenge ?? null],
  );
  const link = new URL(address);
  if (kind === "code" || kind === "provider") link.searchParams.set("code", token);
  else {
    link.searchParams.set("token_hash", token);
    link.searchParams.set("type", kind === "email_change" ? kind : "recovery");
  }
  return link.href;
}

export async function useToken(db: Database, token: string, kinds: readonly [LinkKind, LinkKind?]) {
  const [found] = await db.query<LinkToken>(
    `delete from link_tokens where hash = $1 and kind in ($2, $3) and expires_at > now()
     returning person_id, email, password_hash, challenge, kind`,
    [hashToken(token), kinds[0], kinds[1] ?? kinds[0]],
  );
  const message = "This link has expired or was already used.";
  return found ?? refuse(403, "otp_expired", { message });
}

/**
 * Links lead to our own pages only: whoever gets the token is signed in. A bare path means the pages that people open,
 * since those of the desktop application open nowhere else.
 */
export function returnAddress(settings: Settings, origin: string, wanted: string | undefined): URL {
  const address = new URL(wanted ?? "/", settings.origins[0] ?? origin);
  if (address.origin !== origin && !settings.origins.includes(address.origin)) {
    refuse(400, "invalid_return_address", { message: "Links can only lead back to Velk." });
  }
  return address;
}
