import { type Program, type ProgramEnd, startProgram } from "../environment/program";

const OUTPUT_KEPT = 16_000;

/** One step of an agent's setup: the programs that it runs one after the other, and the end of what they print. */
export class SetupStep {
  output = "";
  isCancelled = false;
  private readonly abort = new AbortController();
  private program: Program | null = null;

  /** Aborted when the step is to end. */
  get signal(): AbortSignal {
    return this.abort.signal;
  }

  async run(
    path: string,
    args: readonly string[],
    env: NodeJS.ProcessEnv,
    /** For programs with which the person talks. */
    heard?: () => void,
  ): Promise<ProgramEnd> {
    if (this.signal.aborted) return { code: null, signal: "SIGTERM" };
    const hear = (text: string) => {
      this.output = (this.output + text).slice(-OUTPUT_KEPT);
      heard?.();
    };
    this.program = startProgram(path, args, { env, hear, outlivesUs: true });
    if (!heard) this.program.tell("");
    return this.program.ended;
  }

  /** A line for the running program; false when there is none. */
  tell(line: string): boolean {
    if (!this.program?.isRunning) return false;
    this.program.tell(`${line}\n`, true);
    return true;
  }

  stop(): void {
    this.abort.abort();
    this.program?.stop();
  }
}
