import { joinTexts } from "@engine/basics";
import { type ArrivedEdits, isSameJson, type RoomStep, type SharedEntity } from "@engine/store";
import { storedNames } from "@engine/world/rows";

// The room keeps nothing of the project. When everybody drops out at once, whoever is back first may have an older copy
// than the others. What these bring then stands out from what was there before the edits that the older copy lacks: so
// nothing is lost that nobody deleted, and nothing comes back that somebody did.

/** A drag is one step as long as no letters are written: with those nobody may have to guess. */
const DRAG_MS = 1000;
/** What was changed while a version was on its way may be missing in it. */
const SAVING_MS = 30_000;
/** Of an entity that changed more often the oldest steps become one. */
const STEPS_KEPT = 16;
/** Characters of all that stays on the device: it is written with each edit. */
const KEPT_CHARS = 50_000;

const TEXTS = storedNames(({ letters }) => letters === true);

/** The newest edits of two copies. */
export function joinEdits(one: ArrivedEdits, other: ArrivedEdits): ArrivedEdits {
  const newest = ([page, count]: [string, number]) => [page, Math.max(count, one[page] ?? 0)] as const;
  return { ...one, ...Object.fromEntries(Object.entries(other).map(newest)) };
}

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

/** An entity with the letters, too, that a later edit wrote, which the other copy has. */
function withLetters(common: SharedEntity, before: SharedEntity, after: SharedEntity): SharedEntity {
  const properties = { ...common.properties };
  for (const name of TEXTS) {
    const [here, was, now] = [common, before, after].map((entity) => entity.properties[name]);
    if (typeof here !== "string" || typeof was !== "string" || typeof now !== "string" || was === now)
      continue;
    properties[name] = joinTexts(was, here, now).text;
  }
  return { ...common, properties };
}

export function createPast() {
  const steps = new Map<string, RoomStep[]>();
  const sizes = new WeakMap<RoomStep, number>();
  const sizeOf = (step: RoomStep) => {
    if (!sizes.has(step)) sizes.set(step, JSON.stringify(step).length);
    return sizes.get(step)!;
  };
  const isSameText = (one: SharedEntity, other: SharedEntity) =>
    TEXTS.every((name) => one.properties[name] === other.properties[name]);
  return {
    has: (id: string): boolean => steps.has(id),
    note(id: string, edits: ArrivedEdits, before: SharedEntity | undefined): void {
      const known = steps.get(id) ?? [];
      // The newest entity stands last.
      steps.delete(id);
      steps.set(id, known);
      const [last, at] = [known.at(-1), Date.now()];
      const isDrag =
        last?.before &&
        before &&
        at - last.at < DRAG_MS &&
        last.savedIn === undefined &&
        isSameText(last.before, before) &&
        isSameJson(Object.keys(last.edits), Object.keys(edits));
      if (isDrag) known.pop();
      known.push({ id, edits, before: (isDrag ? last.before : before) ?? null, at });
      if (known.length <= STEPS_KEPT) return;
      const [first, second] = known as [RoomStep, RoomStep];
      known.splice(0, 2, {
        ...second,
        edits: joinEdits(first.edits, second.edits),
        before: first.before,
      });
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
    /** Entities of which another copy lacks edits, as they were before these. `now` tells how they are after all. */
    before(
      theirs: Extent,
      now: (id: string) => SharedEntity | undefined,
    ): Map<string, SharedEntity | undefined> {
      const found = new Map<string, SharedEntity | undefined>();
      for (const [id, known] of steps) {
        const first = known.findIndex((step) => isLacking(theirs, step));
        if (first < 0) continue;
        let common = known[first]!.before;
        for (let at = first + 1; at < known.length && common; at++) {
          const { before } = known[at]!;
          const after = known[at + 1]?.before ?? now(id);
          if (before && after && !isLacking(theirs, known[at]!)) common = withLetters(common, before, after);
        }
        found.set(id, common ?? undefined);
      }
      return found;
    },
    /** As many of the newest steps as may stay on the device, with all of an entity or none. */
    newest(): RoomStep[] {
      const kept: RoomStep[][] = [];
      let left = KEPT_CHARS;
      for (const known of [...steps.values()].reverse()) {
        const size = known.reduce((sum, step) => sum + sizeOf(step), 0);
        // A single drawing may be as large as all others.
        if (size > KEPT_CHARS / 4) continue;
        left -= size;
        if (left < 0) break;
        kept.push(known);
      }
      return kept.reverse().flat();
    },
    recall(known: readonly RoomStep[]): void {
      for (const step of known) steps.set(step.id, [...(steps.get(step.id) ?? []), step]);
    },
  };
}
