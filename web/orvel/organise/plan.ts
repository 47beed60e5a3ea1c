/*
 * Turns a value of unknown shape into an `OrganisePlan` that holds just the changes, or throws at
 * the first problem with a sentence that says where it is. The lists are read in a fixed order:
 * renames, deletes, creates, adds, removes, then the board order. Later steps rely on what earlier
 * ones gathered, such as the names after renaming and the ids to be deleted. Nothing is sent or
 * saved here; the library is only read.
 */
import { normalizeOrvelBoardName, ORVEL_BOARD_LIMITS } from "@contracts/orvel";
import { isRecord } from "@contracts/values";
import { boardNameKey } from "../boards/record";
import { newBoardKey, planChangesNothing } from "./preview";
import type { BoardItems, OrganiseLibrary, OrganisePlan } from "./record";
import { OrganiseError } from "./run/errors";

export const ORGANISE_PLAN_LIMITS = {
  /** Boards that one plan makes. */
  create: 30,
  /** Saves that it places, adds and removes; also the longest list of them. */
  placements: 3000,
  /** Letters of a board's name. */
  name: ORVEL_BOARD_LIMITS.name,
  /** Letters that are kept of the summary. */
  summary: 400,
  /** Whoever has more boards, new ones included, can't put them in another order. */
  orderedBoards: 100,
  delete: 30,
} as const;
const LIMITS = ORGANISE_PLAN_LIMITS;

/** Its message is for the assistant, which can then mend the plan. */
export class OrganisePlanError extends OrganiseError {
  override name = "OrganisePlanError";
}
/**
 * Returning `never` lets callers write `return refuse(...)` in a function of any type, and tells
 * TypeScript that the code after a bare call is not reached.
 */
function refuse(text: string): never {
  throw new OrganisePlanError(text);
}

const quoted = (text: string) => `"${text}"`;

/**
 * Compared with the result of `boardNameKey`, so entries must be written in that form, in small
 * letters.
 */
const RESERVED: readonly string[] = ["all saves", "inbox"];

function readEntries(
  plan: Record<string, unknown>,
  list: string,
): [entry: Record<string, unknown>, path: string][] {
  // A list that is missing or null counts as empty.
  const entries = plan[list] ?? [];
  if (!Array.isArray(entries)) return refuse(`${list} must be a list.`);
  return entries.map((entry, at) => {
    const path = `${list}[${at}]`;
    return isRecord(entry) ? [entry, path] : refuse(`${path} must be an object.`);
  });
}

function readIds(value: unknown, path: string, most: number): string[] {
  const ids = value ?? [];
  if (!Array.isArray(ids) || ids.some((id) => typeof id !== "string")) {
    return refuse(`${path} must be a list of ids.`);
  }
  // Measured before repeats are dropped, so 31 copies of one id are too long for `delete`.
  if (ids.length > most) refuse(`${path} is too long.`);
  // Positions in later messages refer to this list without repeats, not to the one that was sent.
  return [...new Set(ids)];
}

function readName(value: unknown, path: string): string {
  // Anything but a string becomes the empty name and is refused by the length check. The length is
  // that of the normalized name.
  const name = typeof value === "string" ? normalizeOrvelBoardName(value) : "";
  if (!name || name.length > LIMITS.name) refuse(`${path}.name must be 1 to ${LIMITS.name} characters.`);
  if (RESERVED.includes(boardNameKey(name))) {
    refuse(`${quoted(name)} is reserved. Choose another board name.`);
  }
  return name;
}

/**
 * Checks what an assistant suggests against the person's library, and leaves out what is so already. `known` are further
 * pictures that it has been given. Throws `OrganisePlanError`.
 */
