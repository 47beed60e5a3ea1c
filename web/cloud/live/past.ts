import {
  type AppliedStep,
  type ArrivedEdits,
  isSameJson,
  joinEdits,
  type RoomStep,
  type SharedEntity,
} from "@document/store";

// The room keeps nothing of the project. When everybody drops out at once, whoever is back first may have an older copy
// than the others. What these bring then stands out from what was there before the edits that the older copy lacks: so
// nothing is lost that nobody deleted, and nothing comes back that somebody did.
//
// That holds because an edit has one name for good. Whoever brings what others did says by which edits they did it, a page
// that loads anew goes on from all that the one before it had sent, and nobody does the same once more under another name.

/** A drag is one step. */
const DRAG_MS = 1000;
/** What was changed while a version was on its way may be missing in it. */
const SAVING_MS = 30_000;
/** Of an entity that changed more often the oldest steps become one. */
const STEPS_KEPT = 200;
/** The same on the device. */
const STEPS_STORED = 16;
/** Characters of all that stays on the device: it is written with each edit. */
const KEPT_CHARS = 50_000;

/** What a copy has: all edits up to `got`, and all of a version of the account. */
export interface Extent {
  got: ArrivedEdits;
  saved?: number;
}

/** Whether a copy lacks some edits although it wasn't made from a version that has them all. */
export const isBehind = (copy: Extent, { got, saved = Number.POSITIVE_INFINITY }: Extent): boolean =>
  (copy.saved ?? 0) < saved && Object.entries(got).some(([page, count]) => (copy.got[page] ?? 0) < count);
const isLacking = (copy: Extent, { edits, savedIn }: RoomStep) =>
  isBehind(copy, { got: edits, ...(savedIn !== undefined && { saved: savedIn }) });

/** The same steps with all older ones as one. */
function joinOldest(steps: readonly RoomStep[], kept: number): readonly RoomStep[] {
  if (steps.length <= kept) return steps;
  const old = steps.slice(0, steps.length - kept + 1);
  const { before } = old[0]!;
  const edits = old.map((step) => step.edits).reduce(joinEdits);
  return [{ ...old.at(-1)!, edits, before }, ...steps.slice(old.length)];
}

/** What of an entity's steps may stay on the device. */
interface Kept {
  all: readonly RoomStep[];
  size: number;
  /** Where there is no room for them: that it has changed since the account's last version, whatever it was before. */
  least: readonly RoomStep[];
}

const sizes = new WeakMap<RoomStep, number>();
/** In characters. */
function sizeOf(step: RoomStep): number {
  if (!sizes.has(step)) sizes.set(step, JSON.stringify(step).length);
  return sizes.get(step)!;
}

function shorten(steps: readonly RoomStep[]): Kept {
  const all = joinOldest(steps, STEPS_STORED);
  const unsaved = joinOldest(
    steps.filter(({ savedIn }) => savedIn === undefined),
    1,
  );
  const least = unsaved.map(({ id, edits, at }) => ({ id, edits, at, before: null }));
  return { all, size: all.reduce((sum, step) => sum + sizeOf(step), 0), least };
}

