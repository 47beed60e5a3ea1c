/*
 * Turns a missing video encoder into an error that the person can act on. The film's own size is
 * tried first; only when that fails does a second try, at a common size, tell a codec that this
 * device lacks from a size that it can't take.
 */
import type { ExportVideoCodec } from "@export/formats";
import { canEncodeAtSize, isThin } from "@export/settings";
import { formatDimensions } from "@ground/basics";

const ENCODER_REFERENCE_SIZE = { width: 1280, height: 720, bitrate: 8_000_000 };

/** Fails with what the person can do about it when this device has no encoder for the film. */
export async function assertEncoderSupports(
  codec: ExportVideoCodec,
  width: number,
  height: number,
  bitrate: number,
): Promise<void> {
  if (await canEncodeAtSize(codec, width, height, bitrate)) return;
  throw await encoderSupportError(codec, width, height);
}

async function encoderSupportError(codec: ExportVideoCodec, width: number, height: number): Promise<Error> {
  const name = codec.toUpperCase();
  const reference = ENCODER_REFERENCE_SIZE;
  // If a film of 4 × 360 fails but 1280 × 720 works, the codec is there and the size is to blame.
  if (!(await canEncodeAtSize(codec, reference.width, reference.height, reference.bitrate)))
    return new Error(
      `This device can’t export ${name} video. Choose another Codec under Advanced, or another Format, and export again.`,
    );
  const [fault, remedy] = isThin(width, height) ? ["small", "larger"] : ["large", "smaller"];
  return new Error(
    `${formatDimensions(width, height)} is too ${fault} for ${name} on this device. Choose a ${remedy} Size, or another Codec under Advanced, and export again.`,
  );
}
