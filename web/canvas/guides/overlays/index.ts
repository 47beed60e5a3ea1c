/*
 * Holds, for each platform, where its controls cover a film and how much room to leave beside
 * them. A cluster names a picture from images.ts and gives its rectangle. All measures are pixels
 * of the basis size, so a reader has to scale them to the frame at hand, as snap.ts does with the
 * margins.
 */
import type { OverlayPictureName } from "./images";

export { socialGraphic } from "./images";

/**
 * x and y give the upper left corner, counted from that of the basis frame even when anchored
 * right or bottom: reel-rail ends at 940 + 100 = 1040, which leaves 40 of 1080.
 */
interface OverlayCluster {
  asset: OverlayPictureName;
  x: number;
  y: number;
  w: number;
  h: number;
  /** The side of the frame that it keeps to. */
  anchorH: "left" | "center" | "right";
  anchorV: "top" | "bottom";
}

/** What a platform lays over a film, in pixels of the size it was measured at. */
export interface PlatformOverlay {
  label: string;
  basisW: number;
  basisH: number;
  /** Outside of these nothing of importance should stand. */
  margins: { left: number; top: number; right: number; bottom: number };
  /** Above the buttons at the lower right there is more room. */
  notch?: { rightAbove: number; fromBottom: number };
  /**
   * In the tiktok entry the picture of the tab bar, from 1795 to 1885, falls within the lowest 150
   * of 1920.
   */
  bottomBar?: { color: string; height: number };
  clusters: readonly OverlayCluster[];
  progressBar?: { inset: number; y: number; height: number; radius: number; fillWidth: number };
}

const cluster = (
  asset: OverlayPictureName,
  [x, y, w, h]: [number, number, number, number],
  anchorH: OverlayCluster["anchorH"],
  anchorV: OverlayCluster["anchorV"],
): OverlayCluster => ({ asset, x, y, w, h, anchorH, anchorV });

/**
 * Keyed by plain strings, so a lookup with an unknown name compiles and gives undefined. For reel
 * the margins leave x from 60 to 900 and y from 220 to 1540; the notch widens this to 1020 above y
 * 940, which is 30 above the rail's top at 970.
 */
export const PLATFORM_OVERLAYS: Readonly<Record<string, PlatformOverlay>> = {
  reel: {
    label: "Reel",
    basisW: 1080,
    basisH: 1920,
    margins: { left: 60, top: 220, right: 180, bottom: 380 },
    notch: { rightAbove: 60, fromBottom: 980 },
    clusters: [
      cluster("reel-plus", [50, 110, 80, 80], "left", "top"),
      cluster("reel-rail", [940, 970, 100, 700], "right", "bottom"),
      cluster("reel-caption", [50, 1580, 760, 210], "left", "bottom"),
    ],
  },
  story: {
    label: "Story",
    basisW: 1080,
    basisH: 1920,
    margins: { left: 60, top: 220, right: 60, bottom: 240 },
    clusters: [
      cluster("story-header", [32, 70, 1016, 80], "center", "top"),
      cluster("story-actions", [32, 1750, 1016, 110], "center", "bottom"),
    ],
    progressBar: { inset: 32, y: 40, height: 6, radius: 3, fillWidth: 380 },
  },
  post: {
    label: "Post",
    basisW: 1080,
    basisH: 1350,
    margins: { left: 60, top: 130, right: 60, bottom: 130 },
    clusters: [
      cluster("post-count", [930, 40, 110, 64], "right", "top"),
      cluster("post-avatar", [40, 1246, 64, 64], "left", "bottom"),
      cluster("post-sound", [976, 1246, 64, 64], "right", "bottom"),
    ],
  },
  tiktok: {
    label: "TikTok",
    basisW: 1080,
    basisH: 1920,
    margins: { left: 60, top: 200, right: 180, bottom: 410 },
    notch: { rightAbove: 60, fromBottom: 1120 },
    bottomBar: { color: "#000000", height: 150 },
    clusters: [
      cluster("tiktok-tabs", [290, 110, 500, 60], "center", "top"),
      cluster("tiktok-search", [964, 104, 72, 72], "right", "top"),
      cluster("tiktok-rail", [940, 830, 100, 820], "right", "bottom"),
      cluster("tiktok-caption", [50, 1540, 760, 200], "left", "bottom"),
      cluster("tiktok-tabbar", [60, 1795, 960, 90], "center", "bottom"),
    ],
  },
};
