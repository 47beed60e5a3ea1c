/*
 * Takes in what people and pages report, and keeps each person's choices about mail. Feedback and
 * problems go to the same readers: findReaders settles who they are and counts the attempt, then
 * writeTo mails each of them. A problem is also stored as a row, and its mail carries a link
 * signed over the row's id, which readProblem checks before it shows the report. Page errors are
 * written to the console instead of being mailed.
 */
import { randomUUID } from "node:crypto";
import { FEEDBACK_MOODS, FEEDBACK_PRODUCTS } from "@contracts/feedback";
import {
  askEmailPreferences,
  type EmailPreferences,
  reportPageError,
  reportProblem,
  sendFeedback,
} from "@contracts/reports";
import { z } from "zod";
import { countAttempt, readUser } from "../auth";
import { isSigned, signText } from "../db/secrets";
import { sendMail } from "../outbox";
import { type Area, escapeHtml, openRoute, type Person, refuse, route, sendOwnPage } from "../server";
import { importRun } from "./import-runs";
import tables from "./reports.sql?raw";

const KEPT_DAYS = 90;

export type Reporting = Parameters<typeof countAttempt>[0] & { readonly person: Person };

/** Who reads what people report. Refuses when nobody does, and when one person reports without end. */
export async function findReaders(call: Reporting): Promise<readonly string[]> {
  const { settings, person } = call;
  // Without a mail server, whoever has started the program reads the outbox.
  const readers = settings.administrators.length || settings.mailServer ? settings.administrators : ["you"];
  // A mail server without administrators leaves the list empty and ends here; with neither of them
  // the list is "you". The refusal comes before the count, so it uses up nobody's attempts.
  if (readers.length === 0) refuse(503, "nobody_reads", { message: "Nobody reads reports here yet." });
  await countAttempt(call, "report", person.id);
  return readers;
}

/** Writes to them in the name of whoever asks. */
export async function writeTo(
  readers: readonly string[],
  call: Reporting,
  subject: string,
  text: readonly string[],
): Promise<void> {
  const { db, person } = call;
  const { email } = await readUser(db, person.id);
  for (const to of readers) {
    await sendMail(call, { to, subject, text: [...text, `From ${email}`], about: person.id });
  }
}

const feedback = route(sendFeedback, async (call) => {
  const { mood, product, message, pathname } = call.body;
  // The assertions hold as long as the contract admits just the moods and products of these two
  // lists; a value outside them would throw. Mood "bad" about "studio" gives the subject "Feedback
  // on Studio: unhappy".
  const { emoji, label } = FEEDBACK_MOODS.find((one) => one.mood === mood)!;
  const about = FEEDBACK_PRODUCTS.find((one) => one.id === product)!.label;
  const words = message || "(Nothing written.)";
  await writeTo(await findReaders(call), call, `Feedback on ${about}: ${label.toLowerCase()}`, [
    `${emoji} ${label}`,
    words,
    `Written on ${pathname}`,
  ]);
});

const problem = route(reportProblem, async (call) => {
  const { db, settings, origin, person, body } = call;
  // Comes before the insert, so that a refusal leaves no stored report of which nobody was told.
  const readers = await findReaders(call);
  // Made here and not by the database, since the link and its signature need the id before the row
  // exists.
  const id = randomUUID();
  const link = new URL(`/v1/problems/${id}`, settings.origins[0] ?? origin);
  link.searchParams.set("key", await signText(db, "problem", id));
  await db.query("insert into problem_reports (id, person_id, message, diagnostic) values ($1, $2, $3, $4)", [
    id,
    person.id,
    body.message,
    body.diagnostic,
  ]);
  await writeTo(readers, call, "A problem was reported", [
    body.message,
    `It happened on ${body.path}. What the page noted meanwhile:`,
    link.href,
  ]);
});

/**
 * The pattern admits no quotes or angle brackets, and so readProblem can put the value into an
 * attribute without escaping it. A looser pattern would break that.
 */
