/*
 * Draws a magazine whose leaves turn about a spine. For each frame leavesAt gives the angle of
 * each leaf, from 0 on the right to 180 on the left; pagesAt bends the visible ones into strips
 * with depth and shade, and sorts them from back to front. The painter passes them to the turned
 * cards it holds, and returns where the pages landed. An empty frame must be caught before
 * pagesAt, which divides by the number of slots.
 */
import { clamp, clampRound } from "@ground/basics";
import type { TemplateFrame } from "../../draw/cards";
import type { OpenPainter, TemplatePainter } from "../../draw/painter";
import { type CardLine, createTurnedCards, placementOf, type TurnedCard } from "../../draw/turned";
import { readMagazine } from "./family";
import { type Leaf, leavesAt } from "./leaves";

const DEFAULT_ASPECT = 0.71;
/** Leaves lie so far apart in the pile, and rise as they turn. */
const THICKNESS = 0.5;
/** Towards the light. */
const LIGHT = { x: 0.2504, z: 0.8814 };
/** A leaf that turned no further than this still rests. */
const RESTING = 0.01;
/**
 * Compared with the cosine of the angle: a leaf within about 0.23 degrees of upright is seen edge
 * on and left out.
 */
const MIN_BREADTH = 0.004;
/** Turning pages come near: their pictures are that much finer than those of resting ones. */
const FINER = 1.5;

const radians = (degrees: number) => (degrees * Math.PI) / 180;

/** Only the top leaf of each pile can be seen. */
function visibleLeaves(leaves: readonly Leaf[]): { leaf: Leaf; index: number }[] {
  // The right pile has its lowest index on top, the left pile its highest. An empty pile gives -1,
  // which matches no leaf.
  const onRight = leaves.findIndex(({ angle }) => angle <= RESTING);
  const onLeft = leaves.findLastIndex(({ angle }) => angle >= 180 - RESTING);
  return leaves
    .map((leaf, index) => ({ leaf, index }))
    .filter(({ leaf: { angle }, index }) => {
      const isResting = angle <= RESTING || angle >= 180 - RESTING;
      return isResting
        ? index === onRight || index === onLeft
        : Math.abs(Math.cos(radians(angle))) >= MIN_BREADTH;
    });
}

