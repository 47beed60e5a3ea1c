/*
 * Checks the export settings, from plain helpers to the settings stored on a scene. Most tests
 * pass in bare values and compare results, so they need no world. The scene test carries one test
 * world through all its steps, where each expectation rests on the writes and the undo before it,
 * so their order matters.
 */
import type { ExportFormat } from "@contracts/export-files";
import { createEntity, hasComponent, setComponent } from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { expect, test } from "vitest";
import {
  clampStillQuality,
  ensureFrameExportSettings,
  exportSizeLabel,
  exportSizeOptions,
  fallbackExportSize,
  fitExportSize,
  isProResExport,
  readExportSettings,
  reconcileExportCodecs,
  setFrameExportSettings,
  stillScaledSize,
  tooLargeSizesNote,
} from ".";

// Each choice lists the new format, the one before it, the video codec, the audio codec and the
// sample rate. The patch holds only what must change: VP9 gives way to AVC on the way from WebM to
// MP4, but stays when the format was MP4 already.
test.each<[string, Parameters<typeof reconcileExportCodecs>, object]>([
  [
    "webm takes neither codec",
    ["webm", "mp4", "avc", "aac", 44_100],
    { videoCodec: "vp9", audioCodec: "opus", audioSampleRate: 48_000 },
  ],
  ["ProRes to GIF", ["gif", "mov", "prores", "aac", 48_000], { videoCodec: "avc" }],
  ["to sound alone", ["ogg", "mp4", "avc", "aac", 48_000], { videoEnabled: false, audioCodec: "opus" }],
  ["and back", ["mp4", "ogg", "avc", "opus", 48_000], { videoEnabled: true, audioCodec: "aac" }],
  ["back from WebM", ["mp4", "webm", "vp9", "opus", 48_000], { videoCodec: "avc", audioCodec: "aac" }],
  ["a codec that was chosen", ["mp4", "webm", "av1", "aac", 48_000], {}],
  ["an MP4 that was to have it", ["mp4", "mp4", "vp9", "opus", 48_000], {}],
  ["MP4 takes AAC at any rate", [null, null, "avc", "aac", 44_100], {}],
])("codecs follow the format: %s", (_, choice, patch) => {
  expect(reconcileExportCodecs(...choice)).toEqual(patch);
});

test("a sound or a GIF of what was ProRes before is written as one", () => {
  const isProRes = (format: ExportFormat) => isProResExport({ format, video: { codec: "prores" } });
  expect((["mov", "ogg", "gif"] as const).filter(isProRes)).toEqual(["mov"]);
});

test("sizes are even, named by factor, and keep the stored one", () => {
  expect(exportSizeOptions(1920, 1080, 720)).toEqual([
    { value: 540, name: "0.5x", dims: "960 × 540" },
    { value: 1080, name: "Original", dims: "1920 × 1080" },
    { value: 2160, name: "2x", dims: "3840 × 2160" },
    { value: 720, name: null, dims: "1280 × 720" },
  ]);
  // An odd height of 1081 rounds to 541 pairs of lines, so 1082 counts as the original size. The
  // scale is then 1.000925, which takes the width from 1001 to about 1001.93, and so to 1002.
  expect(exportSizeLabel(1001, 1081, 1082).name).toBe("Original");
  expect(fitExportSize(1001, 1081, 1082)).toEqual({ width: 1002, height: 1082 });
  expect([exportSizeLabel(0, 0, 720).dims, fitExportSize(0, 10, 10)]).toEqual(["720p", null]);
});

test("a size that the device can't encode falls back to the next smaller one", () => {
  expect(fallbackExportSize(2160, [540, 1080, 2160], new Set([2160]))).toBe(1080);
  expect(fallbackExportSize(2160, [1080, 2160], new Set([1080, 2160]))).toBeNull();
  expect(tooLargeSizesNote(["Original", "2x"], "hevc")).toBe(
    "Original and 2x are too large for HEVC on this device",
  );
});

test("a scene gets settings once; what nobody chose follows the scene, and undo knows nothing of it", () => {
  const world = createTestWorld();
  const { Computed, ExportSettings, SceneFps } = world.components;
  const sceneOf = (height: number) => {
    const scene = createEntity(world);
    Computed.height[scene] = height;
    return scene;
  };
  const tall = sceneOf(1000);
  const steps = world.history.undoCount;
  expect(readExportSettings(world, tall)).toBeNull();
  ensureFrameExportSettings(world, tall);
  const shape = () => {
    const { fps, resolution } = readExportSettings(world, tall)!.video!;
    return [fps, resolution];
  };
  // No preset has 1000 lines, so the default one applies, without its 1080 lines: the size still
  // comes from the scene.
  expect(shape()).toEqual([undefined, 1000]);
  Computed.height[tall] = 720;
  setComponent(world, tall, SceneFps, 24);
  expect(shape()).toEqual([24, 720]);
  // This takes back the scene's rate alone. The height was written straight into its array, so the
  // next line resets it by hand.
  world.history.undo();
  Computed.height[tall] = 1000;
  expect(shape()).toEqual([undefined, 1000]);
  setFrameExportSettings(world, tall, { videoFps: 24, audioEnabled: true });
  expect(readExportSettings(world, tall)).toEqual({
    format: "mp4",
    video: { enabled: true, codec: "avc", bitrate: 12_000_000, fps: 24, resolution: 1000 },
    audio: { enabled: true, codec: "aac", sampleRate: 48_000 },
  });
  setFrameExportSettings(world, tall, { videoResolution: 720 });
  // The stored preset id makes this second call do nothing, so the chosen size and rate survive.
  ensureFrameExportSettings(world, tall);
  expect([ExportSettings.videoResolution[tall], ExportSettings.videoFps[tall]]).toEqual([720, 24]);
  // The undo above removed the one recorded step; a recorded write of settings would raise the
  // count.
  expect(world.history.undoCount).toBe(steps);
  expect(hasComponent(world, tall, ExportSettings)).toBe(true);
});

test("settings of stills are kept in bounds", () => {
  expect([59.6, 100.4, Number.NaN, "80"].map(clampStillQuality)).toEqual([60, 100, 92, 92]);
  expect(stillScaledSize(100.4, 0, 2)).toBe("201 × 1");
});
