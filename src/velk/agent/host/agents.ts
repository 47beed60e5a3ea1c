/*
 * Holds what is known of the agents and carries out their setup steps. Lists and latest versions
 * are kept as promises, so callers that ask while a look is under way share it. `runSetup` runs a
 * step and then looks at all agents anew, which also pushes the new list to the listener given to
 * the constructor.
 */
import type { AgentPush, AgentSetupState, HarnessId, HarnessRecord, LatestVersions } from "@contracts/agent";
import { agentEnv, resetAgentEnv } from "../environment/environment";
import type { Harness } from "../protocol/harness";
import { installerOf, latestVersion } from "../setup/installer";
import { AgentSetup } from "../setup/setup";

const LATEST_KEPT_MS = 30 * 60_000;

/** The agents that Velk knows: which of them are on this machine, how new they are, and how they get there. */
export class Agents {
  readonly setup = new AgentSetup();
  private readonly harnesses: ReadonlyMap<string, Harness>;
  private probes: Promise<HarnessRecord[]> | null = null;
  private latest: { at: number; versions: Promise<LatestVersions> } | null = null;

  constructor(
    harnesses: readonly Harness[],
    private readonly push: (message: AgentPush) => void,
  ) {
    this.harnesses = new Map(harnesses.map((harness) => [harness.id, harness]));
  }

  find(id: string): Harness {
    const harness = this.harnesses.get(id);
    if (!harness) throw new Error(`Unknown agent ${id}`);
    return harness;
  }

  /** What is known of each; `refresh` looks anew. */
  listHarnesses(refresh: boolean): Promise<HarnessRecord[]> {
    // A look still under way isn't cancelled; its callers get its result, while later ones share
    // the new look.
    if (refresh) this.probes = null;
    return (this.probes ??= this.probe());
  }

  private async probe(): Promise<HarnessRecord[]> {
    const env = await agentEnv();
    // Each probe catches its own failure and becomes a record with the status "error". Otherwise
    // one rejection would make `Promise.all` lose the records of the other agents.
    const probes = [...this.harnesses.values()].map((harness) =>
      harness.probe(env).catch(
        (error: Error): HarnessRecord => ({
          id: harness.id,
          label: harness.id,
          status: "error",
          detail: error.message,
          models: [],
        }),
      ),
    );
    const harnesses = (await Promise.all(probes)).map((info) => ({
      ...info,
      canInstall: installerOf(info.id) !== null,
    }));
    this.push({ type: "harnesses", harnesses });
    return harnesses;
  }

  latestVersions(refresh: boolean): Promise<LatestVersions> {
    // The age counts from the moment of asking, not of the answer.
    const isFresh = this.latest && Date.now() - this.latest.at <= LATEST_KEPT_MS;
    if (refresh || !isFresh) this.latest = { at: Date.now(), versions: this.askVersions() };
    return this.latest!.versions;
  }

  private async askVersions(): Promise<LatestVersions> {
    const ids = [...this.harnesses.values()].map(({ id }) => id);
    const versions = await Promise.all(ids.map(async (id) => [id, await latestVersion(id)] as const));
    // Agents without a known version are left out of the result.
    return Object.fromEntries(versions.filter(([, version]) => version));
  }

  async runSetup(id: HarnessId, step: AgentSetupState["step"]): Promise<AgentSetupState> {
    // Called only for its throw: an unknown id ends here, before a step starts.
    this.find(id);
    const update = (state: AgentSetupState) => this.push({ type: "setup", state });
    const options = { env: await agentEnv(), update };
    const steps = {
      install: () => this.setup.install(id, options),
      "sign-in": () => this.setup.signIn(id, options),
      update: () => this.setup.update(id, options),
    };
    const state = await steps[step]();
    // Must come before the new look, which would otherwise search the path as it was before the
    // install or update.
    if (step !== "sign-in") resetAgentEnv();
    const found = (await this.listHarnesses(true)).find((harness) => harness.id === id);
    // An install can report "done" while the new look still finds no command; that case gets its
    // own state instead of a success.
    const isLost = step === "install" && state.phase === "done" && found?.status === "not-installed";
    return isLost ? this.setup.missAfterInstall(options) : state;
  }
}
