/*
 * Loads and saves what a person shows publicly, and lists the form fields in which it is edited.
 * Loading joins two tables, one with the handle and one with the rest, into a flat record of
 * texts. Saving checks handle and website first, then claims a changed handle, then writes the
 * other details in one call, and finally loads everything anew, so the caller gets the stored
 * form. Problems found on the way are thrown as one error type, which can vouch that nothing was
 * written.
 */
import * as account from "@contracts/account";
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
} from "@engine/cloud";

/** What somebody shows of themselves; empty texts where they say nothing. */
export interface PublicDetails {
  username: string;
  company: string;
  role: string;
  websiteUrl: string;
  instagram: string;
  x: string;
  threads: string;
  linkedin: string;
}

export type DetailKey = keyof PublicDetails;

interface ProfileField {
  key: DetailKey;
  label: string;
  placeholder: string;
  max: number;
  /**
   * Set for the four link fields, where it has the same text as `key`; the identity fields leave
   * it out.
   */
  network?: SocialNetwork;
}

export const PROFILE_IDENTITY_FIELDS: readonly ProfileField[] = [
  { key: "username", label: "Handle", placeholder: "your_handle", max: MOST_HANDLE_LETTERS },
  { key: "company", label: "Company", placeholder: "Company or studio", max: 120 },
  { key: "role", label: "Role / position", placeholder: "What you do", max: 120 },
  { key: "websiteUrl", label: "Website", placeholder: "https://example.com", max: 2048 },
];

export const PROFILE_LINK_FIELDS: readonly ProfileField[] = [
  { key: "instagram", network: "instagram", label: "Instagram", placeholder: "handle", max: 300 },
  { key: "x", network: "x", label: "X", placeholder: "handle", max: 300 },
  { key: "threads", network: "threads", label: "Threads", placeholder: "handle", max: 300 },
  { key: "linkedin", network: "linkedin", label: "LinkedIn", placeholder: "your-name", max: 300 },
];

/** What is saved together. */
export const PROFILE_FIELD_GROUPS = { identity: PROFILE_IDENTITY_FIELDS, links: PROFILE_LINK_FIELDS };
export type ProfileGroup = keyof typeof PROFILE_FIELD_GROUPS;

/** A save that failed. Where nothing was written, the person can mend it and save again. */
export class PublicDetailsError extends Error {
  /**
   * False is the cautious default: it doesn't say that something was written, just that nobody
   * vouches for the opposite.
   */
  constructor(
    message: string,
    readonly wroteNothing = false,
  ) {
    super(message);
  }
}

/**
 * Maps the details to the columns of "account_public_details". `username` is missing because the
 * handle stands in a table of its own.
 */
const COLUMNS = {
  company: "company",
  role: "role",
  websiteUrl: "website_url",
  instagram: "instagram_url",
  x: "x_url",
  threads: "threads_url",
  linkedin: "linkedin_url",
} as const;
type Row = Record<(typeof COLUMNS)[keyof typeof COLUMNS], string>;

export async function loadPublicDetails(userId: string): Promise<PublicDetails> {
  const own = [{ column: "user_id", is: "equal", value: userId }] as const;
  // Neither read needs the other's result, so both run at once.
  const [handle, details] = await Promise.all([
    readRow<{ handle: string }>("account_handles", ["handle"], own),
    readRow<Row>("account_public_details", Object.values(COLUMNS), own),
  ]);
  // One failed read fails the whole load. A missing row without an error is no failure: its texts
  // become empty below.
  if (handle.error || details.error) throw new PublicDetailsError(GENERIC_ERROR_MESSAGE);
  const text = (key: keyof typeof COLUMNS) => details.data?.[COLUMNS[key]] ?? "";
  // The link columns are written as addresses by `savePublicDetails`, while the form edits names,
  // so they are turned back here.
  const nameIn = (network: SocialNetwork) => normalizeSocialHandle(text(network), network);
  return {
    username: handle.data?.handle ?? "",
    company: text("company"),
    role: text("role"),
    websiteUrl: text("websiteUrl"),
    instagram: nameIn("instagram"),
    x: nameIn("x"),
    threads: nameIn("threads"),
    linkedin: nameIn("linkedin"),
  };
}

/**
 * Promises that nothing was written, so it may be called only before the handle is claimed.
 */
const refuse = (message: string): never => {
  throw new PublicDetailsError(message, true);
};

const saysInvalid = ({ code, message }: BackendError) => `${code} ${message}`.includes("details_invalid");

/** Saves everything and reads it back. The handle is claimed only when it isn't the one that was known last. */
export async function savePublicDetails(
  userId: string,
  details: PublicDetails,
  knownHandle: string,
): Promise<PublicDetails> {
  const handle = normalizeHandle(details.username);
  // With "ines" known and "ines" typed this is false, and the handle is neither checked nor
  // claimed. An emptied field also counts as no change.
  const isNewHandle = handle !== "" && handle !== knownHandle;
  const problem = isNewHandle && handleProblem(handle);
  if (problem) refuse(problem);
  const website = normalizeWebsiteUrl(details.websiteUrl);
  // A blank field passes and is saved as an empty text; any other text that can't be made into an
  // address is refused.
  if (details.websiteUrl.trim() && !website) refuse("Enter a website like example.com.");
  if (isNewHandle) {
    const claim = await claimAccountHandle(handle);
    if (claim.problem) {
      // A particular problem means that the claim was turned down. The generic message leaves open
      // what happened, so it doesn't vouch for anything.
      throw new PublicDetailsError(claim.problem, claim.problem !== GENERIC_ERROR_MESSAGE);
    }
  }
  const link = (network: SocialNetwork) => canonicalSocialUrl(details[network], network);
  const { error } = await callProcedure(account.savePublicDetails, {
    p_company: details.company.trim(),
    p_role: details.role.trim(),
    p_website_url: website ?? "",
    p_instagram_url: link("instagram"),
    p_x_url: link("x"),
    p_threads_url: link("threads"),
    p_linkedin_url: link("linkedin"),
  });
  // A new handle may already be claimed by now, so this error keeps `wroteNothing` at false even
  // when just a link was wrong.
  if (error) {
    throw new PublicDetailsError(
      saysInvalid(error)
        ? "Check your links. Each one should be a normal public address."
        : GENERIC_ERROR_MESSAGE,
    );
  }
  return loadPublicDetails(userId);
}
