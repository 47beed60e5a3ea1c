/*
 * Checks that undoing a plan brings the boards back, using a model of the service and a clock that
 * moves without real waiting. The seeded cases draw boards, a plan, faults, stops and changes by
 * somebody else, then repeat the undoing until its record is empty and compare the result with a
 * separately kept expectation. The fixed cases after them pin down swapped names, the notes on
 * what was changed meanwhile, and the write limit across a plan and its undoing.
 */
import { expect, it } from "vitest";
import { OrganisePlanError, validateOrganisePlan } from "../plan";
import type { OrganiseLibrary, OrganisePlan } from "../record";
import { createServiceModel, type Fault, INBOX, idOf, type ModelBoard, VIEWER } from "../testing";
import { applyOrganisePlan, countPlanSteps, type OrganiseRun } from "./apply";
import { undoOrganisePlan } from "./undo";
import { isUndoRecordEmpty } from "./undo-record";

const boardOf = (at: number, name: string, saves: string[] = []): ModelBoard => ({
  ...{ id: idOf(at), name, saves, people: [], visibility: "public" },
});
const savesOf = (from: number, count: number) => Array.from({ length: count }, (_, at) => idOf(from + at));

/**
 * The inbox is left out of the boards, but its saves still count as items. One that lies only
 * there gets an empty `boards` list.
 */
function libraryOf(boards: readonly ModelBoard[]): OrganiseLibrary {
  const own = boards.filter(({ id }) => id !== INBOX);
  const ids = new Set(boards.flatMap(({ saves }) => saves));
  return {
    boards: own.map(({ id, name, visibility, saves }) => ({
      ...{ id, name, count: saves.length, private: visibility === "private" },
    })),
    items: [...ids].map((id) => ({
      id,
      boards: own.filter(({ saves }) => saves.includes(id)).map((board) => board.id),
    })),
    truncated: false,
  };
}
/** Boards as a person sees them. What stays of the plan's boards may have got a number, where its name is needed. */
const seen = (boards: readonly ModelBoard[]) =>
  boards.map(({ name, visibility, people, saves }) => ({
    name: name.replace(/ 2$/, ""),
    visibility,
    people,
    saves: [...saves].sort(),
  }));

/** A clock that only waiting moves. */
function createRuns() {
  // Ids for the plan's boards start at 500_000, far above those of all other boards and saves
  // here. `meddle` recognises the plan's boards by that.
  let [now, count] = [0, 500_000];
  // Shared by all runs of one `createRuns`, so that the undoing also counts the writes of the
  // applying.
  const starts: number[] = [];
  const progress = { done: 0, total: 0 };
  const run = (signal = new AbortController().signal): OrganiseRun => ({
    signal,
    onProgress: (done, total) => Object.assign(progress, { done, total }),
    newId: () => idOf(count++),
    rate: {
      starts,
      now: () => now,
      async sleep(ms: number, signal: AbortSignal) {
        signal.throwIfAborted();
        now += ms;
      },
    },
  });
  return { run, progress, now: () => now };
}

function createRandom(seed: number) {
  // Adding 1 keeps seed 0 from starting at zero, where the multiplication would stay forever. The
  // products remain below 2^53, so they are exact and a seed repeats its whole sequence.
  let state = seed * 7919 + 1;
  const below = (end: number) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % end;
  };
  // Keeps about one element in `share`, possibly none.
  const some = <T>(list: readonly T[], share = 3) => list.filter(() => below(share) === 0);
  return { below, some, one: <T>(list: readonly T[]) => list[below(list.length)]! };
}
type Random = ReturnType<typeof createRandom>;

function makeBoards({ below, one, some }: Random): ModelBoard[] {
  const pictures = savesOf(1000, 5 + below(60));
  const boards = Array.from({ length: 1 + below(7) }, (_, at) => ({
    ...boardOf(at + 1, `Board ${"abcdefgh"[at]}`, some(pictures)),
    visibility: one(["public", "private", "unlisted"] as const),
    people: some([idOf(700), idOf(701)], 4),
  }));
  return [{ ...boardOf(0, "Inbox", some(pictures)), visibility: "private" }, ...boards];
}

