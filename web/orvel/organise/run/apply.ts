/*
 * Carries out a plan in a fixed order: new names, new boards, saves, deletions, then the order of
 * the boards. Each write passes through one rate gate and notes its change in a shared undo record
 * as soon as it has come about. A failure or a stop ends the sequence, and the record so far is
 * returned beside the error text, so the caller can still take back what was done.
 */
import { ORVEL_BOARD_LIMITS } from "@contracts/orvel";
import type { BoardRecord } from "../../boards/record";
import { READ_MS } from "../../changes/latest";
import { newBoardKey, resultingBoardOrder } from "../preview";
import type { OrganiseLibrary, OrganisePlan } from "../record";
import { type OrganiseClient, readBoardItemIds, readOwnBoards, renameInTurn } from "./boards";
import { isRefusal, OrganiseError, organiseFailureText } from "./errors";
import { isSameOrder, putInOrder } from "./order";
import { createRateGate, type RateOptions } from "./rate-gate";
import { saveInBatches } from "./saves";
import { type DeletedBoard, emptyUndoRecord, type OrganiseUndoRecord } from "./undo-record";

export interface OrganiseRun {
  /** Keeps writes from beginning. One that has begun is never cut off. */
  signal: AbortSignal;
  onProgress(done: number, total: number): void;
  /** Of an operation: asked again with the same one, the service makes no second board. */
  newId(): string;
  rate?: RateOptions;
}

const countItems = (groups: readonly { items: readonly string[] }[]) =>
  groups.reduce((sum, { items }) => sum + items.length, 0);

/**
 * The order counts as one step, even if nothing has to be written for it. One new board with 3
 * saves, one new name and an order make 1 + 3 + 1 + 1 = 6.
 */
export const countPlanSteps = (plan: OrganisePlan): number =>
  plan.create.length +
  countItems([...plan.create, ...plan.add, ...plan.remove]) +
  plan.rename.length +
  (plan.delete?.length ?? 0) +
  (plan.order ? 1 : 0);

/**
 * Carries a plan out. The record holds all that has really changed, also when the run is stopped or fails, which `error`
 * then says.
 */
