import { normalizeOrvelBoardName, ORVEL_INBOX } from "@contracts/orvel";
import type { BoardVisibility } from "@contracts/orvel-boards";
import { statusOf } from "../client";

export interface OrvelPerson {
  id: string;
  displayName: string;
  username?: string | null;
  avatarUrl?: string | null;
}

export interface BoardRecord {
  id: string;
  slug: string;
  name: string;
  /** Of saves. */
  count: number;
  visibility: BoardVisibility;
  /** Of whoever looks on; a stranger has none. */
  viewerRole?: "owner" | "editor";
  ownerId?: string;
  /** Moves with its name, visibility, people and saves. */
  updatedAt?: string;
  coverUrl?: string | null;
  coverUrls?: readonly string[];
  /** Its owner included. */
  memberCount?: number;
  memberPreviews?: readonly OrvelPerson[];
}

const MEMBER_ID = /^[\da-f]{8}-[\da-f]{4}-[1-8][\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/;

/** Of people and boards alike. */
export const isMemberId = (value: unknown): value is string =>
  typeof value === "string" && MEMBER_ID.test(value);
export const isBoardSlug = (value: unknown): value is string =>
  typeof value === "string" && /^[\w-]{1,128}$/.test(value);

export const isInbox = ({ slug }: Pick<BoardRecord, "slug">): boolean => slug === ORVEL_INBOX;
/** Whose saves are not on another board either are in the library alone. */
export const boardTitle = (board: BoardRecord): string => (isInbox(board) ? "All saves" : board.name);

/** In the order of the list. */
export const ownedBoards = (boards: readonly BoardRecord[], viewerId: string | undefined): BoardRecord[] =>
  boards.filter(
    ({ viewerRole, ownerId }) => !!viewerId && viewerRole === "owner" && (ownerId ?? viewerId) === viewerId,
  );

/** Whether the board has anything that the person may change. */
export const canManageBoard = (board: BoardRecord | undefined, viewerId: string | undefined): boolean =>
  !!viewerId && !!board && (board.viewerRole === "editor" || ownedBoards([board], viewerId).length > 0);

/** Whether the person may rename, hide and delete it. */
export const canEditBoard = (board: BoardRecord, viewerId: string | undefined): boolean =>
  !isInbox(board) && ownedBoards([board], viewerId).length > 0;

/** "1 save", "1,284 saves" */
export const formatSaveCount = (count: number): string =>
  `${count.toLocaleString()} ${count === 1 ? "save" : "saves"}`;

/** Two boards of one person can't have the same. */
export const boardNameKey = (name: string): string => normalizeOrvelBoardName(name).toLocaleLowerCase("en");
export const isNameTaken = (name: string, taken: readonly string[]): boolean =>
  taken.some((other) => boardNameKey(other) === boardNameKey(name));
export const NAME_TAKEN = "You already have a board with this name.";

const BOARD_ERRORS: Record<number, string> = {
  401: "Sign in through Velk to view boards.",
  403: "This board is unavailable or you no longer have access.",
  404: "This board is unavailable or you no longer have access.",
  429: "Too many requests. Wait a moment, then retry.",
};
/** Why a board or their list can't be shown. */
export const boardErrorMessage = (error: unknown): string =>
  BOARD_ERRORS[statusOf(error)] ?? "Could not load boards. Try again.";
