/*
 * Finds encoder settings that the browser really supports, by asking and, for AVC, by trying. For
 * AVC, a browser that accepts the preferred setup must also encode a few test frames before that
 * setup, or its one-layer variant, is chosen; otherwise a fixed list is tried in order. Sizes that
 * passed the test are remembered for the life of the page. AAC is handled apart: a substitute
 * encoder is registered once if the browser has none.
 */
import { canEncodeAudio, canEncodeVideo, Quality, type VideoCodec } from "mediabunny";
import { ONE_LAYER, useWarmEncoder } from "./warm-encoder";

export interface EncoderSetup {
  latencyMode: "quality" | "realtime";
  hardwareAcceleration: "no-preference" | "prefer-hardware";
  bitrateMode: "constant" | "variable";
  scalabilityMode?: string;
}
const setup = (
  latencyMode: EncoderSetup["latencyMode"],
  hardwareAcceleration: EncoderSetup["hardwareAcceleration"],
  bitrateMode: EncoderSetup["bitrateMode"],
): EncoderSetup => ({ latencyMode, hardwareAcceleration, bitrateMode });

const BEST = setup("quality", "no-preference", "variable");
/**
 * Differs from BEST only by its scalability mode, and that field is how isOwnEncoder tells it from
 * the other setups here.
 */
const OWN: EncoderSetup = { ...BEST, scalabilityMode: ONE_LAYER };
/** Whether the browser's own AVC encoder was chosen. It runs on the processor. */
export function isOwnEncoder({ scalabilityMode }: EncoderSetup): boolean {
  return scalabilityMode === ONE_LAYER;
}
/** In this order; a page's hardware encoder is preferred to software that keeps a constant bitrate. */
const LADDER: EncoderSetup[] = [
  setup("realtime", "prefer-hardware", "constant"),
  setup("realtime", "prefer-hardware", "variable"),
  setup("quality", "prefer-hardware", "constant"),
  setup("quality", "prefer-hardware", "variable"),
  setup("quality", "no-preference", "constant"),
  setup("realtime", "no-preference", "variable"),
];

export async function chooseEncoderSetup(
  codec: VideoCodec,
  width: number,
  height: number,
  bitrate: number,
  fps: number,
): Promise<EncoderSetup> {
  // The bitrate mode goes into Quality, the other fields straight into the query; a query that
  // rejects counts as a no.
  const accepts = ({ bitrateMode, ...rest }: EncoderSetup) => {
    const quality = new Quality({ bitrate, bitrateMode });
    return canEncodeVideo(codec, { width, height, quality, ...rest }).catch(() => false);
  };
  if (codec === "avc" && (await accepts(BEST)) && (await verifyAvcEncoder(width, height, bitrate, fps))) {
    const hasOther = await accepts({ ...BEST, hardwareAcceleration: "prefer-hardware" });
    // BEST stays if hardware would be accepted too, or if the one-layer variant is refused. Only
    // otherwise is the warm encoder turned on.
    if (hasOther || !(await accepts(OWN))) return BEST;
    useWarmEncoder();
    return OWN;
  }
  for (const candidate of LADDER) if (await accepts(candidate)) return candidate;
  // Reached when nothing was accepted, so a returned setup is no proof of support.
  return BEST;
}

const LARGE_AVC_CODECS = ["avc1.640040", "avc1.64003D", "avc1.64003C"];
const AVC_CODEC_CANDIDATES = ["avc1.640034", "avc1.640033", "avc1.64002A"];

const SMOKE_TEST_FRAMES = 10;
const SMOKE_TEST_MS = 2500;
/** Sizes whose encoder has proved itself in this page. */
const verified = new Set<string>();

/** Some encoders accept a configuration and then never give a frame: only a try tells. */
export async function verifyAvcEncoder(
  width: number,
  height: number,
  bitrate: number,
  fps: number,
): Promise<boolean> {
  if (typeof VideoEncoder === "undefined" || typeof OffscreenCanvas === "undefined") return false;
  // Bitrate and frame rate are not part of the key: a size that passed once isn't tried again with
  // others. Failures aren't kept, so they are tried anew.
  const key = `${width}×${height}`;
  if (verified.has(key)) return true;
  const shape = { width, height, bitrate, framerate: fps, latencyMode: "quality" as const };
  const candidates =
    Math.max(width, height) >= 3840 ? [...LARGE_AVC_CODECS, ...AVC_CODEC_CANDIDATES] : AVC_CODEC_CANDIDATES;
  let config: VideoEncoderConfig | null = null;
  for (const codec of candidates) {
    const support = await VideoEncoder.isConfigSupported({ codec, ...shape }).catch(() => null);
    if (!support?.supported) continue;
    config = { codec, ...shape };
    break;
  }
  if (!config) return false;

  let chunks = 0;
  let failed = false;
  const encoder = new VideoEncoder({
    output: () => void chunks++,
    error: () => {
      failed = true;
    },
  });
  let timer: ReturnType<typeof setTimeout> | undefined;
  try {
    encoder.configure(config);
    const canvas = new OffscreenCanvas(width, height);
    const context = canvas.getContext("2d")!;
    for (let index = 0; index < SMOKE_TEST_FRAMES; index++) {
      // Each frame gets another colour: the first has hue 0 at 30% lightness, the tenth hue 324 at
      // 66%.
      context.fillStyle = `hsl(${36 * index},40%,${30 + 4 * index}%)`;
      context.fillRect(0, 0, width, height);
      const frame = new VideoFrame(canvas, { timestamp: 16_667 * index, duration: 16_667 });
      encoder.encode(frame, { keyFrame: index === 0 });
      frame.close();
    }
    const patience = new Promise((fulfil) => {
      timer = setTimeout(fulfil, SMOKE_TEST_MS);
    });
    // A flush that never settles would hang the export choice; after 2.5 seconds the chunks that
    // came so far decide.
    await Promise.race([encoder.flush(), patience]);
  } catch {
    failed = true;
  } finally {
    clearTimeout(timer);
    // An encoder that reported an error is already closed, and closing it again would throw.
    if (encoder.state !== "closed") encoder.close();
  }
  if (failed || chunks < SMOKE_TEST_FRAMES) return false;
  verified.add(key);
  return true;
}

let aacEncoder: Promise<void> | undefined;

/** Browsers without an AAC encoder of their own get one. Needed before anything asks for AAC. */
export function ensureAacEncoder(): Promise<void> {
  // Callers share one promise, so the encoder is registered once even when several ask at the same
  // time.
  aacEncoder ??= (async () => {
    if (await canEncodeAudio("aac")) return;
    const { registerAacEncoder } = await import("@mediabunny/aac-encoder");
    registerAacEncoder();
  })();
  return aacEncoder;
}
