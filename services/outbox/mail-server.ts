import type { Database } from "../db";
import { isLoopback, type Service } from "../server";

/** Ten tries, each twice as long after the last, take most of a day. */
const MOST_TRIES = 10;
const FIRST_PAUSE_MS = 60_000;

interface WaitingMail {
  id: string;
  recipient: string;
  subject: string;
  body: string;
  tries: number;
}

/** The next mail that is due, if any. No other copy of the program takes it meanwhile. */
const takeNext = async (db: Database): Promise<WaitingMail | undefined> =>
  (
    await db.query<WaitingMail>(
      `update mails set tries = tries + 1,
         due = case when tries + 1 < ${MOST_TRIES} then now() + interval '${FIRST_PAUSE_MS} milliseconds' * (2 ^ tries) end
       where id = (select id from mails where due <= now() order by due limit 1 for update skip locked)
       returning id, recipient, subject, body, tries`,
    )
  )[0];

/** Hands all mails that are due to the mail server. One that it doesn't take stays for later. */
export async function deliverMails(service: Service): Promise<void> {
  const { db, settings } = service;
  if (!settings.mailServer) return;
  const address = new URL(settings.mailServer);
  const from =
    address.searchParams.get("from") ?? `velk@${new URL(settings.origins[0] ?? "http://localhost").hostname}`;
  address.searchParams.delete("from");
  // A password and the links in mails go to no server that can't hide them.
  if (!isLoopback(address.hostname)) address.searchParams.set("requireTLS", "true");
  const { createTransport } = await import("nodemailer");
  const transport = createTransport(address.href);
  for (let mail = await takeNext(db); mail; mail = await takeNext(db)) {
    try {
      await transport.sendMail({ from, to: mail.recipient, subject: mail.subject, text: mail.body });
      await db.query("delete from mails where id = $1", [mail.id]);
    } catch (error) {
      console.error(`A mail waits, since the mail server didn’t take it: ${(error as Error).message}`);
      const again = () => deliverMails(service).catch(() => {});
      if (mail.tries < MOST_TRIES) setTimeout(again, FIRST_PAUSE_MS * 2 ** (mail.tries - 1) + 1000).unref();
    }
  }
}