/** The pages in view, the farthest first. */
export function pagesAt({ params, slots, time, width, height }: TemplateFrame): TurnedCard[] {
  const magazine = readMagazine(params);
  const { opening, leaves: count } = magazine;
  const [sized] = slots;
  const leaves = leavesAt(params, time);
  const pageHeight = height * Math.max(0.01, magazine.pageSize / 100);
  const pageWidth = pageHeight * (sized ? sized.width / sized.height : DEFAULT_ASPECT);
  const eye = 1000 / (Math.max(0.001, magazine.perspective) / 100);
  const distance = magazine.distance;
  // With a perspective of 70 the eye is about 1429 away; a distance of 2000 then gives 1429 /
  // 3429, or about 0.42. The check keeps the divisor above 1.
  const scale = eye + distance > 1 ? Math.min(1.2, eye / (eye + distance)) : 1;

  // A closed magazine lies in the middle of the frame, an open one has its spine there.
  const [front, back] = [leaves[0].angle, leaves[count - 1].angle];
  // 1 means closed with the pile on the right, -1 closed with it on the left, and 0 open. The
  // center moves by half a page against it, so that the closed pile is in the middle. First and
  // last leaf are read unchecked, so there must be at least one.
  const closed = {
    spread: 0,
    cover: 1 - Math.min(1, front / 90),
    through: Math.max(0, Math.cos(radians(front))) + Math.min(0, Math.cos(radians(back))),
  }[opening];
  const center = {
    x: width / 2 + (magazine.offsetX * width) / 100 - (pageWidth * scale * closed) / 2,
    y: height / 2 + (magazine.offsetY * height) / 100,
  };

  // Closed, it lies flat.
  const mean = leaves.reduce((sum, { angle }) => sum + angle, 0) / count;
  // The curve of resting pages grows in over the first 20 degrees, and with "through" fades out
  // again over the last 20.
  const openness = { spread: 1, cover: front / 20, through: Math.min(mean, 180 - mean) / 20 }[opening];
  const restCurve = clamp(magazine.restCurve / 100, 0, 0.15) * Math.min(1, openness);
  const curve = clamp(magazine.curveAmount / 100, 0, 0.3);
  const segments = clampRound(magazine.segments, 4, 30);
  const ambient = clamp(magazine.lightAmbient / 100, 0, 1);
  const intensity = Math.max(0, magazine.lightIntensity / 100);

  const pages = visibleLeaves(leaves).flatMap(({ leaf, index }) => {
    const angle = radians(leaf.angle);
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    const isBack = cos < 0;
    const slot = (isBack ? leaf.back : leaf.front) % slots.length;
    if (!slots[slot]) return [];
    // Counts the leaves lying on top of this one in its pile. Past 90 degrees the order turns
    // round: of six leaves, the last has none above it on the left.
    const under = leaf.angle >= 90 ? count - 1 - index : index;
    const lift = (sin * (count + 2) - under) * THICKNESS;
    // The cosine changes sign on the left, so pages arch towards the viewer on both sides, and an
    // upright leaf is straight.
    const bend = (restCurve + curve * sin) * cos * pageWidth;
    const points = Array.from({ length: segments + 1 }, (_, point) => {
      const share = point / segments;
      const [x, z] = [share * pageWidth, bend * Math.sin(Math.PI * share)];
      return { at: x * cos - z * sin, depth: x * sin + z * cos + lift - distance };
    });
    const lines = points.map((point, at): CardLine => {
      // The slope at a point comes from its two neighbours; the first and last points use
      // themselves in place of the one they lack.
      const [before, after] = [points[Math.max(0, at - 1)], points[Math.min(segments, at + 1)]];
      const [dx, dz] = [after.at - before.at, after.depth - before.depth];
      // A flat page gives 0.8814. With an ambient share of 0.51 and full intensity, its light is
      // 0.51 + 0.49 × 0.8814, about 0.94, and its shade about 0.06.
      const facing =
        (LIGHT.z * Math.abs(dx) - LIGHT.x * dz * (Math.sign(dx) || 1)) / (Math.hypot(dx, dz) || 1);
      const light = ambient + (1 - ambient) * Math.max(0, facing) * intensity;
      return { ...point, shade: 1 - Math.min(1, light) };
    });
    const page: TurnedCard = {
      ...{ slot, width: pageWidth, height: pageHeight, center, eye, isSideways: true },
      // The back of a leaf is read from its outer edge.
      lines: isBack ? lines.reverse() : lines,
      cornerRadius: Math.max(0, magazine.cornerRadius) / scale,
      growth: scale * FINER,
    };
    const isTurning = leaf.angle > RESTING && leaf.angle < 180 - RESTING;
    const depth = points.reduce((sum, point) => sum + point.depth, 0) / points.length;
    return [{ page, isOnTop: opening === "through" && isTurning, depth }];
  });
  // Greater depth is nearer, so it is drawn later. With "through", turning leaves come after all
  // resting ones, whatever their mean depth.
  pages.sort((a, b) => Number(a.isOnTop) - Number(b.isOnTop) || a.depth - b.depth);
  return pages.map(({ page }) => page);
}

export const openMagazine: OpenPainter = () => {
  const turnedCards = createTurnedCards();
  const drawMagazine01: TemplatePainter["draw"] = (context, frame, pictures) => {
    const pages = frame.slots.length ? pagesAt(frame) : [];
    turnedCards.draw(context, frame, pictures, pages);
    // A page without a placement is dropped from the result, though it was passed on for drawing.
    return pages.flatMap((page) => placementOf(page) ?? []);
  };
  return {
    draw: drawMagazine01,
    release: turnedCards.release,
  };
};
