import { storedNames } from "@engine/world/rows";
import type { Properties } from "./canonical";

/** Whether these are the components of a layer, and not of something that belongs to one. */
export const isLayerRow = (has: Properties): boolean =>
  "Geometry" in has || "Group" in has || "AdjustmentLayer" in has;

const KINDS = [...storedNames(({ part }) => part === "first"), ...storedNames(({ part }) => part === true)];

/** Entities of one kind lie above each other; what is of another kind has an order of its own. */
export const kindOf = (has: Properties): string =>
  KINDS.find((kind) => kind in has) ?? (isLayerRow(has) ? "layer" : "part");
