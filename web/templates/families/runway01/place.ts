/*
 * Draws the runway as an endless wall of cards, seen by a camera that tours over it. The tour
 * gives the camera's cell; each lane turns that into its own shift by its speed and brick offset,
 * and the lanes and places in view become cards. Pictures belong to the tiles of a small repeating
 * board, dealt out by where the camera stops and which tiles lie side by side there. Lanes are
 * columns in a vertical runway and rows in a horizontal one.
 */
import type { TemplateParams } from "@document/world/templates";
import { clamp, positiveModulo } from "@ground/basics";
import type { Card, PictureSize, PlaceCards } from "../../draw/cards";
import { getAspectRatioParam } from "../../draw/params";
import { assignTileImages, type Meetings, tilesInOrder } from "../../draw/tiles";
import { cardsInView, turnWall, viewOfTurned } from "../../draw/wall";
import type { Waypoint } from "../../draw/waypoints";
import { readRunway } from "./family";
import { runwayTourAt } from "./tour";

/** The wall repeats so many tiles in both directions. */
const RUNWAY_BOARD = { columns: 9, rows: 4 };
const DEFAULT_ASPECT = 16 / 10;
/** Of every four lanes one is faster and one slower than the camera. */
const SPEEDS = [0, 1, 0, -1];

/** How many times as fast as the camera a lane moves. */
const runwayParallaxFactor = (lane: number, parallax: number) =>
  1 + SPEEDS[positiveModulo(lane, 4)] * parallax;

/** By how much of a card a lane is shifted against its neighbours. */
const runwayBrickShift = (lane: number, isBrick: boolean) => (isBrick && positiveModulo(lane, 2) ? 0.5 : 0);

const runwayCellRatio = (params: TemplateParams, first: PictureSize | null) =>
  getAspectRatioParam(params) ?? (first ? first.width / first.height : DEFAULT_ASPECT);

/** The tile that lies in a lane at a place along it. */
function tileAt(lane: number, place: number, isHorizontal: boolean): number {
  // Lanes and places may be negative or lie beyond the board, so both wrap. Vertically, lane -1 at
  // place 5 is column 8 of row 1: tile 1 × 9 + 8 = 17.
  const { columns, rows } = RUNWAY_BOARD;
  return isHorizontal
    ? positiveModulo(lane, rows) * columns + positiveModulo(place, columns)
    : positiveModulo(place, rows) * columns + positiveModulo(lane, columns);
}

/** So far from where the camera rests other cards are seen. */
const NEAR = [-3, -2, -1, 0, 1, 2, 3];

/** The tiles of neighbouring lanes that lie beside each other while the camera rests: each lane has moved as far as it does. */
function tilesAtRest(
  path: readonly Waypoint[],
  parallax: number,
  isHorizontal: boolean,
  isBrick: boolean,
): Meetings {
  const pairs = () =>
    path.flatMap(({ c, r }) => {
      const [middle, along] = isHorizontal ? [r, c] : [c, r];
      // The place in a lane that lies under the camera. It must match the shift in `drawRunway01`,
      // or the pairs would describe neighbours that aren't seen together.
      const movedAt = (lane: number) =>
        along * runwayParallaxFactor(lane, parallax) - runwayBrickShift(lane, isBrick);
      return NEAR.flatMap((away) => {
        const lane = middle + away;
        const [own, next] = [movedAt(lane), movedAt(lane + 1)];
        return NEAR.flatMap((further) => {
          const place = Math.round(own) + further;
          const beside = place - own + next;
          // `beside` is the spot in the next lane level with this card. At 1.5 both 1 and 2 touch
          // it about equally and count; at 1.2 only 1 does.
          return [Math.floor(beside), Math.ceil(beside)]
            .filter((other) => Math.abs(other - beside) < 0.6)
            .map(
              (other) => [tileAt(lane, place, isHorizontal), tileAt(lane + 1, other, isHorizontal)] as const,
            );
        });
      });
    });
  // The key has to name whatever `pairs` depends on: speed, direction, bricks and stops.
  const stops = path.flatMap(({ c, r }) => [c, r]);
  return { key: [parallax, isHorizontal, isBrick, ...stops].join(" "), pairs };
}

