/*
 * Puts the chat together for the open project: header, agent setup, transcript, error line and
 * composer. State lives in the conversation and chat host modules, so the panel can be closed and
 * mounted again without losing it; the panel reads their signals and passes values and callbacks
 * down. Sending runs through `sendTurn`, whether it starts in the composer or in a quick action's
 * request. Two effects keep the frame context in step with the open chat and take in new requests.
 */
import { useEngine } from "@ui/controls";
import { TooltipIconButton } from "@ui/kit";
import { createEffect, createMemo, For, type JSX, on, Show, untrack } from "solid-js";
import { enableLinkForChat } from "../../link";
import { openAttachments, useAttachmentDrop } from "../attachments/strip";
import {
  activeChatId,
  activeChatItems,
  assistantHarnesses,
  callChatHost,
  isAssistantReady,
  isChatLoading,
  isChatRunning,
  openChat,
} from "../host/chat-host";
import { ChatItemView } from "../messages/chat-item";
import { TurnUndoBar } from "../messages/turn-undo-bar";
import { activeAgentChoice, chooseAgent } from "../setup/agents";
import { ChooseModelsDialog } from "../setup/choose-models";
import { AgentSetupCard } from "../setup/setup-card";
import { ChatHistoryMenu, RecentChats } from "./chat-history";
import { ChatComposer } from "./composer";
import { useChatConnection } from "./connection";
import {
  blockingText,
  connectionError,
  focusComposer,
  frameContext,
  frameRequest,
  localSteps,
  localTurnKey,
  offerText,
  sendCount,
  sendError,
  setFrameContext,
  setFrameRequest,
  setLocalSteps,
  setPickedChoices,
} from "./conversation";
import { canSend, sendTurn } from "./send-turn";
import { ChatTranscript } from "./transcript";

/** The chat with the person's own agent about the open project. `tabs` are those of the panel that it stands in. */
export function ChatPanel(props: { tabs: JSX.Element }) {
  const { world } = useEngine();
  openAttachments(world.projectId);
  const drop = useAttachmentDrop(world);
  enableLinkForChat(world.projectId);
  // Connecting starts with this call; the returned function is kept so that opening the agent
  // picker can look for agents anew.
  const connect = useChatConnection(world.projectId);

  const isNewChat = () => activeChatId() === null;
  takeFrameRequests((text) => void sendTurn(world, text));
  createEffect(
    on(activeChatId, (chatId) => {
      // Local steps are shown only where a chat has no messages yet, so they end once a real chat
      // is open.
      if (chatId) setLocalSteps([]);
      const about = untrack(frameContext);
      // A frame not yet sent, with a null `chatId`, survives a switch to the empty chat. One that
      // belongs to "chat-1" is dropped when another chat or a new one opens. Code that turns a
      // draft into a chat must therefore set the context's `chatId` before `activeChatId` changes.
      if (about && (chatId ? about.chatId !== chatId : about.sent)) setFrameContext(null);
    }),
  );

  // A failed send goes before a lost connection. Until the agents are known neither is shown here,
  // because the composer's blocking text already tells how the connection stands.
  const error = createMemo(() => (assistantHarnesses() ? (sendError() ?? connectionError()) : null));
  return (
    <section
      data-velk-chat
      aria-label="Chat"
      class="relative flex min-h-0 flex-1 flex-col"
      onDragEnter={drop.onDragEnter}
      onDragOver={drop.onDragOver}
      onDragLeave={drop.onDragLeave}
      onDrop={drop.onDrop}
    >
      <Show when={drop.dragging()}>
        <div class="pointer-events-none absolute inset-1 z-10 grid place-items-center rounded-lg border border-ring border-dashed bg-background/90 p-4 text-center">
          Drop photos or videos to show your AI
        </div>
      </Show>
      <header class="mt-1 flex h-7 shrink-0 items-center pr-2 pl-3">
        <div class="flex-1">{props.tabs}</div>
        <ChatHistoryMenu />
        <TooltipIconButton
          icon="plus-add"
          label="New chat"
          disabled={isNewChat()}
          onClick={() => void openChat(null)}
        />
      </header>
      <AgentSetupCard />
      <ChooseModelsDialog />
      <ChatTranscript
        items={activeChatItems()}
        running={isChatRunning()}
        sendCount={sendCount()}
        chatKey={activeChatId() ?? "draft"}
        footer={(turnKey) => <TurnUndoBar turnKey={turnKey} />}
        intro={
          <Show when={!isChatLoading()}>
            <Beginning />
          </Show>
        }
      />
      <Show when={error()}>
        {(text) => (
          <p role="alert" class="wrap-anywhere shrink-0 px-3 pb-2 text-destructive-text">
            {text()}
          </p>
        )}
      </Show>
      <ChatComposer
        running={isChatRunning()}
        blocked={blockingText()}
        canSend={canSend()}
        choice={activeAgentChoice()}
        onChoose={chooseAgent}
        onProbe={() => void connect(true)}
        onSend={() => void sendTurn(world)}
        onStop={() => void callChatHost("turn.interrupt", { chatId: activeChatId()! })}
      />
    </section>
  );
}

