/*
 * Walks the person through installing an agent and signing in to it. The card lists a row for each
 * agent, with one action that fits its status and, below it, the progress of its latest setup
 * step. The buttons only start steps through the chat host; what is shown comes back through the
 * shared setup state and the list of agents. While one step runs, the buttons that start another
 * are disabled, and the row it belongs to offers to cancel it.
 */
import type { HarnessRecord } from "@contracts/agent";
import { openOutside } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button, CloseButton, cn, Input, Spinner, userFacingErrorMessage } from "@ui/kit";
import { createSignal, For, onMount, Show } from "solid-js";
import { CopyField } from "../../link/copy-field";
import { assistantHarnesses, callChatHost, isAssistantReady } from "../host/chat-host";
import {
  HARNESS_NAMES,
  HARNESS_NEEDS,
  harnessIcon,
  hasSetupFailed,
  INSTALL_COMMANDS,
  installAgent,
  isSetupRunning,
  isSetupRunningFor,
  runSetupStep,
  setSetupCardRequested,
  setupCardRequested,
  setupStateOf,
  setupStatusText,
} from "./agents";

/**
 * Brings an agent onto this machine and signs it in with the person's own plan. It is there while no agent is ready, or
 * when the person has asked for it.
 */
export function AgentSetupCard(props: {
  /** What the person can do once an agent is there. */
  purpose?: string;
}) {
  // An undefined list means that the agents aren't known yet, and the card stays hidden then, so
  // it doesn't flash up for someone whose agent is ready.
  const isNeeded = () => assistantHarnesses() !== undefined && (!isAssistantReady() || setupCardRequested());
  // The close button is there only with a ready agent. Closing just takes back the request, which
  // would not hide a card that is shown because no agent is ready.
  return (
    <Show when={isNeeded()}>
      <section
        aria-label="Connect your AI"
        class="relative mx-2 mt-2 min-h-0 overflow-y-auto rounded-xl bg-card py-3 pr-2 pl-3"
      >
        <h2 class="font-medium text-base leading-5">Connect your AI</h2>
        <p class="mt-0.5 mb-2 text-muted-foreground text-sm leading-[18px]">
          Chat uses your own Claude or ChatGPT plan. Set one up here, then{" "}
          {props.purpose ?? "ask for edits in this project"}.
        </p>
        <Show when={isAssistantReady()}>
          <CloseButton class="absolute top-1.5 right-1.5" onClick={() => setSetupCardRequested(false)} />
        </Show>
        <For each={assistantHarnesses()}>{(harness) => <AgentRow harness={harness} />}</For>
      </section>
    </Show>
  );
}

export function HarnessIcon(props: { id: HarnessRecord["id"]; class?: string }) {
  // Classes from the caller come last.
  return (
    <Icon name={harnessIcon(props.id)} class={cn(props.id === "claude" && "text-[#d97757]", props.class)} />
  );
}

function AgentRow(props: { harness: HarnessRecord }) {
  const id = () => props.harness.id;
  // The command for a terminal stands in for the install button: an agent that isn't installed
  // gets one or the other, depending on canInstall. The status line stays after a step has ended,
  // and a cancelled step keeps the plain colour because hasSetupFailed leaves it out. The link and
  // the code field belong to the browser phase alone, so the field, with anything typed into it,
  // goes away when that phase ends.
  return (
    <div>
      <div class="-ml-1 flex min-h-11 items-center gap-1">
        <HarnessIcon id={id()} />
        <div class="min-w-0 flex-1">
          <div class="font-medium text-sm">{HARNESS_NAMES[id()]}</div>
          <div class="text-muted-foreground">{HARNESS_NEEDS[id()]}</div>
        </div>
        <AgentAction harness={props.harness} />
      </div>
      <Show when={props.harness.status === "not-installed" && !props.harness.canInstall}>
        <div class="pb-2">
          <CopyField label="Install it in a terminal" value={INSTALL_COMMANDS[id()]} />
        </div>
      </Show>
      <Show when={setupStateOf(id())}>
        {(state) => (
          <div class="flex flex-col items-start gap-2 pb-2 text-muted-foreground">
            <p
              role="status"
              title={state().detail}
              class={cn(
                "-ml-1 flex items-center gap-0.5",
                hasSetupFailed(state()) && "ml-0 text-destructive-text",
              )}
            >
              <Show when={isSetupRunningFor(id())}>
                <Spinner class="size-5 p-0.5" />
              </Show>
              {setupStatusText(state())}
            </p>
            <Show when={state().phase === "waiting-browser" && state().url}>
              {(url) => (
                <button
                  type="button"
                  class="border-border-input border-b text-left hover:text-foreground"
                  onClick={() => openOutside(url())}
                >
                  Browser didn't open? Open the sign-in page
                </button>
              )}
            </Show>
            <Show when={state().phase === "waiting-browser" && state().needsCode}>
              <SignInCode />
            </Show>
          </div>
        )}
      </Show>
    </div>
  );
}

