/*
 * Lists the presets of the grid, each a camera path with the settings that go with it. A waypoint
 * holds a column, a row and its share of the path's time. Each path ends on the tile where it
 * began, so the camera does not jump when the loop starts again.
 */
import { EASE_IN_OUT, EASE_SNAP } from "../../draw/easing";
import { waypoints } from "../../draw/waypoints";
import { presetsOf, type TemplatePreset } from "../../registry/family";
import { GRID, grid01 } from "./family";

const gridPreset = presetsOf(grid01, GRID);
const THUMB_SECONDS = 10;

/**
 * Shares rise from 0 to 1, and columns and rows stay within 0 to 6, so that each stop falls on a
 * tile of the square. Where stops are 15/88 apart, the last section is a little shorter, with
 * 13/88. The path of grid-04 runs along the edges and corners, so neighbouring tiles there come
 * from the opposite side of the square. The test of the delay control takes the second entry by
 * its position.
 */
export const GRID_PRESETS: readonly TemplatePreset[] = [
  gridPreset("grid-01", THUMB_SECONDS, {
    waypoints: waypoints(
      [3, 3, 0],
      [4, 2, 1 / 6],
      [5, 3, 2 / 6],
      [1, 2, 3 / 6],
      [5, 4, 4 / 6],
      [4, 2, 5 / 6],
      [3, 3, 1],
    ),
    bezier: EASE_SNAP,
  }),
  gridPreset("grid-02", THUMB_SECONDS, {
    planeSize: 537,
    gap: 79,
    duration: 12,
    waypoints: waypoints(
      [2, 3, 0],
      [3, 3, 15 / 88],
      [3, 4, 30 / 88],
      [4, 4, 45 / 88],
      [4, 3, 60 / 88],
      [3, 2, 75 / 88],
      [2, 3, 1],
    ),
    bezier: EASE_SNAP,
  }),
  gridPreset("grid-03", THUMB_SECONDS, {
    gap: 119,
    duration: 20,
    waypoints: waypoints(
      [1, 3, 0],
      [3, 1, 15 / 88],
      [5, 3, 30 / 88],
      [4, 5, 45 / 88],
      [3, 3, 60 / 88],
      [2, 5, 75 / 88],
      [1, 3, 1],
    ),
    bezier: EASE_IN_OUT,
  }),
  gridPreset("grid-04", THUMB_SECONDS, {
    planeSize: 637,
    gap: 500,
    duration: 25,
    zoom: "on",
    zoomAmount: 30,
    waypoints: waypoints(
      [3, 3, 0],
      [0, 3, 1 / 9],
      [0, 0, 2 / 9],
      [3, 0, 3 / 9],
      [6, 0, 4 / 9],
      [6, 3, 5 / 9],
      [6, 6, 6 / 9],
      [3, 6, 7 / 9],
      [0, 6, 8 / 9],
      [3, 3, 1],
    ),
    bezier: EASE_IN_OUT,
  }),
  gridPreset("grid-05", THUMB_SECONDS, {
    gap: 119,
    duration: 20,
    zoom: "on",
    zoomAmount: 20,
    waypoints: waypoints(
      [3, 3, 0],
      [3, 1, 15 / 88],
      [1, 2, 30 / 88],
      [2, 5, 45 / 88],
      [4, 5, 60 / 88],
      [5, 3, 75 / 88],
      [3, 3, 1],
    ),
    bezier: EASE_IN_OUT,
  }),
];
