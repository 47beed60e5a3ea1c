/*
 * Builds panel controls that scenes in space can share, with the same keys, labels and ranges, and
 * puts a scene's own lists into the three sections of its panel.
 */
import {
  type ControlsOf,
  curve,
  formatDegrees,
  formatPercent,
  formatSeconds,
  type OptionsControl,
  options,
  slider,
} from "../../registry/controls";

/** What the panels of scenes in space have in common. */

export const turnDirection = options("direction", "Direction", [
  ["forward", "Forward"],
  ["reverse", "Reverse"],
]);

export const ringAxis = options(
  "axis",
  "Axis",
  [
    ["horizontal", "Horizontal"],
    ["vertical", "Vertical"],
  ],
  "horizontal",
);

/**
 * Its values are the texts "on" and "off", not booleans, so code that reads them must compare:
 * "off" is truthy.
 */
export const onOff = <Key extends string>(key: Key, label: string): OptionsControl<Key> =>
  options(
    key,
    label,
    [
      ["on", "On"],
      ["off", "Off"],
    ],
    "on",
  );

export const offOn = <Key extends string>(key: Key, label: string): OptionsControl<Key> =>
  options(
    key,
    label,
    [
      ["off", "Off"],
      ["on", "On"],
    ],
    "off",
  );

export const backface = options(
  "backface",
  "Backface",
  [
    ["show", "Show"],
    ["hide", "Hide"],
  ],
  "show",
);

/**
 * Returns a copy, so that a shared control such as `ringAxis` keeps its own display.
 */
export const segmented = <Key extends string>(control: OptionsControl<Key>): OptionsControl<Key> => ({
  ...control,
  display: "segmented",
});

/**
 * In `focalDistance` 100 gives a distance of 1000, 10 gives 10000 and 300 about 333: higher values
 * bring the camera closer.
 */
export const perspective = slider("perspective", "Perspective", 10, 300, 5, formatPercent);
export const fade = slider("fade", "Fade", 0, 100, 1, formatPercent);
/**
 * Percent of the frame, not pixels: `aimCamera` turns 10 into 108 on a frame 1080 wide.
 */
export const pictureOffsets = [
  slider("offsetX", "Offset X", -100, 100, 0.5, formatPercent, 0),
  slider("offsetY", "Offset Y", -100, 100, 0.5, formatPercent, 0),
];

/**
 * The result asks for `bezier` among the defaults, since the curve of the last section is added
 * here and not by the caller.
 */
export const inSpace = <Defaults, More extends string = never>(
  scene: ControlsOf<Defaults, More>[number]["controls"],
  timing: ControlsOf<Defaults, More>[number]["controls"],
): ControlsOf<Defaults & { bezier: unknown }, More> => [
  { title: "Scene", tab: "animation", controls: scene },
  { title: "Timing", tab: "animation", controls: timing },
  { title: "Interpolation", tab: "animation", controls: [curve("bezier", "Feel")] },
];

/** Of scenes that turn by an angle again and again. */
export const longTiming = [
  slider("cycles", "Cycles", 0.25, 12, 0.25),
  slider("duration", "Duration", 0.5, 60, 0.1, formatSeconds),
  slider("cycleDeg", "Cycle deg", 30, 720, 1, formatDegrees),
  slider("delay", "Delay", 0, 5, 0.05, formatSeconds),
];

/** Of scenes that go from card to card. */
export const stepTiming = [
  slider("cycles", "Cycles", 0.25, 4, 0.25),
  slider("duration", "Duration", 2, 30, 1, formatSeconds),
  slider("delay", "Delay", 0, 5, 0.05, formatSeconds),
];
