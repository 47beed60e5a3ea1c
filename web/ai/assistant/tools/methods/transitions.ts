import { TransitionType } from "@document/world/core";

/** How a clip turns into the next one, by the names that assistants use. */
export const TRANSITION_NAMES: ReadonlyMap<string, TransitionType> = new Map([
  ["dissolve", TransitionType.DISSOLVE],
  ["slide-from-right", TransitionType.SLIDE_FROM_RIGHT],
  ["slide-from-left", TransitionType.SLIDE_FROM_LEFT],
  ["fade-to-black", TransitionType.FADE_TO_BLACK],
  ["fade-to-white", TransitionType.FADE_TO_WHITE],
]);

export const transitionNameOf = (type: TransitionType | undefined): string =>
  [...TRANSITION_NAMES].find(([, known]) => known === type)?.[0] ?? "dissolve";
