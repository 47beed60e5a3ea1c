/*
 * Derives the profile types from the endpoint's contract, keeping id, name and initials required
 * and the person's other fields optional, so a partly known person still fits.
 */
import type { AnswerTo } from "@contracts/endpoint";
import type { readPerson } from "@contracts/orvel-profiles";
import type { BoardRecord } from "../boards/record";

type Told = AnswerTo<typeof readPerson>;
type Needed = "id" | "displayName" | "initials";

export interface ProfilePerson
  extends Pick<Told["profile"], Needed>,
    Partial<Omit<Told["profile"], Needed>> {}
/** What the service tells of a person. */
export interface ProfileRecord
  extends Pick<Told, "followerCount" | "followingCount" | "uploadCount" | "isFollowing">,
    Partial<Pick<Told, "savedCount" | "libraryCoverUrls">> {
  profile: ProfilePerson;
  boards: readonly BoardRecord[];
}
