/*
 * Two tables of sizes in pixels, width before height, and a test that goes with the second.
 * SCENE_SIZE_PRESETS nests its sizes in labelled groups, while FRAME_SIZE_PRESETS is flat and
 * keeps its literal types through `as const`, so a misspelt ratio fails to compile. The readonly
 * types bind the type checker alone, since nothing freezes the arrays at run time.
 */
import type { IconName } from "@ui/icons";

export interface SceneSize {
  readonly label: string;
  readonly width: number;
  readonly height: number;
}
export interface SceneSizeGroup {
  readonly icon: IconName;
  readonly label: string;
  readonly items: readonly SceneSize[];
}

const size = (label: string, width: number, height: number): SceneSize => ({ label, width, height });

/** The frame sizes on offer wherever a frame is made or resized. */
export const SCENE_SIZE_PRESETS: readonly SceneSizeGroup[] = [
  {
    icon: "video",
    label: "Video",
    items: [
      size("Full HD", 1920, 1080),
      size("Ultra HD", 3840, 2160),
      size("HD", 1280, 720),
      size("Wide screen", 2560, 1080),
      size("Classic", 1440, 1080),
    ],
  },
  {
    icon: "phone",
    label: "Social",
    items: [
      size("Story", 1080, 1920),
      size("Portrait post", 1080, 1350),
      size("Tall post", 1080, 1440),
      size("Square post", 1080, 1080),
      size("Landscape post", 1200, 628),
    ],
  },
  {
    icon: "monitor",
    label: "Screens",
    items: [
      size("Desktop", 1440, 900),
      size("Laptop", 1280, 800),
      size("Tablet", 834, 1194),
      size("Phone", 390, 844),
    ],
  },
];

/** The shapes that a frame takes with one press. */
export const FRAME_SIZE_PRESETS = [
  { value: "3:4", width: 1080, height: 1440, icon: "aspect-ratio-3-4" },
  { value: "9:16", width: 1080, height: 1920, icon: "aspect-ratio-9-16" },
  { value: "1:1", width: 1080, height: 1080, icon: "aspect-ratio-1-1" },
  { value: "4:3", width: 1440, height: 1080, icon: "aspect-ratio-4-3" },
  { value: "16:9", width: 1920, height: 1080, icon: "aspect-ratio-16-9" },
] as const;

/**
 * Rounds the given size but not the preset, so a frame scaled to 1079.6 by 1920.3 still counts as
 * 9:16, while 1079.4 rounds to 1079 and doesn't. It compares pixels, not proportions: 540 by 960
 * has the same shape and matches nothing.
 */
export const matchesFramePreset = (
  preset: { width: number; height: number },
  width: number,
  height: number,
): boolean => Math.round(width) === preset.width && Math.round(height) === preset.height;
