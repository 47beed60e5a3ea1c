import { storedNames } from "@document/world/rows";
import type { Properties } from "./canonical";

/** Whether these are the components of a layer, and not of something that belongs to one. */
export const isLayerRow = (has: Properties): boolean =>
  "Geometry" in has || "Group" in has || "AdjustmentLayer" in has;

/** What a layer is nothing without: its paints and keyframes, or the picture that a template is drawn on. */
export const isPart = ({ properties: has }: { properties: Properties }): boolean =>
  !isLayerRow(has) || ("MountPath" in has && !("MountScript" in has));

const KINDS = [...storedNames(({ part }) => part === "first"), ...storedNames(({ part }) => part === true)];

/** Entities of one kind lie above each other; what is of another kind has an order of its own. */
export const kindOf = (has: Properties): string =>
  KINDS.find((kind) => kind in has) ?? (isLayerRow(has) ? "layer" : "part");
