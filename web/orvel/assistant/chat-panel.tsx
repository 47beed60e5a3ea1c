/*
 * Shows a member's chat with their own agent and lets that agent use the Orvel tools. Messages
 * from the field, a starter or an accepted plan all pass through send, which hands them to the
 * chat host; the host's state then comes back through the active chat's items. In the other
 * direction, assistant calls arrive through the offer and are answered by the tools, which also
 * keep the plans that the cards under a turn display. Tools and draft belong to a session found by
 * relay and member, so they outlast a single panel.
 */
import {
  activeChatId,
  activeChatItems,
  assistantHarnesses,
  callChatHost,
  isAssistantReady,
  isChatLoading,
  isChatRunning,
  openChat,
} from "@ai/assistant/chat/host/chat-host";
import { ChatHistoryMenu } from "@ai/assistant/chat/panel/chat-history";
import { useChatConnection } from "@ai/assistant/chat/panel/connection";
import { connectionError, sendError, showSendError } from "@ai/assistant/chat/panel/conversation";
import { ChatTranscript } from "@ai/assistant/chat/panel/transcript";
import { activeAgentChoice, chooseAgent } from "@ai/assistant/chat/setup/agents";
import { ChooseModelsDialog } from "@ai/assistant/chat/setup/choose-models";
import { AgentSetupCard } from "@ai/assistant/chat/setup/setup-card";
import { offerToAssistants } from "@ai/assistant/link/offers";
import type { ChatItem } from "@contracts/agent";
import { orvelOrganiseProject } from "@contracts/orvel-organise";
import { Button, CloseButton, cn, TooltipIconButton } from "@ui/kit";
import { createMemo, createSignal, For, onCleanup, Show } from "solid-js";
import "../app/orvel.css";
import { OrvelChatComposer } from "./composer";
import type { OrganiseRelay } from "./relay";
import { chatSessionOf } from "./session";
import { OrganiseSuggestionCard } from "./suggestion-card";
import { withLabel } from "./tool-label";
import type { OrvelOrganiseTools } from "./tools";

/**
 * onClose is reached only from the floating panel's header, and actionsAt has an effect only
 * together with docked.
 */
interface OrvelChatPanelProps {
  /** Whose boards it is about. */
  userId: string;
  link: OrganiseRelay;
  /** For the panel that floats; the docked one can't be closed. */
  onClose?: () => void;
  /** It fills a place that the page keeps for it. */
  docked?: boolean;
  /** Where in that place the buttons go; without it they have a bar of their own. In pixels. */
  actionsAt?: { left: number; top: number };
}

/** The chat with the member's own agent, which sorts their boards in Orvel. */
export function OrvelChatPanel(props: OrvelChatPanelProps) {
  // Keyed because MemberChat takes its project, tools, draft and offer from the user id once.
  // Another member therefore gets a newly built chat, and an empty id shows nothing.
  return (
    <Show when={props.userId} keyed>
      {(userId) => <MemberChat {...props} userId={userId} />}
    </Show>
  );
}

const STARTERS = [
  "Suggest boards for my saves",
  "Sort my unsorted saves into my boards",
  "Put my boards into a better order",
];

/**
 * Null means that chatting is possible. Once the harnesses are known a connection error no longer
 * counts, and what is left to check is whether one of them is set up.
 */
function blockedText(): string | null {
  if (assistantHarnesses()) return isAssistantReady() ? null : "Set up Claude or ChatGPT above to chat.";
  return connectionError() === null
    ? "Connecting…"
    : "The chat could not start. Close this panel and try again.";
}

