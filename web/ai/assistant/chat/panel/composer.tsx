/*
 * Connects the plain message field to the state of the conversation: the unsent text, the frame it
 * is about, the ticked answers and the attachments. Everything is read from and written to shared
 * signals, so what is typed or ticked outlives this component. The frame chip and the choices are
 * two views of the same frame context, and each can be closed by the person.
 */
import { useLiveValue } from "@document/live";
import { isLive } from "@document/world/core";
import { Icon } from "@ui/icons";
import { CloseButton, LabelledCheckbox, TooltipIconButton } from "@ui/kit";
import { For, Show } from "solid-js";
import { AttachmentStrip } from "../attachments/attachment-strip";
import { hasReadingAttachments, pasteAttachments, pickAttachmentFiles } from "../attachments/strip";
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
import { MessageField, type MessageFieldProps } from "./message-field";

/** Where the person writes about the open project, with all that goes with the message. */
export function ChatComposer(props: MessageFieldProps) {
  // The reading label shows only while nothing blocks sending, because the field puts `blocked`
  // first. Attaching needs a chosen agent, the same condition that enables the text area.
  return (
    <MessageField
      {...props}
      text={composerText()}
      onText={setComposerText}
      placeholder={frameContext()?.choices ? "Something else…" : "Do anything"}
      focusCount={focusCount()}
      sendLabel={hasReadingAttachments() ? "Reading the attachments…" : undefined}
      onPaste={pasteAttachments}
      above={
        <>
          <Show when={frameContext()}>{(about) => <FrameChip about={about()} />}</Show>
          <Show when={frameContext()?.choices}>{(choices) => <Choices choices={choices()} />}</Show>
          <AttachmentStrip />
        </>
      }
      buttons={
        <TooltipIconButton
          icon="attachment"
          size="icon-square"
          label="Attach photos or videos — or drop / paste them here"
          aria-label="Attach photos or videos"
          disabled={props.choice === null}
          onClick={() => void pickAttachmentFiles()}
        />
      }
    />
  );
}

function FrameChip(props: { about: ChatFrameContext }) {
  // Only the chip depends on the layer being there. The context stays when the frame is deleted,
  // so the chip can come back.
  const isThere = useLiveValue((world) => isLive(world, props.about.frame.id), true);
  return (
    <Show when={isThere()}>
      <span
        title={props.about.frame.name}
        class="mx-1 mt-1 inline-flex h-6 max-w-[calc(100%-8px)] items-center rounded-md bg-input-fill pr-0.5"
      >
        <Icon name="frame" />
        <span class="min-w-0 truncate">{props.about.frame.name}</span>
        <CloseButton
          aria-label="Remove the frame"
          class="size-5"
          onClick={() => {
            // Closing the chip drops the whole context and with it the list of choices, so the
            // ticks have to go too or they would stay picked with nothing on screen to show them.
            setFrameContext(null);
            setPickedChoices([]);
          }}
        />
      </span>
    </Show>
  );
}

function Choices(props: { choices: readonly string[] }) {
  const close = () => {
    // Keeps the frame and its chip and removes the answers alone, which also turns the placeholder
    // back to "Do anything". A context that is already null stays null.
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
                // Removing first and adding at the end keeps each choice at most once and in the
                // order of ticking: A, B, then A off and on again gives B, A.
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
