/*
 * Lets people into accounts by mailed links and by codes. The asking routes check the return
 * address, count the attempt and mail a link, holding the answer back by a fixed wait. The token
 * then comes back to the other routes, where readLink only looks at it and useToken spends it. A
 * session starts once the token is spent, not on a mere look.
 */
import { createHash } from "node:crypto";
import { setTimeout as wait } from "node:timers/promises";
import * as contract from "@contracts/sign-in";
import type { Database } from "../db";
import { sendMail } from "../outbox";
import { isLoopback, openRoute, refuse } from "../server";
import { accountOf, setPassword } from "./accounts";
import { type Asking, countAttempt, mayMailLink } from "./attempts";
import { type LinkEffect, type LinkKind, makeLink, readLink, returnAddress, useToken } from "./links";
import { hashPassword, refuseCommon } from "./password";
import { startSession } from "./sign-in";

/** Whether an address has an account shows neither in the answer nor in its time. */
const QUIET_ANSWER_MS = 200;

interface LinkMail {
  subject: string;
  /** Stands above the link. */
  text: string;
  end?: string;
  effect?: LinkEffect;
}

export async function mailLink(
  call: Asking,
  to: string,
  kind: LinkKind,
  personId: string,
  back: URL,
  { subject, text, end, effect }: LinkMail,
): Promise<void> {
  // Confirm links are asked about as recovery ones, so both go by one kind here. A no ends quietly
  // and before makeLink, so no token is stored for a mail that isn't sent.
  if (!(await mayMailLink(call.db, kind === "confirm" ? "recovery" : kind, to))) return;
  const link = await makeLink(call.db, back, kind, personId, effect);
  const place = isLoopback(back.hostname) ? ["It opens only on the machine where Velk runs."] : [];
  await sendMail(call, { to, subject, text: [text, link, ...place, ...(end ? [end] : [])], about: personId });
}

/** Mails a link to the owner of an address, if anybody has an account with it. */
async function mailLinkTo(
  call: Asking,
  to: string,
  kind: "recovery" | "code",
  back: URL,
  subject: string,
  effect?: LinkEffect,
) {
  const account = await accountOf(call.db, to);
  if (!account) return;
  const text = `${subject} with this link. It works once, for an hour:`;
  await mailLink(call, to, kind, account.id, back, { subject, text, effect });
}

const recover = openRoute(contract.recoverPassword, async (call) => {
  const { body } = call;
  const back = returnAddress(call.settings, call.origin, body.redirect_to ?? "/reset-password/confirm");
  await countAttempt(call, "recover", body.email);
  const subject = "Choose a new password for Velk";
  // The answer takes the longer of the two: 5 ms for an unknown address and 80 ms for a mailed one
  // both end at 200 ms.
  await Promise.all([wait(QUIET_ANSWER_MS), mailLinkTo(call, body.email, "recovery", back, subject)]);
});

const mailSignInLink = openRoute(contract.mailSignInLink, async (call) => {
  const { body } = call;
  const back = returnAddress(call.settings, call.origin, body.redirect_to);
  await countAttempt(call, "otp", body.email);
  const effect = { challenge: body.code_challenge };
  await Promise.all([
    wait(QUIET_ANSWER_MS),
    mailLinkTo(call, body.email, "code", back, "Sign in to Velk", effect),
  ]);
});

/**
 * makeLink writes the same type into the address for both kinds, so the routes that read and spend
 * the token have to accept either.
 */
const PASSWORD_LINKS = ["recovery", "confirm"] as const;

const readMailedLink = openRoute(contract.readMailedLink, async ({ db, body }) => ({
  email: await readLink(db, body.token_hash, PASSWORD_LINKS),
}));

const verify = openRoute(contract.redeemMailedLink, async (call) => {
  const { db, body } = call;
  // Reading leaves the token in place, so a person whose password is refused can try again with
  // the same link.
  refuseCommon(body.password, await readLink(db, body.token_hash, PASSWORD_LINKS));
  const hash = await hashPassword(call, body.password);
  // Hashing takes a while, and the link may be used or expire meanwhile. The delete in useToken
  // settles it: of two requests with one token, a single one gets the person.
  const { person_id: id } = await useToken(db, body.token_hash, PASSWORD_LINKS);
  await confirmAddress(db, id);
  await setPassword(call, id, hash, null);
  return { session: await startSession(call, id) };
});

const confirmAddress = (db: Database, personId: string) =>
  db.query("update people set email_confirmed_at = coalesce(email_confirmed_at, now()) where id = $1", [
    personId,
  ]);

const exchange = openRoute(contract.exchangeCode, async (call) => {
  const { db, body } = call;
  // Spent before the verifier is compared, so a code allows one guess.
  const link = await useToken(db, body.code, ["code", "provider"]);
  const { code_verifier: verifier } = body;
  const answer = verifier === undefined ? "" : createHash("sha256").update(verifier).digest("base64url");
  // A device that has asked for a code takes no other: somebody may have sent it one that opens their own account.
  if ((link.challenge ?? "") !== answer) {
    refuse(403, "bad_code_verifier", { message: "This sign-in was started on another device." });
  }
  // A provider code was not mailed to the address, so it proves nothing about it.
  if (link.kind === "code") await confirmAddress(db, link.person_id);
  return { session: await startSession(call, link.person_id) };
});

export const mailedRoutes = [recover, mailSignInLink, readMailedLink, verify, exchange];
