import { colorIntToHex, parseColorValue } from "@document/world/colour";
import { CommittedText } from "@ui/controls";
import { cn } from "@ui/kit";

/** A colour as hex text. It counts only when it is another colour. */
export function HexInput(props: {
  label: string;
  color: number;
  onChange: (color: number) => void;
  class?: string;
}) {
  return (
    <CommittedText
      label={props.label}
      text={colorIntToHex(props.color).slice(1)}
      class={cn("w-0", props.class)}
      selectsOnPress
      onCommit={(text) => {
        const color = parseColorValue(text);
        if (color !== null && color !== props.color) props.onChange(color);
      }}
    />
  );
}
