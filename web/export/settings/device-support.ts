import type { VideoCodec } from "mediabunny";
import { type Accessor, createEffect, createSignal, onCleanup } from "solid-js";
import type { ExportConfig } from "./presets";
import { exportSizeOptions, fitExportSize, scaledExportBitrate } from "./sizes";

const ENCODER_SETUPS = [
  { latencyMode: "quality", hardwareAcceleration: "no-preference" },
  { latencyMode: "realtime", hardwareAcceleration: "prefer-hardware" },
  { latencyMode: "quality", hardwareAcceleration: "prefer-hardware" },
  { latencyMode: "realtime", hardwareAcceleration: "no-preference" },
] as const;

/** Whether this device has an encoder for the codec at that size, in whatever setup. */
export async function canEncodeAtSize(
  codec: string,
  width: number,
  height: number,
  bitrate: number,
): Promise<boolean> {
  const { canEncodeVideo } = await import("mediabunny");
  for (const setup of ENCODER_SETUPS) {
    const accepted = await canEncodeVideo(codec as VideoCodec, { width, height, bitrate, ...setup }).catch(
      () => false,
    );
    if (accepted) return true;
  }
  return false;
}

export interface SizeCandidate {
  value: number;
  width: number;
  height: number;
  bitrate: number;
}

/** The values of those sizes that this device cannot encode. */
async function findTooLargeSizes(
  codec: string | null | undefined,
  format: string | null | undefined,
  candidates: readonly SizeCandidate[],
): Promise<Set<number>> {
  const tooLarge = new Set<number>();
  if (format === "gif" || format === "ogg" || codec === "prores") return tooLarge;
  for (const { value, width, height, bitrate } of candidates) {
    if (!(await canEncodeAtSize(codec ?? "avc", width, height, bitrate))) tooLarge.add(value);
  }
  return tooLarge;
}

/** The next smaller size that the device can encode, if the current one is too large. */
export function fallbackExportSize(
  current: number | null | undefined,
  values: readonly number[],
  tooLarge: ReadonlySet<number>,
): number | null {
  if (!current || !tooLarge.has(current)) return null;
  const smaller = values.filter((value) => value < current && !tooLarge.has(value));
  return smaller.length ? Math.max(...smaller) : null;
}

export function tooLargeSizesNote(labels: readonly string[], codec?: string | null): string | null {
  if (!labels.length) return null;
  const named =
    labels.length === 1 ? labels[0] : `${labels.slice(0, -1).join(", ")} and ${labels[labels.length - 1]}`;
  const verb = labels.length === 1 ? "is" : "are";
  return `${named} ${verb} too large for ${(codec ?? "avc").toUpperCase()} on this device`;
}

/**
 * The sizes that this device cannot encode with the present settings, followed as they change. `correct` is
 * told when the stored size has to come down. Belongs to the reactive owner that calls it.
 */
export function useSupportedExportSizes(
  scene: Accessor<number | null>,
  sceneWidth: Accessor<number>,
  sceneHeight: Accessor<number>,
  config: Accessor<ExportConfig>,
  correct: (scene: number, lines: number) => void,
): Accessor<ReadonlySet<number>> {
  const [tooLarge, setTooLarge] = createSignal<ReadonlySet<number>>(new Set());
  let latestRun = 0;
  onCleanup(() => void latestRun++);

  createEffect(() => {
    const run = ++latestRun;
    const eid = scene();
    const [width, height] = [sceneWidth(), sceneHeight()];
    const { format, video = {} } = config();
    const { codec, bitrate = 10_000_000, fps = 30, resolution } = video;
    const candidates = exportSizeOptions(width, height, resolution).map(({ value }) => {
      const size = fitExportSize(width, height, value)!;
      return { value, ...size, bitrate: scaledExportBitrate(bitrate, size.width, size.height, fps) };
    });
    void findTooLargeSizes(codec, format, candidates).then((found) => {
      if (run !== latestRun) return;
      setTooLarge(found);
      const values = candidates.map((candidate) => candidate.value);
      const lower = fallbackExportSize(resolution, values, found);
      if (eid !== null && lower !== null) correct(eid, lower);
    });
  });
  return tooLarge;
}