/** Brings the frames that quick actions ask about into the chat, for the life of the calling component. */
function takeFrameRequests(send: (text: string) => void): void {
  createEffect(
    on(frameRequest, (request) => {
      // Clearing the request below runs this effect again, and that second run ends here.
      if (!request) return;
      // Takes out the two fields that are meant for this moment only, so they don't end up in the
      // lasting context.
      const { fresh, sendNow, ...about } = request;
      // The request is kept outside the panel, so one made before the panel was mounted is still
      // found. Left in place, it would be carried out again at the next mount.
      setFrameRequest(null);
      if (fresh) void openChat(null);
      setLocalSteps([]);
      setPickedChoices([]);
      // Read after `openChat`, so that a fresh request is tied to the empty chat. With "chat-1"
      // open and `fresh` false, the context starts as sent and belongs to "chat-1".
      const chatId = activeChatId();
      setFrameContext({ ...about, chatId, sent: chatId !== null });
      focusComposer();
      if (sendNow) waitingToSend = sendNow;
    }),
  );
  /** Said for the person as soon as somebody listens. */
  let waitingToSend: string | null = null;
  createEffect(() => {
    // `waitingToSend` is a plain variable that wakes nobody, so this read is what runs the effect
    // on a new request. It is created after the effect above so that the text is already there.
    frameRequest();
    const isKnown = assistantHarnesses() !== undefined || connectionError() !== null;
    // Worked out before the early return, so the effect follows the signals behind it even while
    // the text has to wait.
    const canGo = canSend(waitingToSend ?? "");
    if (!waitingToSend || !isKnown) return;
    const text = waitingToSend;
    // Emptied before sending, since sending may change signals that this effect follows, and a
    // second run would send the text twice.
    waitingToSend = null;
    if (canGo) send(text);
    else offerText(text);
  });
}

/** What stands in a chat that has no message yet. */
function Beginning() {
  // Local steps go first, then the frame's greeting, then the general introduction. The greeting
  // can be asserted because without steps the outer condition holds only if there is one. The undo
  // bar waits until the last step is an answer and a turn key is set.
  return (
    <Show
      when={localSteps().length || frameContext()?.greeting}
      fallback={
        <div class="flex flex-col gap-1 pt-2 text-sm leading-[18px]">
          {/* Without an agent the way to one takes the room. */}
          <Show when={!assistantHarnesses() || isAssistantReady()}>
            <h2 class="font-medium text-base leading-5">Work on this project with your own AI.</h2>
            <p class="text-muted-foreground">
              Ask for an edit, such as “make the title rise in”, “add a 1080×1920 version of this scene” or
              “slow the marquee down”. It changes the project, and every change can be undone.
            </p>
          </Show>
          <RecentChats />
        </div>
      }
    >
      <For
        each={localSteps()}
        fallback={
          <ChatItemView item={{ id: "greeting", kind: "assistant", text: frameContext()!.greeting! }} />
        }
      >
        {(item) => <ChatItemView item={item} />}
      </For>
      <Show when={localSteps().at(-1)?.kind === "assistant" && localTurnKey()}>
        {(turnKey) => <TurnUndoBar turnKey={turnKey()} />}
      </Show>
    </Show>
  );
}
