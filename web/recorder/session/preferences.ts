/*
 * Keeps the choices of the recorder in localStorage, under keys with a common prefix. All access
 * goes through read and write, which swallow errors, so storage that is blocked or full leads to
 * defaults instead of a failure. Lists are stored as JSON and go through the parsers of the
 * contracts when they are read.
 */
import { parseRecorderArea, type RecorderArea, recorderAreaValue } from "@contracts/recorder";
import { type AreaPreset, cleanAreaPresets } from "@contracts/recorder-overlay";
import type { CameraCorner } from "@ground/page";

/** What a person chose last time, on this device. Nothing fails when it can't be kept. */
function read(key: string): string | null {
  try {
    return localStorage.getItem(`velk.recorder.${key}`);
  } catch {
    return null;
  }
}
function write(key: string, value: string): void {
  try {
    localStorage.setItem(`velk.recorder.${key}`, value);
  } catch {
    // Then it counts for this time.
  }
}
/**
 * A missing key is read as the text "null", so it gives null just as broken JSON does.
 */
function readList(key: string): unknown {
  try {
    return JSON.parse(read(key) ?? "null");
  } catch {
    return null;
  }
}

const CORNERS: readonly CameraCorner[] = ["top-left", "top-right", "bottom-left", "bottom-right"];
/**
 * Undefined for anything but the four corners, also for the null of a missing key, so callers can
 * add their own default.
 */
export const cornerOf = (value: unknown): CameraCorner | undefined =>
  CORNERS.find((corner) => corner === value);

export const recorderPreferences = {
  /** "off", "on" for the default one, or a device. */
  microphone: () => read("microphone") ?? "off",
  keepMicrophone: (value: string) => write("microphone", value),
  camera: () => read("camera") ?? "off",
  keepCamera: (value: string) => write("camera", value),
  cameraCorner: (): CameraCorner => cornerOf(read("camera-corner")) ?? "bottom-left",
  keepCameraCorner: (value: CameraCorner) => write("camera-corner", value),
  studioTarget: () => read("studio-target") ?? "new",
  keepStudioTarget: (value: string) => write("studio-target", value),
  // Anything but "image" counts as video, also when nothing is stored.
  captureMode: (): "video" | "image" => (read("capture-mode") === "image" ? "image" : "video"),
  keepCaptureMode: (value: "video" | "image") => write("capture-mode", value),
  /** The area that was last recorded of a screen. */
  area(screenId: string): RecorderArea | null {
    const areas = readList("areas");
    return areas && typeof areas === "object"
      ? parseRecorderArea((areas as Record<string, unknown>)[screenId])
      : null;
  },
  keepArea(screenId: string, area: RecorderArea) {
    const areas = readList("areas");
    // The areas of other screens are kept. An array is not taken over, as spreading it would bring
    // its indexes in as screen ids.
    const known = areas && typeof areas === "object" && !Array.isArray(areas) ? areas : {};
    write("areas", JSON.stringify({ ...known, [screenId]: recorderAreaValue(area) }));
  },
  areaPresets(): AreaPreset[] {
    const stored = readList("areaPresets");
    // Just the values are stored, so each is wrapped as a preset again before it is cleaned.
    return cleanAreaPresets(Array.isArray(stored) ? stored.map((value) => ({ value })) : []);
  },
  keepAreaPresets: (presets: readonly AreaPreset[]) =>
    write("areaPresets", JSON.stringify(presets.map(({ value }) => value))),
};
