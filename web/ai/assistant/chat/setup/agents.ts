import type { AgentSetupState, HarnessId, HarnessRecord, LatestVersions, ModelEntry } from "@contracts/agent";
import type { IconName } from "@ui/icons";
import { toast, userFacingErrorMessage } from "@ui/kit";
import { createSignal } from "solid-js";
import { agentSetupState, assistantHarnesses, callChatHost } from "../host/chat-host";

/** The agents by what the person knows: the assistant, not the program that runs here. */
export const HARNESS_NAMES: Readonly<Record<HarnessId, string>> = { claude: "Claude", codex: "ChatGPT" };
export const HARNESS_NEEDS: Readonly<Record<HarnessId, string>> = {
  claude: "Needs Claude Pro or Max",
  codex: "Needs ChatGPT Plus or Pro",
};
/** For a terminal, where Velk knows of no installer. */
export const INSTALL_COMMANDS: Readonly<Record<HarnessId, string>> = {
  claude: "npm install -g @anthropic-ai/claude-code",
  codex: "npm install -g @openai/codex",
};
export const harnessIcon = (id: HarnessId): IconName => (id === "claude" ? "claude" : "openai");

export const readyHarnesses = (): HarnessRecord[] =>
  assistantHarnesses()?.filter(({ status }) => status === "ready") ?? [];

// ── Which models the person wants to see ────────────────────────────────────

const MODELS_KEY = "velk.agent.models";
const PICK_KEY = "velk.agent.pick";

/** Anything else than a record counts as none. */
function readStored(key: string): Record<string, unknown> {
  try {
    const stored = JSON.parse(localStorage.getItem(key) ?? "");
    return stored && typeof stored === "object" ? stored : {};
  } catch {
    return {};
  }
}

function store(key: string, value: object): void {
  try {
    localStorage.setItem(key, JSON.stringify(value));
  } catch {
    // The choice then holds until the page is closed.
  }
}

interface ModelSwitches {
  /** Those that the person left switched on. */
  on: string[];
  /** Those that there were when the person last changed one. */
  seen: string[];
}

const textsOf = (list: unknown): string[] =>
  Array.isArray(list) ? list.filter((entry) => typeof entry === "string") : [];

function switchesOf(stored: unknown): ModelSwitches {
  const { on, seen } = (stored ?? {}) as Partial<Record<keyof ModelSwitches, unknown>>;
  return { on: textsOf(on), seen: textsOf(seen) };
}

const [modelSwitches, setModelSwitches] = createSignal(readStored(MODELS_KEY));

/** A model that comes with an update shows by itself; an older one of its line doesn't. */
export function isModelEnabled(harness: HarnessRecord, model: ModelEntry): boolean {
  const { on, seen } = switchesOf(modelSwitches()[harness.id]);
  return on.includes(model.id) || (!seen.includes(model.id) && !model.older);
}

/** Never empty where there are models. */
export function enabledAssistantModels(harness: HarnessRecord): ModelEntry[] {
  const enabled = harness.models.filter((model) => isModelEnabled(harness, model));
  return enabled.length ? enabled : harness.models.slice(0, 1);
}

export function setModelEnabled(harness: HarnessRecord, modelId: string, on: boolean): void {
  const others = enabledAssistantModels(harness).flatMap(({ id }) => (id === modelId ? [] : id));
  const enabled = on ? [...others, modelId] : others;
  if (!enabled.length) return;
  const { seen } = switchesOf(modelSwitches()[harness.id]);
  const known = new Set([...seen, ...harness.models.map(({ id }) => id)]);
  store(
    MODELS_KEY,
    setModelSwitches((all) => ({ ...all, [harness.id]: { on: enabled, seen: [...known] } })),
  );
}

// ── Which agent and model answer ────────────────────────────────────────────

export interface AgentChoice {
  harness: HarnessId;
  model: string;
}

const [agentPick, setAgentPick] = createSignal(readStored(PICK_KEY));

export const chooseAgent = (choice: AgentChoice): void => store(PICK_KEY, setAgentPick({ ...choice }));

/** What the next message goes to: what the person picked, or what comes closest to it; null without a ready agent. */
export function activeAgentChoice(): AgentChoice | null {
  const ready = readyHarnesses();
  const pick = agentPick();
  const harness = ready.find(({ id }) => id === pick.harness) ?? ready[0];
  if (!harness) return null;
  const models = enabledAssistantModels(harness).map(({ id }) => id);
  const wanted = [harness.id === pick.harness ? pick.model : null, harness.defaultModel];
  const model = models.find((id) => id === wanted[0]) ?? models.find((id) => id === wanted[1]);
  return { harness: harness.id, model: model ?? models[0] ?? "default" };
}

