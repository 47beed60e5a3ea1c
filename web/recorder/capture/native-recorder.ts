import { pause } from "@ground/basics";
import type { EncodedPacket } from "mediabunny";
import { SOUND_LATE_S } from "../takes";
import type { NativeScreenCapture } from "./native-capture";
import { AUDIO_BITS, type PreparedRecorder, UNCOVERED_MS } from "./prepared-recorder";

/** Until the desktop process knows of a window that has vanished, and has ended its film. */
const VANISHED_S = 0.2;
/** A piece ends where a picture stands for itself, which is so twice a second. */
const SHORTEST_PIECE_S = 0.4;
const SHORTEST_STEP_S = 0.001;
/** After so long without sound the film goes on in silence: a picture waits for the sound beside it. */
const SILENT_AFTER_S = 3;
const SOUND_STEP_S = 0.02;
const LATEST_SOUND_S = 0.1;
const SOUND_RATE = 48_000;
/** Pieces of sound, each of 10 ms, while the page is busy. */
const MOST_WAITING = 1000;
const FIRST_SAMPLES = 312;

/** What Opus writes for 20 ms in which nothing is heard. */
const silence = (channels: number) => Uint8Array.of(channels > 1 ? 0xfc : 0xf8, 0xff, 0xfe);

/** What a decoder has to know of Opus before the first packet. */
function opusConfig(numberOfChannels: number): AudioDecoderConfig {
  const description = new Uint8Array(19);
  const view = new DataView(description.buffer);
  description.set(new TextEncoder().encode("OpusHead"));
  view.setUint8(8, 1);
  view.setUint8(9, numberOfChannels);
  view.setUint16(10, FIRST_SAMPLES, true);
  view.setUint32(12, SOUND_RATE, true);
  return { codec: "opus", sampleRate: SOUND_RATE, numberOfChannels, description };
}

/** The same sound with so many channels; the last one is repeated. */
function withChannels(sound: AudioData, channels: number): AudioData {
  const { numberOfFrames, numberOfChannels, sampleRate, timestamp } = sound;
  if (numberOfChannels === channels) return sound;
  const data = new Float32Array(channels * numberOfFrames);
  for (let channel = 0; channel < channels; channel++) {
    const planeIndex = Math.min(channel, numberOfChannels - 1);
    sound.copyTo(data.subarray(channel * numberOfFrames), { planeIndex, format: "f32-planar" });
  }
  sound.close();
  return new AudioData({
    format: "f32-planar",
    numberOfFrames,
    numberOfChannels: channels,
    sampleRate,
    timestamp,
    data,
  });
}

/** Tells of a track's sound in packets, with the times at which it was heard in seconds since the epoch. */
function encodeSound(
  track: MediaStreamTrack,
  channels: number,
  told: (chunk: EncodedAudioChunk, atS: number) => void,
): { end(): Promise<void> } {
  const { MediaStreamTrackProcessor: Processor } = globalThis as unknown as {
    MediaStreamTrackProcessor: new (from: {
      track: MediaStreamTrack;
      maxBufferSize: number;
    }) => { readable: ReadableStream<AudioData> };
  };
  const reader = new Processor({ track, maxBufferSize: MOST_WAITING }).readable.getReader();
  const epochUs = 1000 * (Date.now() - performance.now());
  /** The encoder counts samples on from the first one; a microphone's clock may run apart, or stand still. */
  let countedUs = 0;
  let apartUs = 0;
  const encoder = new AudioEncoder({
    output: (chunk) => told(chunk, (epochUs + chunk.timestamp + apartUs) / 1e6),
    error: (error) => console.warn("[recorder] The sound could not be encoded.", error),
  });
  const read = async () => {
    for (;;) {
      const { value } = await reader.read();
      if (!value) return;
      const sound = withChannels(value, channels);
      const { sampleRate, numberOfFrames, timestamp } = sound;
      if (encoder.state === "unconfigured") {
        encoder.configure({ codec: "opus", numberOfChannels: channels, sampleRate, bitrate: AUDIO_BITS });
        countedUs = timestamp;
      }
      apartUs = timestamp - countedUs;
      countedUs += (1e6 * numberOfFrames) / sampleRate;
      if (encoder.state === "configured") encoder.encode(sound);
      sound.close();
    }
  };
  const reading = read().catch(() => {});
  return {
    async end() {
      await reader.cancel().catch(() => {});
      await reading;
      if (encoder.state === "configured") await encoder.flush().catch(() => {});
      if (encoder.state !== "closed") encoder.close();
    },
  };
}