const isPicture = (value: unknown): value is string =>
  typeof value === "string" && /^data:image\/jpeg;base64,[\w+/=]+$/.test(value);

/** For administrators: their mail has the key. */
const readProblem = openRoute(
  "GET /v1/problems/:id",
  { query: z.object({ key: z.string().default("") }) },
  async (call) => {
    const { db, query } = call;
    const id = call.path.id!;
    // The form of the id is checked first, so a malformed one reaches neither the signature check
    // nor the query. Malformed id, wrong key and deleted row end in the same 404.
    const isOpen = z.uuid().safeParse(id).success && (await isSigned(db, "problem", id, query.key));
    const [found] = isOpen
      ? await db.query<{ message: string; diagnostic: string; created_at: Date }>(
          "select message, diagnostic, created_at from problem_reports where id = $1",
          [id],
        )
      : [];
    if (!found) return refuse(404, "no_such_report");
    let parts: Record<string, unknown> = {};
    try {
      // An object's fields become the sections of the page, and null becomes none. Text that isn't
      // JSON throws and is shown whole as one section; an empty text gives no section.
      parts = { ...JSON.parse(found.diagnostic) };
    } catch {
      if (found.diagnostic) parts = { diagnostic: found.diagnostic };
    }
    const shown = Object.entries(parts).map(([name, value]) => {
      const text = typeof value === "string" ? value : JSON.stringify(value, null, 2);
      const inside = isPicture(value)
        ? `<img src="${value}" alt="">`
        : `<pre>${escapeHtml(text ?? "")}</pre>`;
      return `<details${name === "document" ? "" : " open"}><summary>${escapeHtml(name)}</summary>${inside}</details>`;
    });
    const head = `<p>${escapeHtml(found.message)}</p><small>${found.created_at.toUTCString()}</small>`;
    await sendOwnPage(call, "Problem report", `${head}<article>${shown.join("")}</article>`);
  },
);

/** For whoever reads what this program writes. */
const pageError = openRoute(reportPageError, async (call) => {
  const { message, stack, path, version, platform, userId } = call.body;
  await countAttempt(call, "page errors", userId ?? "");
  // As JSON, so that no page can write lines of its own.
  console.warn("A page failed:", JSON.stringify({ message, stack, path, version, platform }));
});

const emailPreferences = route(askEmailPreferences, async ({ db, person, body }) => {
  if (body.op === "save") {
    // A kind that isn't sent becomes null, and coalesce then falls back to false in a new row and
    // to the kept value in an existing one. After news was saved as true, saving stock_drop alone
    // leaves news on. An explicit false isn't null, so it does switch a kind off.
    const { news = null, orvel_weekly = null, stock_drop = null } = body.prefs;
    await db.query(
      `insert into email_preferences as kept
       values ($1, coalesce($2, false), coalesce($3, false), coalesce($4, false))
       on conflict (person_id) do update
       set news = coalesce($2, kept.news), orvel_weekly = coalesce($3, kept.orvel_weekly),
         stock_drop = coalesce($4, kept.stock_drop)`,
      [person.id, news, orvel_weekly, stock_drop],
    );
  }
  // Runs after a save too, so the answer shows the merged row and not merely what was sent.
  const [prefs] = await db.query<EmailPreferences>(
    "select news, orvel_weekly, stock_drop from email_preferences where person_id = $1",
    [person.id],
  );
  // Nobody gets advertising who hasn't asked for it.
  return { prefs: prefs ?? { news: false, orvel_weekly: false, stock_drop: false } };
});

export const reportsArea: Area = {
  name: "reports",
  routes: [feedback, problem, readProblem, pageError, emailPreferences, importRun],
  migrations: [tables],
  // The number of days goes into the SQL text itself and not in as a parameter, so it has to stay
  // a plain number from the code.
  tidyForAll: ({ db }) =>
    db.run(`delete from problem_reports where created_at < now() - interval '${KEPT_DAYS} days'`),
};
