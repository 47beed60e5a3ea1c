import type { IncomingMessage, ServerResponse } from "node:http";
import type { Database } from "../db";
import { hashToken, isSigned, signText } from "../db/secrets";

// Other people who use this computer can open the page on which somebody says who they are. So whoever was here before
// shows something that only their browser has, or the mails that lie here.

/** Somebody as a provider knows them. */
export interface Identity {
  provider: "google" | "apple";
  email: string;
}

export interface Asked {
  readonly db: Database;
  readonly request: IncomingMessage;
  readonly response: ServerResponse;
  readonly origin: string;
}

export const PROOF_PATH = "/backend/auth/provider";
const YEAR_SECONDS = 365 * 24 * 60 * 60;

const textOf = ({ provider, email }: Identity) => `${provider} ${email}`;

export const proofOf = (db: Database, identity: Identity): Promise<string> =>
  signText(db, "provider", textOf(identity));

/** Browsers give a cookie to every port of a name: two copies of the program must not take each other's. */
const nameOf = (origin: string, identity: Identity) =>
  `velk-known${new URL(origin).port}-${hashToken(textOf(identity)).slice(0, 16)}`;

/** For the browser in which somebody has signed in. */
export const proofCookie = async ({ db, origin }: Asked, identity: Identity): Promise<string> =>
  `${nameOf(origin, identity)}=${await proofOf(db, identity)}; Path=${PROOF_PATH}; Max-Age=${YEAR_SECONDS}; HttpOnly; SameSite=Lax`;

/** Whether the request shows it, in the cookie or as `proof`. */
export async function isProven(
  { db, request, origin }: Asked,
  identity: Identity,
  proof = "",
): Promise<boolean> {
  const start = `${nameOf(origin, identity)}=`;
  const cookie = request.headers.cookie?.split("; ").find((one) => one.startsWith(start)) ?? "";
  const right = textOf(identity);
  return (
    (await isSigned(db, "provider", right, proof)) ||
    (await isSigned(db, "provider", right, cookie.slice(start.length)))
  );
}
