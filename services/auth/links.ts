import type { Database, Queries } from "../db";
import { hashToken, newToken } from "../db/secrets";
import { refuse, type Settings } from "../server";

/**
 * "confirm" and "recovery" links arrive as the same thing. A "code" proves the address that it was mailed to, a
 * "provider" code only that a provider knows the person. With "identity" the provider's answer belongs to an account that
 * is there already.
 */
export type LinkKind = "confirm" | "recovery" | "email_change" | "code" | "provider" | "identity";

interface LinkToken {
  person_id: string;
  email: string | null;
  challenge: string | null;
  kind: LinkKind;
}

/** What a link brings with it. */
export interface LinkEffect {
  email?: string | undefined;
  /** What only the device that asked for a code can answer. */
  challenge?: string | undefined;
}

const HOURS: Record<LinkKind, number> = {
  ...{ confirm: 24, recovery: 1, email_change: 24 },
  ...{ code: 1, provider: 1, identity: 1 },
};

/** The address with the token; it works once. */
export async function makeLink(
  db: Database,
  address: URL,
  kind: LinkKind,
  personId: string,
  effect: LinkEffect = {},
): Promise<string> {
  const { token, hash } = newToken();
  await db.query(
    `insert into link_tokens (hash, person_id, kind, email, challenge, expires_at)
     values ($1, $2, $3, $4, $5, now() + interval '${HOURS[kind]} hours')`,
    [hash, personId, kind, effect.email ?? null, effect.challenge ?? null],
  );
  const link = new URL(address);
  if (kind === "code" || kind === "provider") link.searchParams.set("code", token);
  else if (kind === "identity") link.searchParams.set("identity", token);
  else {
    link.searchParams.set("token_hash", token);
    link.searchParams.set("type", kind === "email_change" ? kind : "recovery");
  }
  return link.href;
}

type Kinds = readonly [LinkKind, LinkKind?];

const refuseLink = (): never =>
  refuse(403, "otp_expired", { message: "This link has expired or was already used." });

/** The address of the account that a link leads into. It can still be used. */
export async function readLink(db: Queries, token: string, kinds: Kinds): Promise<string> {
  const [found] = await db.query<{ email: string }>(
    `select people.email from link_tokens join people on people.id = person_id
     where hash = $1 and kind in ($2, $3) and expires_at > now()`,
    [hashToken(token), kinds[0], kinds[1] ?? kinds[0]],
  );
  return (found ?? refuseLink()).email;
}

/** Takes a link's token, which works once. With a person only if it is theirs. */
export async function useToken(db: Queries, token: string, kinds: Kinds, personId: string | null = null) {
  const [found] = await db.query<LinkToken>(
    `delete from link_tokens where hash = $1 and kind in ($2, $3) and expires_at > now()
       and ($4::uuid is null or person_id = $4)
     returning person_id, email, challenge, kind`,
    [hashToken(token), kinds[0], kinds[1] ?? kinds[0], personId],
  );
  return found ?? refuseLink();
}

/**
 * Links lead to our own pages only: whoever gets the token is signed in. A bare path means the pages that people open,
 * since those of the desktop application open nowhere else.
 */
export function returnAddress(settings: Settings, origin: string, wanted: string | undefined): URL {
  const base = settings.origins[0] ?? origin;
  const address = URL.canParse(wanted ?? "/", base) ? new URL(wanted ?? "/", base) : null;
  if (address && [origin, ...settings.origins].includes(address.origin)) return address;
  return refuse(400, "invalid_return_address", { message: "Links can only lead back to Velk." });
}
