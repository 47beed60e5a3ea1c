import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { Database } from "../db";
import { escapeHtml, isLocal, openRoute, refuse, sendOwnPage } from "../server";
import { makeLink, returnAddress } from "./links";

const PROVIDERS = { google: "Google", apple: "Apple" } as const;

const wanted = z.object({
  provider: z.enum(["google", "apple"]),
  redirect_to: z.string().max(4000).default("/"),
  code_challenge: z.string().max(1000),
});

/**
 * Where a real provider would be asked. Nobody is asked here: a page on this machine lets the person say who they are,
 * so that the way there and back is the real one. Others must not reach it.
 */
const STAND_IN = "/backend/auth/provider";

const authorize = openRoute(
  "GET /backend/auth/authorize",
  { query: wanted },
  ({ settings, origin, query }) => {
    if (!isLocal(settings)) {
      refuse(400, "provider_disabled", {
        message: "This way to sign in is not set up. Use your email instead.",
      });
    }
    const back = returnAddress(settings, origin, query.redirect_to);
    // The desktop application opens it in the browser, which knows the application's pages by another name.
    const address = new URL(STAND_IN, back);
    address.search = String(new URLSearchParams({ ...query, redirect_to: back.href }));
    return { url: address.href };
  },
);

type Page = Parameters<typeof sendOwnPage>[0] & { origin: string };

function showForm(page: Page, query: z.infer<typeof wanted>, trouble = "") {
  const back = returnAddress(page.settings, page.origin, query.redirect_to);
  const hidden = Object.entries(query).map(
    ([name, value]) => `<input type="hidden" name="${name}" value="${escapeHtml(value)}">`,
  );
  const name = PROVIDERS[query.provider];
  return sendOwnPage(
    page,
    `Sign in with ${name}`,
    `<p>Velk runs on your own machine here, so ${name} isn’t asked. Say who you are.</p>
     ${trouble && `<p role="alert">${trouble}</p>`}
     <form method="post">${hidden.join("")}
       <label>Email <input name="email" type="email" required maxlength="254" autofocus></label>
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

/** The person whom the provider knows by this address, made when there is none; null when another has the address. */
async function findPerson(
  db: Database,
  provider: string,
  email: string,
  name: string,
): Promise<string | null> {
  const [known] = await db.query<{ person_id: string }>(
    "select person_id from identities where provider = $1 and subject = $2",
    [provider, email],
  );
  if (known) return known.person_id;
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

const takeAnswer = openRoute(
  `POST ${STAND_IN}`,
  {
    body: wanted.extend({
      email: z.string().trim().toLowerCase().max(254).pipe(z.email()),
      name: z.string().trim().max(160).default(""),
    }),
  },
  async (call) => {
    const { db, settings, origin, body, response } = call;
    if (!isLocal(settings)) refuse(404, "no_such_page");
    const back = returnAddress(settings, origin, body.redirect_to);
    const personId = await findPerson(db, body.provider, body.email, body.name);
    if (!personId) {
      const { provider, redirect_to, code_challenge } = body;
      const trouble = "This address has an account with another way to sign in. Use that one.";
      return showForm(call, { provider, redirect_to, code_challenge }, trouble);
    }
    const challenge = body.code_challenge;
    response
      .writeHead(303, { Location: await makeLink(db, back, "provider", personId, { challenge }) })
      .end();
  },
);

export const providerRoutes = [authorize, askPerson, takeAnswer];
