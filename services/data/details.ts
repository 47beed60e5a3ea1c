/*
 * Saves the asking person's public details, one row per user. Each requested field becomes text or
 * null, in column order, and one upsert built from that same column list stores them.
 */
import * as contract from "@contracts/account";
import { DETAIL_COLUMNS } from "@contracts/account";
import { normalizeWebsiteUrl } from "@contracts/web-address";
import { refuse, route } from "../server";

function publicAddress(typed: string): string {
  const address = normalizeWebsiteUrl(typed);
  // Null for blank text gives an empty string, which overwrites the stored value; null for other
  // text is refused.
  return address === null && typed.trim() !== "" ? refuse(400, "details_invalid") : (address ?? "");
}

/**
 * $1 is the user, so the column at index 0 takes $2. Null becomes '' in a new row but keeps what
 * an existing row has.
 */
const SAVE = `insert into account_public_details as kept (user_id, ${DETAIL_COLUMNS.join()})
  values ($1, ${DETAIL_COLUMNS.map((_, at) => `coalesce($${at + 2}, '')`).join()})
  on conflict (user_id) do update
  set ${DETAIL_COLUMNS.map((column, at) => `${column} = coalesce($${at + 2}, kept.${column})`).join()}`;

export const savePublicDetails = route(contract.savePublicDetails, async ({ db, person, body }) => {
  const details = DETAIL_COLUMNS.map((column) => {
    const typed = body[`p_${column}`];
    return typed !== undefined && column.endsWith("_url") ? publicAddress(typed) : (typed ?? null);
  });
  await db.query(SAVE, [person.id, ...details]);
  return { data: null };
});
