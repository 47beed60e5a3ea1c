/*
 * Changes the visibility, corner radii and corner smoothing of layers, each edit as one step of
 * the history. Whether MixedCornerRadius is attached decides if a layer counts as having separate
 * corners. The animation tracks follow the same two forms, so an edit that writes one form also
 * removes the tracks of the other. Where the form is toggled, the radius at rest is carried
 * across.
 */
import { valueAtRest } from "@document/world/animation";
import {
  attachComponent,
  detachComponent,
  type EditorWorld,
  hasComponent,
  setComponent,
} from "@document/world/core";
import { removeTracks } from "./transform";

/** In the order in which their fields stand: two above, two below. */
export const CORNERS = ["topLeft", "topRight", "bottomLeft", "bottomRight"] as const;
export type Corner = (typeof CORNERS)[number];
export const cornerChannel = (corner: Corner) => `mixedVertexRadius.${corner}` as const;
const CORNER_CHANNELS = CORNERS.map(cornerChannel);

export const MIN_POLYGON_POINTS = 3;
export const MAX_POLYGON_POINTS = 60;

/** Hides all layers when the first one is visible, else shows them all. */
export function toggleHidden(world: EditorWorld, layers: Iterable<number>, isHidden: boolean): void {
  const { Hidden } = world.components;
  // `isHidden` tells how things stood before the change, so true leads to showing.
  const change = isHidden ? detachComponent : attachComponent;
  world.history.transaction(isHidden ? "Show" : "Hide", () => {
    for (const eid of layers) change(world, eid, Hidden);
  });
}

export const hasSeparateCorners = (world: EditorWorld, eid: number): boolean =>
  hasComponent(world, eid, world.components.MixedCornerRadius);

/** One radius for all corners, also where they had radii of their own. */
export function writeCornerRadius(world: EditorWorld, eid: number, radius: number): void {
  const { CornerRadius, MixedCornerRadius } = world.components;
  world.history.transaction("Corner radius", () => {
    // Without this, keyframes of single corners would outlive the component they animate.
    removeTracks(world, eid, CORNER_CHANNELS);
    detachComponent(world, eid, MixedCornerRadius);
    setComponent(world, eid, CornerRadius, radius);
  });
}

export function writeSeparateCorner(world: EditorWorld, eid: number, corner: Corner, radius: number): void {
  world.history.transaction("Corner radius", () => {
    removeTracks(world, eid, ["vertexRadius"]);
    setComponent(world, eid, world.components.MixedCornerRadius, { [corner]: radius });
  });
}

export function toggleSeparateCorners(world: EditorWorld, eid: number): void {
  const { CornerRadius, MixedCornerRadius } = world.components;
  world.history.transaction("Independent corners", () => {
    if (hasSeparateCorners(world, eid)) {
      // Read first, as the next two steps take away what it is read from. The top left corner
      // speaks for all: 4, 8, 8, 8 becomes 4.
      const radius = valueAtRest(world, eid, cornerChannel("topLeft"));
      removeTracks(world, eid, CORNER_CHANNELS);
      detachComponent(world, eid, MixedCornerRadius);
      setComponent(world, eid, CornerRadius, radius);
    } else {
      const radius = valueAtRest(world, eid, "vertexRadius");
      removeTracks(world, eid, ["vertexRadius"]);
      detachComponent(world, eid, CornerRadius);
      // All four begin with the shared radius, so that the switch alone doesn't alter the shape.
      const corners = { topLeft: radius, topRight: radius, bottomRight: radius, bottomLeft: radius };
      setComponent(world, eid, MixedCornerRadius, corners);
    }
  });
}

/** `percent` of the way to corners that begin to bend early, as on phones. */
export function writeCornerSmoothing(world: EditorWorld, eid: number, percent: number): void {
  const { CornerSmoothing } = world.components;
  // Whole percents within 0 to 100, stored as a share: 37.6 becomes 0.38 and 140 becomes 1.
  // Anything that rounds to 0 detaches the component below.
  const smoothing = Math.min(100, Math.max(0, Math.round(percent))) / 100;
  world.history.transaction("Corner smoothing", () => {
    if (smoothing) setComponent(world, eid, CornerSmoothing, smoothing);
    else detachComponent(world, eid, CornerSmoothing);
  });
}