export async function applyOrganisePlan(
  client: OrganiseClient,
  viewerId: string,
  plan: OrganisePlan,
  library: OrganiseLibrary,
  { signal, onProgress, newId, rate }: OrganiseRun,
  /** New boards and names can be shown, while saves are still on their way. */
  onBoardsMade: () => void,
): Promise<{ record: OrganiseUndoRecord; error?: string }> {
  const record = emptyUndoRecord();
  const gate = createRateGate(signal, rate);
  const total = countPlanSteps(plan);
  let done = 0;
  const step = (count = 1) => onProgress((done += count), total);
  const readBoards = () => readOwnBoards(client, viewerId, signal);

  /** Notes a change that has come about, even though its answer may be lost. */
  const write = (
    change: () => Promise<unknown>,
    isMade: (boards: BoardRecord[]) => boolean,
    note: () => void,
  ) =>
    gate(async () => {
      try {
        // The gate may call this again after a 429, so `change` has to bear being repeated. `note`
        // runs once, after the attempt that succeeded.
        await change();
        note();
      } catch (error) {
        if (isRefusal(error)) throw error;
        // Reads with a signal of its own, since the run's may be aborted by now and the record
        // still has to learn what became of the write.
        const boards = await readOwnBoards(client, viewerId, AbortSignal.timeout(READ_MS)).catch(() => null);
        // Where nobody can say, it counts as made: whoever takes it back looks first.
        if (!boards || isMade(boards)) note();
        throw error;
      }
    });

  async function rename(): Promise<void> {
    // Read afresh, because `renameInTurn` has to know the names of all own boards as they are now,
    // the inbox's too.
    const names = new Map((await readBoards()).map(({ id, name }) => [id, name]));
    await renameInTurn(
      names,
      plan.rename,
      async ({ board, name }) => {
        await write(
          () => client.editBoard(board, { name }),
          (boards) => boards.some((other) => other.id === board && other.name === name),
          () => {
            // A detour renames a board twice, but undoing needs only its first name and its last.
            // To swap A and B, the first board goes from “A” to “B 2” and later to “B”, which
            // leaves one entry from “A” to “B”.
            const known = record.renamed.find((entry) => entry.board === board);
            if (known) known.to = name;
            else record.renamed.push({ board, from: names.get(board) ?? name, to: name });
          },
        );
        // A detour's name is in no wish, so it moves no progress and `done` can't pass the total.
        if (plan.rename.some((wish) => wish.board === board && wish.name === name)) step();
      },
      ({ name }) => {
        throw new OrganiseError(`You already have a board called “${name}”.`);
      },
    );
  }

  const created = new Map<string, string>();
  async function create(): Promise<void> {
    for (const { name, private: isPrivate } of plan.create) {
      // Taken once, outside the write, so that a repeated attempt carries the same id. The id also
      // serves as the board's id from here on.
      const operationId = newId();
      await write(
        () => client.createBoard({ operationId, name, visibility: isPrivate ? "private" : "public" }),
        (boards) => boards.some(({ id }) => id === operationId),
        () => record.created.push({ board: operationId, name }),
      );
      created.set(newBoardKey(name), operationId);
      step();
    }
  }

  async function sort(): Promise<void> {
    const made = plan.create.map(({ name, items }) => ({ board: created.get(newBoardKey(name))!, items }));
    // Additions go first, so that a save moving between boards is on its new one before it leaves
    // the old.
    for (const [list, groups, isSaved] of [
      [record.added, [...made, ...plan.add], true],
      [record.removed, plan.remove, false],
    ] as const) {
      await saveInBatches(
        client,
        gate,
        signal,
        groups,
        isSaved,
        ({ board, settled, changed }) => {
          // Only saves whose state really changed are noted, or undoing would take off a save that
          // was on the board before. Progress counts all the settled ones.
          list.push(...changed.map((item) => ({ board, item })));
          step(settled.length);
        },
        isSaved ? 3 : 1,
      );
    }
  }

  async function readDeleted({ id, name, visibility, memberCount = 1 }: BoardRecord): Promise<DeletedBoard> {
    const items = await readBoardItemIds(client, id, signal);
    const known = new Set(library.items.flatMap((item) => (item.boards.includes(id) ? item.id : [])));
    // A truncated library can't tell which saves are new to the board, so the comparison is made
    // only with a full one.
    if (!library.truncated && !items.every((item) => known.has(item))) {
      // Nobody has been asked whether these may leave the library.
      throw new OrganiseError(`“${name}” holds more than before, so it stays.`);
    }
    const members = memberCount > 1 ? (await client.boardMembers(id, signal)).members : [];
    const people = (members as { id: string }[]).map((person) => person.id).filter((id) => id !== viewerId);
    return {
      ...{ board: id, name, items, private: visibility === "private" },
      ...(visibility === "unlisted" && { unlisted: true }),
      ...(people.length > 0 && { people }),
    };
  }
  async function remove(): Promise<void> {
    const boards = await readBoards();
    const before = boards.map(({ id }) => id);
    for (const id of plan.delete ?? []) {
      const board = boards.find((own) => own.id === id);
      if (board) {
        // Contents and members are read before the deletion, as the undo record has to hold all
        // that is needed to make the board again.
        const deleted = await readDeleted(board);
        await write(
          () => client.deleteBoard(id),
          (now) => !now.some((own) => own.id === id),
          () => {
            record.deleted.push(deleted);
            // The first deletion fixes the order to go back to, and each one shortens the order
            // the plan leaves. Deleting a and c from [a, b, c] keeps that list as `previousOrder`
            // and ends with [b] as `nextOrder`.
            record.previousOrder ??= before;
            record.nextOrder = (record.nextOrder ?? before).filter((own) => own !== id);
          },
        );
      }
      step();
    }
  }

  async function order(): Promise<void> {
    const before = (await readBoards()).map(({ id }) => id);
    // New boards stand here under their “new:” keys and need their real ids. Boards that the list
    // doesn't name keep their places: [inbox, n, a, b] with [b, a, n] wanted becomes [inbox, b, a,
    // n].
    const wanted = resultingBoardOrder(plan, library).map((key) => created.get(key) ?? key);
    const boardIds = putInOrder(before, wanted);
    if (!isSameOrder(boardIds, before)) {
      if (before.length > ORVEL_BOARD_LIMITS.ordered) {
        throw new OrganiseError("Your boards are too many to be put in another order.");
      }
      await write(
        () => client.orderBoards({ boardIds, previousBoardIds: before }),
        (boards) =>
          isSameOrder(
            boards.map(({ id }) => id),
            boardIds,
          ),
        () => {
          // If a deletion has already noted an earlier order, that one stays.
          record.previousOrder ??= before;
          record.nextOrder = boardIds;
        },
      );
    }
    step();
  }

  try {
    step(0);
    signal.throwIfAborted();
    // Names change before boards are made, so that a new board can take a name that an old one
    // gives up. Deletions wait until saves have reached their other boards.
    if (plan.rename.length > 0) await rename();
    await create();
    if (record.created.length > 0 || record.renamed.length > 0) onBoardsMade();
    await sort();
    if (plan.delete) await remove();
    if (plan.order) await order();
    return { record };
  } catch (error) {
    return { record, error: organiseFailureText(error, signal) };
  }
}
