import * as contract from "@contracts/account";
import { normalizeWebsiteUrl } from "@contracts/web-address";
import { refuse, route } from "../server";

export const savePublicDetails = route(contract.savePublicDetails, async ({ db, person, body }) => {
  const { p_company, p_role, ...addresses } = body;
  const kept = Object.values(addresses).map((typed) => {
    const isBad = typed.trim() !== "" && normalizeWebsiteUrl(typed) === null;
    return isBad ? refuse(400, "details_invalid") : (normalizeWebsiteUrl(typed) ?? "");
  });
  await db.query(
    `insert into account_public_details values ($1, $2, $3, $4, $5, $6, $7, $8)
       on conflict (user_id) do update set
         company = excluded.company, role = excluded.role, website_url = excluded.website_url,
         instagram_url = excluded.instagram_url, x_url = excluded.x_url,
         threads_url = excluded.threads_url, linkedin_url = excluded.linkedin_url`,
    [person.id, p_company, p_role, ...kept],
  );
  return { data: null };
});
