import { type Channel, findKeyframeTrack, getChannelTable, owningLayerOf } from "@engine/world/animation";
import {
  type Component,
  componentName,
  type EditorWorld,
  hasComponent,
  type RecordStore,
  setComponent,
} from "@engine/world/core";
import { resizeEntity } from "@engine/world/geometry";
import { evaluateTrackAt } from "../track-controls";

/** How an animated property is called and how its value is written. */
interface PropertyDisplay {
  label: string;
  /** What is shown for a stored 1. */
  scale?: number;
  decimals?: number;
  unit?: string;
  step?: number;
  min?: number;
  max?: number;
}

const pixels = (label: string): PropertyDisplay => ({ label });
const share = (label: string): PropertyDisplay => ({ label, scale: 100, unit: "%", min: 0, max: 100 });
const angle = (label: string): PropertyDisplay => ({ label, unit: "°", decimals: 2 });
const length = (label: string): PropertyDisplay => ({ label, min: 0, decimals: 2 });

const DISPLAYS: Readonly<Record<string, PropertyDisplay>> = {
  "position.x": pixels("Position X"),
  "position.y": pixels("Position Y"),
  "anchor.x": { ...share("Anchor X"), min: undefined, max: undefined },
  "anchor.y": { ...share("Anchor Y"), min: undefined, max: undefined },
  "offset.x": pixels("Offset X"),
  "offset.y": pixels("Offset Y"),
  rotation: angle("Rotation"),
  "scale.x": { ...share("Scale X"), min: undefined, max: undefined },
  "scale.y": { ...share("Scale Y"), min: undefined, max: undefined },
  scale: { ...share("Scale"), min: undefined, max: undefined },
  "skew.x": angle("Skew X"),
  "skew.y": angle("Skew Y"),
  width: { label: "Width", min: 1 },
  height: { label: "Height", min: 1 },
  opacity: share("Opacity"),
  blur: length("Blur"),
  volume: { label: "Volume", decimals: 1, unit: " dB", min: -60, max: 12 },
  "effect.value": { label: "Amount", decimals: 2, step: 0.01 },
  "stroke.width": length("Weight"),
  "stroke.dash": length("Dash"),
  "stroke.dashGap": length("Gap"),
  "stroke.dashOffset": { label: "Dash offset", decimals: 2 },
  "trim.start": share("Trim start"),
  "trim.end": share("Trim end"),
  "trim.offset": { ...share("Trim offset"), min: -100 },
  "textPath.offset": { ...share("Path offset"), min: undefined, max: undefined },
  vertexRadius: length("Corner radius"),
  "mixedVertexRadius.topLeft": length("Top left radius"),
  "mixedVertexRadius.topRight": length("Top right radius"),
  "mixedVertexRadius.bottomRight": length("Bottom right radius"),
  "mixedVertexRadius.bottomLeft": length("Bottom left radius"),
  "stop.offset": share("Position"),
  "stop.opacity": share("Opacity"),
  "textStyle.fontSize": { label: "Font size", min: 1 },
  "textStyle.letterSpacing": { label: "Letter spacing", scale: 100, unit: "%", decimals: 1 },
  "textStyle.leading": { label: "Line height", scale: 100, unit: "%" },
};

/** Properties whose keyframes hold no number to type. */
const OTHER_LABELS: Readonly<Record<string, string>> = {
  color: "Colour",
  "stop.color": "Colour",
  path: "Path",
  chars: "Text",
  "textAnimator.progress": "Progress",
};

export const propertyDisplay = (property: string): PropertyDisplay | null =>
  Object.hasOwn(DISPLAYS, property) ? DISPLAYS[property] : null;

export function propertyLabel(property: string): string {
  const known = propertyDisplay(property)?.label ?? OTHER_LABELS[property];
  if (known) return known;
  const last = property.split(".").at(-1) ?? property;
  const words = last.replace(/([a-z0-9])([A-Z])/g, "$1 $2").toLowerCase();
  return words.charAt(0).toUpperCase() + words.slice(1);
}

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
    resizeEntity(world, eid, { [property]: value });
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
