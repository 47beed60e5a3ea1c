import type { OrganiseLibrary, OrganisePlan } from "./record";

export interface OrganisePreviewRow {
  /** The board's id, or "new:" and its name. */
  key: string;
  name: string;
  /** The name before, where the plan gives another. */
  was?: string;
  isNew: boolean;
  deleted?: true;
  private: boolean;
  /** Ids of saves. */
  joining: readonly string[];
  leaving: readonly string[];
  /** Of saves on the board afterwards. */
  count: number;
}
export interface OrganisePreview {
  boards: OrganisePreviewRow[];
  reordered: boolean;
  /** Saves that are put on boards and taken off them. */
  placements: number;
}
/** Saves that would be gone from All saves. */
export interface OrganiseLoss {
  items: string[];
  /** The library is too long to be checked in full. */
  uncertain: boolean;
}

export const newBoardKey = (name: string): string => `new:${name}`;

/** Keys of all boards: first those that the plan puts in an order, then the others as they are. */
export function resultingBoardOrder(plan: OrganisePlan, library: OrganiseLibrary): string[] {
  const all = [...library.boards.map(({ id }) => id), ...plan.create.map(({ name }) => newBoardKey(name))];
  const known = new Set(all);
  return [...new Set([...(plan.order ?? []).filter((key) => known.has(key)), ...all])];
}

export function orderUnchanged(plan: OrganisePlan, library: OrganiseLibrary): boolean {
  if (!plan.order) return true;
  const order = resultingBoardOrder(plan, library);
  return plan.create.length === 0 && library.boards.every(({ id }, at) => id === order[at]);
}

export const planChangesNothing = (plan: OrganisePlan, library: OrganiseLibrary): boolean =>
  [plan.create, plan.add, plan.remove, plan.rename, plan.delete ?? []].every(({ length }) => length === 0) &&
  orderUnchanged(plan, library);

/** A save that is on no board any more is in nobody's library, unless it lies in the inbox or is the person's own. */
export function findLostSaves(plan: OrganisePlan, library: OrganiseLibrary): OrganiseLoss {
  const deleted = new Set(plan.delete);
  if (deleted.size === 0 && plan.remove.length === 0) return { items: [], uncertain: false };
  const placed = new Set([...plan.create, ...plan.add].flatMap(({ items }) => items));
  const removed = new Map(plan.remove.map(({ board, items }) => [board, new Set(items)]));
  const lost = library.items.filter(
    ({ id, boards, uploaded, inbox }) =>
      !uploaded &&
      !inbox &&
      boards.length > 0 &&
      !placed.has(id) &&
      boards.every((board) => deleted.has(board) || removed.get(board)?.has(id)),
  );
  return { items: lost.map(({ id }) => id), uncertain: library.truncated && deleted.size > 0 };
}

/** The boards that a plan touches, as they will be, in their order. */
export function buildOrganisePlanPreview(plan: OrganisePlan, library: OrganiseLibrary): OrganisePreview {
  const boards = new Map(library.boards.map((board) => [board.id, board]));
  const created = plan.create.map(
    (board): OrganisePreviewRow => ({
      key: newBoardKey(board.name),
      name: board.name,
      isNew: true,
      private: board.private,
      joining: board.items,
      leaving: [],
      count: board.items.length,
    }),
  );
  const kept = { isNew: false, joining: [], leaving: [] };
  const deleted = (plan.delete ?? []).flatMap((key): OrganisePreviewRow[] => {
    const board = boards.get(key);
    return board ? [{ ...kept, key, name: board.name, deleted: true, private: board.private, count: 0 }] : [];
  });
  const joining = new Map(plan.add.map(({ board, items }) => [board, items]));
  const leaving = new Map(plan.remove.map(({ board, items }) => [board, items]));
  const names = new Map(plan.rename.map(({ board, name }) => [board, name]));
  const touched = new Set([...joining.keys(), ...leaving.keys(), ...names.keys()]);
  const changed = [...touched].flatMap((key): OrganisePreviewRow[] => {
    const board = boards.get(key);
    if (!board) return [];
    const name = names.get(key);
    const [more, less] = [joining.get(key) ?? [], leaving.get(key) ?? []];
    return [
      {
        ...{ key, name: name ?? board.name, ...(name !== undefined && { was: board.name }) },
        ...{ isNew: false, private: board.private, joining: more, leaving: less },
        count: Math.max(0, board.count + more.length - less.length),
      },
    ];
  });
  const places = new Map(resultingBoardOrder(plan, library).map((key, at) => [key, at]));
  const rows = [...created, ...deleted, ...changed];
  rows.sort((a, b) => places.get(a.key)! - places.get(b.key)!);
  return {
    boards: rows,
    reordered: !orderUnchanged(plan, library),
    placements: rows.reduce((sum, row) => sum + row.joining.length + row.leaving.length, 0),
  };
}
