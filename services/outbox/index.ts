import { randomUUID } from "node:crypto";
import { mkdir, readdir, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import { isSigned, signText } from "../db/secrets";
import {
  type Area,
  escapeHtml,
  openRoute,
  refuse,
  type Service,
  type Settings,
  sendOwnPage,
} from "../server";
import { deliverMails } from "./mail-server";
import tables from "./mails.sql?raw";

export interface Mail {
  to: string;
  subject: string;
  /** Paragraphs; a link stands alone in one. */
  text: readonly string[];
  /** Whom it names, or whose it is: when they delete their account, the mail goes, too. */
  about: string;
}

const KEPT_DAYS = 30;

const folderOf = (settings: Settings) => join(settings.dataFolder, "outbox");

/**
 * Gives a mail to the mail server. Without one it lies in the outbox, which all copies of the program share. It never
 * waits for the server: that would tell who has an account.
 */
export async function sendMail(service: Service, { to, subject, text, about }: Mail): Promise<void> {
  const { db, settings } = service;
  const id = randomUUID();
  const body = text.join("\n\n");
  await db.query(
    `insert into mails (id, recipient, subject, body, due, person_id)
     values ($1, $2, $3, $4, case when $5 then now() end, $6)`,
    [id, to, subject, body, !!settings.mailServer, about],
  );
  if (settings.mailServer) {
    deliverMails(service).catch((error) => console.error("Sending mails failed:", error));
  } else if (!settings.database) await writeMailFile(settings, id, { to, subject, text });
}

/** On a single machine a mail program can take the mails, too. */
async function writeMailFile(
  settings: Settings,
  id: string,
  { to, subject, text }: Omit<Mail, "about">,
): Promise<void> {
  const folder = folderOf(settings);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const head = [
    `To: ${to}`,
    `Subject: ${subject}`,
    `Date: ${new Date().toUTCString()}`,
    `Message-ID: <${id}@velk>`,
  ];
  const type = ["MIME-Version: 1.0", "Content-Type: text/plain; charset=utf-8"];
  const lines = [...head, ...type, "", ...text.join("\n\n").split("\n"), ""];
  await writeFile(join(folder, `${id}.eml`), lines.join("\r\n"), { mode: 0o600 });
}

/** Removes all mails that name a person or have come to them. */
export async function removeMailsAbout({ db, settings }: Service, personId: string, address: string) {
  const removed = await db.query<{ id: string }>(
    "delete from mails where person_id = $1 or recipient = $2 returning id",
    [personId, address],
  );
  for (const { id } of removed) await rm(join(folderOf(settings), `${id}.eml`), { force: true });
}

/** Other copies of the program see to their own files. */
async function removeOldFiles(settings: Settings): Promise<void> {
  const folder = folderOf(settings);
  for (const name of await readdir(folder).catch(() => [])) {
    const file = join(folder, name);
    const { mtimeMs } = await stat(file);
    if (Date.now() - mtimeMs > KEPT_DAYS * 24 * 60 * 60 * 1000) await rm(file);
  }
}

/** Where whoever runs the program reads the mails; null where a mail server takes them. Its key opens every account. */
export async function outboxPath({ db, settings }: Service): Promise<string | null> {
  return settings.mailServer ? null : `/backend/outbox?key=${await signText(db, "outbox", "read")}`;
}

const asParagraph = (text: string) =>
  /^https?:\/\/\S+$/.test(text)
    ? `<p><a rel="noreferrer" href="${escapeHtml(text)}">${escapeHtml(text)}</a></p>`
    : `<p>${escapeHtml(text)}</p>`;

const readOutbox = openRoute(
  "GET /backend/outbox",
  { query: z.object({ key: z.string() }) },
  async (call) => {
    const { db, settings, query } = call;
    if (settings.mailServer || !(await isSigned(db, "outbox", "read", query.key)))
      refuse(404, "no_such_page");
    const mails = await db.query<{ recipient: string; subject: string; body: string; created_at: Date }>(
      "select recipient, subject, body, created_at from mails order by created_at desc, id limit 50",
    );
    const shown = mails.map(
      ({ recipient, subject, body, created_at }) =>
        `<article><h2>${escapeHtml(subject)}</h2><small>${escapeHtml(recipient)}, ${created_at.toUTCString()}</small>` +
        `${body.split("\n\n").map(asParagraph).join("")}</article>`,
    );
    const text = "<p>Mails that Velk would send. None has left this machine.</p>";
    await sendOwnPage(call, "Outbox", text + (shown.join("") || "<p>There are none yet.</p>"));
  },
);

export const outboxArea: Area = {
  name: "outbox",
  routes: [readOutbox],
  migrations: [tables],
  tidyForAll: ({ db }) => db.run(`delete from mails where created_at < now() - interval '${KEPT_DAYS} days'`),
  tidy: async (service) => {
    await removeOldFiles(service.settings);
    // Those of a copy that ended before it could send them.
    await deliverMails(service);
  },
};