/** One that passes the checks. */
function makePlan(random: Random, library: OrganiseLibrary): OrganisePlan {
  const { below, some, one } = random;
  const ids = library.boards.map(({ id }) => id);
  const items = library.items.map(({ id }) => id);
  // Draws again until the checks accept a plan. The generator moves on with each attempt, so a
  // refused proposal isn't simply repeated.
  for (;;) {
    const gone = some(ids, 4);
    const kept = ids.filter((id) => !gone.includes(id));
    const renamed = some(kept);
    // New boards may ask for these names too, which covers a name that is given up and taken again
    // within one plan.
    const names = renamed.map((id) => library.boards.find((board) => board.id === id)!.name);
    const create = Array.from({ length: below(4) }, (_, at) => ({
      ...{ name: one([`New ${at}`, ...names]), private: below(2) === 0, items: some(items) },
    }));
    // In `rename`, `names.at(-1)` is the last name, so the wishes can form a ring: boards A, B and
    // C may ask for C, A and B, which can't be done without a detour.
    const proposed = {
      ...{ summary: "Sorts them.", create, delete: gone },
      // Most change names among themselves.
      rename: renamed.map((board, at) => ({ board, name: one([names.at(at - 1), `Other ${at}`]) })),
      add: some(kept).map((board) => ({ board, items: some(items, 4) })),
      remove: some(kept).map((board) => ({ board, items: some(items, 5) })),
      ...(below(2) && { order: [...some(kept, 2), ...create.map(({ name }) => name)].reverse() }),
    };
    try {
      return validateOrganisePlan(proposed, library);
    } catch (error) {
      if (!(error instanceof OrganisePlanError)) throw error;
    }
  }
}

/** What somebody does between a plan and its undoing, here and to the boards as they would be without the plan. */
function meddle({ below, one }: Random, now: ModelBoard[], expected: ModelBoard[], seed: number): void {
  for (let times = below(5); times > 0; times--) {
    const board = one(now);
    // There is no twin for a board that the plan made, as the expectation describes the boards
    // without the plan. Saving something there adds one.
    const twin = expected.find(({ id }) => id === board.id);
    const own = idOf(2000 + times);
    const item = one([own, ...board.saves]);
    // Compares strings, so it relies on `idOf` keeping the order of the numbers.
    const isPlans = !!twin && twin.id >= idOf(500_000);
    switch (one(["save", "unsave", "rename", "delete", "create"])) {
      case "save": {
        board.saves.push(own);
        // On a board that the plan has made: it stays for what somebody else has put there.
        if (twin) twin.saves.push(own);
        else expected.splice(1, 0, { ...board, saves: [own] });
        break;
      }
      case "unsave":
        board.saves = board.saves.filter((id) => id !== item);
        if (twin) twin.saves = twin.saves.filter((id) => id !== item);
        // Once the last foreign save is gone, nothing holds the plan's board any longer and the
        // undoing is expected to delete it.
        if (isPlans && twin.saves.length === 0) expected.splice(expected.indexOf(twin), 1);
        break;
      case "rename":
        // A plan's board without a twin has nothing to compare its new name with, and the inbox
        // keeps its name.
        if (!twin || board.id === INBOX) break;
        board.name = twin.name = `Mine ${seed} ${times}`;
        break;
      case "delete":
        if (board.id === INBOX) break;
        now.splice(now.indexOf(board), 1);
        if (twin) expected.splice(expected.indexOf(twin), 1);
        break;
      case "create": {
        // Called once for each list, so that the two don't share one `saves` array. Otherwise a
        // later save would show up in both at once.
        const made = () => boardOf(3000 + times, `Made ${times}`, [own]);
        now.splice(1, 0, made());
        expected.splice(1, 0, made());
      }
    }
  }
}

const SEEDS = 60;

it.each(Array.from({ length: SEEDS }, (_, seed) => seed))(
  "takes a plan back, however it ended (%#)",
  async (seed) => {
    // Boards, plan, faults, stops and meddling all draw from this one generator, so a failing seed
    // can be replayed. Adding or moving a draw changes everything after it.
    const random = createRandom(seed);
    const { below, one } = random;
    const boards = makeBoards(random);
    // Copied before anything is written, since the model changes the boards it is given.
    const expected = structuredClone(boards);
    const library = libraryOf(boards);
    const plan = makePlan(random, library);
    // Up to two faults, keyed by the number of the write from 1 to 20. The count runs on through
    // the undoing, so a fault can strike there too.
    const faults = new Map<number, Fault>(
      Array.from({ length: below(3) }, () => [1 + below(20), one(["busy", "lost", "unanswered", "down"])]),
    );
    const stops = new Map<number, AbortController>();
    const { run, progress } = createRuns();
    const service = createServiceModel(boards, (write) => {
      stops.get(write)?.abort();
      return faults.get(write);
    });
    const start = () => {
      const stop = new AbortController();
      // About one run in three is stopped, during one of its next twelve writes. Counting from
      // `service.writes.length` lets this work for each later undoing as well.
      if (below(3) === 0) stops.set(service.writes.length + 1 + below(12), stop);
      return run(stop.signal);
    };
    const { record, error } = await applyOrganisePlan(
      service.client,
      VIEWER,
      plan,
      library,
      start(),
      () => {},
    );
    if (!error) {
      expect(isUndoRecordEmpty(record)).toBe(false);
      // Without an error each planned step must have been reported, including those that needed no
      // write.
      expect(progress).toEqual({ done: countPlanSteps(plan), total: countPlanSteps(plan) });
    }
    const isMeddled = below(2) === 0;
    if (isMeddled) meddle(random, service.boards, expected, seed);
    let left = record;
    for (let tries = 0; !isUndoRecordEmpty(left); tries++) {
      // An undoing can itself be stopped or fail, and then hands on what is left. The bound turns
      // a record that never empties into a failure instead of an endless loop.
      expect(tries).toBeLessThan(8);
      ({ left } = await undoOrganisePlan(service.client, VIEWER, left, start()));
      if (isUndoRecordEmpty(left)) expect(progress.done).toBe(progress.total);
    }
    // After meddling, only the boards and their contents are compared, not their order. Without it
    // the order has to match as well.
    const sort = (list: ReturnType<typeof seen>) =>
      isMeddled ? list.sort((a, b) => (JSON.stringify(a) < JSON.stringify(b) ? -1 : 1)) : list;
    expect(sort(seen(service.boards))).toEqual(sort(seen(expected)));
  },
);

