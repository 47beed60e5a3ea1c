/*
 * Renders one labelled text input and passes what is typed to the caller as a plain string, tying
 * label and input together through a generated id.
 */
import { Input } from "@ui/kit";
import { type ComponentProps, createUniqueId, splitProps } from "solid-js";

/** A line of the form with its label. */
export function TextField(
  props: { label: string; hint?: string; onText(text: string): void } & Pick<
    ComponentProps<typeof Input>,
    "inputmode" | "maxLength" | "placeholder" | "value" | "disabled" | "onBlur"
  >,
) {
  // Destructuring would read the props once and lose their reactivity; splitProps keeps both
  // halves live.
  const [own, input] = splitProps(props, ["label", "hint", "onText"]);
  const id = createUniqueId();
  return (
    <div class="flex flex-col gap-1.5">
      <label for={id} class="flex justify-between text-sm">
        {own.label}
        <span class="text-muted-foreground text-xs">{own.hint}</span>
      </label>
      <Input
        {...input}
        id={id}
        autocomplete="off"
        class="h-8 text-sm"
        onInput={(event) => own.onText(event.currentTarget.value)}
      />
    </div>
  );
}
