import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync } from "node:fs";
import { findProgram } from "../../ground";

/** What the encoder is told about a film, as the page asks for it. */
export interface ProResJobConfig {
  path: string;
  width: number;
  height: number;
  fps: number;
  alpha: boolean;
  audio: boolean;
  /** Bits per second. */
  audioBitrate: number;
}

const STDERR_KEPT = 4000;
const TAIL = 500;

/** The encoder's path: the setting VELK_ENCODER, one beside the application, or the first on the path. */
export function resolveFfmpeg(ownFolder?: string, env: NodeJS.ProcessEnv = process.env): string | undefined {
  if (env.VELK_ENCODER) return existsSync(env.VELK_ENCODER) ? env.VELK_ENCODER : undefined;
  const own = ownFolder && `${ownFolder}/ffmpeg/ffmpeg`;
  return own && existsSync(own) ? own : findProgram(["ffmpeg"], env);
}

/** Players take films without a word on their colours for BT.709 once they are large; so that is what they get. */
const COLOURS =
  "scale=out_color_matrix=bt709:out_range=tv,setparams=colorspace=bt709:color_primaries=bt709:color_trc=bt709:range=tv";

const argumentsFor = (film: ProResJobConfig, sound: string, output: string): string[] => [
  ...["-hide_banner", "-y"],
  ...["-f", "rawvideo", "-pix_fmt", "rgba", "-s", `${film.width}x${film.height}`],
  ...["-r", String(film.fps), "-i", "pipe:0"],
  ...(film.audio ? ["-i", sound] : []),
  ...["-vf", COLOURS, "-c:v", "prores_ks", "-profile:v", "4444"],
  // An opaque film without the plane for clearness is a quarter smaller.
  ...["-pix_fmt", film.alpha ? "yuva444p10le" : "yuv444p10le", "-vendor", "apl0"],
  ...(film.audio ? ["-c:a", "aac", "-b:a", String(film.audioBitrate), "-shortest"] : []),
  ...["-f", "mov", output],
];

/** The encoder at work on one film. */
export class ProResEncoder {
  /** Its exit code, −1 when it ended without one; rejected when it could not be started. */
  readonly exit: Promise<number>;
  private stderrTail = "";
  private lastSignAt = Date.now();
  private readonly process: ChildProcess;

  constructor(
    program: string,
    film: ProResJobConfig,
    { sound, output }: { sound: string; output: string },
    /** So long it may neither take a frame nor tell of its progress. */
    private readonly patienceMs: number,
  ) {
    this.process = spawn(program, argumentsFor(film, sound, output), { stdio: ["pipe", "ignore", "pipe"] });
    this.exit = new Promise((resolve, reject) => {
      this.process.on("error", reject);
      this.process.on("close", (code) => resolve(code ?? -1));
    });
    // Whoever writes or finishes hears of it.
    this.exit.catch(() => {});
    this.process.stdin!.on("error", () => {});
    this.process.stderr!.setEncoding("utf8").on("data", (text: string) => {
      this.lastSignAt = Date.now();
      this.stderrTail = (this.stderrTail + text).slice(-STDERR_KEPT);
    });
  }

  /** Resolves when the encoder has taken the frame. */
  async writeFrame(data: Uint8Array): Promise<void> {
    const taken = new Promise<void>((resolve, reject) =>
      this.process.stdin!.write(data, (error) => (error ? reject(error) : resolve())),
    );
    taken.catch(() => {});
    const early = this.exit.then((code) => {
      throw new Error(`ffmpeg exited early (${code}): ${this.stderrTail.slice(-TAIL)}`);
    });
    early.catch(() => {});
    // A pipe that breaks says less than the program that broke it.
    await this.whileAlive(Promise.race([taken.catch(() => early), early]));
    this.lastSignAt = Date.now();
  }

  /** Resolves when the film is written to its end. */
  async finish(): Promise<void> {
    this.process.stdin!.end();
    const code = await this.whileAlive(this.exit);
    if (code !== 0) throw new Error(`ffmpeg failed (${code}): ${this.stderrTail.slice(-TAIL)}`);
  }

  async kill(): Promise<void> {
    if (this.process.exitCode !== null || this.process.signalCode !== null || !this.process.pid) return;
    const closed = once(this.process, "close");
    this.process.kill("SIGKILL");
    await closed;
  }

  private async whileAlive<Result>(work: Promise<Result>): Promise<Result> {
    let watch: NodeJS.Timeout | undefined;
    this.lastSignAt = Date.now();
    const silence = new Promise<never>((_, reject) => {
      watch = setInterval(
        () => {
          if (Date.now() - this.lastSignAt > this.patienceMs) reject(new Error("ffmpeg stopped answering"));
        },
        Math.min(1000, this.patienceMs),
      );
    });
    try {
      return await Promise.race([work, silence]);
    } finally {
      clearInterval(watch);
    }
  }
}
