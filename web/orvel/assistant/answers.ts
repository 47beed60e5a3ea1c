import { isRecord } from "@contracts/values";
import type { OrganiseBoard, OrganiseItem, OrganiseSnapshot } from "../organise/record";

/** Reads what the Orvel page answers. It is another page: whatever isn't as it should be is left out. */

const recordsOf = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : []);
const textsOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((one) => typeof one === "string") : [];
const textOf = (value: unknown): string | undefined => (typeof value === "string" ? value : undefined);
const countOf = (value: unknown): number | undefined =>
  typeof value === "number" && Number.isFinite(value) ? value : undefined;

const itemsOf = (value: unknown): OrganiseItem[] =>
  recordsOf(value).flatMap((item) => {
    const id = textOf(item.id);
    if (!id) return [];
    return {
      id,
      title: textOf(item.title) ?? "",
      description: textOf(item.description),
      tags: textsOf(item.tags),
      type: item.type === "video" ? "video" : "image",
      colors: textsOf(item.colors),
      source: textOf(item.source),
      ...(item.uploaded === true && { uploaded: true }),
      ...(item.inbox === true && { inbox: true }),
      boards: textsOf(item.boards),
    };
  });

const boardsOf = (value: unknown): OrganiseBoard[] =>
  recordsOf(value).flatMap((board) => {
    const id = textOf(board.id);
    if (!id) return [];
    const name = textOf(board.name) ?? "";
    return { id, name, private: board.private === true, count: countOf(board.count) ?? 0 };
  });

export function readLibraryAnswer(answer: unknown): OrganiseSnapshot {
  if (!isRecord(answer) || !Array.isArray(answer.items) || !Array.isArray(answer.boards))
    throw new Error("The library could not be read.");
  return {
    boards: boardsOf(answer.boards),
    items: itemsOf(answer.items),
    truncated: answer.truncated === true,
  };
}

export const readFinds = itemsOf;

/** Small pictures by the ids of what they show. An address would be asked for, so only pictures that came along count. */
export const readPictures = (answer: unknown): [id: string, picture: string][] =>
  Object.entries(isRecord(answer) ? answer : {}).flatMap(([id, picture]) =>
    typeof picture === "string" && /^data:image\//.test(picture) ? [[id, picture]] : [],
  );

export interface ProposeAnswer {
  applied: boolean;
  declined: boolean;
  /** Saves that would have been gone from All saves. */
  lost: number;
  boards: number;
  placements?: number;
  created: number;
  placed: number;
  /** Older pages of Orvel delete no boards, and don't tell. */
  deleted?: number;
  error?: string;
}

export function readProposeAnswer(answer: unknown): ProposeAnswer {
  const fields = isRecord(answer) ? answer : {};
  return {
    applied: fields.applied === true,
    declined: fields.declined === true,
    lost: countOf(fields.lost) ?? 0,
    boards: countOf(fields.boards) ?? 0,
    placements: countOf(fields.placements),
    created: countOf(fields.created) ?? 0,
    placed: countOf(fields.placed) ?? 0,
    deleted: countOf(fields.deleted),
    error: textOf(fields.error) || undefined,
  };
}
