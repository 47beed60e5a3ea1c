/*
 * Loads and saves what an account shows in public, which lies in two tables: one for the handle,
 * one for the other details. A single map from columns to form fields drives loading, saving and
 * the field lists alike. Social links are shown as handles and sent as addresses. A save first
 * checks locally, then claims a new handle, then sends the details, and at last loads everything
 * again.
 */
import * as account from "@contracts/account";
import { DETAIL_COLUMNS, type DetailColumn } from "@contracts/account";
import { canonicalSocialUrl, normalizeSocialHandle, type SocialNetwork } from "@contracts/social";
import { normalizeWebsiteUrl } from "@contracts/web-address";
import {
  type BackendError,
  callProcedure,
  claimAccountHandle,
  GENERIC_ERROR_MESSAGE,
  handleProblem,
  MOST_HANDLE_LETTERS,
  normalizeHandle,
  readRow,
} from "@service/session";

interface ProfileField {
  key: string;
  label: string;
  placeholder: string;
  max: number;
  /**
   * Marks a social link: it puts the field among the links and makes loading and saving convert
   * between handle and address.
   */
  network?: SocialNetwork;
}

/**
 * Kept out of `DETAILS` because it has no column there: it is read from `account_handles` and
 * changed by a claim.
 */
const HANDLE = {
  key: "username",
  label: "Handle",
  placeholder: "your_handle",
  max: MOST_HANDLE_LETTERS,
} as const;

/** By the columns that hold them; the compiler names one that is missing. */
const DETAILS = {
  company: { key: "company", label: "Company", placeholder: "Company or studio", max: 120 },
  role: { key: "role", label: "Role / position", placeholder: "What you do", max: 120 },
  website_url: { key: "websiteUrl", label: "Website", placeholder: "https://example.com", max: 2048 },
  instagram_url: {
    key: "instagram",
    network: "instagram",
    label: "Instagram",
    placeholder: "handle",
    max: 300,
  },
  x_url: { key: "x", network: "x", label: "X", placeholder: "handle", max: 300 },
  threads_url: { key: "threads", network: "threads", label: "Threads", placeholder: "handle", max: 300 },
  linkedin_url: {
    key: "linkedin",
    network: "linkedin",
    label: "LinkedIn",
    placeholder: "your-name",
    max: 300,
  },
} as const satisfies Record<DetailColumn, ProfileField>;

export type DetailKey = "username" | (typeof DETAILS)[DetailColumn]["key"];
/** What somebody shows of themselves; empty texts where they say nothing. */
export type PublicDetails = Record<DetailKey, string>;

type Listed = ProfileField & { key: DetailKey };
const fields: readonly Listed[] = Object.values(DETAILS);
export const PROFILE_IDENTITY_FIELDS: readonly Listed[] = [
  HANDLE,
  ...fields.filter(({ network }) => !network),
];
export const PROFILE_LINK_FIELDS: readonly Listed[] = fields.filter(({ network }) => network);

/** What is saved together. */
export const PROFILE_FIELD_GROUPS = { identity: PROFILE_IDENTITY_FIELDS, links: PROFILE_LINK_FIELDS };
export type ProfileGroup = keyof typeof PROFILE_FIELD_GROUPS;

/** A save that failed. Where nothing was written, the person can mend it and save again. */
export class PublicDetailsError extends Error {
  constructor(
    message: string,
    readonly wroteNothing = false,
  ) {
    super(message);
  }
}

export async function loadPublicDetails(userId: string): Promise<PublicDetails> {
  const own = [{ column: "user_id", is: "equal", value: userId }] as const;
  // The two reads don't depend on each other, so they run together. If either fails, the whole
  // load fails rather than showing a half-empty profile.
  const [handle, details] = await Promise.all([
    readRow<{ handle: string }>("account_handles", ["handle"], own),
    readRow<Record<DetailColumn, string>>("account_public_details", [...DETAIL_COLUMNS], own),
  ]);
  if (handle.error || details.error) throw new PublicDetailsError(GENERIC_ERROR_MESSAGE);
  // The cast runs ahead of the facts: the other keys are filled in by the loop. Without a row,
  // each stays an empty text.
  const shown = { username: handle.data?.handle ?? "" } as PublicDetails;
  for (const column of DETAIL_COLUMNS) {
    const { key, network }: Listed = DETAILS[column];
    const text = details.data?.[column] ?? "";
    shown[key] = network ? normalizeSocialHandle(text, network) : text;
  }
  return shown;
}

/**
 * Meant for checks before the first write, hence the `true`.
 */
const refuse = (message: string): never => {
  throw new PublicDetailsError(message, true);
};

/**
 * Looks through code and message together, so the marker is found in either.
 */
const saysInvalid = ({ code, message }: BackendError) => `${code} ${message}`.includes("details_invalid");

/**
 * Saves what the person changed and reads all back: the rest may have been changed on another device meanwhile. The
 * handle is claimed only when it isn't the one that was known last.
 */
export async function savePublicDetails(
  userId: string,
  changed: Partial<PublicDetails>,
  knownHandle: string,
): Promise<PublicDetails> {
  const handle = normalizeHandle(changed.username ?? "");
  const isNewHandle = handle !== "" && handle !== knownHandle;
  const problem = isNewHandle && handleProblem(handle);
  if (problem) refuse(problem);
  const website = normalizeWebsiteUrl(changed.websiteUrl ?? "");
  // Comes before the claim, so a bad website can't leave a newly claimed handle behind. A blank
  // text passes and empties the website.
  if (changed.websiteUrl?.trim() && !website) refuse("Enter a website like example.com.");
  if (isNewHandle) {
    const claim = await claimAccountHandle(handle);
    if (claim.problem) {
      // A specific problem means that the handle was refused. The general message doesn't tell
      // whether something was written, so the flag stays false.
      throw new PublicDetailsError(claim.problem, claim.problem !== GENERIC_ERROR_MESSAGE);
    }
  }
  const sent: { [Column in `p_${DetailColumn}`]?: string } = {};
  for (const column of DETAIL_COLUMNS) {
    const { key, network }: Listed = DETAILS[column];
    const typed = changed[key];
    // Left out means unchanged, while an empty text is sent on as a value.
    if (typed === undefined) continue;
    const text = key === "websiteUrl" ? (website ?? "") : typed.trim();
    // The parameters are named after the columns: a `role` of " Engineer " is sent as `p_role:
    // "Engineer"`.
    sent[`p_${column}`] = network ? canonicalSocialUrl(typed, network) : text;
  }
  // Reached when only the handle changed, or nothing did.
  if (!Object.keys(sent).length) return loadPublicDetails(userId);
  const { error } = await callProcedure(account.savePublicDetails, sent);
  if (error) {
    // `wroteNothing` stays false here because the handle may already have been claimed above.
    throw new PublicDetailsError(
      saysInvalid(error)
        ? "Check your links. Each one should be a normal public address."
        : GENERIC_ERROR_MESSAGE,
    );
  }
  return loadPublicDetails(userId);
}
