import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from "node:crypto";
import { promisify } from "node:util";
import { LIMITS, refuse, senderOf, Turns } from "../server";
import type { Asking } from "./attempts";
import { isCommonPassword } from "./common-passwords";

const derive = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt);

/** 32 MB and about a quarter of a second for each guess. Stored with the hash, so they may rise. */
const COST = { N: 2 ** 15, r: 8, p: 3 };
const MAX_MEMORY_BYTES = 256 * 2 ** 20;

const turns = new Turns(LIMITS.passwords);

const inTurn = <T>({ settings, request }: Asking, work: () => Promise<T>): Promise<T> =>
  turns.take(
    () => {
      // Whoever asked has given up meanwhile.
      if (request.socket.destroyed) refuse(408, "gone");
      return work();
    },
    senderOf(settings, request),
  );

/** Refuses what others would try first, such as the person's own address or its first half. */
export function refuseCommon(password: string, address: string): void {
  const text = password.trim().toLowerCase();
  if (text === address || text === address.split("@")[0]) {
    const message = "Others would try your address first. Choose another password.";
    refuse(400, "weak_password", { message });
  }
  const message = "This password is one of the first that others would try. Choose another one.";
  if (isCommonPassword(password)) refuse(400, "weak_password", { message });
}

export async function hashPassword(call: Asking, password: string): Promise<string> {
  const salt = randomBytes(16);
  const hash = await inTurn(call, () =>
    derive(password.normalize("NFC"), salt, 32, { ...COST, maxmem: MAX_MEMORY_BYTES }),
  );
  return ["scrypt", COST.N, COST.r, COST.p, salt.toString("base64url"), hash.toString("base64url")].join("$");
}

const NOBODYS = ["scrypt", COST.N, COST.r, COST.p, "AAAAAAAAAAAAAAAAAAAAAA", "A".repeat(43)].join("$");

/** Takes as long when there is no such person or password. */
export async function isPassword(
  call: Asking,
  password: string,
  stored: string | null | undefined,
): Promise<boolean> {
  const [, N, r, p, salt, hash] = (stored ?? NOBODYS).split("$");
  const right = Buffer.from(hash!, "base64url");
  const cost = { N: Number(N), r: Number(r), p: Number(p), maxmem: MAX_MEMORY_BYTES };
  const given = await inTurn(call, () =>
    derive(password.normalize("NFC"), Buffer.from(salt!, "base64url"), right.length, cost),
  );
  return timingSafeEqual(given, right) && !!stored;
}
