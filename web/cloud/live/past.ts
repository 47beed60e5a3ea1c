import {
  type AppliedStep,
  type ArrivedEdits,
  isSameJson,
  joinEdits,
  type RoomStep,
  type SharedEntity,
} from "@engine/store";

// The room keeps nothing of the project. When everybody drops out at once, whoever is back first may have an older copy
// than the others. What these bring then stands out from what was there before the edits that the older copy lacks: so
// nothing is lost that nobody deleted, and nothing comes back that somebody did.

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
/** The edits that brought a step to others once more: whoever has any of them has the step, too. They aren't stored. */
const BROUGHT = Symbol("brought");
type Step = RoomStep & { readonly [BROUGHT]?: readonly ArrivedEdits[] };
const isLacking = (copy: Extent, { edits, savedIn, [BROUGHT]: brought = [] }: Step) =>
  [edits, ...brought].every((got) =>
    isBehind(copy, { got, ...(savedIn !== undefined && { saved: savedIn }) }),
  );

/** The same steps with all older ones as one. */
function joinOldest(steps: readonly Step[], kept: number): readonly Step[] {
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
  const steps = new Map<string, readonly Step[]>();
  const kept = new WeakMap<readonly RoomStep[], Kept>();
  const keptOf = (known: readonly RoomStep[]) => {
    if (!kept.has(known)) kept.set(known, shorten(known));
    return kept.get(known)!;
  };
  return {
    has: (id: string): boolean => steps.has(id),
    /** Whether an entity was deleted and is there again, and another copy has nothing of what became of it since. */
    isRestored(id: string, theirs: Extent): boolean {
      const known = steps.get(id) ?? [];
      const since = known.slice(known.findLastIndex(({ isDeletion }) => isDeletion) + 1);
      return (
        since.length < known.length && since.length > 0 && since.every((step) => isLacking(theirs, step))
      );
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
    /** Another copy gets all that it lacks, and whoever has these edits has that, too. */
    noteBrought(theirs: Extent, edits: ArrivedEdits): void {
      for (const [id, known] of steps) {
        const isBrought = (step: Step) => isLacking(theirs, step);
        if (!known.some(isBrought)) continue;
        const noteEdits = (step: Step) => ({ ...step, [BROUGHT]: [...(step[BROUGHT] ?? []), edits] });
        steps.set(
          id,
          known.map((step) => (isBrought(step) ? noteEdits(step) : step)),
        );
      }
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