// ── Setting an agent up ─────────────────────────────────────────────────────

/** The person asked to see how agents are set up. */
export const [setupCardRequested, setSetupCardRequested] = createSignal(false);

const METHODS = { install: "setup.install", "sign-in": "setup.signIn", update: "setup.update" } as const;

/** Runs a step to its end, which `agentSetupState` follows. */
export async function runSetupStep(id: HarnessId, step: AgentSetupState["step"]): Promise<AgentSetupState> {
  try {
    return await callChatHost(METHODS[step], { id });
  } catch (thrown) {
    const error = userFacingErrorMessage(thrown, "The setup didn’t start");
    toast.error(error);
    return { id, step, phase: "failed", error };
  }
}

/** An installed agent still wants to know whose plan it may use. */
export async function installAgent(id: HarnessId): Promise<void> {
  const { phase } = await runSetupStep(id, "install");
  const isSignedOut = assistantHarnesses()?.find((harness) => harness.id === id)?.status === "signed-out";
  if (phase === "done" && isSignedOut) await runSetupStep(id, "sign-in");
}

const isUnderWay = (state: AgentSetupState | null) =>
  state?.phase === "working" || state?.phase === "waiting-browser";
export const isSetupRunning = (): boolean => isUnderWay(agentSetupState());

/** What happens with this agent, or happened last; null when that was another one. */
export function setupStateOf(id: HarnessId): AgentSetupState | null {
  const state = agentSetupState();
  return state?.id === id ? state : null;
}
export const isSetupRunningFor = (id: HarnessId): boolean => isUnderWay(setupStateOf(id));

/** What a cancelled step says. */
const CANCELLED = "Cancelled.";
export const hasSetupFailed = ({ phase, error }: AgentSetupState): boolean =>
  phase === "failed" && error !== CANCELLED;

const STATUS_TEXTS: Record<
  AgentSetupState["step"],
  Record<Exclude<AgentSetupState["phase"], "failed">, string>
> = {
  install: { working: "Installing…", "waiting-browser": "Installing…", done: "Installed" },
  "sign-in": {
    working: "Opening the sign-in page…",
    "waiting-browser": "Sign in in your browser",
    done: "Signed in",
  },
  update: { working: "Updating…", "waiting-browser": "Updating…", done: "Updated" },
};

export const setupStatusText = ({ step, phase, error }: AgentSetupState): string =>
  phase === "failed" ? (error ?? "That didn’t work. Try again.") : STATUS_TEXTS[step][phase];

// ── Updates ─────────────────────────────────────────────────────────────────

/** Undefined while it is being found out. */
const [latestVersions, setLatestVersions] = createSignal<LatestVersions>();
/** The person asked for the check. */
const [wasCheckAskedFor, setWasCheckAskedFor] = createSignal(false);
/** The versions that this page has updated agents to. */
const [updatedTo, setUpdatedTo] = createSignal<LatestVersions>({});

export { latestVersions, wasCheckAskedFor };

export async function fetchLatestVersions(refresh = false): Promise<void> {
  setWasCheckAskedFor(refresh);
  setLatestVersions(undefined);
  setLatestVersions(await callChatHost("harnesses.latest", { refresh }).catch(() => ({})));
}

/** By the three numbers that a version begins with; without them it is never newer. */
function isNewerVersion(version: string, than: string): boolean {
  const [one, other] = [version, than].map((text) => /^(\d+)\.(\d+)\.(\d+)/.exec(text)?.slice(1).map(Number));
  if (!one || !other) return false;
  const at = one.findIndex((number, place) => number !== other[place]);
  return at >= 0 && one[at]! > other[at]!;
}

export function updateStateOf({ id, version }: HarnessRecord): "current" | "checking" | "unknown" | "newer" {
  const latest = latestVersions()?.[id];
  if (latest && updatedTo()[id] === latest) return "current";
  if (!latestVersions()) return "checking";
  if (!latest) return "unknown";
  return !version || isNewerVersion(latest, version) ? "newer" : "current";
}

export async function updateAgent(id: HarnessId): Promise<void> {
  const latest = latestVersions()?.[id];
  const { phase } = await runSetupStep(id, "update");
  if (phase === "done" && latest) setUpdatedTo((versions) => ({ ...versions, [id]: latest }));
}