function MemberChat(props: OrvelChatPanelProps) {
  const projectId = orvelOrganiseProject(props.userId);
  // The draft is a signal of the session, not of this component, so a half-written sentence is
  // still there when the panel is mounted elsewhere.
  const { tools, draft } = chatSessionOf(props.link, props.userId);
  const [text, setText] = draft;
  // Nobody heard of changes while there was no panel.
  tools.invalidate();
  props.link.onChanged(tools.invalidate);
  const offer = offerToAssistants({
    projectId,
    onlyChat: () => true,
    answer: (method, params) => answerAssistant(tools, projectId, method, params),
  });
  onCleanup(offer.withdraw);
  const connect = useChatConnection(projectId);

  const [isSending, setIsSending] = createSignal(false);
  const [sendCount, setSendCount] = createSignal(0);
  // isSending covers the time between the press and the moment the host reports the chat as
  // running; without it a second press could send twice.
  const isBusy = () => isSending() || isChatRunning() || blockedText() !== null || !activeAgentChoice();

  const canSend = () => !isBusy() && text().trim() !== "";

  // Refuses quietly when there is nothing to say, no agent is chosen or the chat is busy, so
  // callers need not check first.
  async function send(message: string): Promise<void> {
    const choice = activeAgentChoice();
    if (!message.trim() || !choice || isBusy()) return;
    // Only a message that came from the field empties it. A starter or an accepted plan differs
    // from the draft and leaves it alone.
    if (message === text()) setText("");
    setIsSending(true);
    setSendCount((count) => count + 1);
    // Of several tabs that show these boards, the one in which the member asks does the work.
    offer.renew();
    // Remembered before the wait, to compare afterwards. For a new chat it is null: if the host
    // answers "chat-1" and the member is still on the new chat, that one is opened; if they went
    // to another, they stay there.
    const chatId = activeChatId();
    try {
      const sent = { chatId: chatId ?? undefined, projectId, text: message.trim(), ...choice };
      const answer = await callChatHost("turn.send", sent);
      // The member may have gone to another chat meanwhile.
      if (activeChatId() === chatId && answer.chatId !== chatId) openChat(answer.chatId).catch(showSendError);
    } catch (error) {
      showSendError(error);
      // Puts the failed message above whatever was typed meanwhile: "a" failed and "b" typed gives
      // "a", a line break and "b". With an empty field the filter leaves no stray line break. A
      // failed starter lands in the field as well.
      setText((now) => [message, now].filter(Boolean).join("\n"));
    } finally {
      setIsSending(false);
    }
  }

  const items = createMemo(() => activeChatItems().map(withLabel));
  // A function, so that whichever place shows the buttons builds its own.
  const buttons = () => (
    <>
      <ChatHistoryMenu />
      <TooltipIconButton
        icon="plus-add"
        label="New chat"
        disabled={activeChatId() === null || isChatRunning()}
        onClick={() => void openChat(null)}
      />
    </>
  );
  // Only the last turn gets an onAccept, so older plans remain readable without a button. The send
  // error waits until the harnesses are known; before that the composer's blocked text tells what
  // is wrong.
  return (
    <section
      aria-label="Chat"
      class={cn(
        "orvel relative flex h-full min-h-0 flex-col bg-background text-foreground text-xs",
        props.docked ? "w-full" : "w-85 border-l",
      )}
    >
      <Show
        when={props.docked && props.actionsAt}
        fallback={
          <header
            class={cn(
              "flex shrink-0 items-center pr-2 pl-3",
              props.docked ? "h-10 text-muted-foreground" : "h-12 text-sm",
            )}
          >
            <h2 class="flex-1 font-medium">Chat</h2>
            {buttons()}
            <Show when={!props.docked}>
              <CloseButton onClick={() => props.onClose?.()} />
            </Show>
          </header>
        }
      >
        {(place) => (
          <div
            class="absolute z-10 flex items-center"
            style={{ left: `${place().left}px`, top: `${place().top}px` }}
          >
            {buttons()}
          </div>
        )}
      </Show>
      <AgentSetupCard purpose="ask for boards" />
      <ChooseModelsDialog />
      <ChatTranscript
        items={items()}
        running={isChatRunning()}
        sendCount={sendCount()}
        chatKey={activeChatId() ?? "draft"}
        intro={
          <Show when={!isChatLoading()}>
            <Beginning disabled={isBusy()} onSend={(message) => void send(message)} />
          </Show>
        }
        footer={(_, turnItems, isLastTurn) => (
          <TurnSuggestion
            items={turnItems()}
            tools={tools}
            disabled={isBusy()}
            onAccept={isLastTurn() ? (message) => void send(message) : undefined}
          />
        )}
      />
      <Show when={assistantHarnesses() && sendError()}>
        {(error) => (
          <p role="alert" class="wrap-anywhere shrink-0 px-3 pb-2 text-destructive-text">
            {error()}
          </p>
        )}
      </Show>
      <OrvelChatComposer
        text={text()}
        onText={setText}
        running={isChatRunning()}
        blocked={blockedText()}
        canSend={canSend()}
        choice={activeAgentChoice()}
        onChoose={chooseAgent}
        onProbe={() => void connect(true)}
        onSend={() => void send(text())}
        onStop={() => void callChatHost("turn.interrupt", { chatId: activeChatId()! })}
      />
    </section>
  );
}

