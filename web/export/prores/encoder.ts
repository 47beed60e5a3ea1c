import { MAIN_CHANNELS as C } from "@contracts/channels";
import type { EditorWorld } from "@document/world/core";
import {
  asError,
  type ExportJob,
  type ExportResult,
  exportSceneVideo,
  type FrameSink,
  type SceneExportOptions,
  takeSceneFilm,
} from "@export/offline";
import { NativeFileTarget } from "@export/targets";
import { mainBridgeClient } from "@ground/desktop";
import { createSoundFile } from "./sound-file";

type FilmInfo = Parameters<FrameSink["start"]>[0];

/**
 * Exports a scene as a ProRes film, which an encoder outside the page writes. It needs the whole sound before the
 * first picture, so the scene is played twice: first for its sound alone, then for its pictures.
 */
export async function createProResEncoder(
  world: EditorWorld,
  options: SceneExportOptions,
): Promise<ExportJob> {
  const { target } = options;
  const audio = {
    sampleRate: 48_000,
    numberOfChannels: 2,
    bitrate: 128_000,
    enabled: true,
    ...options.audio,
  };
  const film = takeSceneFilm(world, options.scene);
  let canceled = false;
  let running: ExportJob | null = null;
  let id: string | null = null;
  const send = (channel: typeof C.PRORES_AUDIO_CHUNK | typeof C.PRORES_FRAME, data: Uint8Array) =>
    mainBridgeClient.call(channel, { id: id!, data });

  async function begin({ width, height, frameRate: fps, alpha }: FilmInfo): Promise<void> {
    if (id !== null) return;
    const file = target as NativeFileTarget;
    const film = { path: file.path, width, height, fps, alpha };
    const request = { ...film, audio: audio.enabled, audioBitrate: audio.bitrate };
    // From here on the encoder's file holds the leave to write there.
    file.opened = true;
    id = (await mainBridgeClient.call(C.PRORES_START, request)).id;
  }

  async function abort(): Promise<void> {
    if (id === null) return;
    await mainBridgeClient.call(C.PRORES_ABORT, { id }).catch(() => {});
    id = null;
  }

  async function pass(sink: FrameSink, changes: Partial<SceneExportOptions>): Promise<ExportResult> {
    if (canceled) return { type: "canceled" };
    running = await exportSceneVideo(world, {
      ...{ ...options, film, target: null, velkFrameSink: sink },
      ...changes,
    });
    if (canceled) running.cancel();
    return running.render();
  }

  const soundSink = (): FrameSink => {
    let file: ReturnType<typeof createSoundFile>;
    return {
      async start(film) {
        await begin(film);
        const seconds = film.totalFrames / film.frameRate;
        file = createSoundFile(seconds, audio, (data) => send(C.PRORES_AUDIO_CHUNK, data));
      },
      add() {},
      addSound: (block) => file.add(block),
      finish: () => file.finish(),
      cancel() {},
    };
  };

  const pictureSink = (): FrameSink => {
    /** The next picture is drawn while one is on its way and the encoder takes the one before. */
    let last: Promise<unknown> = Promise.resolve();
    let beforeLast = last;
    return {
      start: begin,
      async add(context, index) {
        const { width, height } = context.canvas;
        const { data } = context.getImageData(0, 0, width, height);
        // The first one starts the encoder, and the second waits for that.
        await (index === 1 ? last : beforeLast);
        beforeLast = last;
        last = send(C.PRORES_FRAME, new Uint8Array(data.buffer));
        last.catch(() => {}); // Who sends one of the next pictures, or finishes, hears of it.
      },
      async finish() {
        await Promise.all([beforeLast, last]);
        console.log("Finalizing ProRes file");
        const written = await mainBridgeClient.call(C.PRORES_FINISH, { id: id! });
        (target as NativeFileTarget).size = written?.size;
        console.log("ProRes export complete");
      },
      cancel() {},
    };
  };

  async function render(): Promise<ExportResult> {
    try {
      if (!(target instanceof NativeFileTarget))
        throw new Error("ProRes export requires a desktop save path");
      let result: ExportResult = { type: "success", data: undefined };
      if (audio.enabled) result = await pass(soundSink(), { format: "ogg", audio, onProgress: undefined });
      if (result.type === "success") result = await pass(pictureSink(), { format: "mov" });
      if (result.type === "success") return { type: "success", data: undefined };
      await abort();
      return canceled ? { type: "canceled" } : result;
    } catch (error) {
      await abort();
      return canceled ? { type: "canceled" } : { type: "error", error: asError(error) };
    }
  }

  return {
    render,
    cancel() {
      canceled = true;
      running?.cancel();
      // The encoder may have all pictures already, and would go on for some seconds.
      void abort();
    },
  };
}
