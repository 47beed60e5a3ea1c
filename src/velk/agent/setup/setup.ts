import { dirname, join } from "node:path";
import { type AgentSetupState, HARNESS_LABELS, type HarnessId } from "@contracts/agent";
import { type AgentEnv, resolveBinary } from "../environment/environment";
import { type Program, type ProgramEnd, startProgram } from "../environment/program";
import { truncate } from "../protocol/texts";
import { fetchInstaller, installerOf } from "./installer";

const INSTALL_TIMEOUT_MS = 6 * 60_000;
const SIGN_IN_TIMEOUT_MS = 10 * 60_000;
const OUTPUT_KEPT = 16_000;
const DETAIL_LENGTH = 300;
/** An address at the end of what has been printed so far may have been cut. */
const REST_OF_ADDRESS_MS = 250;

const SHELLS: Record<HarnessId, string> = { claude: "bash", codex: "sh" };
const SIGN_IN_ARGS: Record<HarnessId, string[]> = {
  claude: ["auth", "login", "--claudeai"],
  codex: ["login"],
};

type Step = Pick<AgentSetupState, "id" | "step">;

interface StepOptions {
  env: AgentEnv;
  /** Hears of each change. */
  update(state: AgentSetupState): void;
}

interface Job {
  output: string;
  program: Program | null;
  abort: AbortController;
  isCancelled: boolean;
}

