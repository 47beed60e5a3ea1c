import { EXPORT_VIDEO_CODECS } from "@export/formats";
import type { VideoCodec } from "mediabunny";
import { type Accessor, createEffect, createSignal, onCleanup } from "solid-js";
import { videoCodecChoices } from "./codecs";
import { type ExportConfig, usesDeviceEncoder } from "./presets";
import { exportSizeOptions, fitExportSize, scaledExportBitrate } from "./sizes";

const ENCODER_SETUPS = [
  { latencyMode: "quality", hardwareAcceleration: "no-preference" },
  { latencyMode: "realtime", hardwareAcceleration: "prefer-hardware" },
  { latencyMode: "quality", hardwareAcceleration: "prefer-hardware" },
  { latencyMode: "realtime", hardwareAcceleration: "no-preference" },
] as const;

/** What the browser has answered. It builds an encoder for each question, and the page stands still meanwhile. */
const answers = new Map<string, Promise<boolean>>();

/** Whether this device has an encoder for the codec at that size, in whatever setup. */
export function canEncodeAtSize(
  codec: string,
  width: number,
  height: number,
  bitrate: number,
): Promise<boolean> {
  const question = [codec, width, height, bitrate].join(" ");
  const ask = async () => {
    const { canEncodeVideo } = await import("mediabunny");
    let hasFailed = false;
    for (const setup of ENCODER_SETUPS) {
      const accepted = await canEncodeVideo(codec as VideoCodec, { width, height, bitrate, ...setup }).catch(
        () => {
          hasFailed = true;
          return false;
        },
      );
      if (accepted) return true;
    }
    if (hasFailed) answers.delete(question);
    return false;
  };
  const answer = answers.get(question) ?? ask();
  answers.set(question, answer);
  answer.catch(() => answers.delete(question));
  return answer;
}

/** Some encoders take no thinner film. A larger size helps then, and not a smaller one. */
export const isThin = (width: number, height: number): boolean => Math.min(width, height) < 16;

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
  if (!usesDeviceEncoder(format, codec)) return tooLarge;
  for (const { value, width, height, bitrate } of candidates) {
    if (!isThin(width, height) && !(await canEncodeAtSize(codec ?? "avc", width, height, bitrate)))
      tooLarge.add(value);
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

/** The codec that this device has an encoder for: the chosen one, else the usual one of the format. */
async function encodableCodec({ format, video }: ExportConfig): Promise<VideoChoice["codec"]> {
  const codec = video?.codec;
  if (!codec || !usesDeviceEncoder(format, codec)) return codec;
  const { getEncodableVideoCodecs } = await import("mediabunny");
  const known: readonly string[] = await getEncodableVideoCodecs([...EXPORT_VIDEO_CODECS]).catch(() => []);
  if (!known.length || known.includes(codec)) return codec;
  const choices = videoCodecChoices(format, EXPORT_VIDEO_CODECS).filter((choice) => known.includes(choice));
  return choices.find((choice) => choice === "avc") ?? choices[0] ?? codec;
}

type VideoChoice = NonNullable<ExportConfig["video"]>;

/** What this device makes of a scene's settings. The scene keeps them: others may have other encoders. */
export interface DeviceSupport extends Pick<VideoChoice, "codec" | "resolution"> {
  /** The sizes that it can't encode. */
  tooLarge: ReadonlySet<number>;
}

async function deviceSupportFor(width: number, height: number, config: ExportConfig): Promise<DeviceSupport> {
  const { format, video = {} } = config;
  const { bitrate = 10_000_000, fps = 30, resolution } = video;
  const codec = await encodableCodec(config);
  const candidates = exportSizeOptions(width, height, resolution).map(({ value }) => {
    const size = fitExportSize(width, height, value)!;
    return { value, ...size, bitrate: scaledExportBitrate(bitrate, size.width, size.height, fps) };
  });
  const tooLarge = await findTooLargeSizes(codec, format, candidates);
  const values = candidates.map((candidate) => candidate.value);
  return { codec, resolution: fallbackExportSize(resolution, values, tooLarge) ?? resolution, tooLarge };
}

/** Whether the device encodes what is chosen: then nothing has to be found out about other codecs and sizes. */
async function encodesAsChosen(
  { format, video }: ExportConfig,
  width: number,
  height: number,
): Promise<boolean> {
  const { bitrate = 10_000_000, codec, fps = 30, resolution } = video!;
  if (!codec || !usesDeviceEncoder(format, codec)) return false;
  const size = fitExportSize(width, height, resolution ?? 1080);
  if (!size || isThin(size.width, size.height)) return false;
  return canEncodeAtSize(
    codec,
    size.width,
    size.height,
    scaledExportBitrate(bitrate, size.width, size.height, fps),
  );
}

/** The settings with which this device exports a scene of that size. */
export async function configForDevice(
  config: ExportConfig,
  width: number,
  height: number,
): Promise<ExportConfig> {
  if (!config.video || config.video.enabled === false) return config;
  if (await encodesAsChosen(config, width, height)) return config;
  const { codec, resolution } = await deviceSupportFor(width, height, config);
  return { ...config, video: { ...config.video, codec, resolution } };
}

/** The same for the panel, followed as the settings change. Belongs to the reactive owner that calls it. */
export function useSupportedExportSizes(
  sceneWidth: Accessor<number>,
  sceneHeight: Accessor<number>,
  config: Accessor<ExportConfig>,
): Accessor<DeviceSupport> {
  const asChosen = (): DeviceSupport => ({ ...config().video, tooLarge: new Set() });
  const [support, setSupport] = createSignal<{ of: ExportConfig; found: DeviceSupport } | null>(null);
  let latestRun = 0;
  onCleanup(() => void latestRun++);
  createEffect(() => {
    const run = ++latestRun;
    const of = config();
    void deviceSupportFor(sceneWidth(), sceneHeight(), of).then((found) => {
      if (run === latestRun) setSupport({ of, found });
    });
  });
  return () => {
    const known = support();
    if (known?.of === config()) return known.found;
    // What was found out before holds until the next answer comes.
    return { ...asChosen(), tooLarge: known?.found.tooLarge ?? new Set() };
  };
}
