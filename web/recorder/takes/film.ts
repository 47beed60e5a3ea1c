import { openMediaInput } from "@document/sources/container";

const PACKETS_FOR_RATE = 120;
/**
 * So much later than its picture a microphone's sound stands in a recording. The engine gives each 60 ms of sound the
 * time of the last 10. Pictures make up for some of it: they are taken 10 ms late, and wait for the film's next frame.
 */
export const SOUND_LATE_S = 0.025;

export interface RecordingFacts {
  durationMs: number;
  width: number;
  height: number;
  hasAudio: boolean;
  /** Null when it can't be told. */
  frameRate: number | null;
}

export async function probeRecording(file: Blob): Promise<RecordingFacts> {
  const input = await openMediaInput(file);
  try {
    const picture = await input.getPrimaryVideoTrack();
    if (!picture) throw new Error("The recording has no video.");
    const [seconds, sound, rate, width, height] = await Promise.all([
      input.computeDuration(),
      input.getPrimaryAudioTrack(),
      picture.computePacketStats(PACKETS_FOR_RATE).then(
        ({ averagePacketRate }) => averagePacketRate,
        () => 0,
      ),
      picture.getDisplayWidth(),
      picture.getDisplayHeight(),
    ]);
    return {
      durationMs: Math.max(0, Math.round(seconds * 1000)),
      width,
      height,
      hasAudio: sound !== null,
      frameRate: Number.isFinite(rate) && rate > 0 ? rate : null,
    };
  } finally {
    input.dispose();
  }
}

const CLUSTER = [0x1f, 0x43, 0xb6, 0x75];
const FIRST_REACH = 2 ** 20;

/** Matroska's numbers begin with as many zero bits as they have further bytes. */
function readSize(bytes: Uint8Array, at: number): { size: number; end: number } {
  const length = Math.clz32(bytes[at]!) - 23;
  let size = bytes[at]! & (0xff >> length);
  for (let next = at + 1; next < at + length; next++) size = size * 256 + bytes[next]!;
  return { size, end: at + length };
}

function lastCluster(bytes: Uint8Array): number {
  let at = bytes.length - CLUSTER.length;
  while (at >= 0 && !CLUSTER.every((byte, offset) => bytes[at + offset] === byte)) at--;
  return at;
}

/**
 * The film up to its last whole block. The engine hands pieces over between two writes of its own, so that a recording
 * without its end breaks off within one.
 */
export async function wholeFilm(film: Blob): Promise<Blob> {
  for (let reach = FIRST_REACH; ; reach *= 4) {
    const from = Math.max(0, film.size - reach);
    const bytes = new Uint8Array(await film.slice(from).arrayBuffer());
    const cluster = lastCluster(bytes);
    if (cluster < 0 && from > 0) continue;
    if (cluster < 0) return film.slice(0, 0, film.type);
    let whole = cluster;
    let at = readSize(bytes, cluster + CLUSTER.length).end;
    while (at <= bytes.length) {
      whole = at;
      if (at + 1 >= bytes.length) break;
      // All that a cluster holds has a name of one byte.
      const { size, end } = readSize(bytes, at + 1);
      at = end + size;
    }
    return film.slice(0, from + whole, film.type);
  }
}
