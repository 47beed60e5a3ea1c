/*
 * Looks up accounts by address and replaces passwords. Changing one also ends sign-ins, links and
 * known senders, all in one transaction, and the mail about it follows only after that.
 */
import type { Database } from "../db";
import { sendMail } from "../outbox";
import { type Asking, forgetMailedLinks, noteSender } from "./attempts";

interface Account {
  id: string;
  password_hash: string | null;
}

export const accountOf = async (db: Database, address: string) =>
  (await db.query<Account>("select id, password_hash from people where email = $1", [address]))[0];

/** Brings a password into force. Whoever came in with the old one, or holds a link, is out, but for one sign-in. */
export async function setPassword(call: Asking, personId: string, hash: string, signInId: string | null) {
  // The lock makes two changes for one person follow each other. `had_password` has to be read
  // before the update, which would make it true for everybody.
  const { email, had_password } = await call.db.transaction(async (queries) => {
    const { query } = queries;
    const [account] = await query<{ email: string; had_password: boolean }>(
      "select email, password_hash is not null as had_password from people where id = $1 for update",
      [personId],
    );
    await query("update people set password_hash = $2 where id = $1", [personId, hash]);
    // With null for `signInId` this deletes every sign-in, where `<>` would delete none.
    await query("delete from sign_ins where person_id = $1 and id is distinct from $2", [personId, signInId]);
    await query("delete from known_senders where person_id = $1", [personId]);
    // Has to follow the delete, which would otherwise forget the present sender too.
    await noteSender(call, queries, personId);
    await query("delete from link_tokens where person_id = $1", [personId]);
    await forgetMailedLinks(queries, "recovery", account!.email);
    return account!;
  });
  // A first password replaces nothing, so no mail is sent.
  if (!had_password) return;
  const text = [
    "Your Velk account has a new password. All other devices are signed out.",
    "If that wasn't you, choose another one: “Forgot password?” on the sign-in page sends you a link.",
  ];
  await sendMail(call, { to: email, subject: "Your Velk password was changed", text, about: personId });
}
