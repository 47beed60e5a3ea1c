import type { LiveEditOp } from "@contracts/live-room";
import { joinTexts } from "@engine/basics";

/** An edit by somebody who hasn't seen the person's own one comes sooner than this. */
const ON_THE_WAY_MS = 5000;
const CHANGES_KEPT = 4;
/** Two people who write over each other's words hear of it once, and not with each letter. */
const TOLD_AGAIN_MS = 60_000;

/** What the person made of a text. */
interface Change {
  before: string;
  after: string;
  at: number;
}

function* textChanges(ops: readonly LiveEditOp[]) {
  for (const op of ops) {
    if (op.k !== "put") continue;
    for (const [name, before] of Object.entries(op.b ?? {})) {
      const after = op.s?.[name];
      if (typeof before !== "string" || typeof after !== "string" || before === after) continue;
      yield { id: op.e, key: `${op.e} ${name}`, before, after };
    }
  }
}

/** Finds texts in which somebody wrote over words that the person had written in the same moment. */
export function createOwnWords() {
  const written = new Map<string, Change[]>();
  const toldAt = new Map<string, number>();
  return {
    /** Own edits have their place in the room: later ones may overrule them. */
    note(ops: readonly LiveEditOp[]): void {
      const at = Date.now();
      for (const { key, before, after } of textChanges(ops)) {
        const known = (written.get(key) ?? []).filter((change) => at - change.at < ON_THE_WAY_MS);
        const last = known.at(-1);
        if (last?.after === before) Object.assign(last, { after, at });
        else known.push({ before, after, at });
        written.set(key, known.slice(-CHANGES_KEPT));
      }
    },
    /** The ids of texts in which edits of somebody else overrule the person's words, each once. */
    findOverruled(ops: readonly LiveEditOp[]): string[] {
      const now = Date.now();
      const found = new Set<string>();
      for (const { id, key, before, after } of textChanges(ops)) {
        const isOverruled = (own: Change) => {
          if (now - own.at >= ON_THE_WAY_MS) return false;
          // What the others began with, had they seen the person's words.
          const { text } = joinTexts(own.before, before, own.after);
          return joinTexts(before, text, after).isOverruled;
        };
        if (now - (toldAt.get(id) ?? Number.NEGATIVE_INFINITY) < TOLD_AGAIN_MS) continue;
        if (!written.get(key)?.some(isOverruled)) continue;
        toldAt.set(id, now);
        found.add(id);
      }
      return [...found];
    },
  };
}
