import type { EditorWorld } from "@document/world/core";
import type { Point } from "@document/world/geometry";
import { createSlots } from "@ground/basics";

/** For whoever knows effects: what they have to do with where layers are. */
export const effectPlaces = createSlots<{
  /** Whether an effect stands the layer, or what it holds, into space. */
  isTilted: (world: EditorWorld, layer: number) => boolean;
  /** The layer is measured from another point of its picture, so far from the old one. */
  followOrigin: (world: EditorWorld, layer: number, by: Point) => void;
}>("places of effects", { isTilted: () => false, followOrigin: () => {} });