/**
 * Being async, it turns every throw here into a rejected promise, which is how the caller learns
 * of a refusal.
 */
async function answerAssistant(
  tools: OrvelOrganiseTools,
  projectId: string,
  method: string,
  { project, name, arguments: args }: Record<string, unknown>,
): Promise<object> {
  // Checked before any method, so a call for "orvel:bob" never reaches the tools of "orvel:ann". A
  // missing or empty project is not compared.
  if (typeof project === "string" && project && project !== projectId)
    throw new Error("This chat belongs to another Velk window. Nothing was changed.");
  if (method === "describe") return tools.describe();
  // A missing name becomes an empty string, so the tools get a string in any case.
  if (method === "call_tool") return tools.call(String(name ?? ""), args);
  throw new Error(`Unknown method "${method}"`);
}

/**
 * A starter is sent at once and does not pass through the field.
 */
function Beginning(props: { disabled: boolean; onSend: (message: string) => void }) {
  return (
    <div class="flex flex-col gap-1 pt-2 text-sm leading-[18px]">
      <h3 class="font-medium text-base leading-5">Sort your saves with your own AI.</h3>
      <p class="text-muted-foreground">
        It reads your boards and saves, suggests new boards and fills them. You can undo every change.
      </p>
      <div class="mt-2 flex flex-col items-start gap-1">
        <For each={STARTERS}>
          {(starter) => (
            <Button
              variant="secondary"
              class="h-auto min-h-7 whitespace-normal py-1 text-left"
              disabled={props.disabled}
              onClick={() => props.onSend(starter)}
            >
              {starter}
            </Button>
          )}
        </For>
      </div>
    </div>
  );
}

/** The last plan that the assistant showed in a turn, while the tools still know it. */
function TurnSuggestion(props: {
  items: readonly ChatItem[];
  tools: OrvelOrganiseTools;
  disabled: boolean;
  /** Without it the plan has had its answer. */
  onAccept?: (message: string) => void;
}) {
  // Reads the plan's key from the tool's output: "[suggestion ab12]" gives "ab12". With no
  // finished step, no such mark, or a key that the tools no longer know, there is no card.
  const suggestion = createMemo(() => {
    // Steps that are still running are passed over, so an earlier plan of the turn stays visible
    // until the next one is done. The name is compared by its end because it can carry a prefix,
    // as in "mcp__velk__orvel_suggest".
    const step = props.items.findLast(
      (item) => item.kind === "tool" && item.status === "done" && item.name.endsWith("orvel_suggest"),
    );
    const key = step?.kind === "tool" && /\[suggestion ([a-z\d]+)\]/.exec(step.output ?? "")?.[1];
    return key ? props.tools.suggestion(key) : undefined;
  });
  // Without onAccept the card gets undefined instead of a function that does nothing. The reply
  // sent for the member speaks of making boards if at least one in the plan is new, and is "Yes,
  // do that." otherwise.
  return (
    <Show when={suggestion()}>
      {(shown) => (
        <OrganiseSuggestionCard
          suggestion={shown()}
          pictures={props.tools.pictures()}
          disabled={props.disabled}
          onAccept={
            props.onAccept &&
            (() =>
              props.onAccept?.(
                shown().boards.some(({ isNew }) => isNew) ? "Yes, make these boards." : "Yes, do that.",
              ))
          }
        />
      )}
    </Show>
  );
}
