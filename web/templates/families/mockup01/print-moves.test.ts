/*
 * Checks how a camera's notes become mockup parameters, first for a single pose and then for a
 * move of two keys that meets existing keyframes.
 */
import { expect, test } from "vitest";
import { type PrintCamera, printCameraToParams, printMoveParams } from "./print-moves";

test("a photographer's notes become a pose", () => {
  // Turn less azimuth gives tiltY, 20 - 30 = -10. The sheet's centre hangs at 0.3 + 2.97 / 2 =
  // 1.785 dm, which is 0.585 above the aim, so posY is positive.
  expect(printCameraToParams("a4", [30, 75, 8, 1.2, 0.4, 50, -10, 20, 0, 0.3])).toMatchObject({
    tiltX: -10,
    tiltY: -10,
    posX: expect.closeTo(-0.2559, 4),
    posY: expect.closeTo(0.3742, 4),
    camDistance: expect.closeTo(5.1178, 4),
    camElevation: 15,
    fov: expect.closeTo(26.9915, 4),
  });
});

test("a print turns as far as it is told to, and tilts the short way", () => {
  const camera = (tilt: number, turn: number): PrintCamera => [0, 90, 8, 1.485, 0, 50, tilt, turn, 0, 0];
  const keys = [
    { time: 0, camera: camera(170, 0) },
    { time: 4, camera: camera(-170, 360), paper: { bend: 20 } },
  ];
  const others = {
    exposure: [{ time: 0, value: 1, easing: "" }],
    tiltY: [{ time: 0, value: 5, easing: "" }],
  };
  const { paramTracks, ...still } = printMoveParams(
    "a4",
    { id: "", name: "", keys },
    { paramTracks: others },
  );
  const valuesOf = Object.entries(paramTracks as typeof others).map(([key, track]) => [
    key,
    track.map(({ value }) => value),
  ]);
  // From 170 to -170 is a step of -340, so 360 is added and the tilt ends at 190, while the turn
  // keeps its full 360. The old tiltY track gives way to the move's own; exposure stays.
  expect(Object.fromEntries(valuesOf)).toEqual({
    exposure: [1],
    tiltX: [170, 190],
    tiltY: [0, 360],
    printBend: [0, 20],
  });
  expect(still).toMatchObject({ duration: 4, tiltZ: 0, camDistance: expect.closeTo(5.1178, 4) });
});
