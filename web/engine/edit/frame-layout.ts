import { holdCaptionPlace } from "@engine/captions";
import { boxAround } from "@engine/clips";
import { isSameJson } from "@engine/store";
import { positionAtRest, shiftPosition } from "@engine/transforms";
import { findKeyframeTrack, keyframesOf } from "@engine/world/animation";
import { type EditorWorld, GeometryKind, hasComponent, perWorld, stackingOrderOf } from "@engine/world/core";
import { resizeEntity } from "@engine/world/geometry";
import { isAdjustmentLayer, isCaptionLayer, isTemplateMount } from "./kinds";

/** The layers of a frame without rules of their own for how they follow its size. */
function freeLayers(world: EditorWorld, parent: number): number[] {
  const { Constraint, Sequential } = world.components;
  return stackingOrderOf(world, parent).flatMap((eid) => {
    if (hasComponent(world, eid, Sequential)) return freeLayers(world, eid);
    return hasComponent(world, eid, Constraint) ? [] : [eid];
  });
}

/** How far a box may miss the middle through rounding. */
const OFF_MIDDLE = 1;
const isMiddle = (start: number, length: number, room: number): boolean =>
  Math.abs(2 * start + length - room) <= 2 * OFF_MIDDLE;

/** From where a layer is seen now to where it rests on its path: at each keyframe of its position. */
function waysToStops(world: EditorWorld, eid: number, axis: "x" | "y"): number[] {
  const track = findKeyframeTrack(world, eid, `position.${axis}`);
  const stops = track === null ? [] : keyframesOf(world, track);
  const now = positionAtRest(world, eid)[axis];
  return stops.length ? stops.map((key) => (world.components.Keyframe.value[key] ?? 0) - now) : [0];
}

/** How far the middle of a frame goes for something in it. */
const wayOfMiddle = (length: number, before: number, after: number): number =>
  // From middle to middle: the rounding of many small steps would add up.
  Math.round((after - length) / 2) - Math.round((before - length) / 2);

interface PlacedLayer {
  eid: number;
  box: ReturnType<typeof boxAround>;
  /** A plain box grows with a frame that it covers. */
  isPlain: boolean;
  covers: boolean;
  /** Whether it lies or comes to rest in the middle of the frame, across and down. */
  isMiddle: { x: boolean; y: boolean };
}
interface FrameLayout {
  width: number;
  height: number;
  layers: readonly PlacedLayer[];
}
/** How each frame was left when its size was changed last. */
const leftLayouts = perWorld(() => new Map<number, FrameLayout>());

/**
 * How the layers of a frame lie in it. While a size is stepped or dragged, others come in between, in whose middle something
 * may lie by chance: as long as nothing else changes, the layout counts that the frame had before.
 */
function readLayout(world: EditorWorld, frame: number): FrameLayout {
  const { AssetId, Cache, Computed, Geometry } = world.components;
  const [width, height] = [Computed.width[frame] ?? 0, Computed.height[frame] ?? 0];
  const layers = freeLayers(world, frame).map((eid): PlacedLayer => {
    const box = boxAround(world, [eid]);
    const restsInMiddle = (axis: "x" | "y", length: number, room: number) =>
      waysToStops(world, eid, axis).some((way) => isMiddle(box[axis] + way, length, room));
    const hasMedia = (Cache.fills[eid] ?? []).some((fill) => hasComponent(world, fill, AssetId));
    return {
      eid,
      box,
      isPlain: !hasMedia && Geometry[eid] === GeometryKind.RECT,
      covers: box.x === 0 && box.y === 0 && box.width === width && box.height === height,
      isMiddle: {
        x: restsInMiddle("x", box.width, width),
        y: restsInMiddle("y", box.height, height),
      },
    };
  });
  const left = leftLayouts(world).get(frame);
  const placesOf = (layout: FrameLayout) => [
    layout.width,
    layout.height,
    ...layout.layers.map(({ eid, box, isPlain }) => ({ eid, box, isPlain })),
  ];
  const now = { width, height, layers };
  return left && isSameJson(placesOf(left), placesOf(now)) ? left : now;
}

/**
 * Keeps what lies in the middle of a frame there, and lets a plain ground go on covering all of it. Adjustment layers
 * are as large as their frame, and stay where they are: what they are moved by, they add to the places of their targets.
 */
export function keepLayout(world: EditorWorld, frame: number, resize: () => void): void {
  const { Computed } = world.components;
  const before = readLayout(world, frame);
  const captions = new Map(
    before.layers
      .filter(({ eid }) => isCaptionLayer(world, eid))
      .map(({ eid }) => [eid, holdCaptionPlace(world, eid, frame)]),
  );
  resize();
  const size = { width: Computed.width[frame] ?? 0, height: Computed.height[frame] ?? 0 };
  for (const { eid, box, isPlain, covers, isMiddle } of before.layers) {
    const placeCaption = captions.get(eid);
    if (placeCaption) placeCaption();
    else if (isAdjustmentLayer(world, eid)) {
      resizeEntity(world, eid, { ...size });
    } else if (isPlain && covers) {
      const fill = () => resizeEntity(world, eid, { ...size });
      // Templates lay themselves out.
      if (isTemplateMount(world, eid)) fill();
      else keepLayout(world, eid, fill);
    } else
      shiftPosition(world, eid, {
        x: isMiddle.x ? wayOfMiddle(box.width, before.width, size.width) : 0,
        y: isMiddle.y ? wayOfMiddle(box.height, before.height, size.height) : 0,
      });
  }
  const layers = before.layers.map((layer) => ({ ...layer, box: boxAround(world, [layer.eid]) }));
  leftLayouts(world).set(frame, { ...size, layers });
}
