/*
 * Runs one setup step at a time for an agent and reports how it goes. The public methods hand
 * their work to `run`, which holds the lock, sets the time limit and turns the program's end into
 * a "done" or "failed" state. Each state passes through `report`, which keeps it for `state()` and
 * tells the caller. `cancel` and `sendCode` reach into the step that is running, while the last
 * state stays readable after it has ended.
 */
import { dirname, join } from "node:path";
import { type AgentSetupState, HARNESS_LABELS, type HarnessId } from "@contracts/agent";
import { type AgentEnv, resolveBinary } from "../environment/environment";
import type { ProgramEnd } from "../environment/program";
import { truncate } from "../protocol/texts";
import { fetchInstaller, installerOf } from "./installer";
import { watchSignIn } from "./sign-in";
import { SetupStep } from "./step";

/**
 * Limits for a whole step: fetching the installer and every program started count together.
 */
const INSTALL_TIMEOUT_MS = 6 * 60_000;
const SIGN_IN_TIMEOUT_MS = 10 * 60_000;
const DETAIL_LENGTH = 300;

/**
 * The shell that runs the fetched installer script.
 */
const SHELLS: Record<HarnessId, string> = { claude: "bash", codex: "sh" };
const SIGN_IN_ARGS: Record<HarnessId, string[]> = {
  claude: ["auth", "login", "--claudeai"],
  codex: ["login"],
};

type About = Pick<AgentSetupState, "id" | "step">;

interface StepOptions {
  env: AgentEnv;
  /** Hears of each change. */
  update(state: AgentSetupState): void;
}

/** Installs agents, signs in to them and updates them, one step at a time. */
export class AgentSetup {
  /**
   * Stays after a step has ended, so it doesn't tell whether one is still running; `running` does.
   */
  private current: AgentSetupState | null = null;
  private running: SetupStep | null = null;

  state(): AgentSetupState | null {
    return this.current;
  }

  install(id: HarnessId, options: StepOptions): Promise<AgentSetupState> {
    return this.run({ id, step: "install" }, options, INSTALL_TIMEOUT_MS, (step) =>
      this.runInstaller(id, step, options),
    );
  }

  update(id: HarnessId, options: StepOptions): Promise<AgentSetupState> {
    return this.run({ id, step: "update" }, options, INSTALL_TIMEOUT_MS, async (step) => {
      const path = resolveBinary(id, options.env);
      const ownFolder = join(options.env.env.HOME ?? "", ".local", "bin");
      // Only a claude found in exactly this folder is asked to update itself; in all other cases
      // the installer runs again.
      if (id === "claude" && path && dirname(path) === ownFolder) {
        const end = await step.run(path, ["update"], options.env.env);
        // Any other ending falls through to the installer. A stopped step must not, as its aborted
        // fetch would put an error in place of the output.
        if (end.code === 0 || step.signal.aborted) return end;
      }
      return this.runInstaller(id, step, options);
    });
  }

  async signIn(id: HarnessId, options: StepOptions): Promise<AgentSetupState> {
    const about: About = { id, step: "sign-in" };
    const path = resolveBinary(id, options.env);
    // Reports only when no step is running, or it would overwrite that step's state. Otherwise
    // `run` below refuses the call.
    if (!path && !this.running) {
      const error = `${HARNESS_LABELS[id]} is not installed yet.`;
      return this.report({ ...about, phase: "failed", error }, options);
    }
    return this.run(about, options, SIGN_IN_TIMEOUT_MS, (step) => {
      const watch = watchSignIn(
        () => step.output,
        (needs) => this.report({ ...about, phase: "waiting-browser", ...needs }, options),
      );
      // The path can be null only while another step runs, and then `run` has thrown before this.
      // Ending the watch clears its timer, so no late "waiting-browser" follows the final state.
      return step.run(path!, SIGN_IN_ARGS[id], options.env.env, watch.hear).finally(watch.end);
    });
  }