/** The picture on each tile; a camera meets them in their order. */
function runwayCellAssignment(
  path: readonly Waypoint[],
  parallax: number,
  count: number,
  isHorizontal: boolean,
  isBrick: boolean,
): readonly number[] {
  const stops = path.map(({ c, r }) => {
    const [lane, along] = isHorizontal ? [r, c] : [c, r];
    const place = along * runwayParallaxFactor(lane, parallax) - runwayBrickShift(lane, isBrick);
    return tileAt(lane, Math.round(place), isHorizontal);
  });
  const { rows, columns } = RUNWAY_BOARD;
  const inOrder = tilesInOrder(rows, columns, stops, count);
  return assignTileImages(rows, columns, count, inOrder, tilesAtRest(path, parallax, isHorizontal, isBrick));
}

export const drawRunway01: PlaceCards = ({ params, slots, time, width, height }) => {
  // Must come first, as the ratio and the dealing of pictures below need at least one slot.
  if (!slots.length) return [];
  const runway = readRunway(params);
  const { isHorizontal } = runway;
  const { camera, pullback, path } = runwayTourAt(params, time);
  // At 100 lanes move 1, 2, 1 and 0 times as fast as the camera; at 200 the slow one has factor -1
  // and runs the other way.
  const parallax = clamp(runway.parallax, 0, 1000) / 100;
  const speedOf = (lane: number) => runwayParallaxFactor(lane, parallax);
  const isBrick = runway.brick === "on";
  const shiftOf = (lane: number) => runwayBrickShift(lane, isBrick);
  const tiles = runwayCellAssignment(path, parallax, slots.length, isHorizontal, isBrick);

  const aspect = runwayCellRatio(params, slots[0]);
  // Card size, gap and corners all take this factor, so the wall shrinks as one. An amount of 20
  // at a pullback of 1 gives 0.8.
  const zoom = runway.zoom === "on" ? 1 - (clamp(runway.zoomAmount, 0, 100) / 100) * pullback : 1;
  // The size at 100 percent, limited by whichever side is tighter. In a frame of 1000 by 1000 with
  // square cards that is 900, and a plane size of 55 makes cards 495 wide.
  const whole = Math.min(0.96875 * width, 0.9 * height * aspect);
  const cardWidth = Math.max(4, whole * Math.max(0.05, runway.planeSize / 100) * zoom);
  const cardHeight = cardWidth / aspect;
  const gap = Math.max(0, runway.gap) * zoom;

  const angle = (runway.rotate * Math.PI) / 180;
  // The view is worked out for the same angle by which `turnWall` turns the finished cards; the
  // two have to agree.
  const view = viewOfTurned(width, height, angle);
  const [acrossLanes, alongLanes] = isHorizontal
    ? [
        { view: view.down, middle: height / 2, size: cardHeight, camera: camera.r },
        { view: view.across, middle: width / 2, size: cardWidth, camera: camera.c },
      ]
    : [
        { view: view.across, middle: width / 2, size: cardWidth, camera: camera.c },
        { view: view.down, middle: height / 2, size: cardHeight, camera: camera.r },
      ];
  const [lanePitch, pitch] = [acrossLanes.size + gap, alongLanes.size + gap];
  // The centre of lane 0, set so that the lane at the camera's own coordinate falls in the middle
  // of the frame.
  const laneOrigin = acrossLanes.middle - acrossLanes.camera * lanePitch;

  const cards: Card[] = [];
  for (const lane of cardsInView(acrossLanes.view, {
    origin: laneOrigin,
    pitch: lanePitch,
    size: acrossLanes.size,
  })) {
    const across = laneOrigin + lane * lanePitch;
    // Each lane has its own origin. With the camera at 0.5 and full parallax, lane 2 is half a
    // card along, while lane 3, with factor 0, stays where it is.
    const origin = alongLanes.middle - (alongLanes.camera * speedOf(lane) - shiftOf(lane)) * pitch;
    for (const place of cardsInView(alongLanes.view, { origin, pitch, size: alongLanes.size })) {
      const slot = tiles[tileAt(lane, place, isHorizontal)];
      if (!slots[slot]) continue;
      const along = origin + place * pitch;
      cards.push({
        slot,
        cx: isHorizontal ? along : across,
        cy: isHorizontal ? across : along,
        width: cardWidth,
        height: cardHeight,
        cornerRadius: runway.cornerRadius * zoom,
        shadow: runway.shadow,
      });
    }
  }
  return turnWall(cards, width, height, angle);
};
