import { Icon } from "@ui/icons";
import { Button } from "@ui/kit";
import { createEffect, createSignal, type JSX, on, Show } from "solid-js";
import { AgentPicker } from "../setup/agent-picker";
import type { AgentChoice } from "../setup/agents";

/** What every field for messages is told about the chat that it writes to. */
export interface MessageFieldProps {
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
}

/** Where the person writes, with who is to answer, and the button that sends or stops. */
export function MessageField(
  props: MessageFieldProps & {
    text: string;
    onText: (text: string) => void;
    placeholder: string;
    /** Grows each time the field is to take the keyboard. */
    focusCount: number;
    /** What the button says that sends; else "Send". */
    sendLabel?: string;
    /** What goes with the message, above it. */
    above?: JSX.Element;
    /** Buttons in front of the agent's name. */
    buttons?: JSX.Element;
    onPaste?: (event: ClipboardEvent) => void;
  },
) {
  let field!: HTMLTextAreaElement;
  const hasAgent = () => props.choice !== null;
  /** How many of the calls for the focus have been answered. */
  const [focused, setFocused] = createSignal(0);
  createEffect(
    on([() => props.focusCount, hasAgent], ([count, canType]) => {
      if (count === focused() || !canType) return;
      setFocused(count);
      requestAnimationFrame(() => {
        field.focus();
        field.setSelectionRange(field.value.length, field.value.length);
      });
    }),
  );
  const sendLabel = () => props.blocked ?? props.sendLabel ?? "Send";

  return (
    <div class="shrink-0 px-2 pb-2">
      <Show when={props.blocked}>{(text) => <p class="px-1 pb-2 text-muted-foreground">{text()}</p>}</Show>
      <div class="rounded-xl bg-input p-1 has-[textarea:focus-visible]:outline has-[textarea:focus-visible]:-outline-offset-1">
        {props.above}
        <textarea
          ref={field}
          rows={1}
          aria-label="Message your AI"
          placeholder={props.placeholder}
          disabled={!hasAgent()}
          value={props.text}
          class="field-sizing-content block max-h-40 min-h-7 w-full resize-none bg-transparent px-2 py-[5px] text-sm leading-[18px] outline-none disabled:opacity-50"
          onInput={(event) => props.onText(event.currentTarget.value)}
          onPaste={(event) => props.onPaste?.(event)}
          on:keydown={(event) => {
            event.stopPropagation();
            if (event.key !== "Enter" || event.shiftKey || event.isComposing) return;
            event.preventDefault();
            if (props.canSend) props.onSend();
          }}
        />
        <div class="flex items-center">
          {props.buttons}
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
              // It comes right under a second press on Send.
              class="animate-untouchable"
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
