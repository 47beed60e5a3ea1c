import { ORVEL_BOARD_LIMITS } from "@contracts/orvel";
import { isCount, isRecord } from "@contracts/values";
import { type BoardRecord, isInbox, parseBoardList } from "../boards/record";
import type { RawRecord } from "../client/compact";
import { isProfileIdentifier, normalizeProfileIdentifier } from "./route";

const LINKS = ["websiteUrl", "instagramUrl", "xUrl", "threadsUrl", "linkedinUrl"] as const;
export type ProfileLinkField = (typeof LINKS)[number];

export interface ProfilePerson extends Partial<Record<ProfileLinkField, string | null>> {
  id: string;
  username?: string | null;
  displayName: string;
  initials: string;
  avatarUrl?: string | null;
  bio?: string | null;
  company?: string | null;
  role?: string | null;
}
export interface ProfileRecord {
  profile: ProfilePerson;
  boards: readonly BoardRecord[];
  followerCount: number;
  followingCount: number;
  uploadCount: number;
  isFollowing: boolean;
  /** Besides the uploads. */
  savedCount?: number;
  libraryCoverUrls?: readonly string[];
}

const TEXTS: Readonly<Record<string, number>> = {
  ...{ username: 128, avatarUrl: 2048, bio: 2000, company: 160, role: 160 },
  ...Object.fromEntries(LINKS.map((name) => [name, 2048])),
};
/** Strangers see no more boards of a person. */
const SHOWN_BOARDS = 100;
const MOST_COVERS = 3;

const isText = (value: unknown, most: number) => typeof value === "string" && value.length <= most;

function isPerson(value: unknown): value is RawRecord & ProfilePerson {
  return (
    isRecord(value) &&
    isProfileIdentifier(value.id) &&
    isText(value.displayName, 160) &&
    value.displayName !== "" &&
    isText(value.initials, 8) &&
    Object.entries(TEXTS).every(([name, most]) => value[name] == null || isText(value[name], most))
  );
}

/** What the service tells of a person, as it is; throws when the page can't show it. */
export function parseProfileRecord(
  answer: unknown,
  identifier: string,
  viewerId: string | undefined,
): ProfileRecord {
  const isRight = () => {
    if (!isRecord(answer) || !isPerson(answer.profile)) return false;
    const { id, username } = answer.profile;
    const isOwn = id === viewerId;
    const { savedCount, libraryCoverUrls: covers } = answer;
    const boards = parseBoardList(answer.boards, isOwn ? ORVEL_BOARD_LIMITS.boards : SHOWN_BOARDS);
    const isPublic = (board: BoardRecord) =>
      board.visibility === "public" && board.ownerId === id && !isInbox(board);
    const isCovers =
      Array.isArray(covers) &&
      covers.length <= MOST_COVERS &&
      covers.every((url) => url !== "" && isText(url, 2048));
    return (
      [id, username && normalizeProfileIdentifier(username)].includes(
        normalizeProfileIdentifier(identifier),
      ) &&
      [answer.followerCount, answer.followingCount, answer.uploadCount].every(isCount) &&
      (isOwn ? answer.isFollowing === false : typeof answer.isFollowing === "boolean") &&
      (savedCount === undefined || (!!viewerId && isCount(savedCount))) &&
      (covers === undefined || (isOwn && isCovers)) &&
      (isOwn || boards.every(isPublic))
    );
  };
  try {
    if (isRight()) return answer as ProfileRecord;
  } catch {
    // A wrong list of boards.
  }
  throw new Error("Invalid profile");
}
