import { READ_MS } from "../../changes/latest";
import type { OrvelClient } from "../../client";
import { statusOf } from "../../client/errors";
import type { BoardItems } from "../record";
import { readBoardItemIds } from "./boards";
import { isRefusal, OrganiseError } from "./errors";
import type { RateGate } from "./rate-gate";

export const MOST_AT_ONCE = 100;
const FOREIGN_PRIVATE = "Private pictures of others can be saved to private boards of your own only.";

/**
 * What has come of a batch: `settled` are as wanted now, or gone from Orvel; `changed` weren't so before, as far as can
 * be told.
 */
export interface BatchOutcome {
  board: string;
  settled: readonly string[];
  changed: readonly string[];
}
type SaveClient = Pick<OrvelClient, "saveMany" | "board">;

/** Writes a batch, and tells the outcome also when the answer is lost. */
async function writeBatch(
  client: SaveClient,
  batch: BoardItems,
  isSaved: boolean,
  report: (outcome: BatchOutcome) => void,
): Promise<void> {
  const { board, items } = batch;
  try {
    const { completed, changed = completed } = await client.saveMany(items, board, isSaved);
    report({ board, settled: items, changed });
  } catch (error) {
    const receipt = error as { completed?: string[]; changed?: string[] };
    const { completed = [], changed = completed } = receipt;
    if (isRefusal(error)) {
      report({ board, settled: completed, changed });
      // For another try.
      batch.items = items.filter((id) => !completed.includes(id));
      if (statusOf(error) === 403) throw new OrganiseError(FOREIGN_PRIVATE);
      throw error;
    }
    // An answer that leaves some out means pictures that are no longer in Orvel.
    const isAnswer = !!receipt.completed && statusOf(error) === 0;
    if (isAnswer && completed.length > 0) return report({ board, settled: items, changed });
    const there = await readBoardItemIds(client, board, AbortSignal.timeout(READ_MS)).catch(() => null);
    const done = items.filter((id) => there?.includes(id) === isSaved);
    if (isAnswer && there) return report({ board, settled: items, changed: done });
    // Where nobody can say, it may have changed: whoever takes it back does no harm.
    report({ board, settled: done, changed: there ? done : items });
    throw error;
  }
}

/** Saves to boards or takes off them. No picture is in two batches at the same time. */
export async function saveInBatches(
  client: SaveClient,
  gate: RateGate,
  signal: AbortSignal,
  groups: readonly BoardItems[],
  isSaved: boolean,
  report: (outcome: BatchOutcome) => void,
  lanes = 1,
): Promise<void> {
  const waiting = groups.flatMap(({ board, items }) =>
    Array.from({ length: Math.ceil(items.length / MOST_AT_ONCE) }, (_, at) => ({
      board,
      items: items.slice(at * MOST_AT_ONCE, (at + 1) * MOST_AT_ONCE),
    })),
  );
  const running = new Set<Promise<void>>();
  const busy = new Set<string>();
  const failures: unknown[] = [];
  function start(batch: BoardItems): void {
    const { items } = batch;
    for (const id of items) busy.add(id);
    // Another may have failed while this one waited for its turn.
    const done = gate(async () => {
      if (failures.length === 0) await writeBatch(client, batch, isSaved, report);
    })
      .catch((error) => void failures.push(error))
      .finally(() => {
        running.delete(done);
        for (const id of items) busy.delete(id);
      });
    running.add(done);
  }
  for (;;) {
    while (running.size < lanes && failures.length === 0 && !signal.aborted) {
      const next = waiting.findIndex(({ items }) => !items.some((id) => busy.has(id)));
      if (next < 0) break;
      start(waiting.splice(next, 1)[0]!);
    }
    if (running.size === 0) break;
    await Promise.race(running);
  }
  if (failures.length > 0) throw failures[0];
  signal.throwIfAborted();
}
