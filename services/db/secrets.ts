import { createHash, createHmac, randomBytes, timingSafeEqual } from "node:crypto";
import type { Area } from "../server/route";
import type { Database } from ".";
import tables from "./secrets-and-turns.sql?raw";

const known = new WeakMap<Database, Map<string, string>>();

/** A random text that all copies of the program share, made when first asked for. */
async function secretOf(db: Database, name: string): Promise<string> {
  const secrets = known.get(db) ?? new Map<string, string>();
  known.set(db, secrets);
  const present = secrets.get(name);
  if (present) return present;
  const made = randomBytes(32).toString("base64url");
  await db.query("insert into secrets values ($1, $2) on conflict do nothing", [name, made]);
  const [stored] = await db.query<{ value: string }>("select value from secrets where name = $1", [name]);
  secrets.set(name, stored!.value);
  return stored!.value;
}

/** Proves that this service has written the text, for the named purpose only. */
export const signText = async (db: Database, purpose: string, text: string): Promise<string> =>
  createHmac("sha256", await secretOf(db, purpose))
    .update(text)
    .digest("base64url");

export async function isSigned(db: Database, purpose: string, text: string, signature: string) {
  const [given, right] = [Buffer.from(signature), Buffer.from(await signText(db, purpose, text))];
  return given.length === right.length && timingSafeEqual(given, right);
}

/** A text that nobody can guess, and what is stored of it: whoever reads the database can't use it. */
export function newToken(): { token: string; hash: string } {
  const token = randomBytes(32).toString("base64url");
  return { token, hash: hashToken(token) };
}

export const hashToken = (token: string): string => createHash("sha256").update(token).digest("base64url");

export const secretsArea: Area = { name: "secrets", routes: [], migrations: [tables] };
