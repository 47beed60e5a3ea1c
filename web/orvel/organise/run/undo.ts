/*
 * Works through a copy of an undo record, `left`, which the inner functions share and shrink as
 * changes are settled. Deleted boards are made again first; then come the order of boards, the
 * saves taken off, the saves added, the created boards and the names. An entry goes from the copy
 * only once it is dealt with, so what remains after a stop or a failure can be the record of
 * another try. Writes pass one rate gate, and boards are read afresh before their names or order
 * are relied on.
 */
import { ORVEL_BOARD_LIMITS } from "@contracts/orvel";
import { boardNameKey } from "../../boards/record";
import type { OrganiseRun } from "./apply";
import { freeBoardName, type OrganiseClient, readBoardPages, readOwnBoards, renameInTurn } from "./boards";
import { isMissing, organiseFailureText } from "./errors";
import { isSameOrder, restoredOrder } from "./order";
import { createRateGate } from "./rate-gate";
import { MOST_AT_ONCE, saveInBatches } from "./saves";
import type { CreatedBoard, DeletedBoard, OrganiseUndoRecord } from "./undo-record";

/** Whatever has gone meanwhile can't be changed back, and needn't be. */
const unlessMissing = (work: Promise<unknown>) =>
  work.catch((error) => (isMissing(error) ? undefined : Promise.reject(error)));

/**
 * Takes back what a record tells, but nothing that somebody has done since. `left` is what remains when the run is stopped
 * or fails; `notes` say what isn't as it was before.
 */
