import type { TemplateParams } from "@document/world/templates";
import { clamp } from "@ground/basics";
import { type ParamKey, readParamTracks } from "../../draw/tracks";
import { PRINT_PRODUCTS, type PrintProduct, printUnitsPerMetre } from "../../scenes/print/products";
import type { Pose } from "../../scenes/rigs/pose";

/**
 * A photographer's notes: degrees round the print and down from above it, decimetres from it, the height and the side
 * that the lens aims at, the lens in millimetres, the print's own tilt, turn and roll, and how high it hangs.
 */
export type PrintCamera = readonly [
  azimuth: number,
  polar: number,
  distance: number,
  aimHeight: number,
  aimSide: number,
  lens: number,
  tilt: number,
  turn: number,
  roll: number,
  lift: number,
];

/** What paper does, by the parameter that holds it. */
const PRINT_PAPER_STATE_KEYS = {
  bend: "printBend",
  curlTR: "printCurlTR",
  curlTL: "printCurlTL",
  curlBL: "printCurlBL",
  curlBR: "printCurlBR",
  fold: "printFold",
  foldPosition: "printFoldPosition",
  opening: "printOpening",
  coverLift: "printCoverLift",
  turn: "printTurn",
} as const;
export type PaperState = Partial<Record<keyof typeof PRINT_PAPER_STATE_KEYS, number>>;
const STATES = Object.entries(PRINT_PAPER_STATE_KEYS) as [keyof PaperState, string][];

export interface PrintPose {
  id: string;
  name: string;
  category: "Floating" | "Wide" | "Grounded";
  isLandscape?: boolean;
  camera: PrintCamera;
  paper?: PaperState;
}

const PRINT_MOVE_EASINGS = {
  smooth: "cubicBezier(0.65,0,0.35,1)",
  in: "cubicBezier(0.32,0,0.67,0)",
  out: "cubicBezier(0.33,1,0.68,1)",
  inout: "cubicBezier(0.37,0,0.63,1)",
  linear: "",
};

export interface PrintMove {
  id: string;
  name: string;
  /** The easing leads to its key. */
  keys: readonly {
    time: number;
    camera: PrintCamera;
    paper?: PaperState;
    ease?: keyof typeof PRINT_MOVE_EASINGS;
  }[];
  /** What else it sets. */
  params?: TemplateParams;
}

const PRINT_CAMERA_TRACK_KEYS = [
  "tiltX",
  "tiltY",
  "tiltZ",
  "posX",
  "posY",
  "posZ",
  "camDistance",
  "camOrbit",
  "camRoll",
  "camElevation",
  "fov",
] as const satisfies (keyof Pose)[];
type CameraField = (typeof PRINT_CAMERA_TRACK_KEYS)[number];

/** The pose of a mockup that shows what a camera sees. */
export function printCameraToParams(
  product: PrintProduct,
  [azimuth, polar, distance, aimHeight, aimSide, lens, tilt, turn, roll, lift]: PrintCamera,
): Record<CameraField, number> {
  const unit = printUnitsPerMetre(product) / 10;
  const { width, height } = PRINT_PRODUCTS[product];
  const rolled = ((roll % 180) + 180) % 180;
  const upright = (Math.abs(rolled - 90) <= 45 ? width : height) / 100;
  return {
    tiltX: tilt,
    tiltY: turn - azimuth,
    tiltZ: roll,
    posX: -aimSide * unit,
    posY: -(aimHeight - (lift + upright / 2)) * unit,
    posZ: 0,
    camDistance: distance * unit,
    camOrbit: 0,
    camRoll: 0,
    camElevation: clamp(90 - polar, -80, 80),
    fov: (2 * Math.atan(12 / Math.max(1, lens)) * 180) / Math.PI,
  };
}

const rounded = (value: number) => Math.round(value * 10_000) / 10_000 || 0;
const stateOf = (paper: PaperState | undefined, state: keyof PaperState) =>
  paper?.[state] ?? (state === "foldPosition" ? 50 : 0);

/** Keyframes of what neither the camera nor the paper does. */
function otherTracks(params: TemplateParams) {
  const own = new Set<string>([...PRINT_CAMERA_TRACK_KEYS, ...Object.values(PRINT_PAPER_STATE_KEYS)]);
  return Object.entries(readParamTracks(params)).filter(([key]) => !own.has(key));
}
const withTracks = (tracks: readonly (readonly [string, readonly ParamKey[]])[]) => ({
  paramTracks: tracks.length ? Object.fromEntries(tracks) : undefined,
});

/** What a pose sets: nothing of it moves any more. */
export function printPoseParams(
  product: PrintProduct,
  { id, camera, paper }: PrintPose,
  params: TemplateParams,
): TemplateParams {
  const values = Object.entries(printCameraToParams(product, camera)).map(([key, value]) => [
    key,
    rounded(value),
  ]);
  const states = STATES.map(([state, key]) => [key, stateOf(paper, state)]);
  return {
    ...Object.fromEntries([...values, ...states]),
    ...withTracks(otherTracks(params)),
    printPose: id,
    printMove: undefined,
  };
}

/** What a move sets, keyframes included. */
export function printMoveParams(
  product: PrintProduct,
  move: PrintMove,
  params: TemplateParams,
): TemplateParams {
  const keys = [...move.keys].sort((a, b) => a.time - b.time);
  const cameras = keys.map(({ camera }) => printCameraToParams(product, camera));
  // Prints turn round as far as they are told to, but tilt and roll the short way.
  for (const field of ["tiltX", "tiltZ"] as const) {
    for (let at = 1; at < cameras.length; at++) {
      const from = cameras[at - 1][field];
      cameras[at][field] -= 360 * Math.round((cameras[at][field] - from) / 360);
    }
  }
  const lines: [key: string, values: number[]][] = [
    ...PRINT_CAMERA_TRACK_KEYS.map((field): [string, number[]] => [
      field,
      cameras.map((one) => rounded(one[field])),
    ]),
    ...STATES.map(([state, key]): [string, number[]] => [
      key,
      keys.map(({ paper }) => stateOf(paper, state)),
    ]),
  ];
  const tracks = lines
    .filter(([, values]) => values.some((value) => value !== values[0]))
    .map(([key, values]): [string, ParamKey[]] => [
      key,
      values.map((value, at) => {
        const next = keys[at + 1];
        return { time: keys[at].time, value, easing: next ? PRINT_MOVE_EASINGS[next.ease ?? "smooth"] : "" };
      }),
    ]);
  return {
    ...Object.fromEntries(lines.map(([key, values]) => [key, values[0]])),
    ...withTracks([...otherTracks(params), ...tracks]),
    duration: Math.max(0.5, keys[keys.length - 1].time),
    ...move.params,
    printMove: move.id,
    printPose: undefined,
  };
}
