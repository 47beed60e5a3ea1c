import { createHash, randomUUID } from "node:crypto";
import { setTimeout as wait } from "node:timers/promises";
import { z } from "zod";
import { type Database, isTaken } from "../db";
import { sendMail } from "../outbox";
import { type Area, isLocal, openRoute, refuse, route, type Service } from "../server";
import { countAttempt } from "./attempts";
import { makeLink, returnAddress, useToken } from "./links";
import { hashPassword, isPassword } from "./password";
import { providerRoutes } from "./providers";
import { readUser, refreshSession, startSession } from "./sign-in";
import tables from "./tables.sql?raw";
import moreTables from "./tables-2.sql?raw";

export { personOf, readUser } from "./sign-in";

const email = z.string().trim().toLowerCase().max(254).pipe(z.email());
const password = z.string().max(1000);
const newPassword = password.min(8);
const token = z.string().min(1).max(1000);
const address = z.string().max(4000).optional();

/** Whether an address has an account shows neither in the answer nor in its time. */
const QUIET_ANSWER_MS = 200;

interface Account {
  id: string;
  password_hash: string | null;
}

const accountOf = async (db: Database, address: string) =>
  (await db.query<Account>("select id, password_hash from people where email = $1", [address]))[0];

const signIn = openRoute(
  "POST /backend/auth/sign-in",
  { body: z.object({ email, password }) },
  async ({ db, request, body }) => {
    const takeBack = await countAttempt(db, request, "sign-in", body.email);
    const account = await accountOf(db, body.email);
    if (!(await isPassword(body.password, account?.password_hash))) {
      refuse(400, "invalid_credentials", { message: "Invalid login credentials" });
    }
    await takeBack();
    return { session: await startSession(db, account!.id) };
  },
);

const signUp = openRoute(
  "POST /backend/auth/sign-up",
  { body: z.object({ email, password: newPassword, redirect_to: address }) },
  async (call) => {
    const { db, settings, body } = call;
    const back = returnAddress(settings, call.origin, body.redirect_to ?? "/reset-password/confirm");
    await countAttempt(db, call.request, "sign-up", body.email);
    const passwordHash = await hashPassword(body.password);
    const isOpenAtOnce = isLocal(settings);
    const id = randomUUID();
    const [made] = await db.query(
      `insert into people (id, email, password_hash) values ($1, $2, $3) on conflict do nothing returning id`,
      [id, body.email, isOpenAtOnce ? passwordHash : null],
    );
    if (made && isOpenAtOnce) return { session: await startSession(db, id) };
    const account = made ? { id, password_hash: null } : await accountOf(db, body.email);
    if (account?.password_hash) {
      const link = await makeLink(db, back, "recovery", account.id);
      const text = ["You have a Velk account already. With this link you can choose a new password:", link];
      await sendMail(call, { to: body.email, subject: "Your Velk account", text });
    } else if (account) {
      // Only whoever reads the mail decides about the password: others may have signed up with this address before.
      const link = await makeLink(db, back, "confirm", account.id, { passwordHash });
      const text = [
        "Open this link to confirm your Velk account:",
        link,
        "If you didn't ask for one, do nothing.",
      ];
      await sendMail(call, { to: body.email, subject: "Confirm your Velk account", text });
    }
    return { session: null };
  },
);

const refresh = openRoute(
  "POST /backend/auth/refresh",
  { body: z.object({ refresh_token: token }) },
  async ({ db, body }) => ({ session: await refreshSession(db, body.refresh_token) }),
);

const user = route("GET /backend/auth/user", {}, async ({ db, person }) => ({
  user: await readUser(db, person.id),
}));

const signOut = route(
  "POST /backend/auth/sign-out",
  { body: z.object({ scope: z.enum(["local", "others"]).default("local") }) },
  async ({ db, person, body }) => {
    await db.query(
      body.scope === "local"
        ? "delete from sign_ins where person_id = $1 and id = $2"
        : "delete from sign_ins where person_id = $1 and id <> $2",
      [person.id, person.signInId],
    );
  },
);

