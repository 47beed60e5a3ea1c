import { useLiveValue } from "@engine/live";
import { isLive } from "@engine/world/core";
import { Icon } from "@ui/icons";
import { Button, CloseButton, LabelledCheckbox, TooltipIconButton } from "@ui/kit";
import { createEffect, createSignal, For, on, Show } from "solid-js";
import { AttachmentStrip } from "../attachments/attachment-strip";
import { hasReadingAttachments, pasteAttachments, pickAttachmentFiles } from "../attachments/strip";
import { AgentPicker } from "../setup/agent-picker";
import type { AgentChoice } from "../setup/agents";
import {
  type ChatFrameContext,
  composerText,
  focusCount,
  frameContext,
  pickedChoices,
  setComposerText,
  setFrameContext,
  setPickedChoices,
} from "./conversation";

/** Where the person writes, with all that goes with the message. */
export function ChatComposer(props: {
  running: boolean;
  /** Why nothing can be sent. */
  blocked: string | null;
  canSend: boolean;
  choice: AgentChoice | null;
  onChoose: (choice: AgentChoice) => void;
  /** Looks for agents anew. */
  onProbe: () => void;
  onSend: () => void;
  onStop: () => void;
}) {
  let field!: HTMLTextAreaElement;
  const hasAgent = () => props.choice !== null;
  /** How many of the calls for the focus have been answered. */
  const [focused, setFocused] = createSignal(0);
  createEffect(
    on([focusCount, hasAgent], ([count, canType]) => {
      if (count === focused() || !canType) return;
      setFocused(count);
      requestAnimationFrame(() => {
        field.focus();
        field.setSelectionRange(field.value.length, field.value.length);
      });
    }),
  );
  const sendLabel = () => props.blocked ?? (hasReadingAttachments() ? "Reading the attachments…" : "Send");

  return (
    <div class="shrink-0 px-2 pb-2">
      <Show when={props.blocked}>{(text) => <p class="px-1 pb-2 text-muted-foreground">{text()}</p>}</Show>
      <div class="rounded-xl bg-input p-1 has-[textarea:focus-visible]:outline has-[textarea:focus-visible]:-outline-offset-1">
        <Show when={frameContext()}>{(about) => <FrameChip about={about()} />}</Show>
        <Show when={frameContext()?.choices}>{(choices) => <Choices choices={choices()} />}</Show>
        <AttachmentStrip />
        <textarea
          ref={field}
          rows={1}
          aria-label="Message your AI"
          placeholder={frameContext()?.choices ? "Something else…" : "Do anything"}
          disabled={!hasAgent()}
          value={composerText()}
          class="field-sizing-content block max-h-40 min-h-7 w-full resize-none bg-transparent px-2 py-[5px] text-sm leading-[18px] outline-none disabled:opacity-50"
          onInput={(event) => setComposerText(event.currentTarget.value)}
          onPaste={pasteAttachments}
          on:keydown={(event) => {
            event.stopPropagation();
            if (event.key !== "Enter" || event.shiftKey || event.isComposing) return;
            event.preventDefault();
            if (props.canSend) props.onSend();
          }}
        />
        <div class="flex items-center">
          <TooltipIconButton
            icon="attachment"
            size="icon-square"
            label="Attach photos or videos — or drop / paste them here"
            aria-label="Attach photos or videos"
            disabled={!hasAgent()}
            onClick={() => void pickAttachmentFiles()}
          />
          <AgentPicker choice={props.choice} onChoose={props.onChoose} onOpen={props.onProbe} />
          <span class="flex-1" />
          <Show
            when={props.running}
            fallback={
              <Button
                variant={props.canSend ? "default" : "secondary"}
                size="icon-square"
                aria-label={sendLabel()}
                title={sendLabel()}
                disabled={!props.canSend}
                onClick={() => props.onSend()}
              >
                <Icon name="arrow-top" />
              </Button>
            }
          >
            <Button
              variant="secondary"
              size="icon-square"
              aria-label="Stop"
              title="Stop"
              onClick={() => props.onStop()}
            >
              <Icon name="stop" />
            </Button>
          </Show>
        </div>
      </div>
    </div>
  );
}

function FrameChip(props: { about: ChatFrameContext }) {
  const isThere = useLiveValue((world) => isLive(world, props.about.frame.id), true);
  return (
    <span
      title={props.about.frame.name}
      class="mx-1 mt-1 inline-flex h-6 max-w-[calc(100%-8px)] items-center rounded-md bg-input-fill pr-0.5"
      classList={{ hidden: !isThere() }}
    >
      <Icon name="frame" />
      <span class="min-w-0 truncate">{props.about.frame.name}</span>
      <CloseButton
        aria-label="Remove the frame"
        class="size-5"
        onClick={() => {
          setFrameContext(null);
          setPickedChoices([]);
        }}
      ></CloseButton>
    </span>
  );
}

function Choices(props: { choices: readonly string[] }) {
  const close = () => {
    setFrameContext((about) => about && { ...about, choices: undefined });
    setPickedChoices([]);
  };
  return (
    <fieldset class="flex flex-col pt-1 pl-2">
      <div class="flex h-6.5 items-center">
        <legend class="flex-1 text-muted-foreground">Choose one or more</legend>
        <CloseButton aria-label="Close the choices" class="size-6" onClick={close} />
      </div>
      <For each={props.choices}>
        {(choice) => (
          <LabelledCheckbox
            label={choice}
            class="min-h-6.5"
            checked={pickedChoices().includes(choice)}
            onChange={(on) =>
              setPickedChoices((picked) => {
                const others = picked.filter((one) => one !== choice);
                return on ? [...others, choice] : others;
              })
            }
          />
        )}
      </For>
    </fieldset>
  );
}
