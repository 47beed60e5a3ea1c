import type { EncodedPacket } from "mediabunny";

/** Set in a unit's first byte when other frames are made from it. */
const IS_REFERENCE = 0x60;

/**
 * Whether a frame of an H.264 film can be left out by whoever doesn't show it, as no other is made from it. Half of
 * most films' frames are such.
 */
export function isDisposable(packet: EncodedPacket, { codec, description }: VideoDecoderConfig): boolean {
  if (!codec.startsWith("avc1") || !description || packet.type === "key") return false;
  const header = ArrayBuffer.isView(description)
    ? new Uint8Array(description.buffer, description.byteOffset, description.byteLength)
    : new Uint8Array(description as ArrayBuffer);
  const { data } = packet;
  const lengthBytes = (header[4]! & 3) + 1;
  let slices = 0;
  for (let at = 0; at + lengthBytes < data.length; ) {
    let length = 0;
    for (let i = 0; i < lengthBytes; i++) length = length * 256 + data[at++]!;
    const unit = data[at]!;
    const kind = unit & 0x1f;
    if (kind >= 1 && kind <= 5) {
      if (unit & IS_REFERENCE) return false;
      slices += 1;
    }
    at += length;
  }
  return slices > 0;
}
