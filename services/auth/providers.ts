import { randomUUID } from "node:crypto";
import { askProvider, connectProvider, disconnectProvider } from "@contracts/sign-in";
import { z } from "zod";
import type { Database } from "../db";
import { sendMail } from "../outbox";
import { escapeHtml, isLocal, openRoute, refuse, route, type Settings, sendOwnPage } from "../server";
import { type Asking, mayMailLink } from "./attempts";
import { checkPassword } from "./changes";
import { makeLink, readLink, returnAddress, useToken } from "./links";
import { type Asked, type Identity, isProven, PROOF_PATH, proofCookie, proofOf } from "./proof";
import { readUser } from "./sign-in";

const PROVIDERS = { google: "Google", apple: "Apple" } as const;

/** What its page is asked with. */
const wanted = z.object(askProvider.query.shape);

function refuseElsewhere(settings: Settings): void {
  if (isLocal(settings)) return;
  refuse(400, "provider_disabled", {
    message: "This way to sign in is not set up. Use your email instead.",
  });
}

/**
 * Where a real provider would be asked. Nobody is asked here: a page on this machine lets the person say who they are,
 * so that the way there and back is the real one. Others must not reach it.
 */
const STAND_IN = PROOF_PATH;

const authorize = openRoute(askProvider, ({ settings, origin, query }) => {
  refuseElsewhere(settings);
  const back = returnAddress(settings, origin, query.redirect_to);
  // The desktop application opens it in the browser, which knows the application's pages by another name.
  const address = new URL(STAND_IN, back);
  address.search = String(new URLSearchParams({ ...query, redirect_to: back.href }));
  return { url: address.href };
});

type Page = Parameters<typeof sendOwnPage>[0] & { origin: string; db: Database };

async function showForm(page: Page, asked: z.infer<typeof wanted>, trouble = "") {
  const { email = "", ...query } = asked;
  const back = returnAddress(page.settings, page.origin, query.redirect_to);
  const hidden = Object.entries(query).map(
    ([name, value]) => `<input type="hidden" name="${name}" value="${escapeHtml(value)}">`,
  );
  const name = PROVIDERS[query.provider];
  // Somebody else may have sent this link, to get into what is opened with it later.
  const account = query.identity && (await readLink(page.db, query.identity, ["identity"]));
  const whose = account ? `<p>It will open the Velk account of ${escapeHtml(account)}.</p>` : "";
  return sendOwnPage(
    page,
    `Sign in with ${name}`,
    `<p>Velk runs on your own machine here, so ${name} isn’t asked. Say who you are.</p>${whose}
     ${trouble && `<p role="alert">${trouble}</p>`}
     <form method="post">${hidden.join("")}
       <label>Email <input name="email" type="email" required maxlength="254" value="${escapeHtml(email)}" autofocus></label>
       <label>Name <input name="name" maxlength="160"></label>
       <button>Continue</button>
     </form>
     <a href="${escapeHtml(back.href)}">Back to Velk</a>`,
  );
}

const askPerson = openRoute(`GET ${STAND_IN}`, { query: wanted }, (call) => {
  if (!isLocal(call.settings)) refuse(404, "no_such_page");
  return showForm(call, call.query);
});

/** The person whom the provider knows by this address. */
const findPerson = async (db: Database, { provider, email }: Identity): Promise<string | null> =>
  (
    await db.query<{ person_id: string }>(
      "select person_id from identities where provider = $1 and subject = $2",
      [provider, email],
    )
  )[0]?.person_id ?? null;

/** Makes an account for somebody whom nobody knows yet; null when another one has the address. */
async function addPerson(db: Database, { provider, email }: Identity, name: string): Promise<string | null> {
  const id = randomUUID();
  return db.transaction(async ({ query }) => {
    const [made] = await query(
      `insert into people (id, email, metadata) values ($1, $2, $3::text::jsonb)
       on conflict do nothing returning id`,
      [id, email, JSON.stringify(name ? { full_name: name } : {})],
    );
    // Whoever says so here has not shown that this account is theirs.
    if (!made) return null;
    await query("insert into identities values ($1, $2, $3)", [provider, email, id]);
    return id;
  });
}

