import { PerspectiveCamera, Vector3 } from "three";
import type { PictureSize, SlotPlacement } from "../../draw/cards";
import type { Sight } from "../../draw/painter";
import { depthOf, fitDepths } from "./camera";
import { facesCamera } from "./motion";
import type { ArrangeCards, SpaceCard } from "./space";

const CORNERS = [
  [-0.5, 0.5],
  [0.5, 0.5],
  [0.5, -0.5],
  [-0.5, -0.5],
] as const;

/** Where a point of space lies in a frame. */
export function project(camera: PerspectiveCamera, point: Vector3, { width, height }: PictureSize) {
  const { x, y } = point.clone().project(camera);
  return { x: ((x + 1) / 2) * width, y: ((1 - y) / 2) * height };
}

/** Where cards are seen in a frame, the lowest first. */
export function sampleCardScreenRects(
  cards: readonly SpaceCard[],
  camera: PerspectiveCamera,
  frame: PictureSize,
): SlotPlacement[] {
  const placed = cards.flatMap((card) => {
    const { position, turn, back } = card;
    const slot = back && !facesCamera(camera, card) ? back.slot : card.slot;
    const corners = CORNERS.map(([x, y]) =>
      new Vector3(x * card.width, y * card.height, 0).applyQuaternion(turn).add(position),
    );
    if (corners.some((corner) => depthOf(camera, corner) <= camera.near)) return [];
    const quad = corners.map((corner) => project(camera, corner, frame));
    const [xs, ys] = [quad.map(({ x }) => x), quad.map(({ y }) => y)];
    const [left, right, top, bottom] = [Math.min(...xs), Math.max(...xs), Math.min(...ys), Math.max(...ys)];
    const [width, height] = [right - left, bottom - top];
    const isSeen = right > 0 && left < frame.width && bottom > 0 && top < frame.height;
    if (!isSeen || width < 0.5 || height < 0.5) return [];
    const [cx, cy] = [(left + right) / 2, (top + bottom) / 2];
    const placement = { slot, cx, cy, width, height, quad: quad.flatMap(({ x, y }) => [x, y]) };
    return { placement, order: card.order ?? 0, depth: depthOf(camera, position) };
  });
  placed.sort((a, b) => a.order - b.order || b.depth - a.depth);
  return placed.map(({ placement }) => placement);
}

export function sightOf(arrange: ArrangeCards): Sight {
  const camera = new PerspectiveCamera();
  return (frame) => {
    const cards = arrange(frame, camera);
    fitDepths(camera, cards);
    return sampleCardScreenRects(cards, camera, frame);
  };
}
