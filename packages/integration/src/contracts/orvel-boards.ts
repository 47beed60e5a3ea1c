import * as z from "zod/mini";
import { endpoint } from "./endpoint";
import { normalizeOrvelBoardName, ORVEL_BOARD_LIMITS } from "./orvel";
import { cursor, limitTo, orvelMedia, orvelPerson } from "./orvel-media";

const boardName = z
  .string()
  .check(z.overwrite(normalizeOrvelBoardName), z.minLength(1), z.maxLength(ORVEL_BOARD_LIMITS.name));
const role = z.enum(["owner", "editor"]);
const visibility = z.enum(["private", "unlisted", "public"]);
export type BoardVisibility = z.infer<typeof visibility>;

export const orvelBoard = z.object({
  id: z.string(),
  slug: z.string(),
  name: z.string(),
  visibility,
  /** Not for strangers, who see what is on a board and not who is. */
  viewerRole: z.optional(role),
  ownerId: z.string(),
  count: z.number(),
  updatedAt: z.string(),
  coverUrl: z.nullable(z.string()),
  coverUrls: z.array(z.string()),
  memberCount: z.optional(z.number()),
  memberPreviews: z.optional(z.array(orvelPerson)),
});
const answer = z.object({ board: orvelBoard });

export const listBoards = endpoint("GET /orvel/api/boards", {
  answer: z.object({ boards: z.array(orvelBoard) }),
});

/** A cursor leads on from the last picture that was answered. */
export const readBoard = endpoint("GET /orvel/api/boards/:id", {
  query: z.object({
    limit: limitTo(96, 72),
    /** Older services left out the count without it. */
    includeTotal: z.optional(z.string()),
    cursor,
    /** "1" shows it as strangers see it. */
    publicOnly: z.optional(z.string()),
    /** "1" asks for `onlyHere`. */
    countOnlyHere: z.optional(z.string()),
  }),
  answer: z.object({
    board: orvelBoard,
    /** Other people's pictures that the person has saved on no other board. */
    onlyHere: z.optional(z.number()),
    media: z.array(z.extend(orvelMedia, { savedAt: z.string(), canRemoveFromBoard: z.boolean() })),
    hasMore: z.boolean(),
    nextCursor: z.nullable(z.string()),
  }),
});

export const createBoard = endpoint("POST /orvel/api/boards", {
  body: z.object({
    /** The new board gets this id: whoever asks again, since no answer came, gets the same board. */
    operationId: z.uuid(),
    name: boardName,
    visibility: z.enum(["private", "public"]),
    collaboratorIds: z._default(z.array(z.uuid()).check(z.maxLength(ORVEL_BOARD_LIMITS.people - 1)), []),
  }),
  answer: z.extend(answer, { warning: z.optional(z.string()) }),
});

export const editBoard = endpoint("PATCH /orvel/api/boards/:id", {
  body: z.object({ name: z.optional(boardName), visibility: z.optional(visibility) }),
  answer,
});

export const deleteBoard = endpoint("DELETE /orvel/api/boards/:id", {
  answer: z.object({ ok: z.boolean(), deleted: z.boolean(), id: z.string() }),
});

const boardIds = z.array(z.uuid()).check(z.maxLength(ORVEL_BOARD_LIMITS.ordered));
export const orderBoards = endpoint("PATCH /orvel/api/boards/order", {
  body: z.object({ boardIds, previousBoardIds: boardIds }),
  answer: z.object({ boardIds: z.array(z.string()) }),
});

const roster = z.object({
  boardId: z.string(),
  ownerId: z.string(),
  viewerRole: z.nullable(role),
  members: z.array(z.extend(orvelPerson, { role })),
});

export const readBoardMembers = endpoint("GET /orvel/api/boards/:id/members", { answer: roster });

export const addBoardMember = endpoint("POST /orvel/api/boards/:id/members", {
  body: z.object({ userId: z.uuid() }),
  answer: z.extend(roster, { added: z.boolean() }),
});

/** For the owner, and for whoever leaves. */
export const removeBoardMember = endpoint("DELETE /orvel/api/boards/:id/members/:user", {
  answer: z.object({
    boardId: z.string(),
    ok: z.boolean(),
    userId: z.string(),
    removed: z.boolean(),
    left: z.boolean(),
  }),
});

export const searchPeople = endpoint("GET /orvel/api/profiles/search", {
  query: z.object({ q: z.string().check(z.trim(), z.minLength(2), z.maxLength(64)) }),
  answer: z.object({ profiles: z.array(orvelPerson) }),
});

/** On which of the person's boards a picture is. */
export const readSaves = endpoint("GET /orvel/api/saves", {
  query: z.object({ mediaId: z.uuid() }),
  answer: z.object({ boardIds: z.array(z.string()) }),
});

const action = z.enum(["save", "unsave"]);
const one = z.object({
  mediaId: z.uuid(),
  targetType: z.optional(z.literal("media")),
  boardId: z.uuid(),
  action,
  /** Where in the feed it was done. */
  feedEvent: z.optional(z.unknown()),
});
const many = z.object({
  mediaIds: z.array(z.uuid()).check(z.minLength(1), z.maxLength(100)),
  boardId: z.uuid(),
  action,
});

/** Asking again for what is done already changes nothing, and is no mistake. */
export const changeSaves = endpoint("POST /orvel/api/saves", {
  body: z.union([one, many]),
  answer: z.union([
    z.object({ persisted: z.boolean(), didMutate: z.boolean() }),
    z.object({ completed: z.array(z.string()), changed: z.array(z.string()) }),
  ]),
});