/** The page on which the person signs in, as the agent prints it; `isWhole` when no more of it is to come. */
function signInUrl(output: string, isWhole: boolean): string | undefined {
  // Terminals' colours begin with a control character.
  for (const { 0: address, index } of output.matchAll(/https:\/\/[^\s"'<>\p{Cc}]+/gu)) {
    const isCut = !isWhole && index + address.length === output.length;
    if (!isCut && /oauth|authorize|login|auth/i.test(address)) return address;
  }
  return undefined;
}

const asksForCode = (output: string) => /paste (the )?code/i.test(output);

/** Installs agents, signs in to them and updates them, one step at a time. */
export class AgentSetup {
  private current: AgentSetupState | null = null;
  private job: Job | null = null;

  state(): AgentSetupState | null {
    return this.current;
  }

  install(id: HarnessId, options: StepOptions): Promise<AgentSetupState> {
    return this.run({ id, step: "install" }, options, INSTALL_TIMEOUT_MS, (job) =>
      this.runInstaller(id, job, options),
    );
  }

  update(id: HarnessId, options: StepOptions): Promise<AgentSetupState> {
    return this.run({ id, step: "update" }, options, INSTALL_TIMEOUT_MS, async (job) => {
      const path = resolveBinary(id, options.env);
      const ownFolder = join(options.env.env.HOME ?? "", ".local", "bin");
      if (id === "claude" && path && dirname(path) === ownFolder) {
        const end = await this.runProgram(path, ["update"], job, options);
        if (end.code === 0 || job.abort.signal.aborted) return end;
      }
      return this.runInstaller(id, job, options);
    });
  }

  async signIn(id: HarnessId, options: StepOptions): Promise<AgentSetupState> {
    const about: Step = { id, step: "sign-in" };
    const path = resolveBinary(id, options.env);
    if (!path && !this.job) {
      const error = `${HARNESS_LABELS[id]} is not installed yet.`;
      return this.report({ ...about, phase: "failed", error }, options);
    }
    return this.run(about, options, SIGN_IN_TIMEOUT_MS, (job) => {
      let late: NodeJS.Timeout | undefined;
      const look = (isWhole: boolean) => {
        const { url, needsCode } = this.current ?? {};
        const found = url ?? signInUrl(job.output, isWhole);
        const isAsked = needsCode || asksForCode(job.output);
        if (found === url && isAsked === !!needsCode) return;
        this.report(
          {
            ...about,
            phase: "waiting-browser",
            ...(found && { url: found }),
            ...(isAsked && { needsCode: true }),
          },
          options,
        );
      };
      const hear = () => {
        clearTimeout(late);
        late = setTimeout(look, REST_OF_ADDRESS_MS, true);
        look(false);
      };
      return this.runProgram(path!, SIGN_IN_ARGS[id], job, options, hear).finally(() => clearTimeout(late));
    });
  }

  /** An installation said that it was done, and yet there is no agent. */
  missAfterInstall(options: StepOptions): AgentSetupState {
    const error =
      "The installer finished, but Velk can't find the app it installed. Quit and reopen Velk, then try again.";
    return this.report({ ...this.current!, phase: "failed", error }, options);
  }

  /** Hands the running sign-in what its page showed to the person. */
  sendCode(code: string): void {
    const program = this.current?.step === "sign-in" ? this.job?.program : null;
    if (!code.trim() || !program?.isRunning) throw new Error("Nothing is waiting for a code");
    program.tell(`${code.trim()}\n`, true);
  }

  cancel(): void {
    if (!this.job) return;
    this.job.isCancelled = true;
    this.stop(this.job);
  }

  private stop(job: Job) {
    job.abort.abort();
    job.program?.stop();
  }

  private report(state: AgentSetupState, { update }: StepOptions): AgentSetupState {
    this.current = state;
    update(state);
    return state;
  }

  private async run(
    about: Step,
    options: StepOptions,
    limitMs: number,
    work: (job: Job) => Promise<ProgramEnd>,
  ): Promise<AgentSetupState> {
    if (this.job) throw new Error("Another setup step is still running");
    const job: Job = { output: "", program: null, abort: new AbortController(), isCancelled: false };
    this.job = job;
    this.report({ ...about, phase: "working" }, options);
    const limit = setTimeout(() => this.stop(job), limitMs);
    let state: AgentSetupState;
    try {
      const end = await work(job);
      state = end.code === 0 ? { ...about, phase: "done" } : this.failure(about, job, end);
    } catch (error) {
      state = { ...about, phase: "failed", error: (error as Error).message };
    }
    clearTimeout(limit);
    this.job = null;
    return this.report(state, options);
  }

  private failure({ id, step }: Step, job: Job, end: ProgramEnd): AgentSetupState {
    const label = HARNESS_LABELS[id];
    const lastLines = job.output.trim().split("\n").slice(-3).join(" ");
    const ending = end.signal ? `stopped by ${end.signal}` : `exit code ${end.code}`;
    const detail = truncate(lastLines, DETAIL_LENGTH) || ending;
    const errors = {
      install: `${label} didn't install. Check your internet connection and try again.`,
      update: `${label} didn't update. Check your internet connection and try again.`,
      "sign-in": `Signing in to ${label} didn't finish. Try again.`,
    };
    if (!job.isCancelled) console.warn(`[agent-setup] ${id} ${step} failed: ${detail}`);
    return { id, step, phase: "failed", error: job.isCancelled ? "Cancelled." : errors[step], detail };
  }

  private async runInstaller(id: HarnessId, job: Job, options: StepOptions): Promise<ProgramEnd> {
    const installer = installerOf(id);
    if (!installer) {
      const label = HARNESS_LABELS[id];
      throw new Error(`Velk has no installer for ${label}. Install it from its own website, then try again.`);
    }
    let script: Awaited<ReturnType<typeof fetchInstaller>>;
    try {
      script = await fetchInstaller(installer, job.abort.signal);
    } catch (error) {
      job.output = (error as Error).message;
      return { code: 1, signal: null };
    }
    try {
      return await this.runProgram(SHELLS[id], [script.path], job, options);
    } finally {
      await script.remove();
    }
  }

  private async runProgram(
    path: string,
    args: readonly string[],
    job: Job,
    { env }: StepOptions,
    /** For programs with which the person talks. */
    heard?: () => void,
  ): Promise<ProgramEnd> {
    if (job.abort.signal.aborted) return { code: null, signal: "SIGTERM" };
    const hear = (text: string) => {
      job.output = (job.output + text).slice(-OUTPUT_KEPT);
      heard?.();
    };
    job.program = startProgram(path, args, { env: env.env, hear, hearError: hear, outlivesUs: true });
    if (!heard) job.program.tell("");
    return job.program.ended;
  }
}
