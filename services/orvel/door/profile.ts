/*
 * Reads and writes what a person shows of themselves, as one flat set of texts. Links are stored
 * as addresses but read as names, so each passes through a conversion in either direction. Writing
 * hands the work to the account routes' own answers within one transaction, then reads the result
 * back.
 */
import type { savePublicDetails as contract } from "@contracts/account";
import { ORVEL_PLATFORM_PREFIX, ORVEL_VIEWER_HEADER } from "@contracts/orvel";
import { canonicalSocialUrl, normalizeSocialHandle, type SocialNetwork } from "@contracts/social";
import { z } from "zod";
import { claimHandle, savePublicDetails } from "../../data";
import type { Queries } from "../../db";
import { route } from "../../server";

const PATH = `${ORVEL_PLATFORM_PREFIX}/profile`;

/**
 * Trimmed before it is measured, so spaces around a text don't count. Empty texts pass, but a
 * missing field doesn't.
 */
const text = (letters: number) => z.string().trim().max(letters);
const details = z.object({
  username: text(24),
  company: text(120),
  role: text(120),
  websiteUrl: text(2048),
  instagram: text(300),
  x: text(300),
  threads: text(300),
  linkedin: text(300),
});

/** What a person shows of themselves; empty texts where they say nothing. */
async function readDetails({ query }: Queries, id: string): Promise<z.infer<typeof details>> {
  // Left joins, so that somebody without a handle or details still has a row, with nulls that
  // become empty texts below.
  const [row] = await query<Record<string, string | null>>(
    `select handle, company, role, website_url, instagram_url, x_url, threads_url, linkedin_url
     from people left join account_handles handles on handles.user_id = people.id
     left join account_public_details details on details.user_id = people.id where people.id = $1`,
    [id],
  );
  // The network's name is part of the column's: "x" reads x_url. A new network needs a column that
  // fits and a place in the select.
  const nameIn = (network: SocialNetwork) => normalizeSocialHandle(row?.[`${network}_url`] ?? "", network);
  return {
    username: row?.handle ?? "",
    company: row?.company ?? "",
    role: row?.role ?? "",
    websiteUrl: row?.website_url ?? "",
    instagram: nameIn("instagram"),
    x: nameIn("x"),
    threads: nameIn("threads"),
    linkedin: nameIn("linkedin"),
  };
}

const readProfile = route(`GET ${PATH}`, {}, ({ db, person, response }) => {
  response.setHeader(ORVEL_VIEWER_HEADER, person.id);
  return readDetails(db, person.id);
});

/** Saves everything or nothing. Without a name, the person keeps theirs. */
const writeProfile = route(`POST ${PATH}`, { body: details }, async (call) => {
  // What remains in links are the four networks, by the names that link takes.
  const { username, company, role, websiteUrl, ...links } = call.body;
  const link = (network: SocialNetwork) => canonicalSocialUrl(links[network], network);
  const body = {
    p_company: company,
    p_role: role,
    p_website_url: websiteUrl,
    p_instagram_url: link("instagram"),
    p_x_url: link("x"),
    p_threads_url: link("threads"),
    p_linkedin_url: link("linkedin"),
  } satisfies z.infer<typeof contract.body>;
  call.response.setHeader(ORVEL_VIEWER_HEADER, call.person.id);
  return call.db.transaction(async (db) => {
    // The transaction's db replaces the call's. With the call's own, a name would stay claimed
    // when the details after it fail. An empty name skips this step, while other empty texts are
    // passed on.
    if (username) await claimHandle.answer({ ...call, db, body: { p_handle: username } });
    await savePublicDetails.answer({ ...call, db, body });
    return readDetails(db, call.person.id);
  });
});

export const profileRoutes = [readProfile, writeProfile];
