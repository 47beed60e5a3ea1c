/*
 * Gathers what the recording family needs once it is really used: its controls, its preset and its
 * painter. The family loads it through a dynamic import, which keeps the drawing code out of the
 * first load.
 */
import type { TemplateParams } from "@document/world/templates";
import { type FamilyContents, presetsOf } from "../../registry/family";
import { openRecording } from "./draw";
import { screenrec01 } from "./family";
import { SCREENREC } from "./settings";
import { zoomCameraAt } from "./zoom";
import { shownZooms } from "./zooms";

const SCREENREC_PRESETS = [
  {
    ...presetsOf(screenrec01, SCREENREC)("screen-recording", 0, {}),
    name: "Screen recording",
    frame: { width: 1920, height: 1080 },
  },
];

/**
 * How far the camera is zoomed in at a time in seconds; zooms count milliseconds, hence the
 * factor. Only an explicit false turns zooms off, so a missing value leaves them on.
 */
const closeness = (params: TemplateParams, time: number) =>
  params.zoomsOn === false ? 1 : zoomCameraAt(shownZooms(params), time * 1000).scale;

/** The motion of the pointer is worked out for the whole recording at once. */
const lockedSliders = ["cursorSmoothing"];

export const contents: FamilyContents = {
  positions: () => Number.POSITIVE_INFINITY,
  controls: SCREENREC.controls,
  presets: SCREENREC_PRESETS,
  open: openRecording,
  lockedSliders,
  closeness,
};
