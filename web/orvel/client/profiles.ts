/*
 * Reads people and their libraries, and follows or unfollows them, each call as one typed request
 * past the HTTP cache. Library reads go through profileLibraryPage, which turns its options into
 * query fields; the upload list and the plain item list only fix some of those options. Further
 * pages are reached by the cursor that the caller passes in.
 */
import type { AnswerTo } from "@contracts/endpoint";
import * as contract from "@contracts/orvel-profiles";
import { FollowRequestError, ProfileRequestError } from "./errors";
import type { MediaItem } from "./record";
import { type Listed, NO_STORE, NO_STORE_JSON, ORVEL_PAGE_SIZES, type Requests } from "./requests";

export type LibraryTab = "uploads" | "saves";
/** Words by which an assistant knows a picture. */
export type OrganiseLabels = NonNullable<AnswerTo<typeof contract.readLibrary>["items"][number]["labels"]>;
type LibraryPage = Omit<Listed<typeof contract.readLibrary>, "items"> & {
  items: (MediaItem & { labels?: OrganiseLabels })[];
};

/** People, what they show of themselves, and their libraries. */
export function createProfileClient({ requestTyped }: Requests) {
  /** Without a person, one's own. */
  const profileLibraryPage = (
    tab: LibraryTab,
    signal?: AbortSignal,
    cursor?: string | null,
    { limit = ORVEL_PAGE_SIZES.library, profileId, labels = false, includeAll = false }: LibraryOptions = {},
  ): Promise<LibraryPage> => {
    // Flags are sent as "1" or left out, never as "0". Uploads are limited to ready ones unless
    // includeAll is set; for saves readyOnly is left out whatever includeAll says. So the uploads
    // tab with no options sends readyOnly "1" and limit 96.
    const query = {
      ...{ tab, limit, profileId, cursor: cursor || undefined },
      readyOnly: tab === "uploads" && !includeAll ? ("1" as const) : undefined,
      labels: labels ? ("1" as const) : undefined,
    };
    return requestTyped(contract.readLibrary, { query, signal }, ProfileRequestError, NO_STORE);
  };

  return {
    profile: (id: string, signal?: AbortSignal) =>
      requestTyped(contract.readPerson, { path: { id }, signal }, ProfileRequestError, NO_STORE_JSON),
    followProfile: (id: string, follow: boolean, signal?: AbortSignal) =>
      requestTyped(
        follow ? contract.followPerson : contract.unfollowPerson,
        { path: { id }, signal },
        FollowRequestError,
        NO_STORE,
      ),
    profileLibraryPage,
    /** Those that are still prepared, and those that have failed, too. */
    profileUploads: (profileId: string, signal?: AbortSignal, cursor?: string | null) =>
      profileLibraryPage("uploads", signal, cursor, {
        ...{ profileId, limit: ORVEL_PAGE_SIZES.profileUploads, includeAll: true },
      }),
    // Gives only the first page: no cursor goes in, and whatever else the answer holds is dropped.
    profileLibrary: async (tab: LibraryTab, limit: number, signal?: AbortSignal): Promise<MediaItem[]> =>
      (await profileLibraryPage(tab, signal, undefined, { limit })).items,
  };
}
interface LibraryOptions {
  limit?: number;
  profileId?: string | undefined;
  labels?: boolean;
  /** Also uploads that can't be shown yet. */
  includeAll?: boolean;
}
