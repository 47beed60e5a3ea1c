import { setLayerSide } from "@engine/edit/transform";
import { type Channel, findKeyframeTrack, getChannelTable, owningLayerOf } from "@engine/world/animation";
import {
  type Component,
  componentName,
  type EditorWorld,
  hasComponent,
  type RecordStore,
  setComponent,
} from "@engine/world/core";
import { evaluateTrackAt } from "../track-controls";

/** How the value of an animated property is written. */
interface PropertyDisplay {
  /** What is shown for a stored 1. */
  scale?: number;
  decimals?: number;
  unit?: string;
  step?: number;
  min?: number;
  max?: number;
}

const PIXELS: PropertyDisplay = {};
const PERCENT: PropertyDisplay = { scale: 100, unit: "%" };
const SHARE: PropertyDisplay = { ...PERCENT, min: 0, max: 100 };
const ANGLE: PropertyDisplay = { unit: "°", decimals: 2 };
const LENGTH: PropertyDisplay = { min: 0, decimals: 2 };

const DISPLAYS: Readonly<Record<string, PropertyDisplay>> = {
  "position.x": PIXELS,
  "position.y": PIXELS,
  "anchor.x": PERCENT,
  "anchor.y": PERCENT,
  "offset.x": PIXELS,
  "offset.y": PIXELS,
  rotation: ANGLE,
  "scale.x": PERCENT,
  "scale.y": PERCENT,
  scale: PERCENT,
  "skew.x": ANGLE,
  "skew.y": ANGLE,
  width: { min: 1 },
  height: { min: 1 },
  opacity: SHARE,
  blur: LENGTH,
  volume: { decimals: 1, unit: " dB", min: -60, max: 12 },
  "effect.value": { decimals: 2, step: 0.01 },
  "stroke.width": LENGTH,
  "stroke.dash": LENGTH,
  "stroke.dashGap": LENGTH,
  "stroke.dashOffset": { decimals: 2 },
  "trim.start": SHARE,
  "trim.end": SHARE,
  "trim.offset": { ...SHARE, min: -100 },
  "textPath.offset": PERCENT,
  vertexRadius: LENGTH,
  "mixedVertexRadius.topLeft": LENGTH,
  "mixedVertexRadius.topRight": LENGTH,
  "mixedVertexRadius.bottomRight": LENGTH,
  "mixedVertexRadius.bottomLeft": LENGTH,
  "stop.offset": SHARE,
  "stop.opacity": SHARE,
  "textStyle.fontSize": { min: 1 },
  "textStyle.letterSpacing": { scale: 100, unit: "%", decimals: 1 },
  "textStyle.leading": { scale: 100, unit: "%" },
};

export const propertyDisplay = (property: string): PropertyDisplay | null =>
  Object.hasOwn(DISPLAYS, property) ? DISPLAYS[property] : null;

/** What a property shows at the playhead, as it is stored. */
export function readPropertyValue(world: EditorWorld, eid: number, property: string): number | null {
  const layer = owningLayerOf(world, eid);
  // Layers outside their time aren't moved: only their keyframes tell the value.
  const isAtRest = layer !== null && world.components.Computed.visibility[layer] === 0;
  const track = isAtRest ? findKeyframeTrack(world, eid, property) : null;
  const channel = getChannelTable(world)[property];
  const keyed = track === null ? null : evaluateTrackAt(world, track);
  const value = keyed ?? channel?.computed[eid] ?? channel?.authored[eid];
  return typeof value === "number" ? value : null;
}

/** These belong to what they describe and are never added to an entity without it. */
const NEVER_ADDED = ["Effect", "ColorStop", "TextPath"];

const fieldOf = ({ component, authored }: Channel): string | null =>
  Array.isArray(component)
    ? null
    : (Object.entries(component as RecordStore).find(([, column]) => column === authored)?.[0] ?? null);

/** Sets the value of an animatable property. False for a property that isn't one, or that the entity can't have. */
export function setAnimatablePropertyValue(
  world: EditorWorld,
  eid: number,
  property: string,
  value: number,
): boolean {
  if (property === "width" || property === "height") {
    setLayerSide(world, eid, property, value);
    return true;
  }
  const channel = propertyDisplay(property) && getChannelTable(world)[property];
  if (!channel) return false;
  const component: Component = channel.component;
  if (NEVER_ADDED.includes(componentName(world, component)) && !hasComponent(world, eid, component))
    return false;
  const field = fieldOf(channel);
  setComponent(world, eid, component, (field === null ? value : { [field]: value }) as never);
  return true;
}