export async function undoOrganisePlan(
  client: OrganiseClient,
  viewerId: string,
  record: OrganiseUndoRecord,
  { signal, onProgress, newId, rate }: OrganiseRun,
): Promise<{ left: OrganiseUndoRecord; notes: string[]; gone: string[]; error?: string }> {
  const left = structuredClone(record);
  const notes: string[] = [];
  /** Boards that are no longer there. */
  const gone: string[] = [];
  const gate = createRateGate(signal, rate);
  const isCreated = (id: string) => left.created.some(({ board }) => board === id);
  // Saves on created boards aren't counted, since they normally go with their board; `keepCreated`
  // adds them if it doesn't. A deleted board with 5 saves counts 6, or 5 if an earlier try has
  // already made it again.
  let total =
    left.created.length +
    left.added.filter(({ board }) => !isCreated(board)).length +
    left.removed.length +
    left.renamed.length +
    left.deleted.reduce((sum, { items, restoredAs }) => sum + items.length + (restoredAs ? 0 : 1), 0) +
    (left.previousOrder ? 1 : 0);
  let done = 0;
  const step = (count = 1) => onProgress((done += count), total);
  const readBoards = () => readOwnBoards(client, viewerId, signal);

  async function restore(entry: DeletedBoard): Promise<void> {
    const boards = await readBoards();
    if (!entry.restoredAs) {
      // The answer to its deletion was lost, and it is still there.
      if (boards.some(({ id }) => id === entry.board)) return step(entry.items.length + 1);
      // Kept in the entry before the write: if the answer is lost, the next try sends the same id
      // and doesn't make a second board.
      const operationId = (entry.operationId ??= newId());
      // An earlier try may have made the board already, and its own name mustn't count as taken
      // then.
      const others = boards.filter(({ id }) => id !== operationId).map(({ name }) => name);
      const name = freeBoardName(entry.name, others);
      // An unlisted board starts out private and is switched below, so it is never public in
      // between.
      const visibility = entry.private || entry.unlisted ? "private" : "public";
      await gate(() =>
        client.createBoard({ operationId, name, visibility, collaboratorIds: entry.people ?? [] }),
      );
      if (name !== entry.name) notes.push(`“${entry.name}” is back as “${name}”.`);
      entry.restoredAs = operationId;
      // The old order must name the new board, or `reorder` would look for an id that no longer
      // exists.
      left.previousOrder = left.previousOrder?.map((id) => (id === entry.board ? operationId : id));
      step();
    }
    const board = entry.restoredAs;
    if (entry.unlisted && !entry.relisted) {
      await gate(() => client.editBoard(board, { visibility: "unlisted" }));
      entry.relisted = true;
    }
    // The oldest first: boards show what was saved last at their top.
    const group = { board, items: entry.items.toReversed() };
    await saveInBatches(
      client,
      gate,
      signal,
      [group],
      true,
      ({ settled }) => {
        // Each settled batch leaves the entry at once, so another try saves only the rest.
        entry.items = entry.items.filter((id) => !settled.includes(id));
        step(settled.length);
      },
      3,
    );
  }

  async function reorder(before: string[]): Promise<void> {
    const current = (await readBoards()).map(({ id }) => id);
    // Read after the restoring, so `current` has the boards just made again.
    const boardIds = restoredOrder(current, before, left.nextOrder ?? before);
    if (isSameOrder(boardIds, current)) return;
    if (current.length > ORVEL_BOARD_LIMITS.ordered) {
      notes.push("Your boards are too many to be put back in their old order.");
      return;
    }
    await gate(() => client.orderBoards({ boardIds, previousBoardIds: current }));
  }

  /** Takes back what was saved or taken off, the last first, but for boards that will go as a whole. */
  async function revertSaves(list: "added" | "removed"): Promise<void> {
    for (;;) {
      const open = left[list].filter(({ board }) => !isCreated(board));
      const board = open.at(-1)?.board;
      if (!board) return;
      // Only the run of entries at the end that share a board makes a batch. With 250 of them, the
      // rounds take 100, 100 and 50, from the end.
      const end = open.findLastIndex((entry) => entry.board !== board) + 1;
      const items = open
        .slice(Math.max(end, open.length - MOST_AT_ONCE))
        .map(({ item }) => item)
        .reverse();
      const drop = (settled: readonly string[]) => {
        left[list] = left[list].filter((entry) => entry.board !== board || !settled.includes(entry.item));
        step(settled.length);
      };
      const isSaved = list === "removed";
      await unlessMissing(
        saveInBatches(client, gate, signal, [{ board, items }], isSaved, ({ settled }) => drop(settled)),
      );
      // When the board or its pictures are missing, nothing may have been reported as settled.
      // Without this, the loop would pick the same items for ever.
      if (left[list].some((entry) => entry.board === board && items.includes(entry.item))) drop(items);
    }
  }

  /** Whether the board is still just what the plan has made; null when it has gone. */
  async function isAsMade({ board, name }: CreatedBoard): Promise<boolean | null> {
    const own = new Set(left.added.flatMap((entry) => (entry.board === board ? entry.item : [])));
    try {
      for await (const { board: now, media } of readBoardPages(client, board, signal)) {
        // Fewer saves than the plan made don't count as a change: with 3 saved and 1 taken off
        // since, the board still goes. One foreign picture, another member or a new name keeps it.
        if (now.name !== name || (now.memberCount ?? 1) > 1 || now.count > own.size) return false;
        if (!media.every(({ id }) => own.has(id))) return false;
      }
      return true;
    } catch (error) {
      if (isMissing(error)) return null;
      throw error;
    }
  }
  /** What somebody has changed stays, without the plan's saves. */
  async function keepCreated({ board, name }: CreatedBoard): Promise<void> {
    const names = new Map((await readBoards()).map((own) => [own.id, own.name]));
    let kept = names.get(board) ?? name;
    // A renamed board gets its old name back, which the plan has given to this one.
    if (kept === name && left.renamed.some(({ from }) => boardNameKey(from) === boardNameKey(name))) {
      kept = freeBoardName(name, names.values());
      await gate(() => client.editBoard(board, { name: kept }));
    }
    notes.push(`“${kept}” stays, since it has changed: only the plan’s saves are gone.`);
    // These saves are now taken off one by one, so the progress needs them in its total.
    total += left.added.filter((entry) => entry.board === board).length;
  }
  async function removeCreated(): Promise<void> {
    for (let last = left.created.at(-1); last; last = left.created.at(-1)) {
      const { board } = last;
      const isWhole = await isAsMade(last);
      if (isWhole === false) await keepCreated(last);
      else {
        // A board that has gone already (null) needs no deletion, but is cleared from the record
        // in the same way.
        if (isWhole) await unlessMissing(gate(() => client.deleteBoard(board)));
        left.added = left.added.filter((entry) => entry.board !== board);
        gone.push(board);
      }
      // Has to come before `revertSaves`, which passes over the saves of boards still listed as
      // created.
      left.created.pop();
      step();
      await revertSaves("added");
    }
  }

  async function renameBack(): Promise<void> {
    const names = new Map((await readBoards()).map(({ id, name }) => [id, name]));
    const drop = (board: string) => {
      left.renamed = left.renamed.filter((entry) => entry.board !== board);
      step();
    };
    // Somebody has given the others another name since, or removed them.
    for (const { board, to, detour } of left.renamed.toReversed()) {
      const name = names.get(board);
      // The check for undefined stands apart because `detour` is mostly undefined too: a board
      // that has gone would otherwise match it and stay in the list.
      if (name !== to && (name === undefined || name !== detour)) drop(board);
    }
    await renameInTurn(
      names,
      left.renamed.toReversed().map(({ board, from }) => ({ board, name: from })),
      async ({ board, name }) => {
        const entry = left.renamed.find((known) => known.board === board)!;
        // Noted before the write, so that another try still knows the board by this name if the
        // answer is lost.
        if (name !== entry.from) entry.detour = name;
        await gate(() => client.editBoard(board, { name }));
        if (name === entry.from) drop(board);
      },
      ({ board, name }) => {
        notes.push(`“${names.get(board)}” keeps its name: another board is called “${name}” now.`);
        drop(board);
      },
    );
  }

  try {
    step(0);
    for (let last = left.deleted.at(-1); last; last = left.deleted.at(-1)) {
      await restore(last);
      // Only now, so that a failure within `restore` leaves the entry with its progress in `left`.
      left.deleted.pop();
    }
    if (left.previousOrder) {
      await reorder(left.previousOrder);
      delete left.previousOrder;
      delete left.nextOrder;
      step();
    }
    // Saves come back before the added ones go, so a picture moved from one board to another is on
    // at least one of them throughout.
    await revertSaves("removed");
    await revertSaves("added");
    await removeCreated();
    // Comes last, as created boards may hold the old names until they are deleted or renamed.
    await renameBack();
    return { left, notes, gone };
  } catch (error) {
    return { left, notes, gone, error: organiseFailureText(error, signal) };
  }
}