function AgentAction(props: { harness: HarnessRecord }) {
  const id = () => props.harness.id;
  // Asked in this order: a running step, then ready, then not installed. Cancel comes first
  // because the status alone doesn't tell that a step is under way. Whatever is neither ready nor
  // missing gets "Sign in". Install goes on to the sign-in by itself if the agent is signed out
  // afterwards, while "Sign in" runs that single step.
  return (
    <Show
      when={!isSetupRunningFor(id())}
      fallback={
        <Button variant="secondary" onClick={() => void callChatHost("setup.cancel", {})}>
          Cancel
        </Button>
      }
    >
      <Show when={props.harness.status !== "ready"} fallback={<span class="px-2">Ready</span>}>
        <Show
          when={props.harness.status === "not-installed"}
          fallback={
            <Button
              variant="secondary"
              disabled={isSetupRunning()}
              onClick={() => void runSetupStep(id(), "sign-in")}
            >
              Sign in
            </Button>
          }
        >
          <Show when={props.harness.canInstall}>
            <Button variant="secondary" disabled={isSetupRunning()} onClick={() => void installAgent(id())}>
              Install
            </Button>
          </Show>
        </Show>
      </Show>
    </Show>
  );
}

/** Some sign-in pages end with a code instead of coming back by themselves. */
function SignInCode() {
  // Filled by the ref before onMount runs, hence the assertion.
  let form!: HTMLDivElement;
  // In a low window the card is scrolled.
  onMount(() => form.scrollIntoView({ block: "nearest" }));
  const [code, setCode] = createSignal("");
  const [error, setError] = createSignal<string | null>(null);
  async function send() {
    // The button is disabled for an empty code, but the Enter key comes here directly, so the test
    // is needed here as well.
    if (!code().trim()) return;
    setError(null);
    try {
      await callChatHost("setup.code", { code: code() });
      // Only after the host has taken the code. On failure the text stays in the field, so the
      // person can correct it or send it again.
      setCode("");
    } catch (thrown) {
      setError(userFacingErrorMessage(thrown, "The code didn’t arrive. Try again."));
    }
  }
  return (
    <div ref={form} class="flex w-full flex-col gap-2">
      <span>If your browser shows a code, paste it here.</span>
      <div class="flex gap-2">
        <Input
          placeholder="Code"
          aria-label="Code"
          aria-invalid={error() !== null}
          autocomplete="off"
          value={code()}
          onInput={(event) => setCode(event.currentTarget.value)}
          onKeyDown={(event) => {
            // Keeps what is typed here from key handlers on the elements around the field.
            event.stopPropagation();
            // During composition, Enter confirms the characters of an input method and must not
            // send the code.
            if (event.key === "Enter" && !event.isComposing) void send();
          }}
        />
        <Button variant="secondary" disabled={!code().trim()} onClick={() => void send()}>
          Continue
        </Button>
      </div>
      <Show when={error()}>{(text) => <p class="text-destructive-text">{text()}</p>}</Show>
    </div>
  );
}
