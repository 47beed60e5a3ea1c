/*
 * Lets the person switch models on and off for each ready agent and keeps an eye on new versions.
 * Opening the dialog also starts a version check, whose result reaches the rows through shared
 * signals. The switches write straight to the stored model choice, so there is nothing to confirm
 * or to undo on closing. Updates run as setup steps, and since there is one setup state for all
 * agents, a running step blocks the update buttons of every row.
 */
import type { HarnessRecord } from "@contracts/agent";
import { Icon } from "@ui/icons";
import {
  Button,
  cn,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
  focusPanel,
  Spinner,
  ToggleSwitch,
} from "@ui/kit";
import { createSignal, For, Match, Show, Switch } from "solid-js";
import {
  enabledAssistantModels,
  fetchLatestVersions,
  HARNESS_NAMES,
  isModelEnabled,
  isSetupRunning,
  isSetupRunningFor,
  latestVersions,
  readyHarnesses,
  setModelEnabled,
  setupStateOf,
  setupStatusText,
  updateAgent,
  updateStateOf,
  wasCheckAskedFor,
} from "./agents";

/**
 * Lives outside the component so that openChooseModels works from anywhere; it shows something
 * only where the dialog is mounted.
 */
const [isOpen, setIsOpen] = createSignal(false);

export function openChooseModels(): void {
  setIsOpen(true);
  // Not awaited, so the dialog opens at once and the rows say "Checking…" meanwhile. Without the
  // refresh flag the check doesn't count as asked for, and a failed one brings up no message.
  void fetchLatestVersions();
}

/** Which models the chat's menu offers, and whether the agents are up to date. */
export function ChooseModelsDialog() {
  return (
    <Dialog open={isOpen()} onOpenChange={setIsOpen} preventScroll={false}>
      <DialogContent class="max-w-80" onOpenAutoFocus={focusPanel}>
        <DialogHeader>
          <DialogTitle>Choose models</DialogTitle>
          <DialogDescription>
            Pick the models that show in the chat's menu. New models arrive with updates.
          </DialogDescription>
        </DialogHeader>
        <For
          each={readyHarnesses()}
          fallback={<p class="text-muted-foreground">Set up Claude or ChatGPT in the Chat tab first.</p>}
        >
          {(harness) => <AgentModels harness={harness} />}
        </For>
      </DialogContent>
    </Dialog>
  );
}

function AgentModels(props: { harness: HarnessRecord }) {
  const id = () => props.harness.id;
  // Leaves out installing and signing in, which share the same state. The state outlives the step,
  // so a failed update can still show its text here.
  const updating = () => {
    const state = setupStateOf(id());
    return state?.step === "update" ? state : null;
  };
  const isNewer = () => updateStateOf(props.harness) === "newer";
  // An agent without a known version counts as newer as soon as a latest one is known. The line is
  // hidden when neither holds, which keeps "Version undefined" off the screen.
  const version = () =>
    isNewer() ? `Version ${latestVersions()?.[id()]} is out` : `Version ${props.harness.version}`;
  // Locks the switch of the only enabled model. Both tests are needed: if every model is off, the
  // enabled list falls back to the first one, whose own switch is off and has to stay usable.
  const isLast = (model: HarnessRecord["models"][number]) =>
    isModelEnabled(props.harness, model) && enabledAssistantModels(props.harness).length === 1;
  return (
    <section aria-label={HARNESS_NAMES[id()]} class="flex flex-col">
      <div class="mb-1.5 flex min-h-8 items-center gap-2">
        <div class="min-w-0 flex-1">
          <h3 class="font-medium text-sm">{HARNESS_NAMES[id()]}</h3>
          <Show when={isNewer() || props.harness.version}>
            <p class={cn(!isNewer() && "text-muted-foreground")}>{version()}</p>
          </Show>
        </div>
        <UpdateStatus harness={props.harness} />
      </div>
      <Show when={updateStateOf(props.harness) === "unknown" && wasCheckAskedFor() && !updating()}>
        <p class="mb-1.5 text-muted-foreground">
          Couldn't check for updates. Check your internet connection.
        </p>
      </Show>
      <Show when={updating()?.phase === "failed" && updating()}>
        {(state) => (
          <p title={state().detail} class="mb-1.5 text-destructive-text">
            {setupStatusText(state())}
          </p>
        )}
      </Show>
      <For each={props.harness.models}>
        {(model) => (
          <div class="flex min-h-6.5 items-center justify-between gap-2">
            <span class="min-w-0 truncate">{model.label}</span>
            <ToggleSwitch
              hideLabel
              label={model.label}
              checked={isModelEnabled(props.harness, model)}
              disabled={isLast(model)}
              onChange={(on) => setModelEnabled(props.harness, model.id, on)}
            />
          </div>
        )}
      </For>
    </section>
  );
}

function UpdateStatus(props: { harness: HarnessRecord }) {
  const state = () => updateStateOf(props.harness);
  // A step that is done or has failed no longer counts, so the row goes back to what the version
  // check says.
  const isUpdating = () =>
    setupStateOf(props.harness.id)?.step === "update" && isSetupRunningFor(props.harness.id);
  const line = "flex shrink-0 items-center text-muted-foreground";
  // The first match wins. Updating has to come before "newer", because the version state stays
  // "newer" until the update is done. What remains is "unknown", which gets the fallback button;
  // that one asks with the refresh flag, so another failure is then told in the row.
  return (
    <Switch
      fallback={
        <Button
          variant="secondary"
          disabled={isSetupRunning()}
          onClick={() => void fetchLatestVersions(true)}
        >
          Check for updates
        </Button>
      }
    >
      <Match when={isUpdating()}>
        <span role="status" class={line}>
          <Spinner /> Updating…
        </span>
      </Match>
      <Match when={state() === "checking"}>
        <span role="status" class={line}>
          <Spinner /> Checking…
        </span>
      </Match>
      <Match when={state() === "current"}>
        <span role="status" class={line}>
          <Icon name="confirm-check" /> Up to date
        </span>
      </Match>
      <Match when={state() === "newer"}>
        <Button
          variant="secondary"
          disabled={isSetupRunning()}
          onClick={() => void updateAgent(props.harness.id)}
        >
          Update
        </Button>
      </Match>
    </Switch>
  );
}