export function validateOrganisePlan(
  proposed: unknown,
  library: OrganiseLibrary,
  known: ReadonlySet<string> = new Set(),
): OrganisePlan {
  if (!isRecord(proposed)) return refuse("The plan must be an object.");
  // A long summary is cut, not refused.
  const summary =
    typeof proposed.summary === "string" ? proposed.summary.trim().slice(0, LIMITS.summary) : "";
  if (!summary) refuse("Add a one-sentence summary for the member.");

  const boards = new Map(library.boards.map((board) => [board.id, board]));
  const saves = new Map(library.items.map((item) => [item.id, item]));
  function readBoard(value: unknown, path: string): string {
    if (typeof value === "string" && boards.has(value)) return value;
    return refuse(
      `${path}: ${quoted(String(value))} is not one of the member's boards. Use a board id from orvel_library, or create a new board.`,
    );
  }
  function readItems(value: unknown, path: string): string[] {
    const items = readIds(value, path, LIMITS.placements);
    // Pictures in `known` pass although the library doesn't hold them, so a plan can place search
    // results.
    const stranger = items.findIndex((id) => !saves.has(id) && !known.has(id));
    if (stranger < 0) return items;
    return refuse(
      `${path}[${stranger}]: ${quoted(items[stranger]!)} is not one of the member's saves or a search result you were given.`,
    );
  }
  // One total for created, added and removed saves. Adds and removes are counted after those
  // without effect are gone, while the items of a new board count in full.
  let placements = 0;
  function count(items: readonly string[]): void {
    placements += items.length;
    if (placements > LIMITS.placements) {
      refuse(`The plan moves more than ${LIMITS.placements} saves. Split it into smaller steps.`);
    }
  }

  const names = new Map<string, string>();
  for (const [entry, path] of readEntries(proposed, "rename")) {
    const board = readBoard(entry.board, `${path}.board`);
    const name = readName(entry.name, path);
    if (names.has(board)) refuse(`rename: board ${quoted(board)} is renamed twice.`);
    names.set(board, name);
  }
  // A new name with the same key as the old one is dropped here but stays in `names`. Renaming
  // Trips to "TRIPS" while deleting it is therefore still refused below.
  const rename = [...names]
    .map(([board, name]) => ({ board, name }))
    .filter(({ board, name }) => boardNameKey(name) !== boardNameKey(boards.get(board)!.name));

  const deleted = readIds(proposed.delete, "delete", LIMITS.delete);
  for (const [at, id] of deleted.entries()) {
    readBoard(id, `delete[${at}]`);
    if (names.has(id)) refuse(`delete: board ${quoted(id)} is both renamed and deleted.`);
  }

  /** By name, once everything is renamed. */
  const owners = new Map(
    library.boards.map(({ id, name }) => [
      boardNameKey(rename.find(({ board }) => board === id)?.name ?? name),
      id,
    ]),
  );
  // Equal keys collapse in the map. Renaming Trips to "food" beside Food leaves two keys for three
  // boards. Boards to be deleted take part as well, so their names can't be taken over by a
  // rename.
  if (owners.size < library.boards.length) {
    refuse("Two boards would end up with the same name. Board names must be different.");
  }

  const created = new Map<string, OrganisePlan["create"][number]>();
  for (const [entry, path] of readEntries(proposed, "create")) {
    const name = readName(entry.name, path);
    const key = boardNameKey(name);
    // Looked up among the names after renaming, so a new board may take a name that a rename gives
    // up.
    const owner = owners.get(key);
    if (created.has(key)) {
      refuse(`Two new boards are both called ${quoted(name)}. Board names must be different.`);
    }
    // Must come before the general check for an owner, whose advice to add to that board would be
    // wrong for one being deleted.
    if (owner && deleted.includes(owner)) {
      refuse(
        `${quoted(name)} is the name of a board this plan deletes, and new boards are made before deletes. Keep that board and add to it, or choose another name.`,
      );
    }
    if (owner) {
      refuse(
        `The member already has a board called ${quoted(name)} (id ${owner}). Add to it with "add", or choose another name.`,
      );
    }
    const items = readItems(entry.items, `${path}.items`);
    count(items);
    // Only a literal `true` makes the board private; "yes" doesn't.
    created.set(key, { name, private: entry.private === true, items });
  }
  if (created.size > LIMITS.create) refuse(`Create at most ${LIMITS.create} boards in one plan.`);

  /** What each board gains or loses, merged. */
  function readMoves(list: "add" | "remove"): Map<string, Set<string>> {
    const moves = new Map<string, Set<string>>();
    for (const [entry, path] of readEntries(proposed as Record<string, unknown>, list)) {
      const board = readBoard(entry.board, `${path}.board`);
      if (deleted.includes(board)) {
        refuse(`${path}: board ${quoted(board)} is deleted by this plan. Leave it out of ${list}.`);
      }
      const items = readItems(entry.items, `${path}.items`);
      // Several entries for one board are joined, and a save named in two of them is kept once.
      moves.set(board, new Set([...(moves.get(board) ?? []), ...items]));
    }
    return moves;
  }
  /** Without what is so already. */
  const changing = (moves: Map<string, Set<string>>, isThere: boolean): BoardItems[] =>
    [...moves]
      .map(([board, items]) => ({
        board,
        items: [...items].filter((id) => !!saves.get(id)?.boards.includes(board) === isThere),
      }))
      .filter(({ items }) => items.length > 0);
  // Kept unfiltered for the comparison with `leaving`. If s1 is already on b1 and the plan both
  // adds and removes it there, `add` comes out empty but the contradiction is still found.
  const joining = readMoves("add");
  // Keeps the ids that are not on the board yet. A search result has no entry in `saves`, so it
  // counts as not there: it stays in an add and drops out of a remove.
  const add = changing(joining, false);
  for (const { items } of add) count(items);
  const leaving = readMoves("remove");
  for (const [board, items] of leaving) {
    const twice = [...items].find((id) => joining.get(board)?.has(id));
    if (twice) refuse(`${quoted(twice)} is both added to and removed from board ${quoted(board)}.`);
  }
  const remove = changing(leaving, true);
  for (const { items } of remove) count(items);

  const plan: OrganisePlan = {
    ...{ summary, create: [...created.values()], add, remove, rename },
    ...(deleted.length > 0 && { delete: deleted }),
  };
  if (proposed.order !== undefined && proposed.order !== null) {
    const order = readIds(proposed.order, "order", LIMITS.orderedBoards).map((value, at) => {
      // A board id wins over a new board's name. Names are matched by key, and the plan then
      // carries the key made from the name as it was created.
      if (boards.has(value)) return value;
      const made = created.get(boardNameKey(value));
      return made
        ? newBoardKey(made.name)
        : refuse(
            `order[${at}]: ${quoted(value)} is neither a board id nor the name of a board this plan creates.`,
          );
    });
    // The inbox is told along.
    if (boards.size + created.size + 1 > LIMITS.orderedBoards) {
      refuse(
        `The member has more than ${LIMITS.orderedBoards} boards, so they can't be reordered at once. Leave out order.`,
      );
    }
    // Two spellings of one new name lead to the same key, so repeats have to be dropped again
    // after the lookup.
    plan.order = [...new Set(order)].filter((key) => !deleted.includes(key));
  }
  // Has to come last, since a plan may become empty through the filtering above, or hold an order
  // that the boards already have.
  if (planChangesNothing(plan, library)) {
    refuse("The plan changes nothing. Every save is already where it would go.");
  }
  return plan;
}
