/*
 * Labelled text and password fields, and link-like controls for running text. The fields keep no
 * text of their own: the caller hands in the value, and what is typed goes back through its input
 * callback. Both draw their label through the same row and hold back key presses with the same
 * handler, so shortcuts outside stay quiet during typing. Only the password field has state, for
 * whether its text is readable.
 */
import { Icon } from "@ui/icons";
import { Button, Input } from "@ui/kit";
import {
  type ComponentProps,
  createSignal,
  createUniqueId,
  type JSX,
  type ParentProps,
  Show,
} from "solid-js";

interface FieldProps {
  label: string;
  /** At the other end of the label's row, such as a link. */
  aside?: JSX.Element;
  value: string;
  autocomplete?: ComponentProps<"input">["autocomplete"];
  placeholder?: string;
  invalid?: boolean;
  disabled?: boolean;
  maxLength?: number;
  onInput: (text: string) => void;
}

/** The editor's keys rest while somebody types; only Escape reaches what stands around. */
export const keepKeys = (event: KeyboardEvent) => {
  // The fields attach this with `on:keydown`, Solid's form for a listener on the element itself. A
  // delegated `onKeyDown` would run only at the document, too late to keep the event from
  // listeners in between. Escape passes, so that a surrounding dialog can still close.
  if (event.key !== "Escape") event.stopPropagation();
};

export function LabelRow(props: { for?: string; label: string; aside?: JSX.Element }) {
  return (
    <div class="mb-1 flex justify-between text-muted-foreground text-xs leading-4">
      <label for={props.for}>{props.label}</label>
      {props.aside}
    </div>
  );
}

/** A text field with its label above it. */
export function TextField(props: FieldProps & { type?: "text" | "email"; autofocus?: boolean }) {
  // Ties the label to its input, and stays distinct when several fields share a page.
  const id = createUniqueId();
  return (
    <div class="min-w-0">
      <LabelRow for={id} label={props.label} aside={props.aside} />
      <Input
        id={id}
        uiSize="compact"
        type={props.type ?? "text"}
        value={props.value}
        autocomplete={props.autocomplete}
        placeholder={props.placeholder}
        maxLength={props.maxLength}
        disabled={props.disabled}
        aria-invalid={props.invalid || undefined}
        on:keydown={keepKeys}
        onInput={(event) => props.onInput(event.currentTarget.value)}
      />
    </div>
  );
}

/** A field for a password, which can be shown. */
export function PasswordField(props: FieldProps) {
  const id = createUniqueId();
  // Belongs to this one field and starts hidden, so a field that is mounted anew hides its text
  // again.
  const [isShown, setShown] = createSignal(false);
  return (
    <div class="min-w-0">
      <LabelRow for={id} label={props.label} aside={props.aside} />
      <div class="relative">
        <Input
          id={id}
          uiSize="compact"
          class="pr-8 phone:pr-12"
          type={isShown() ? "text" : "password"}
          value={props.value}
          autocomplete={props.autocomplete}
          placeholder={props.placeholder}
          disabled={props.disabled}
          spellcheck={false}
          aria-invalid={props.invalid || undefined}
          on:keydown={keepKeys}
          onInput={(event) => props.onInput(event.currentTarget.value)}
        />
        <Show when={!props.disabled}>
          <Button
            variant="link"
            size="icon"
            class="absolute inset-y-0 right-1 h-full"
            aria-label={isShown() ? "Hide password" : "Show password"}
            onClick={() => setShown((shown) => !shown)}
          >
            <Icon name={isShown() ? "eye-off" : "eye-on"} />
          </Button>
        </Show>
      </div>
    </div>
  );
}

const linkLook =
  "rounded-sm text-muted-foreground underline decoration-border-input underline-offset-[3px] hover:text-foreground";

/** A link in running text that does something here. */
export function TextLinkButton(props: ParentProps<{ disabled?: boolean; onClick: () => void }>) {
  // Without `type="button"` a click inside a form would submit it. The wrapped call passes no
  // event on and reads the handler at the time of the click.
  return (
    <button type="button" class={linkLook} disabled={props.disabled} onClick={() => props.onClick()}>
      {props.children}
    </button>
  );
}

export function TextLink(props: ParentProps<{ href: string }>) {
  // Opens a new tab, so what has been typed here stays; the opened page gets neither an opener nor
  // a referrer.
  return (
    <a class={linkLook} href={props.href} target="_blank" rel="noopener noreferrer">
      {props.children}
    </a>
  );
}
