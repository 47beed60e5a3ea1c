/*
 * Puts the sign-in area together: its own routes for signing up, in and out, refreshing and
 * reading the user, those of the neighbouring modules, the tables and the regular tidying. Signing
 * in and signing up both end in startSession, except that a sign-up may end in a mail instead.
 */
import { randomUUID } from "node:crypto";
import * as contract from "@contracts/sign-in";
import { type Area, isLocal, openRoute, refuse, route } from "../server";
import { accountOf } from "./accounts";
import { countAttempt, countGuess } from "./attempts";
import { changeRoutes } from "./changes";
import { deleteAccount } from "./leave";
import { returnAddress } from "./links";
import { mailedRoutes, mailLink } from "./mailed";
import { hashPassword, isPassword, refuseCommon } from "./password";
import tables from "./people.sql?raw";
import { providerRoutes } from "./providers";
import { readUser, refreshSession, startSession } from "./sign-in";

export { forAdministrators, isAdministrator } from "./administrators";
export { countAttempt, countInvitation } from "./attempts";
export { personOf, readUser } from "./sign-in";

const signIn = openRoute(contract.signIn, async (call) => {
  const { body } = call;
  const account = await accountOf(call.db, body.email);
  // Counted before the check and taken back after a right password, so parallel guesses can't pass
  // the limit. An address without an account is counted and answered in the same way.
  const takeBack = await countGuess(call, body.email, account?.id);
  if (!(await isPassword(call, body.password, account?.password_hash))) {
    refuse(400, "invalid_credentials", { message: "Invalid login credentials" });
  }
  await takeBack();
  return { session: await startSession(call, account!.id) };
});

const signUp = openRoute(contract.signUp, async (call) => {
  const { db, settings, body } = call;
  const back = returnAddress(settings, call.origin, body.redirect_to ?? "/reset-password/confirm");
  await countAttempt(call, "sign-up", body.email);
  refuseCommon(body.password, body.email);
  // Where others reach the service, the password given here is dropped: the account starts without
  // one and its owner chooses it behind the mailed link.
  const passwordHash = isLocal(settings) ? await hashPassword(call, body.password) : null;
  const id = randomUUID();
  const [made] = await db.query(
    `insert into people (id, email, password_hash) values ($1, $2, $3) on conflict do nothing returning id`,
    [id, body.email, passwordHash],
  );
  // An address that exists already inserts nothing and leaves made undefined. A new account on a
  // local service is signed in directly; the other cases send a mail and answer with the same null
  // session, so the answer doesn't show whether the address was known.
  if (made && passwordHash) return { session: await startSession(call, id) };
  const account = made ? { id, password_hash: null } : await accountOf(db, body.email);
  if (account?.password_hash) {
    await mailLink(call, body.email, "recovery", account.id, back, {
      subject: "Your Velk account",
      text: "You have a Velk account already. With this link you can choose a new password:",
    });
  } else if (account) {
    // Whoever signed up need not be whoever reads the mail: the password is chosen behind the link.
    await mailLink(call, body.email, "confirm", account.id, back, {
      subject: "Confirm your Velk account",
      text: "Open this link to confirm your Velk account and choose its password:",
      end: "If you didn't ask for one, do nothing.",
    });
  }
  return { session: null };
});

const refresh = openRoute(contract.refreshSession, async ({ db, body }) => ({
  session: await refreshSession(db, body.refresh_token),
}));

const user = route(contract.readUser, async ({ db, person }) => ({
  user: await readUser(db, person.id),
}));

/**
 * "local" ends the sign-in that asks; any other scope ends all the person's others and keeps this
 * one.
 */
const signOut = route(contract.signOut, async ({ db, person, body }) => {
  await db.query(
    body.scope === "local"
      ? "delete from sign_ins where person_id = $1 and id = $2"
      : "delete from sign_ins where person_id = $1 and id <> $2",
    [person.id, person.signInId],
  );
});

export const authArea: Area = {
  name: "auth",
  routes: [
    signIn,
    signUp,
    refresh,
    user,
    signOut,
    deleteAccount,
    ...changeRoutes,
    ...mailedRoutes,
    ...providerRoutes,
  ],
  migrations: [tables],
  // A used refresh token stays while a successor is unused, because a page that never received the
  // answer may still come back with it. An account goes after seven days if it has no password, no
  // confirmed address and no row in identities; the last condition keeps people who came through a
  // provider.
  tidyForAll: ({ db }) =>
    db.run(`
      delete from attempts where until < now();
      delete from link_tokens where expires_at < now();
      delete from sign_ins where expires_at < now();
      delete from known_senders where seen_at < now() - interval '1 year';
      delete from refresh_tokens t where used_at < now() - interval '7 days'
        and not exists (select from refresh_tokens c where c.parent = t.hash and c.used_at is null);
      delete from people where password_hash is null and email_confirmed_at is null
        and created_at < now() - interval '7 days'
        and not exists (select from identities where person_id = people.id);
    `),
};
