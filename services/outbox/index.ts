import { randomUUID } from "node:crypto";
import { mkdir, rm, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { z } from "zod";
import { isSigned, signText } from "../db/secrets";
import {
  type Area,
  escapeHtml,
  isLocal,
  openRoute,
  refuse,
  type Service,
  type Settings,
  sendOwnPage,
} from "../server";
import tables from "./tables.sql?raw";

export interface Mail {
  to: string;
  subject: string;
  /** Paragraphs; a link stands alone in one. */
  text: readonly string[];
}

const fileOf = (settings: Settings, id: string) => join(settings.dataFolder, "outbox", `${id}.eml`);

/**
 * Lays a mail where the person at this machine, or a mail program, can take it. No mail leaves by itself.
 */
export async function sendMail({ db, settings }: Service, { to, subject, text }: Mail): Promise<void> {
  const id = randomUUID();
  const body = text.join("\n\n");
  await db.query("insert into mails (id, recipient, subject, body) values ($1, $2, $3, $4)", [
    id,
    to,
    subject,
    body,
  ]);
  const file = fileOf(settings, id);
  await mkdir(dirname(file), { recursive: true, mode: 0o700 });
  const head = [
    `To: ${to}`,
    `Subject: ${subject}`,
    `Date: ${new Date().toUTCString()}`,
    `Message-ID: <${id}@velk>`,
  ];
  const type = ["MIME-Version: 1.0", "Content-Type: text/plain; charset=utf-8"];
  const lines = [...head, ...type, "", ...body.split("\n"), ""];
  await writeFile(file, lines.join("\r\n"), { mode: 0o600 });
}

/** Where the person at this machine reads the mails, or null when others can reach the service. */
export async function outboxPath({ db, settings }: Service): Promise<string | null> {
  return isLocal(settings) ? `/backend/outbox?key=${await signText(db, "outbox", "read")}` : null;
}

const asParagraph = (text: string) =>
  /^https?:\/\/\S+$/.test(text)
    ? `<p><a href="${escapeHtml(text)}">${escapeHtml(text)}</a></p>`
    : `<p>${escapeHtml(text)}</p>`;

const readOutbox = openRoute(
  "GET /backend/outbox",
  { query: z.object({ key: z.string() }) },
  async ({ db, settings, query, response }) => {
    if (!isLocal(settings) || !(await isSigned(db, "outbox", "read", query.key))) refuse(404, "no_such_page");
    const mails = await db.query<{ recipient: string; subject: string; body: string; created_at: Date }>(
      "select recipient, subject, body, created_at from mails order by created_at desc, id limit 50",
    );
    const shown = mails.map(
      ({ recipient, subject, body, created_at }) =>
        `<article><h2>${escapeHtml(subject)}</h2><small>${escapeHtml(recipient)}, ${created_at.toUTCString()}</small>` +
        `${body.split("\n\n").map(asParagraph).join("")}</article>`,
    );
    const text = "<p>Mails that Velk would send. None has left this machine.</p>";
    sendOwnPage(response, "Outbox", text + (shown.join("") || "<p>There are none yet.</p>"));
  },
);

export const outboxArea: Area = {
  name: "outbox",
  routes: [readOutbox],
  migrations: [tables],
  tidy: async ({ db, settings }) => {
    const old = await db.query<{ id: string }>(
      "delete from mails where created_at < now() - interval '30 days' returning id",
    );
    for (const { id } of old) await rm(fileOf(settings, id), { force: true });
  },
};
