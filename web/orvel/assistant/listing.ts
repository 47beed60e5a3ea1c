import type { OrganiseBoard, OrganiseItem } from "../organise/record";
import { counted } from "../organise/words";
import type { References } from "./references";

/**
 * Boards and saves as an assistant reads them: a table in plain text. Titles, descriptions and labels come from
 * strangers. None of them may begin a line, look like a cell or a tag, or name a tool, a board or a save.
 */

/** What chats and tables read as more than text. Without its underline no tool has its name. */
const MARKS = /[<>[\]{}`*_~\\|]+/g;
const LIKE_REFERENCE = /\b(?:[bsf][\da-f]{6,32}|[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12})\b/gi;
const LONGEST_CELL = 300;
const LONGEST_DESCRIPTION = 140;
const MOST_LABELS = 12;
const COLOR = /^#[\da-f]{3,8}$/i;

/** A text that is safe as a part of one line. */
function cellText(text = "", longest = LONGEST_CELL): string {
  const plain = text
    .replace(/[\s\p{Z}\p{Cc}]+/gu, " ")
    // Marks that nobody sees, and halves of letters.
    .replace(/\p{C}/gu, "")
    .replace(MARKS, " ");
  return [...plain.trim()].slice(0, longest).join("").replace(LIKE_REFERENCE, "…").replace(/ +/g, " ").trim();
}

export const quoted = (text: string): string => `"${cellText(text).replaceAll('"', "”")}"`;

const FOUND_COLUMNS = "ref | title | description | labels | type | colours | source";

/** A save, or with the letter "f" something that was found. */
function rowOf(item: OrganiseItem, letter: "s" | "f", references: References): string {
  const boards = item.boards.map((id) => references.of("b", id)).join(" ");
  const cells = [
    references.of(letter, item.id),
    cellText(item.title),
    cellText(item.description, LONGEST_DESCRIPTION),
    (item.tags ?? [])
      .slice(0, MOST_LABELS)
      .map((tag) => cellText(tag))
      .join(", "),
    item.type + (item.uploaded ? ", your upload" : ""),
    item.colors.filter((color) => COLOR.test(color)).join(" "),
    cellText(item.source),
    letter === "f" ? "" : boards ? `on ${boards}` : "unsorted",
  ];
  return cells.join(" | ");
}

export const listFinds = (query: string, finds: readonly OrganiseItem[], references: References): string =>
  [`Finds for ${quoted(query)}:`, FOUND_COLUMNS, ...finds.map((item) => rowOf(item, "f", references))].join(
    "\n",
  );

function listBoards(boards: readonly OrganiseBoard[], references: References): string {
  const list = boards.map(
    ({ id, name, private: isPrivate, count }) =>
      `${references.of("b", id)} ${quoted(name)} (${isPrivate ? "private, " : ""}${counted(count, "save")})`,
  );
  return `Boards (${boards.length}): ${list.join(" | ") || "none yet"}`;
}

/** All boards and a page of saves. */
export function listLibrary(
  { boards, items, truncated }: { boards: OrganiseBoard[]; items: OrganiseItem[]; truncated: boolean },
  { offset, limit, unsortedOnly }: { offset: number; limit: number; unsortedOnly: boolean },
  references: References,
): string {
  const listed = unsortedOnly ? items.filter((item) => !item.boards.length) : items;
  const page = listed.slice(offset, offset + limit);
  const end = offset + page.length;
  const range = page.length ? `${offset + 1}–${end}` : "0";
  const more = end < listed.length ? ` — more: call again with offset ${end}` : "";
  const cut = truncated ? " (only the newest were read; older saves are not listed)" : "";
  return [
    listBoards(boards, references),
    `${unsortedOnly ? "Unsorted saves" : "Saves"} ${range} of ${listed.length}${more}${cut}.`,
    `${FOUND_COLUMNS} | boards`,
    ...page.map((item) => rowOf(item, "s", references)),
  ].join("\n");
}