  /** An installation said that it was done, and yet there is no agent. */
  missAfterInstall(options: StepOptions): AgentSetupState {
    const error =
      "The installer finished, but Velk can't find the app it installed. Quit and reopen Velk, then try again.";
    // Keeps the id and step of the last report, so a step must have been reported before.
    return this.report({ ...this.current!, phase: "failed", error }, options);
  }

  /** Hands the running sign-in what its page showed to the person. */
  sendCode(code: string): void {
    const isWaiting = this.current?.step === "sign-in" && !!code.trim();
    // The state may still say "sign-in" after the program has ended; then `tell` isn't reached or
    // returns false, and this throws as well.
    if (!isWaiting || !this.running?.tell(code.trim())) throw new Error("Nothing is waiting for a code");
  }

  cancel(): void {
    if (!this.running) return;
    // Set before stopping, so that `failure` can tell a cancellation from the time limit, which
    // stops the step without it. `running` stays set until the work has settled.
    this.running.isCancelled = true;
    this.running.stop();
  }

  private report(state: AgentSetupState, { update }: StepOptions): AgentSetupState {
    // Stored first, so a listener that calls `state()` sees the new state.
    this.current = state;
    update(state);
    return state;
  }

  private async run(
    about: About,
    options: StepOptions,
    limitMs: number,
    work: (step: SetupStep) => Promise<ProgramEnd>,
  ): Promise<AgentSetupState> {
    // No await stands between this check and taking the lock, so two calls can't both pass.
    if (this.running) throw new Error("Another setup step is still running");
    const step = new SetupStep();
    this.running = step;
    this.report({ ...about, phase: "working" }, options);
    const limit = setTimeout(() => step.stop(), limitMs);
    let state: AgentSetupState;
    try {
      const end = await work(step);
      state = end.code === 0 ? { ...about, phase: "done" } : this.failure(about, step, end);
    } catch (error) {
      // Ends up here when there is no installer, for example: the message becomes the error,
      // without a detail.
      state = { ...about, phase: "failed", error: (error as Error).message };
    }
    clearTimeout(limit);
    // Released before the last report, so a listener may begin the next step at once.
    this.running = null;
    return this.report(state, options);
  }

  private failure({ id, step }: About, { output, isCancelled }: SetupStep, end: ProgramEnd): AgentSetupState {
    const label = HARNESS_LABELS[id];
    // Output of four lines a, b, c, d gives "b c d". With no output at all, the detail is the
    // ending, such as "exit code 1".
    const lastLines = output.trim().split("\n").slice(-3).join(" ");
    const ending = end.signal ? `stopped by ${end.signal}` : `exit code ${end.code}`;
    const detail = truncate(lastLines, DETAIL_LENGTH) || ending;
    const errors = {
      install: `${label} didn't install. Check your internet connection and try again.`,
      update: `${label} didn't update. Check your internet connection and try again.`,
      "sign-in": `Signing in to ${label} didn't finish. Try again.`,
    };
    if (!isCancelled) console.warn(`[agent-setup] ${id} ${step} failed: ${detail}`);
    return { id, step, phase: "failed", error: isCancelled ? "Cancelled." : errors[step], detail };
  }

  private async runInstaller(id: HarnessId, step: SetupStep, { env }: StepOptions): Promise<ProgramEnd> {
    const installer = installerOf(id);
    if (!installer) {
      const label = HARNESS_LABELS[id];
      throw new Error(`Velk has no installer for ${label}. Install it from its own website, then try again.`);
    }
    let script: Awaited<ReturnType<typeof fetchInstaller>>;
    try {
      script = await fetchInstaller(installer, step.signal);
    } catch (error) {
      // A failed fetch is passed off as a program that printed the message and exited with 1, so
      // `failure` shows it as the detail.
      step.output = (error as Error).message;
      return { code: 1, signal: null };
    }
    try {
      return await step.run(SHELLS[id], [script.path], env.env);
    } finally {
      // Runs however the shell ended, so the script's folder doesn't stay behind.
      await script.remove();
    }
  }
}
