import { entityScreenTransform } from "@document/camera";
import {
  type EditorWorld,
  entityExists,
  hasComponent,
  type LayoutGuideEntry,
  parentOf,
  setComponent,
} from "@document/world/core";
import type { Affine } from "@document/world/geometry";
import { createSettingSignal, pageSettings } from "@ground/settings";
import { nanoid } from "nanoid";
import type { Signal } from "solid-js";
import { PLATFORM_OVERLAYS } from "./overlays";

export type GuideType = "grid" | "divisions" | "margins" | "center";

/** A guide as it stands in the document. */
export interface LayoutGuide {
  id: string;
  type: GuideType;
  visible: boolean;
  /** 0xRRGGBB */
  color: number;
  opacity: number;
  size?: number;
  cols?: number;
  rows?: number;
  top?: number;
  bottom?: number;
  left?: number;
  right?: number;
  /** The platform whose own safe area is shown instead of the margins. */
  overlay?: string;
  /** Of the preset that the guide was made from. */
  label?: string;
}

export const LAYOUT_GUIDE_DEFAULTS = {
  size: 60,
  cols: 3,
  rows: 3,
  top: 60,
  bottom: 60,
  left: 60,
  right: 60,
} as const;
export type GuideMeasure = keyof typeof LAYOUT_GUIDE_DEFAULTS;

const FIELDS_OF: Record<GuideType, readonly GuideMeasure[]> = {
  grid: ["size"],
  divisions: ["cols", "rows"],
  margins: ["top", "bottom", "left", "right"],
  center: [],
};
const TYPE_LABELS: Record<GuideType, string> = {
  grid: "Grid",
  divisions: "Divisions",
  margins: "Margins",
  center: "Center cross",
};
const GUIDE_COLOUR = 0xf43535;
const GUIDE_OPACITY = 0.6;

export function createLayoutGuide(type: GuideType): LayoutGuide {
  const measures = Object.fromEntries(FIELDS_OF[type].map((field) => [field, LAYOUT_GUIDE_DEFAULTS[field]]));
  return { id: nanoid(), type, visible: true, color: GUIDE_COLOUR, opacity: GUIDE_OPACITY, ...measures };
}

export const layoutGuideLabel = ({ label, type }: Pick<LayoutGuide, "label" | "type">): string =>
  label ?? TYPE_LABELS[type] ?? type;

/** A measure of the guide, or what it is by default. */
export function guideMeasure(guide: LayoutGuide, field: GuideMeasure): number {
  const value = guide[field];
  return typeof value === "number" && Number.isFinite(value) ? value : LAYOUT_GUIDE_DEFAULTS[field];
}

export interface GuidePreset {
  id: string;
  label: string;
  /** What the guide is like in a frame of this size. */
  build(width: number, height: number): Omit<LayoutGuide, "id" | "visible">;
}

/** How dark a platform's overlay is by itself; its own buttons are fully there from then on. */
export const OVERLAY_SHADE = 0.45;

export const LAYOUT_GUIDE_PRESETS: readonly GuidePreset[] = Object.entries(PLATFORM_OVERLAYS).map(
  ([id, { label }]) => ({
    id,
    label,
    build: () => ({ type: "margins", color: 0x000000, opacity: OVERLAY_SHADE, overlay: id, label }),
  }),
);

let shown: Signal<boolean> | undefined;
const shownSignal = () => (shown ??= createSettingSignal(pageSettings().define("canvas.layoutGuides", true)));

/** Whether guides are drawn and snapped to at all. Reactive. */
export const layoutGuidesVisible = (): boolean => shownSignal()[0]();
export const toggleLayoutGuidesVisible = (): void => void shownSignal()[1]((on) => !on);

const guidesOf = (world: EditorWorld, scene: number): readonly LayoutGuide[] =>
  hasComponent(world, scene, world.components.LayoutGuides)
    ? ((world.components.LayoutGuides.entries[scene] ?? []) as unknown as LayoutGuide[])
    : [];

export const shownGuides = (world: EditorWorld, scene: number): LayoutGuide[] =>
  layoutGuidesVisible() ? guidesOf(world, scene).filter(({ visible }) => visible) : [];

/** The frame whose guides are meant when a layer is selected. */
export function getLayoutGuideHost(world: EditorWorld, eid: number): number | null {
  for (let at: number | null = eid; at !== null && entityExists(world, at); at = parentOf(world, at)) {
    if (hasComponent(world, at, world.components.Scene)) return at;
  }
  return null;
}

let copied: readonly LayoutGuide[] = [];
export const hasLayoutGuides = (world: EditorWorld, scene: number): boolean =>
  guidesOf(world, scene).length > 0;
export const hasCopiedLayoutGuides = (): boolean => copied.length > 0;

/** Whether there was anything to copy. */
export function copyLayoutGuides(world: EditorWorld, scene: number): boolean {
  if (!hasLayoutGuides(world, scene)) return false;
  copied = structuredClone(guidesOf(world, scene)) as LayoutGuide[];
  return true;
}

/** Gives frames the copied guides in place of their own. Like every change of guides, it is no undo step. */
export function pasteLayoutGuides(world: EditorWorld, scenes: readonly number[]): void {
  for (const scene of scenes) {
    const entries = copied.map((guide) => ({ ...guide, id: nanoid() }));
    const { LayoutGuides } = world.components;
    setComponent(world, scene, LayoutGuides, { entries: entries as unknown as LayoutGuideEntry[] }, false);
  }
}

/** Where a scene's own units lie on the canvas. */
export interface SceneGuideFrame {
  mat: Affine;
  width: number;
  height: number;
  scale: number;
  axisAligned: boolean;
}

export function sceneGuideFrame(world: EditorWorld, scene: number): SceneGuideFrame | null {
  const { Computed } = world.components;
  const width = Computed.width[scene] ?? 0;
  const height = Computed.height[scene] ?? 0;
  const matrix = entityScreenTransform(world, scene);
  const { a, b, c, d } = matrix;
  const scale = Math.hypot(a, b);
  if (!(width > 0 && height > 0 && scale > 0)) return null;
  const [x, y] = [Computed.originX[scene] ?? 0, Computed.originY[scene] ?? 0];
  return {
    mat: { a, b, c, d, e: matrix.e + a * x + c * y, f: matrix.f + b * x + d * y },
    width,
    height,
    scale,
    axisAligned: Math.abs(b) < 0.001 && Math.abs(c) < 0.001,
  };
}
