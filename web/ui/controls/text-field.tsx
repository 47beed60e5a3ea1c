import { type ComponentProps, createSignal } from "solid-js";
import { TextField as KitTextField } from "../kit/text-field";
import { useTypingStep } from "./undo-step";

/**
 * The kit's text field, for texts of the document, too. Each letter is written at once, since a step that stayed open
 * until the field is left would keep it from being saved; all of them are one undo step.
 */
export function TextField(props: ComponentProps<typeof KitTextField>) {
  /** What the document has comes back a frame later: the field would lose letters that were typed meanwhile. */
  const [typed, setTyped] = createSignal<string>();
  const typing = useTypingStep();
  return (
    <KitTextField
      {...props}
      value={typed() ?? props.value}
      onChange={(text) => {
        setTyped(text);
        typing.write(() => props.onChange?.(text));
      }}
      onFocusOut={() => {
        setTyped();
        typing.end();
      }}
    />
  );
}