const summary = "Sorts them.";
/** The boards after a plan, what it and its undoing have written, and what the undoing says. */
async function applyAndUndo(
  boards: ModelBoard[],
  proposed: object,
  between: (boards: ModelBoard[]) => void = () => {},
) {
  const { run, now } = createRuns();
  const times: number[] = [];
  // Returns nothing, so no write meets a fault. It only notes the time on the simulated clock.
  const service = createServiceModel(boards, () => void times.push(now()));
  const library = libraryOf(boards);
  // The third argument covers ids 10_000 to 12_999, so that plans here can add saves that are on
  // none of the boards.
  const plan = validateOrganisePlan({ summary, ...proposed }, library, new Set(savesOf(10_000, 3000)));
  const { record } = await applyOrganisePlan(service.client, VIEWER, plan, library, run(), () => {});
  // Copied now, because the undoing works on the same `boards` array.
  const applied = structuredClone(boards);
  between(boards);
  const before = service.writes.length;
  const undone = await undoOrganisePlan(service.client, VIEWER, record, run());
  expect(isUndoRecordEmpty(undone.left)).toBe(true);
  return { applied, written: service.writes.slice(before), notes: undone.notes, times };
}
const namesOf = (boards: readonly ModelBoard[]) => boards.map(({ name }) => name);
/**
 * Makes new boards on each call, as the tests change them.
 */
const make = () => [boardOf(0, "Inbox"), boardOf(1, "A", savesOf(1, 3)), boardOf(2, "B"), boardOf(3, "C")];

it("swaps names, and undoes a new board by deleting it alone", async () => {
  const boards = make();
  const rename = [
    { board: idOf(1), name: "B" },
    { board: idOf(2), name: "A" },
  ];
  expect(namesOf((await applyAndUndo(boards, { rename })).applied)).toEqual(["Inbox", "B", "A", "C"]);
  expect(namesOf(boards)).toEqual(["Inbox", "A", "B", "C"]);
  const create = [{ name: "New", items: savesOf(10_000, 150) }];
  // The 150 saves need no writes of their own when the board that holds them is deleted.
  expect((await applyAndUndo(boards, { create })).written).toEqual(["delete New"]);
});

it("says what somebody has changed since, and keeps that", async () => {
  const boards = make();
  const plan = {
    create: [{ name: "A", items: savesOf(10_000, 2) }],
    rename: [{ board: idOf(1), name: "Old A" }],
    delete: [idOf(2)],
    order: [idOf(3), idOf(1)],
  };
  const { notes } = await applyAndUndo(boards, plan, (now) => {
    // At this point “A” is the board that the plan made, since the old one is called “Old A”. The
    // foreign save 7 is what keeps it from being deleted.
    now.find(({ name }) => name === "A")!.saves.push(idOf(7));
    now.splice(1, 0, boardOf(8, "B"));
    // Puts C at the end, where it then stays.
    now.push(
      now.splice(
        now.findIndex(({ name }) => name === "C"),
        1,
      )[0]!,
    );
  });
  expect(notes).toEqual([
    "“B” is back as “B 2”.",
    "“A 2” stays, since it has changed: only the plan’s saves are gone.",
  ]);
  // The old board has its name A and its 3 saves again, so the plan's board becomes “A 2” and
  // keeps only save 7. The newcomer holds on to “B”, which leaves “B 2” for the restored one.
  expect(boards.map(({ name, saves }) => `${name} ${saves.length}`)).toEqual([
    ...["Inbox 0", "B 0", "A 3", "B 2 0", "A 2 1", "C 0"],
  ]);
});

it("begins no more than fifty writes in a minute, the undoing included", async () => {
  const create = Array.from({ length: 30 }, (_, at) => ({
    name: `New ${at}`,
    items: savesOf(10_000 + at * 100, 100),
  }));
  const { times } = await applyAndUndo(make(), { create });
  // The 30 boards take 30 writes to make, 30 to fill and 30 to delete.
  expect(times).toHaveLength(90);
  // Compares each write with the one fifty places before it: the 51st may begin 61 seconds after
  // the first at the earliest, and so on to the 90th.
  for (const [at, time] of times.slice(50).entries())
    expect(time - times[at]!).toBeGreaterThanOrEqual(61_000);
});