export function createPast() {
  const steps = new Map<string, readonly RoomStep[]>();
  const kept = new WeakMap<readonly RoomStep[], Kept>();
  const keptOf = (known: readonly RoomStep[]) => {
    if (!kept.has(known)) kept.set(known, shorten(known));
    return kept.get(known)!;
  };
  return {
    has: (id: string): boolean => steps.has(id),
    /** The edit that changed an entity last, or several of which nobody knows which it was. */
    newestEdits: (id: string): string[] =>
      Object.entries(steps.get(id)?.at(-1)?.edits ?? {}).map((edit) => edit.join("-")),
    /** How an entity was before the last change. */
    lastBefore: (id: string): SharedEntity | null | undefined => steps.get(id)?.at(-1)?.before,
    /** When an entity became as it is, in milliseconds. */
    changedAt: (id: string): number | undefined => steps.get(id)?.at(-1)?.at,
    /** The edits by which an entity became as it is, as far as another copy lacks them. */
    lackedBy: (theirs: Extent, id: string): ArrivedEdits =>
      (steps.get(id) ?? [])
        .filter((step) => isLacking(theirs, step))
        .map((step) => step.edits)
        .reduce(joinEdits, {}),
    /** What a page seems to have done to an entity was done by these edits, which it brought. */
    rename(id: string, page: string, edits: ArrivedEdits): void {
      const known = [...(steps.get(id) ?? [])];
      const at = known.findLastIndex((step) => page in step.edits);
      if (at < 0) return;
      const [last, step] = [known[at - 1], known[at]!];
      // It came back as it was there already: the deletion before that came to nothing.
      if (last?.isDeletion && step.before === null)
        known.splice(at - 1, 2, { ...step, edits, before: last.before });
      else known[at] = { ...step, edits };
      steps.set(id, known);
    },
    /** Whether it was deleted last, and not by this page. */
    isDeletedByOthers(id: string, page: string): boolean {
      const last = steps.get(id)?.at(-1);
      return last?.isDeletion === true && !(page in last.edits);
    },
    note(edits: ArrivedEdits, { id, before, isDeletion }: AppliedStep): void {
      const known = [...(steps.get(id) ?? [])];
      const [last, at] = [known.at(-1), Date.now()];
      const isDrag =
        last?.before &&
        before &&
        !isDeletion &&
        at - last.at < DRAG_MS &&
        last.savedIn === undefined &&
        isSameJson(Object.keys(last.edits), Object.keys(edits));
      if (isDrag) known.pop();
      const begun = (isDrag ? last.before : before) ?? null;
      known.push({ id, edits, before: begun, at, ...(isDeletion && { isDeletion: true as const }) });
      // The newest entity stands last.
      steps.delete(id);
      steps.set(id, joinOldest(known, STEPS_KEPT));
    },
    /** The account has all up to a while ago in this version. */
    noteSaved(version: number, at: number): void {
      for (const [id, known] of steps) {
        const isNews = (step: RoomStep) => step.savedIn === undefined && step.at < at - SAVING_MS;
        if (known.some(isNews)) {
          steps.set(
            id,
            known.map((step) => (isNews(step) ? { ...step, savedIn: version } : step)),
          );
        }
      }
    },
    /** Entities of which another copy lacks edits, as they were before these. */
    before(theirs: Extent): Map<string, SharedEntity | undefined> {
      const found = new Map<string, SharedEntity | undefined>();
      for (const [id, known] of steps) {
        const first = known.find((step) => isLacking(theirs, step));
        if (first) found.set(id, first.before ?? undefined);
      }
      return found;
    },
    /** As many of the newest steps as may stay on the device. */
    newest(): RoomStep[] {
      const found: (readonly RoomStep[])[] = [];
      let left = KEPT_CHARS;
      for (const known of [...steps.values()].reverse()) {
        const { all, size, least } = keptOf(known);
        // A single drawing may be as large as all others.
        const fits = size <= Math.min(left, KEPT_CHARS / 4);
        if (fits) left -= size;
        // What changed before that is saved, too.
        else if (size > left && least.length === 0) break;
        found.push(fits ? all : least);
      }
      return found.reverse().flat();
    },
    /** What was deleted together and isn't there again. */
    deletions(): Iterable<Map<string, SharedEntity>> {
      const found = new Map<string, Map<string, SharedEntity>>();
      for (const [id, known] of steps) {
        const { before, edits, isDeletion } = known.at(-1)!;
        if (!before || !isDeletion) continue;
        const key = JSON.stringify(edits);
        if (!found.has(key)) found.set(key, new Map());
        found.get(key)!.set(id, before);
      }
      return found.values();
    },
    recall(known: readonly RoomStep[]): void {
      for (const step of known) steps.set(step.id, [...(steps.get(step.id) ?? []), step]);
    },
  };
}
