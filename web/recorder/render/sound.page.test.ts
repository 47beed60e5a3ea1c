/*
 * Checks that renderSound places sound by the times of its packets, not by counting samples. A
 * silent Opus track with one loud packet is encoded, and its packets are written to a WebM file
 * with a jump in their times. The file is then read back, and the place of the beep is measured
 * from two starting points.
 */
import { openMediaInput } from "@document/sources/container";
import {
  type AudioSample,
  type AudioSampleSource,
  BufferTarget,
  EncodedAudioPacketSource,
  EncodedPacket,
  Output,
  WebMOutputFormat,
} from "mediabunny";
import { expect, test } from "vitest";
import { renderSound } from "./sound";

const RATE = 48_000;
const PACKET_S = 0.06;
const PACKETS = 50;
/**
 * Packets last 60 ms, so the beep begins at 30 * 60 = 1800 ms of the 3000 ms.
 */
const BEEP = 30;

/** Silence with one loud packet. */
async function encodePackets() {
  const chunks: { chunk: EncodedAudioChunk; meta?: EncodedAudioChunkMetadata }[] = [];
  const encoder = new AudioEncoder({
    output: (chunk, meta) => chunks.push({ chunk, ...(meta && { meta }) }),
    error: (error) => expect.unreachable(error.message),
  });
  const opus = { frameDuration: PACKET_S * 1e6 };
  encoder.configure({ codec: "opus", sampleRate: RATE, numberOfChannels: 1, bitrate: 128_000, opus });
  const numberOfFrames = PACKET_S * RATE;
  for (let index = 0; index < PACKETS; index++) {
    const data = new Float32Array(numberOfFrames).map((_, at) => (index === BEEP ? Math.sin(at / 8) : 0));
    const timestamp = index * PACKET_S * 1e6;
    encoder.encode(
      new AudioData({
        format: "f32",
        sampleRate: RATE,
        numberOfFrames,
        numberOfChannels: 1,
        timestamp,
        data,
      }),
    );
  }
  // The last chunks come out only with the flush, so the list is complete only after it.
  await encoder.flush();
  encoder.close();
  return chunks;
}

test.for([-40, 0, 40])("sound stays in time when a pause has moved what follows by %i ms", async (moved) => {
  const target = new BufferTarget();
  const film = new Output({ format: new WebMOutputFormat(), target });
  const source = new EncodedAudioPacketSource("opus");
  film.addAudioTrack(source);
  await film.start();
  for (const [index, { chunk, meta }] of (await encodePackets()).entries()) {
    const packet = EncodedPacket.fromEncodedChunk(chunk);
    // From the tenth packet on, at 600 ms, all times move. With -40 it starts at 560 ms, while the
    // one before it lasts until 600; with 40 a gap opens.
    const timestamp = index * PACKET_S + (index < 10 ? 0 : moved / 1000);
    await source.add(packet.clone({ timestamp }), meta);
  }
  await film.finalize();
  const input = await openMediaInput(new Blob([target.buffer!]));
  const track = (await input.getPrimaryAudioTrack())!;

  const beepIn = async (fromMs: number) => {
    let beep = 0;
    // Takes the encoder's place. It copies the samples at once, because renderSound closes each
    // piece after add.
    const listener = {
      async add(piece: AudioSample) {
        const samples = new Float32Array(piece.numberOfFrames);
        piece.copyTo(samples, { planeIndex: 0, format: "f32-planar" });
        const loud = samples.findIndex((sample) => Math.abs(sample) > 0.3);
        // Only the first loud sample counts. Its film time plus the start of the stretch gives its
        // time in the recording, as the rate is 1.
        if (loud >= 0) beep ||= fromMs + (piece.timestamp + loud / RATE) * 1000;
      },
    } as unknown as AudioSampleSource;
    const stretch = {
      sourceStartMs: fromMs,
      sourceEndMs: 2800,
      outputStartMs: 0,
      outputEndMs: 2800 - fromMs,
      rate: 1,
    };
    await renderSound(track, listener, { audio: { volume: 1, muted: false } }, [stretch], () => {});
    return beep;
  };
  // The second start lies after the jump and before the beep, so it has to find the beep at the
  // same time. Unmoved, 1800 - 25 = 1775 ms is expected.
  const [whole, late] = [await beepIn(0), await beepIn(700)];
  // The engine writes sound 25 ms late.
  expect(Math.abs(whole - (BEEP * PACKET_S * 1000 + moved - 25))).toBeLessThan(10);
  expect(Math.abs(late - whole)).toBeLessThan(6);
  input.dispose();
});
