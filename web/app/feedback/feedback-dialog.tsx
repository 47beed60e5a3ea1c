/*
 * Collects a mood, a product and an optional message, and sends them with the page they were given
 * on. The answers live in signals, the message in a draft that outlasts the dialog. `missing`
 * guards the button until mood and product are chosen, then `send` moves `phase` from "idle"
 * through "sending" to "sent", which swaps the form for the thanks. A failure puts `phase` back to
 * "idle" and fills `problem`, so the person can try again with everything still in place.
 */
import {
  FEEDBACK_MOODS,
  FEEDBACK_PRODUCTS,
  type FeedbackMood,
  type FeedbackProduct,
  MAX_FEEDBACK_LETTERS,
} from "@contracts/feedback";
import { tellablePath } from "@ground/page";
import { APP_IDENTITY, isFeatureOff } from "@ground/settings";
import { useLocation } from "@solidjs/router";
import { createDraft } from "@ui/controls";
import { AppInk, Icon } from "@ui/icons";
import {
  Button,
  cn,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Select,
  SelectContent,
  SelectItem,
  SelectTrigger,
  SelectValue,
  TextField,
  TextFieldLabel,
  TextFieldTextArea,
} from "@ui/kit";
import { createSignal, For, Show } from "solid-js";
import { keepKeys } from "../forms/fields";
import { FormError } from "../forms/frame";
import { messageFate } from "../forms/wording";
import { closeFeedback, feedbackSource, isFeedbackPreview } from "./open";
import { recordPromptTime } from "./prompt-record";
import { FeedbackError, sendFeedback } from "./send";

const { name: product } = APP_IDENTITY;
/**
 * Serves as the visible text and as the `aria-label` of the select's trigger, since the text is a
 * plain span that isn't tied to the control.
 */
const WHICH_PART = `Which part of ${product} is this about?`;
const HOW_HAPPY = `How happy are you with ${product}?`;

/** Those that this build has. */
const PRODUCTS = FEEDBACK_PRODUCTS.filter(({ app }) => !app || !isFeatureOff(`home.launcher-${app}`));

/**
 * A product without an `app` gets the chat icon, as there is no app whose ink could be drawn.
 */
function FeedbackProductIcon(props: { product: FeedbackProduct }) {
  return (
    <Show when={props.product.app} fallback={<Icon name="ask-chat" />}>
      {(app) => <AppInk app={app()} tinted />}
    </Show>
  );
}

/**
 * Used for the rows of the open list and for the chosen value in the closed select, so the two
 * look the same.
 */
const ProductOption = (props: { product: FeedbackProduct }) => (
  <span class="flex items-center gap-1">
    <FeedbackProductIcon product={props.product} />
    {props.product.label}
  </span>
);

