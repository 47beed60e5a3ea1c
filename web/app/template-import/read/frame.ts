import { EXPORT_FRAME_RATES } from "@export/settings/presets";
import type { FrameSize, ImportWarning } from "./record";
import { asJson, isNumber, isText, objectOr } from "./values";

const FRAME_SIZES: ReadonlyMap<unknown, FrameSize> = new Map([
  ["3:4", { width: 1080, height: 1440 }],
  ["9:16", { width: 1080, height: 1920 }],
  ["16:9", { width: 1920, height: 1080 }],
  ["1:1", { width: 1080, height: 1080 }],
  ["4:3", { width: 1440, height: 1080 }],
]);
const DEFAULT_RATIO = "3:4";
const defaultFrame = (): FrameSize => ({ ...FRAME_SIZES.get(DEFAULT_RATIO)! });

/** Frames of a project stand side by side: an endless one would push the others out of reach. */
const MAX_SIDE = 16_384;
const sideOf = (value: unknown): number | null => {
  const side = isNumber(value) && value > 0 ? Math.max(1, Math.round(value)) : null;
  return side !== null && side <= MAX_SIDE ? side : null;
};

export function convertCanvasRatio(settings: unknown): { frame: FrameSize; warnings: ImportWarning[] } {
  const stored = objectOr(settings);
  // Older rows have other names for the same.
  const isOlder = stored.canvasRatio === undefined;
  const ratio = isOlder ? stored.ratio : stored.canvasRatio;
  if (ratio === undefined) return { frame: defaultFrame(), warnings: [] };
  const bad = (key: string, detail: string) => ({
    frame: defaultFrame(),
    warnings: [{ kind: "bad-value" as const, key, detail: `${detail}; kept ${DEFAULT_RATIO}` }],
  });
  if (ratio === "custom") {
    const sides = isOlder ? [stored.customW, stored.customH] : [stored.customRatioW, stored.customRatioH];
    const [width, height] = sides.map(sideOf);
    if (width && height) return { frame: { width, height }, warnings: [] };
    return bad("customRatioW/H", `a custom frame of ${sides.map(asJson).join(" × ")} can't be used`);
  }
  const size = FRAME_SIZES.get(ratio);
  if (size) return { frame: { ...size }, warnings: [] };
  return bad("canvasRatio", `${isText(ratio) ? `“${ratio}”` : asJson(ratio)} is no known ratio`);
}

const DEFAULT_FPS = 30;

/** The rate at which a film of a stored one can be exported: if possible one that keeps all of its pictures in time. */
export function remapFps(stored: unknown): { fps: number; warnings: ImportWarning[] } {
  if (stored === undefined) return { fps: DEFAULT_FPS, warnings: [] };
  if (!isNumber(stored) || stored <= 0) {
    const detail = `expected a frame rate, got ${asJson(stored)}; kept ${DEFAULT_FPS}`;
    return { fps: DEFAULT_FPS, warnings: [{ kind: "bad-value", key: "fps", detail }] };
  }
  if (EXPORT_FRAME_RATES.includes(stored)) return { fps: stored, warnings: [] };
  const multiple = EXPORT_FRAME_RATES.find((rate) => isWholeMultiple(rate, stored));
  const fps =
    multiple ??
    EXPORT_FRAME_RATES.reduce((near, rate) =>
      Math.abs(rate - stored) < Math.abs(near - stored) ? rate : near,
    );
  const effect = multiple ? "timing is preserved" : "timing will shift a little";
  const detail = `${stored} frames a second can't be exported; ${fps} are used, and ${effect}`;
  return { fps, warnings: [{ kind: "fps-remapped", from: stored, to: fps, detail }] };
}

/** Whether every picture of the lower rate is also one of the higher. */
export const isWholeMultiple = (rate: number, of: number): boolean => Number.isInteger(rate / of);
