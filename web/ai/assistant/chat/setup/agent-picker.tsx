/*
 * Shows the current agent and model on a button and opens a menu with the models of each agent.
 * The choice itself belongs to the parent: it comes in as a prop, and a picked model goes back
 * through a callback. Agents that are ready list their enabled models; the others get one item
 * that can ask for the setup card. While there are no agents to list, the menu says that it is
 * connecting.
 */
import type { HarnessRecord } from "@contracts/agent";
import { Icon } from "@ui/icons";
import {
  Button,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuGroup,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
  MenuEmptyItem,
  MenuGroupLabel,
  useMenuActionAfterClose,
} from "@ui/kit";
import { For, Show } from "solid-js";
import { assistantHarnesses } from "../host/chat-host";
import {
  type AgentChoice,
  enabledAssistantModels,
  HARNESS_NAMES,
  readyHarnesses,
  setSetupCardRequested,
} from "./agents";
import { openChooseModels } from "./choose-models";
import { HarnessIcon } from "./setup-card";

/** Chooses who answers the next message. */
export function AgentPicker(props: {
  /**
   * Null shows "No agent" on the button and leaves every model in the menu without a check mark.
   */
  choice: AgentChoice | null;
  /**
   * Gets harness and model together, since a model's id is only looked up within its harness.
   */
  onChoose: (choice: AgentChoice) => void;
  /**
   * Called when the menu opens, not when it closes.
   */
  onOpen: () => void;
}) {
  // The item "Choose models…" arms its action on this object, and the menu's content passes it the
  // closing event. Both must use the same instance, or the armed action would not meet the close
  // that it waits for.
  const afterClose = useMenuActionAfterClose();
  // Reads the list anew on each call, so the label follows changes in it. While the list is
  // loading, or when the chosen model is no longer in it, the agent's name stands in: a choice
  // whose model is "default" shows simply as the agent, unless a model has that id.
  const label = (choice: AgentChoice) =>
    assistantHarnesses()
      ?.find(({ id }) => id === choice.harness)
      ?.models.find(({ id }) => id === choice.model)?.label ?? HARNESS_NAMES[choice.harness];
  // A model is marked as chosen only if harness and model both match, so equal model ids under two
  // agents don't mark both. The last item, with its separator, needs at least one ready agent,
  // because the dialog it opens lists only those.
  return (
    <DropdownMenu placement="top-start" onOpenChange={(open) => open && props.onOpen()}>
      <DropdownMenuTrigger
        as={Button}
        variant="ghost"
        class="min-w-0 shrink gap-0 px-0.5"
        aria-label="Choose the agent and model"
      >
        <Show when={props.choice} fallback={<span class="pl-1.5">No agent</span>}>
          {(choice) => (
            <>
              <HarnessIcon id={choice().harness} />
              <span class="min-w-0 truncate">{label(choice())}</span>
            </>
          )}
        </Show>
        <Icon name="chevron-down" class="size-4 p-0 text-muted-foreground" />
      </DropdownMenuTrigger>
      <DropdownMenuContent class="w-52" onCloseAutoFocus={afterClose.onCloseAutoFocus}>
        <For each={assistantHarnesses()} fallback={<MenuEmptyItem>Connecting…</MenuEmptyItem>}>
          {(harness, at) => (
            <>
              <Show when={at() > 0}>
                <DropdownMenuSeparator />
              </Show>
              <DropdownMenuGroup>
                <MenuGroupLabel>{HARNESS_NAMES[harness.id]}</MenuGroupLabel>
                <Show when={harness.status === "ready"} fallback={<UnreadyItem harness={harness} />}>
                  <For each={enabledAssistantModels(harness)}>
                    {(model) => (
                      <DropdownMenuItem
                        onSelect={() => props.onChoose({ harness: harness.id, model: model.id })}
                      >
                        <HarnessIcon
                          id={harness.id}
                          class="-ml-1.5 group-data-[highlighted]/item:text-inherit"
                        />
                        <span class="min-w-0 flex-1 truncate">{model.label}</span>
                        <Show when={props.choice?.harness === harness.id && props.choice.model === model.id}>
                          <Icon name="confirm-check" title="Chosen" />
                        </Show>
                      </DropdownMenuItem>
                    )}
                  </For>
                </Show>
              </DropdownMenuGroup>
            </>
          )}
        </For>
        <Show when={readyHarnesses().length}>
          <DropdownMenuSeparator />
          <DropdownMenuItem onSelect={() => afterClose.arm(openChooseModels)}>
            <Icon name="settings" class="-ml-1.5" />
            Choose models…
          </DropdownMenuItem>
        </Show>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/**
 * Holds just the states that the person can do something about. A state without an entry makes the
 * item disabled, and its text then comes from the record's detail or, without one, is
 * "Unavailable". The action is only a label at the item's end: selecting the item asks for the
 * setup card and starts no step.
 */
const STATUS_TEXTS: Partial<Record<HarnessRecord["status"], { text: string; action: string }>> = {
  "not-installed": { text: "Not installed", action: "Install" },
  "signed-out": { text: "Signed out", action: "Sign in" },
};

/** Leads to the card that sets the agent up. */
function UnreadyItem(props: { harness: HarnessRecord }) {
  // A function, so that the item changes along with the agent's status while the menu is open.
  const status = () => STATUS_TEXTS[props.harness.status];
  return (
    <DropdownMenuItem
      disabled={!status()}
      title={props.harness.detail}
      onSelect={() => setSetupCardRequested(true)}
    >
      <HarnessIcon id={props.harness.id} class="-ml-1.5 group-data-[highlighted]/item:text-inherit" />
      <span class="min-w-0 flex-1 truncate text-muted-foreground group-data-[highlighted]/item:text-inherit">
        {status()?.text ?? props.harness.detail ?? "Unavailable"}
      </span>
      {status()?.action}
    </DropdownMenuItem>
  );
}