/** Leads back to the application, and has the browser remember who this was. */
async function leadBack(call: Asked, identity: Identity, address: string): Promise<void> {
  call.response.writeHead(303, { "Set-Cookie": await proofCookie(call, identity), Location: address }).end();
}

async function mailProof(
  call: Asking & Asked,
  { provider, email }: Identity,
  personId: string,
  query: object,
): Promise<void> {
  const { db, settings, origin } = call;
  if (!(await mayMailLink(db, provider, email))) return;
  const address = new URL(STAND_IN, returnAddress(settings, origin, "/"));
  const proof = await proofOf(db, { provider, email });
  address.search = String(new URLSearchParams({ ...query, email, proof }));
  await sendMail(call, {
    to: email,
    subject: `Sign in to Velk with ${PROVIDERS[provider]}`,
    text: ["Open this link in the browser in which you want to sign in:", address.href],
    about: personId,
  });
}

/** Lets the provider open the account that the token stands for, unless it opens another one. */
const addIdentity = (db: Database, token: string, provider: string, subject: string): Promise<boolean> =>
  db.transaction(async (queries) => {
    const [taken] = await queries.query("select from identities where provider = $1 and subject = $2", [
      provider,
      subject,
    ]);
    if (taken) return false;
    const { person_id } = await useToken(queries, token, ["identity"]);
    await queries.query("insert into identities values ($1, $2, $3)", [provider, subject, person_id]);
    return true;
  });

/** Where the person connects another way to sign in. It opens their account, so it takes their password. */
const connect = route(connectProvider, async (call) => {
  const { db, settings, origin, person, body } = call;
  refuseElsewhere(settings);
  await checkPassword(call, body.current_password);
  const back = returnAddress(settings, origin, body.redirect_to);
  const address = new URL(STAND_IN, back);
  address.search = String(new URLSearchParams({ provider: body.provider, redirect_to: back.href }));
  return { url: await makeLink(db, address, "identity", person.id) };
});

const disconnect = route(disconnectProvider, async ({ db, person, body }) => {
  const isLeft = await db.transaction(async ({ query }) => {
    const [account] = await query<{ has_password: boolean }>(
      "select password_hash is not null as has_password from people where id = $1 for update",
      [person.id],
    );
    const others = await query("select from identities where person_id = $1 and provider <> $2", [
      person.id,
      body.provider,
    ]);
    if (!account!.has_password && others.length === 0) return false;
    await query("delete from identities where person_id = $1 and provider = $2", [person.id, body.provider]);
    return true;
  });
  const message = "You can’t disconnect your only login method";
  return isLeft ? { user: await readUser(db, person.id) } : refuse(409, "last_identity", { message });
});

const takeAnswer = openRoute(
  `POST ${STAND_IN}`,
  {
    body: wanted.extend({
      email: z.string().trim().toLowerCase().max(254).pipe(z.email()),
      name: z.string().trim().max(160).default(""),
    }),
  },
  async (call) => {
    const { db, settings, origin, body } = call;
    if (!isLocal(settings)) refuse(404, "no_such_page");
    const back = returnAddress(settings, origin, body.redirect_to);
    const { name, proof, identity: token, ...query } = body;
    if (token) {
      if (await addIdentity(db, token, body.provider, body.email)) {
        return leadBack(call, body, back.href);
      }
      return showForm(
        call,
        { ...query, identity: token },
        "This address opens another Velk account already.",
      );
    }
    const known = await findPerson(db, body);
    if (known && !(await isProven(call, body, proof))) {
      await mailProof(call, body, known, query);
      const trouble =
        "Is this you? A link to go on lies in Velk’s outbox, which whoever started Velk can open.";
      return showForm(call, query, trouble);
    }
    const personId = known ?? (await addPerson(db, body, name));
    if (!personId) {
      const trouble = "This address has an account with another way to sign in. Use that one.";
      return showForm(call, query, trouble);
    }
    const challenge = body.code_challenge;
    await leadBack(call, body, await makeLink(db, back, "provider", personId, { challenge }));
  },
);

export const providerRoutes = [authorize, askPerson, takeAnswer, connect, disconnect];