/** Keeps the pictures that the desktop process has encoded, with the page's sound beside them. */
export async function prepareNativeRecorder(
  capture: NativeScreenCapture,
  soundTrack: MediaStreamTrack | null,
): Promise<PreparedRecorder> {
  const {
    EncodedAudioPacketSource,
    EncodedPacket,
    EncodedVideoPacketSource,
    MkvOutputFormat,
    Output,
    StreamTarget,
  } = await import("mediabunny");
  const early: Blob[] = [];
  let tell = (piece: Blob) => {
    early.push(piece);
  };
  let endsPiece = false;
  let parts: Uint8Array<ArrayBuffer>[] = [];
  const output = new Output({
    format: new MkvOutputFormat({
      appendOnly: true,
      minimumClusterDuration: SHORTEST_PIECE_S,
      onCluster() {
        endsPiece = true;
      },
    }),
    target: new StreamTarget(
      new WritableStream({
        write({ data }) {
          parts.push(data.slice());
          if (!endsPiece) return;
          tell(new Blob(parts));
          parts = [];
          endsPiece = false;
        },
      }),
    ),
  });
  const pictures = new EncodedVideoPacketSource("avc");
  output.addVideoTrack(pictures);
  const channels = soundTrack?.getSettings().channelCount === 2 ? 2 : 1;
  const sounds = soundTrack && new EncodedAudioPacketSource("opus");
  if (sounds) output.addAudioTrack(sounds);
  await output.start();

  let failure: string | null = null;
  let writes = Promise.resolve();
  const write = (work: () => Promise<void>) => {
    writes = writes.then(work).catch((error: Error) => {
      failure ??= error.message;
      halt();
    });
  };

  /** In seconds since the epoch, as all that follows. */
  let startS: number | null = null;
  const pauses: { startS: number; endS: number }[] = [];
  /** Null for what is not in the film. */
  const filmTime = (atS: number): number | null => {
    if (startS === null || atS < startS) return null;
    let skippedS = 0;
    for (const pause of pauses) {
      if (atS >= pause.endS) skippedS += pause.endS - pause.startS;
      else if (atS >= pause.startS) return null;
    }
    return atS - startS - skippedS;
  };

  let lastPictureS = -1;
  let lastSoundS = 0;
  const addSound = (data: Uint8Array, atS: number) => {
    const config = lastSoundS ? undefined : { decoderConfig: opusConfig(channels) };
    lastSoundS = Math.max(lastSoundS + SHORTEST_STEP_S, atS);
    const packet = new EncodedPacket(data, "key", lastSoundS, SOUND_STEP_S);
    write(() => sounds!.add(packet, config));
  };
  const addPicture = (packet: EncodedPacket) => {
    const atS = filmTime(packet.timestamp);
    if (atS === null) return;
    const config = lastPictureS < 0 ? { decoderConfig: capture.decoderConfig } : undefined;
    lastPictureS = Math.max(lastPictureS + SHORTEST_STEP_S, atS);
    const placed = packet.clone({ timestamp: lastPictureS });
    write(() => pictures.add(placed, config));
    if (sounds && lastPictureS - lastSoundS > SILENT_AFTER_S) addSound(silence(channels), lastPictureS);
  };

  /** Before the film begins, those that it could begin with; then those that may still have to go. */
  let waiting: EncodedPacket[] = [];
  const addWaiting = (untilS = Number.POSITIVE_INFINITY) => {
    while (waiting.length && waiting[0]!.timestamp <= untilS) addPicture(waiting.shift()!);
  };
  const listener = {
    picture(packet: EncodedPacket) {
      if (startS === null && packet.type === "key") waiting = [];
      waiting.push(packet);
      if (startS !== null) addWaiting(packet.timestamp - VANISHED_S);
    },
    broken() {
      waiting = [];
    },
    ended() {
      failure ??= "The screen can no longer be filmed.";
      halt();
    },
  };
  let stopFilm: (() => void) | null = capture.film(listener);
  const sound =
    soundTrack &&
    encodeSound(soundTrack, channels, (chunk, heardAtS) => {
      const atS = filmTime(heardAtS);
      // What comes so late is heard no more: the film has gone on without it.
      if (atS === null || atS < lastSoundS - LATEST_SOUND_S) return;
      const data = new Uint8Array(chunk.byteLength);
      chunk.copyTo(data);
      addSound(data, atS + SOUND_LATE_S);
    });

  let isHalted = false;
  let finish = (_: string | null) => {};
  const ended = new Promise<string | null>((done) => {
    finish = done;
  });
  const endFilm = () => {
    stopFilm?.();
    stopFilm = null;
    addWaiting();
  };
  async function end() {
    endFilm();
    await sound?.end();
    await writes;
    await output.finalize().catch(() => {});
    finish(failure);
  }
  function halt() {
    if (isHalted) return;
    isHalted = true;
    void end();
  }
  return {
    ended,
    onPiece(told) {
      tell = told;
      for (const piece of early.splice(0)) told(piece);
    },
    async begin(clear) {
      await clear?.();
      await pause(UNCOVERED_MS);
      if (isHalted) throw new Error("The recording could not start.");
      const nowS = Date.now() / 1000;
      startS = waiting[0]?.timestamp ?? nowS;
      return 1000 * (nowS - startS);
    },
    pause() {
      if (isHalted || startS === null || !stopFilm) return false;
      endFilm();
      pauses.push({ startS: Date.now() / 1000, endS: Number.POSITIVE_INFINITY });
      return true;
    },
    resume() {
      if (isHalted || stopFilm) return false;
      pauses.at(-1)!.endS = Date.now() / 1000;
      stopFilm = capture.film(listener);
      return true;
    },
    halt,
  };
}
