/*
 * Changes how a signed-in person gets in, and what their profile holds. A new password and profile
 * data are written at once, but a new address is only mailed a link; the account moves when
 * confirmEmail receives that link's token from the same person. checkPassword stands before a
 * change of password or address and is exported for other routes.
 */
import * as contract from "@contracts/sign-in";
import { isTaken } from "../db";
import { sendMail } from "../outbox";
import { type Person, refuse, route } from "../server";
import { setPassword } from "./accounts";
import { type Asking, countAttempt, countGuess, forgetMailedLinks } from "./attempts";
import { returnAddress, useToken } from "./links";
import { mailLink } from "./mailed";
import { hashPassword, isPassword, refuseCommon } from "./password";
import { readUser } from "./sign-in";

/** A page may be left open and a token stolen: only whoever knows the password changes how one gets in. */
export async function checkPassword(call: Asking & { person: Person }, given: string): Promise<void> {
  const { id } = call.person;
  const [account] = await call.db.query<{ email: string; password_hash: string | null }>(
    "select email, password_hash from people where id = $1",
    [id],
  );
  // The guess is counted before the password is compared, so many requests at once can't all slip
  // in under the limit. Only a right password takes the count back.
  const takeBack = await countGuess(call, account!.email, id);
  if (!(await isPassword(call, given, account!.password_hash))) {
    refuse(400, "wrong_password", { message: "Your present password is not right." });
  }
  await takeBack();
}

const updateUser = route(contract.updateUser, async (call) => {
  const { db, person, body } = call;
  /** A link to the address that the account has already only proves whose it is. */
  const isOwnAddress = body.email === (await readUser(db, person.id)).email;
  // The password is checked before anything is written. Sending the address one has already needs
  // none, since its link can only confirm it.
  if (body.password !== undefined || (body.email !== undefined && !isOwnAddress)) {
    await checkPassword(call, body.current_password);
  }
  if (body.password !== undefined) {
    refuseCommon(body.password, (await readUser(db, person.id)).email);
    // The sign-in that asks is passed along because it outlives the change, while the person's
    // others end.
    await setPassword(call, person.id, await hashPassword(call, body.password), person.signInId);
  }
  // The || merges top-level keys only: a nested object that is sent replaces the stored one
  // entirely. The limit adds the stored and the sent text, so 40,000 and 30,000 characters are
  // refused even where keys overlap. No row back means too large.
  if (body.data !== undefined) {
    const [row] = await db.query(
      `update people set metadata = metadata || $2::text::jsonb
         where id = $1 and length(metadata::text) + length($2::text) < 65536 returning id`,
      [person.id, JSON.stringify(body.data)],
    );
    if (!row) refuse(413, "too_large", { message: "There is too much in this profile." });
  }
  // Nothing about the address is stored in people here. It travels with the link as its effect
  // until confirmEmail applies it.
  if (body.email !== undefined) {
    await countAttempt(call, "email", person.id);
    const back = returnAddress(call.settings, call.origin, body.redirect_to ?? "/confirm-email");
    await mailLink(call, body.email, "email_change", person.id, back, {
      ...(isOwnAddress
        ? { subject: "Confirm your address", text: "Open this link to show that this address is yours:" }
        : {
            subject: "Confirm your new address",
            text: "Open this link to sign in to Velk with this address from now on:",
          }),
      effect: { email: body.email },
    });
  }
  return { user: await readUser(db, person.id) };
});

/** Takes a new address into use, for its owner only: a mistyped one is read by somebody else. */
const confirmEmail = route(contract.confirmEmail, async (call) => {
  const { db, person, body } = call;
  // Everything in here holds together or not at all: if the address turns out to be taken, the
  // error also undoes what was done with the link.
  const changed = await db
    .transaction(async (queries) => {
      const { query } = queries;
      const link = await useToken(queries, body.token_hash, ["email_change"], person.id);
      // The lock keeps a second confirmation from changing the address in between, so that the
      // notice below goes to the address really replaced.
      const [before] = await query<{ email: string }>("select email from people where id = $1 for update", [
        person.id,
      ]);
      await query("update people set email = $2, email_confirmed_at = now() where id = $1", [
        person.id,
        link.email,
      ]);
      // Older mails may lie in a box that is no longer this person's.
      await query("delete from link_tokens where person_id = $1", [person.id]);
      await forgetMailedLinks(queries, "email_change", link.email!);
      return { from: before!.email, to: link.email! };
    })
    .catch((error) => {
      const message = "This address belongs to another account.";
      throw isTaken(error) ? refuse(409, "email_exists", { message }) : error;
    });
  // Sent after the transaction, so nobody hears of a change that was undone, and not at all when
  // the address was merely confirmed.
  if (changed.from !== changed.to) {
    await sendMail(call, {
      to: changed.from,
      subject: "Your Velk account has another address",
      text: [`${changed.to} signs in to your Velk account from now on, instead of this address.`],
      about: person.id,
    });
  }
  return { user: await readUser(db, person.id) };
});

export const changeRoutes = [updateUser, confirmEmail];
