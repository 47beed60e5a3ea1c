import type { Queries } from "../db";

/** A person as others see them. */
export interface KnownPerson {
  id: string;
  name: string;
  email: string;
  /** A path of this service. */
  avatarUrl: string | null;
}

/** In one line, since names stand in mails. */
const textOf = (value: unknown) => (typeof value === "string" ? value.replace(/\s+/g, " ").trim() : "");

/**
 * People write their own words: only a photo that lies here is shown to others. Any other address would learn who looks
 * at them, and when.
 */
function photoOf(metadata: Record<string, unknown>): string | null {
  const path = textOf(metadata.avatar_url);
  return /^[\da-f-]{36}\/\d+\.\w+$/.test(path) ? `/backend/photos/${path}` : null;
}

export function describeKnown(
  id: string,
  email: string,
  metadata: Record<string, unknown> | null,
): KnownPerson {
  const known = metadata ?? {};
  const whole = `${textOf(known.first_name)} ${textOf(known.last_name)}`.trim();
  const name = whole || textOf(known.full_name) || textOf(known.name);
  return { id, name: name.slice(0, 120), email, avatarUrl: photoOf(known) };
}

/** Null for somebody who has gone. */
export async function describePerson({ query }: Queries, id: string): Promise<KnownPerson | null> {
  const [row] = await query<{ email: string; metadata: Record<string, unknown> }>(
    "select email, metadata from people where id = $1",
    [id],
  );
  return row ? describeKnown(id, row.email, row.metadata) : null;
}
