/*
 * Dresses Kobalte's tabs in two looks, plain words or joined segments. Both use the same slot
 * names, so a selector by slot finds either.
 */
import * as Kobalte from "@kobalte/core/tabs";
import { part } from "./part";

/**
 * `min-h-0`, here and on the content, lets a tall panel shrink to the room it is given.
 */
export const Tabs = part(Kobalte.Root, "tabs", "flex min-h-0 flex-col gap-2");
export const TabsContent = part(Kobalte.Content, "tabs-content", "min-h-0 flex-1");

/** Words side by side; the chosen one carries weight. */
export const TabsList = part(Kobalte.List, "tabs-list", "flex items-center gap-3");
/**
 * The colour changes at once under the pointer and fades only when it leaves.
 */
export const TabsTrigger = part(
  Kobalte.Trigger,
  "tabs-trigger",
  "h-7 rounded-sm phone:h-11 text-muted-foreground text-sm transition-colors duration-leave hover:text-foreground hover:duration-0 disabled:pointer-events-none disabled:opacity-50 data-[selected]:font-medium data-[selected]:text-foreground",
);

/** The same as joined buttons, for two or three views of one thing. */
export const TabsSegments = part(Kobalte.List, "tabs-list", "inline-flex gap-px self-start");
/**
 * Only the first and last child are rounded, so nothing else should stand at the list's ends.
 */
export const TabsSegment = part(
  Kobalte.Trigger,
  "tabs-trigger",
  "h-7 bg-input px-3 phone:h-11 phone:px-4 text-muted-foreground text-xs transition-colors duration-leave first:rounded-l-md last:rounded-r-md hover:bg-input-hover hover:text-foreground hover:duration-0 focus-visible:-outline-offset-1 disabled:pointer-events-none disabled:opacity-50 data-[selected]:bg-inset data-[selected]:text-inset-foreground",
);
