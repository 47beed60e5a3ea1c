import type { EditorWorld } from "@document/world/core";
import type { Component } from "solid-js";

/** What other folders put into the timeline. They register when they load. */
const overlays: Component[] = [];
const labels: Component[] = [];

type Space = (world: EditorWorld) => number;
const spaces: Space[] = [];

/**
 * Shown over the tracks, or without a picture at work for as long as the timeline is there. `space` tells how many
 * pixels it takes below the last row.
 */
export function registerTimelineOverlay(overlay: Component, space?: Space): void {
  overlays.push(overlay);
  if (space) spaces.push(space);
}
export const spaceBelowRows = (world: EditorWorld): number =>
  spaces.reduce((sum, space) => sum + space(world), 0);
/** Shown below the last layer's name. */
export const registerTimelineLabel = (label: Component): void => void labels.push(label);

export { labels as timelineLabels, overlays as timelineOverlays };