/** Asks how somebody gets on. Lives only while it is open, so but for the message each time it starts afresh. */
export default function FeedbackDialog() {
  const location = useLocation();
  // Worked out once at opening. The same string picks the suggested product and is sent along, so
  // a change of route while the dialog is open affects neither.
  const pathname = tellablePath(location.pathname + location.search);
  const [mood, setMood] = createSignal<FeedbackMood | null>(null);
  // The first product whose `pages` pattern fits the path is chosen beforehand, so the order of
  // `PRODUCTS` decides when several fit. One without `pages` can't match, and with no match at all
  // the person has to choose.
  const [about, setAbout] = createSignal<FeedbackProduct | null>(
    PRODUCTS.find(({ pages }) => pages?.test(pathname)) ?? null,
  );
  const [message, setMessage, forgetMessage] = createDraft("feedback", "");
  const [phase, setPhase] = createSignal<"idle" | "sending" | "sent">("idle");
  const [problem, setProblem] = createSignal<string | null>(null);
  // Gives the reason why sending isn't possible yet, or undefined once both choices are made. The
  // mood is asked for first, so with neither chosen only that hint shows. The hint is the title of
  // a span around the button, and its mere presence disables the button.
  const missing = () => {
    if (!mood()) return "Choose how happy you are first.";
    return about() ? undefined : "Choose what it is about first.";
  };

  // Only this button and a successful send drop the draft. Closing the dialog through
  // `onOpenChange` keeps the text for the next time.
  function cancel() {
    forgetMessage();
    closeFeedback();
  }

  async function send() {
    // Read once before the wait, so what is checked is what is sent, and the types lose their null
    // after the next line.
    const [chosenMood, chosenProduct] = [mood(), about()];
    // The phase is checked here as well as on the button, so a second call during a send, or after
    // it, does nothing.
    if (!chosenMood || !chosenProduct || phase() !== "idle") return;
    setPhase("sending");
    setProblem(null);
    try {
      await sendFeedback({
        mood: chosenMood,
        product: chosenProduct.id,
        message: message(),
        pathname,
        source: feedbackSource() ?? "menu",
      });
      setPhase("sent");
      // Comes after the awaited send, so a failed one leaves the message in the draft.
      forgetMessage();
      if (!isFeedbackPreview()) recordPromptTime("sentAt");
    } catch (error) {
      setPhase("idle");
      // A `FeedbackError` carries words meant for the person and is shown as it is; anything else
      // thrown gets the general sentence.
      const isTold = error instanceof FeedbackError;
      setProblem(isTold ? error.message : "Couldn’t send right now. Please try again.");
    }
  }

  return (
    <Dialog open onOpenChange={(open) => !open && closeFeedback()} preventScroll={false}>
      <DialogContent class="max-w-96">
        <Show
          when={phase() !== "sent"}
          fallback={
            <>
              <DialogHeader class="text-left">
                <DialogTitle>Thank you</DialogTitle>
                <DialogDescription>{messageFate()}</DialogDescription>
              </DialogHeader>
              <DialogFooter class="flex-row justify-end">
                <Button onClick={closeFeedback}>Close</Button>
              </DialogFooter>
            </>
          }
        >
          <DialogHeader class="text-left">
            <DialogTitle>Send feedback</DialogTitle>
            <DialogDescription>What’s working? What’s missing? What’s annoying?</DialogDescription>
          </DialogHeader>
          <fieldset class="grid gap-2">
            <legend class="mb-2 text-sm">{HOW_HAPPY}</legend>
            <div class="grid grid-cols-5 gap-1">
              <For each={FEEDBACK_MOODS}>
                {(option) => (
                  <label
                    title={option.label}
                    class={cn(
                      "relative grid h-10 cursor-pointer place-items-center rounded-md bg-input text-xl hover:bg-input-hover has-[:focus-visible]:outline has-[:focus-visible]:outline-ring",
                      mood() === option.mood && "bg-tertiary hover:bg-tertiary-hover",
                    )}
                  >
                    <input
                      type="radio"
                      name="mood"
                      class="sr-only"
                      aria-label={option.label}
                      checked={mood() === option.mood}
                      onChange={() => setMood(option.mood)}
                    />
                    <span aria-hidden="true">{option.emoji}</span>
                  </label>
                )}
              </For>
            </div>
          </fieldset>
          <div class="grid gap-2">
            <span class="text-sm">{WHICH_PART}</span>
            <Select<FeedbackProduct>
              value={about()}
              options={PRODUCTS}
              optionValue="id"
              optionTextValue="label"
              onChange={setAbout}
              disallowEmptySelection
              gutter={4}
              placeholder={<span class="text-muted-foreground">Choose an app</span>}
              itemComponent={(item) => (
                <SelectItem item={item.item}>
                  <ProductOption product={item.item.rawValue} />
                </SelectItem>
              )}
            >
              <SelectTrigger aria-label={WHICH_PART}>
                <SelectValue<FeedbackProduct>>
                  {(state) => <ProductOption product={state.selectedOption()} />}
                </SelectValue>
              </SelectTrigger>
              <SelectContent />
            </Select>
          </div>
          <TextField value={message()} onChange={setMessage}>
            <TextFieldLabel>Your message</TextFieldLabel>
            <TextFieldTextArea
              rows={5}
              class="text-xs"
              maxLength={MAX_FEEDBACK_LETTERS}
              placeholder="Tell us what happened, or what you wish it did."
              on:keydown={keepKeys}
            />
          </TextField>
          <FormError>{problem()}</FormError>
          <DialogFooter class="flex-row justify-end">
            <Button variant="secondary" onClick={cancel}>
              Cancel
            </Button>
            <span title={missing()}>
              <Button disabled={!!missing() || phase() !== "idle"} onClick={send}>
                {phase() === "sending" ? "Sending…" : "Send"}
              </Button>
            </span>
          </DialogFooter>
        </Show>
      </DialogContent>
    </Dialog>
  );
}
