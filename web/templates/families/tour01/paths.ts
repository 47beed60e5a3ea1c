/** Lengths are pixels of a frame of 1080 by 1350 whose lower edge is at the greater y; z grows away from the viewer. */
export type Point = readonly [x: number, y: number, z: number];

/** A picture on the way. */
export interface Screen {
  at: Point;
  /** Share of its full width that it is wide. */
  size: number;
  /** Degrees that the camera has turned when it sees the picture straight on. */
  yaw: number;
}

/** A place of the camera's attention, and how many of the path's frames the way to the next one takes. */
export interface Stop {
  at: Point;
  yaw: number;
  frames: number;
}

export interface TourPath {
  screens: readonly Screen[];
  stops: readonly Stop[];
}

const MIDDLE = { x: 540, y: 675 };

/** [right, down, ahead, frames to the next]: the camera passes each picture on its way to the one behind. */
const ROAD = [
  [0, 0, 0, 88],
  [420, -260, 626, 73],
  [-380, 220, 1252, 63],
  [300, 300, 1878, 60],
  [-460, -240, 2504, 81],
  [380, 180, 3130, 70],
  [-300, -300, 3755, 82],
  [440, 240, 4381, 67],
  [0, 0, 5632, 96],
] as const;
/** Pictures that the camera only passes. */
const ROADSIDE = [
  [-780, 420, 2190],
  [860, -360, 3440],
  [-700, 80, 4990],
] as const;

const place = ([right, down, ahead]: readonly number[]): Point => [MIDDLE.x + right, MIDDLE.y + down, ahead];
const start: Stop = { at: place(ROAD[0]), yaw: 0, frames: 0 };

const flyThrough: TourPath = {
  screens: [...ROAD, ...ROADSIDE].map((point) => ({ at: place(point), size: 0.5, yaw: 0 })),
  stops: [...ROAD.map((point) => ({ at: place(point), yaw: 0, frames: point[3] })), start],
};

const CENTRE: Point = [MIDDLE.x, MIDDLE.y, 1752];

/** A picture beside or before the one that is seen at an angle. */
function around(yaw: number, size: number, ahead: number, right = 0, down = 0): Screen {
  const turn = (yaw * Math.PI) / 180;
  const [sin, cos] = [Math.sin(turn), Math.cos(turn)];
  const at: Point = [
    CENTRE[0] + sin * ahead + cos * right,
    CENTRE[1] + down,
    CENTRE[2] + cos * ahead - sin * right,
  ];
  return { at, size, yaw };
}

const lookAround: TourPath = {
  // All of them stand farther from the centre than the camera, so that none gets in its way.
  screens: [
    ...[180, -90, 0, 90].map((yaw) => around(yaw, 1.9, 900)),
    around(0, 0.5, 640, 620, -500),
    around(90, 0.6, 700, -640, 520),
    around(180, 0.5, 640, 620, 500),
    around(-90, 0.6, 700, -640, -520),
    around(0, 3, 3000, -2300, 1500),
    around(180, 3, 3000, -2300, -1500),
    around(90, 6, 6500, 3600, -2600),
  ],
  stops: [
    { at: CENTRE, yaw: -180, frames: 76 },
    { at: CENTRE, yaw: -90, frames: 74.053 },
    { at: CENTRE, yaw: 0, frames: 72.629 },
    { at: CENTRE, yaw: 90, frames: 72.318 },
    { at: CENTRE, yaw: 180, frames: 0 },
  ],
};

/** By what a preset stores. */
const TOUR_VARIANTS: Readonly<Record<string, TourPath>> = { wip3d01: flyThrough, wip3d02: lookAround };
export const tourPath = (variant: string): TourPath =>
  Object.hasOwn(TOUR_VARIANTS, variant) ? TOUR_VARIANTS[variant] : flyThrough;
