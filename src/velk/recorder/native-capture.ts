import { type ChildProcess, spawn } from "node:child_process";
import type { ServerResponse } from "node:http";
import type { Ground, PageView, Rect } from "../../ground";

const NATIVE_CAPTURE_MAX_WIDTH = 3840;
const NATIVE_CAPTURE_MAX_HEIGHT = 2160;
const NATIVE_CAPTURE_FPS = 60;
/** The encoder can't make larger pictures so fast. */
const OFTEN_UP_TO_PIXELS = 2560 * 1600;
const SELDOM_FPS = 30;
const ONE_THREAD_PIXELS = 1920 * 1200;
/** From one picture that stands for itself to the next: a film begins with one, and is kept up to the last. */
const KEY_EVERY_S = 0.5;
/** A window that is being moved has no place yet. */
const REST_MS = 100;
const LOOK_EVERY_MS = 20;

type Size = Pick<Rect, "width" | "height">;

const even = (side: number) => Math.max(2, 2 * Math.floor(side / 2));

/** The size of a part of the desktop in its film: all pixels, as far as they go into it. */
export function nativeCaptureSize({ width, height }: Size, scale: number): Size {
  const by = Number.isFinite(scale) && scale > 0 ? scale : 1;
  const [wide, high] = [width * by, height * by];
  const fit = Math.min(1, NATIVE_CAPTURE_MAX_WIDTH / wide, NATIVE_CAPTURE_MAX_HEIGHT / high);
  return { width: even(wide * fit), height: even(high * fit) };
}

/** Where a part of the desktop stands in a film of this size: whole, in the middle, and never enlarged. */
export function placeInFilm(part: Size, film: Size): Rect {
  const fit = Math.min(1, film.width / part.width, film.height / part.height);
  const [width, height] = [even(part.width * fit), even(part.height * fit)];
  const middle = (room: number) => 2 * Math.floor(room / 4);
  return { x: middle(film.width - width), y: middle(film.height - height), width, height };
}

/** Films a part of the desktop, in pixels, into pictures of the given size. */
export type CaptureAddon = (part: Rect, film: Size, frameRate: number) => ChildProcess;

/**
 * The engine's pictures of the desktop always show the pointer; `ffmpeg` takes them without it. Null without that
 * program.
 */
export function captureAddon(program: string | undefined): CaptureAddon | null {
  const display = process.env.DISPLAY;
  if (!program || !display) return null;
  return (part, film, frameRate) => {
    const shown = placeInFilm(part, film);
    const filters = [
      `scale=${shown.width}:${shown.height}:out_color_matrix=bt709:out_range=tv`,
      `pad=${film.width}:${film.height}:${shown.x}:${shown.y}`,
      "setparams=colorspace=bt709:color_primaries=bt709:color_trc=bt709:range=tv",
    ];
    const options = [
      ...["-nostdin", "-v", "error", "-probesize", "32", "-analyzeduration", "0"],
      // One picture is taken while the one before is encoded.
      ...["-thread_queue_size", "2", "-f", "x11grab", "-draw_mouse", "0", "-framerate", String(frameRate)],
      // Each picture keeps the time at which it was taken, so that sound can be put beside it.
      ...["-video_size", `${part.width}x${part.height}`, "-use_wallclock_as_timestamps", "1"],
      ...["-i", `${display}+${part.x},${part.y}`, "-copyts", "-enc_time_base", "1:1000"],
      ...["-vf", filters.join(","), "-pix_fmt", "yuv420p"],
      ...["-c:v", "libx264", "-preset", "ultrafast", "-tune", "zerolatency", "-crf", "16"],
      // More of them wait for each other on a busy machine.
      ...["-threads", part.width * part.height > ONE_THREAD_PIXELS ? "4" : "1"],
      ...["-force_key_frames", `expr:if(isnan(prev_forced_t),1,gte(t,prev_forced_t+${KEY_EVERY_S}))`],
      // Each picture goes on its way at once.
      ...["-f", "matroska", "-live", "1", "-cluster_time_limit", "1", "-flush_packets", "1", "pipe:1"],
    ];
    return spawn(program, options, { stdio: ["ignore", "pipe", "ignore"] });
  };
}

export interface NativeCapture extends Size {
  owner: PageView;
  token: string;
  frameRate: number;
  /** Each request begins a film, which ends when its part of the desktop moves. */
  address: string;
  /** What is filmed from now on; null while there is nothing to film. */
  move(part: Rect | null): void;
  stop(): void;
}

/** Films a part of the desktop, in pixels, for a page. */
export function startNativeCapture(
  addon: CaptureAddon,
  disk: Pick<Ground["disk"], "publishStream">,
  { owner, token, part }: { owner: PageView; token: string; part: Rect },
): NativeCapture {
  const size = nativeCaptureSize(part, 1);
  const frameRate = part.width * part.height > OFTEN_UP_TO_PIXELS ? SELDOM_FPS : NATIVE_CAPTURE_FPS;
  let place: Rect | null = part;
  let movedAt = 0;
  let stopped = false;
  const running = new Set<ChildProcess>();
  const send = async (to: ServerResponse) => {
    while (!place || Date.now() - movedAt < REST_MS) {
      if (stopped) to.end();
      if (to.writableEnded || to.destroyed) return;
      await new Promise((later) => setTimeout(later, LOOK_EVERY_MS));
    }
    const film = addon(place, size, frameRate);
    running.add(film);
    film.on("error", () => to.destroy());
    film.on("exit", () => running.delete(film));
    film.stdout!.pipe(to);
    to.on("close", () => film.kill("SIGKILL"));
  };
  const { address, withdraw } = disk.publishStream((to) => void send(to));
  const halt = () => {
    for (const film of running) film.kill("SIGKILL");
  };
  return {
    owner,
    token,
    ...size,
    frameRate,
    address,
    move(next) {
      if (JSON.stringify(next) === JSON.stringify(place)) return;
      place = next;
      movedAt = Date.now();
      halt();
    },
    stop() {
      stopped = true;
      place = null;
      withdraw();
      halt();
    },
  };
}
