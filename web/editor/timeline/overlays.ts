import type { Component } from "solid-js";

/** What other folders put into the timeline. They register when they load. */
const overlays: Component[] = [];
const labels: Component[] = [];

/** Shown over the tracks, or without a picture at work for as long as the timeline is there. */
export const registerTimelineOverlay = (overlay: Component): void => void overlays.push(overlay);
/** Shown below the last layer's name. */
export const registerTimelineLabel = (label: Component): void => void labels.push(label);

export { labels as timelineLabels, overlays as timelineOverlays };
