/*
 * Builds a 16-bit WAV file from blocks of sound and hands it to a write function in pieces. The
 * header goes first and already states the full length, so a running count of missing bytes makes
 * the data match it: surplus sound is cut off and a shortfall is filled with silence. Each add has
 * to settle before the next call, since a flush empties the shared list after an await; finish
 * comes last.
 */
import type { SoundBlock } from "@canvas/offline";

const PIECE_BYTES = 4_194_304;
const SAMPLE_BYTES = 2;
/** Sound that ends with the last picture would take that picture along. */
const TAIL_SECONDS = 0.1;

interface SoundFormat {
  sampleRate: number;
  numberOfChannels: number;
}

function wavHeader(dataBytes: number, channels: number, sampleRate: number): Uint8Array {
  const header = new DataView(new ArrayBuffer(44));
  const text = (at: number, letters: string) =>
    [...letters].forEach((letter, i) => void header.setUint8(at + i, letter.charCodeAt(0)));
  text(0, "RIFF");
  // This size leaves out the first 8 bytes of the file: 44 bytes of header less 8 make 36, plus
  // the samples.
  header.setUint32(4, 36 + dataBytes, true);
  text(8, "WAVEfmt ");
  header.setUint32(16, 16, true);
  header.setUint16(20, 1, true);
  header.setUint16(22, channels, true);
  header.setUint32(24, sampleRate, true);
  header.setUint32(28, sampleRate * channels * SAMPLE_BYTES, true);
  header.setUint16(32, channels * SAMPLE_BYTES, true);
  header.setUint16(34, 8 * SAMPLE_BYTES, true);
  text(36, "data");
  header.setUint32(40, dataBytes, true);
  return new Uint8Array(header.buffer);
}

/** The samples of all channels in turn, as 16-bit numbers. */
function interleave({ samples, frames }: SoundBlock, channels: number): Int16Array<ArrayBuffer> {
  const mixed = new Int16Array(frames * channels);
  for (let channel = 0; channel < channels; channel++) {
    for (let i = 0; i < frames; i++) {
      // Clamped first, because an Int16Array wraps numbers that don't fit, which would turn a loud
      // peak into its opposite. The source holds one channel after another, hence channel * frames
      // + i.
      const value = Math.min(1, Math.max(-1, samples[channel * frames + i]!));
      mixed[i * channels + channel] = value * (value < 0 ? 32_768 : 32_767);
    }
  }
  return mixed;
}

/** Writes the sound of a film in pieces as it is made: a file that lasts a little longer than the pictures. */
export function createSoundFile(
  seconds: number,
  { sampleRate, numberOfChannels: channels }: SoundFormat,
  write: (data: Uint8Array) => Promise<unknown>,
) {
  // Rounded up to whole frames before channels and bytes are counted. For 2 seconds of stereo at
  // 48,000 that is 100,800 frames, or 403,200 bytes.
  let missing = Math.ceil((seconds + TAIL_SECONDS) * sampleRate) * channels * SAMPLE_BYTES;
  let waiting: Uint8Array<ArrayBuffer>[] = [
    wavHeader(missing, channels, sampleRate) as Uint8Array<ArrayBuffer>,
  ];
  let size = 0;

  async function flush(): Promise<void> {
    const piece = new Uint8Array(await new Blob(waiting).arrayBuffer());
    [waiting, size] = [[], 0];
    if (piece.length) await write(piece);
  }

  return {
    async add(block: SoundBlock): Promise<void> {
      // Once nothing is missing, this is empty and further sound is dropped.
      const bytes = new Uint8Array(interleave(block, channels).buffer).subarray(0, missing);
      missing -= bytes.length;
      waiting.push(bytes);
      size += bytes.length;
      if (size >= PIECE_BYTES) await flush();
    },
    async finish(): Promise<void> {
      waiting.push(new Uint8Array(missing));
      await flush();
    },
  };
}
