import type { LiveEditOp } from "@contracts/live-room";
import { joinTexts } from "@ground/basics";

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

/** The components that an operation changes, but for the places that neighbours of a moved layer get. */
function changedKeys(op: LiveEditOp): string[] {
  if (op.k !== "put") return [];
  const names = [...Object.keys(op.s ?? {}), ...(op.u ?? [])];
  return names.filter((name) => name !== "ItemIndex").map((name) => `${op.e} ${name}`);
}

/**
 * Finds what of the person's own work others overrule without having seen it: words that both wrote in the same moment,
 * and what somebody changed, too, who was away.
 */
export function createOwnEdits() {
  const written = new Map<string, Change[]>();
  /** When the person changed each component of a layer last, in milliseconds. */
  const changedAt = new Map<string, number>();
  const toldAt = new Map<string, number>();
  return {
    /** Own edits have their place in the room: later ones may overrule them. */
    note(ops: readonly LiveEditOp[]): void {
      const at = Date.now();
      for (const key of ops.flatMap(changedKeys)) changedAt.set(key, at);
      for (const { key, before, after } of textChanges(ops)) {
        const known = (written.get(key) ?? []).filter((change) => at - change.at < ON_THE_WAY_MS);
        const last = known.at(-1);
        if (last?.after === before) Object.assign(last, { after, at });
        else known.push({ before, after, at });
        written.set(key, known.slice(-CHANGES_KEPT));
      }
    },
    /** The ids of layers in which edits of somebody else overrule the person's, each once. */
    findOverruled(ops: readonly LiveEditOp[]): string[] {
      const now = Date.now();
      const found = new Set<string>();
      for (const op of ops) {
        if (op.k !== "put" || op.o === undefined) continue;
        const since = now - op.o;
        if (changedKeys(op).some((key) => (changedAt.get(key) ?? 0) > since)) found.add(op.e);
      }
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