const updateUser = route(
  "POST /backend/auth/user",
  {
    body: z.object({
      password: newPassword.optional(),
      email: email.optional(),
      data: z.record(z.string().max(100), z.unknown()).optional(),
      redirect_to: address,
    }),
  },
  async (call) => {
    const { db, person, body } = call;
    if (body.password !== undefined) {
      const hash = await hashPassword(body.password);
      await db.query("update people set password_hash = $2 where id = $1", [person.id, hash]);
    }
    if (body.data !== undefined) {
      const [row] = await db.query(
        `update people set metadata = metadata || $2::text::jsonb
         where id = $1 and length(metadata::text) + length($2::text) < 65536 returning id`,
        [person.id, JSON.stringify(body.data)],
      );
      if (!row) refuse(413, "too_large", { message: "There is too much in this profile." });
    }
    if (body.email !== undefined) {
      await countAttempt(db, call.request, "email", person.id);
      const back = returnAddress(call.settings, call.origin, body.redirect_to ?? "/confirm-email");
      const link = await makeLink(db, back, "email_change", person.id, { email: body.email });
      const text = ["Open this link to sign in to Velk with this address from now on:", link];
      await sendMail(call, { to: body.email, subject: "Confirm your new address", text });
    }
    return { user: await readUser(db, person.id) };
  },
);

async function mailLink(
  call: Service & { origin: string },
  to: string,
  kind: "recovery" | "code",
  back: URL,
  subject: string,
  challenge?: string,
) {
  const account = await accountOf(call.db, to);
  if (!account) return;
  const link = await makeLink(call.db, back, kind, account.id, { challenge });
  await sendMail(call, {
    to,
    subject,
    text: [`${subject} with this link. It works once, for an hour:`, link],
  });
}

const recover = openRoute(
  "POST /backend/auth/recover",
  { body: z.object({ email, redirect_to: address }) },
  async (call) => {
    const back = returnAddress(
      call.settings,
      call.origin,
      call.body.redirect_to ?? "/reset-password/confirm",
    );
    await countAttempt(call.db, call.request, "recover", call.body.email);
    const subject = "Choose a new password for Velk";
    await Promise.all([wait(QUIET_ANSWER_MS), mailLink(call, call.body.email, "recovery", back, subject)]);
  },
);

const mailSignInLink = openRoute(
  "POST /backend/auth/otp",
  { body: z.object({ email, redirect_to: address, code_challenge: token.optional() }) },
  async (call) => {
    const back = returnAddress(call.settings, call.origin, call.body.redirect_to);
    await countAttempt(call.db, call.request, "otp", call.body.email);
    await Promise.all([
      wait(QUIET_ANSWER_MS),
      mailLink(call, call.body.email, "code", back, "Sign in to Velk", call.body.code_challenge),
    ]);
  },
);

const verify = openRoute(
  "POST /backend/auth/verify",
  { body: z.object({ token_hash: token, type: z.enum(["recovery", "email_change"]) }) },
  async ({ db, body }) => {
    const link = await useToken(
      db,
      body.token_hash,
      body.type === "recovery" ? ["recovery", "confirm"] : ["email_change"],
    );
    await db
      .query(
        `update people set email = coalesce($2, email), password_hash = coalesce($3, password_hash),
           email_confirmed_at = coalesce(case when $2::text is null then email_confirmed_at end, now())
         where id = $1`,
        [link.person_id, link.email, link.password_hash],
      )
      .catch((error) => {
        const message = "This address belongs to another account.";
        throw isTaken(error) ? refuse(409, "email_exists", { message }) : error;
      });
    // Older mails may lie in a box that is no longer this person's.
    await db.query("delete from link_tokens where person_id = $1", [link.person_id]);
    return { session: await startSession(db, link.person_id) };
  },
);

const exchange = openRoute(
  "POST /backend/auth/exchange",
  { body: z.object({ code: token, code_verifier: token.optional() }) },
  async ({ db, body }) => {
    const link = await useToken(db, body.code, ["code", "provider"]);
    const answer = createHash("sha256")
      .update(body.code_verifier ?? "")
      .digest("base64url");
    if (link.challenge && link.challenge !== answer) {
      refuse(403, "bad_code_verifier", { message: "This sign-in was started on another device." });
    }
    if (link.kind === "code") {
      await db.query(
        "update people set email_confirmed_at = coalesce(email_confirmed_at, now()) where id = $1",
        [link.person_id],
      );
    }
    return { session: await startSession(db, link.person_id) };
  },
);

export const authArea: Area = {
  name: "auth",
  routes: [
    signIn,
    signUp,
    refresh,
    user,
    signOut,
    updateUser,
    recover,
    mailSignInLink,
    verify,
    exchange,
    ...providerRoutes,
  ],
  migrations: [tables, moreTables],
  tidy: async ({ db }) => {
    await db.run(`
      delete from attempts where until < now();
      delete from link_tokens where expires_at < now();
      delete from sign_ins where expires_at < now();
      delete from refresh_tokens t where used_at < now() - interval '7 days'
        and not exists (select from refresh_tokens c where c.parent = t.hash and c.used_at is null);
      delete from people where password_hash is null and email_confirmed_at is null
        and created_at < now() - interval '7 days'
        and not exists (select from identities where person_id = people.id);
    `);
  },
};
