import { formatDimensions } from "@ground/basics";
import { Icon, type IconName } from "@ui/icons";
import { cn, Tooltip, TooltipContent, TooltipIconButton, TooltipTrigger, toast } from "@ui/kit";

/** Takes back what a section of a panel sets. It stands in the section's title. */
export const ResetButton = (props: { label: string; disabled: boolean; onReset: () => void }) => (
  <TooltipIconButton
    icon="undo-3"
    label={props.label}
    disabled={props.disabled}
    onClick={() => props.onReset()}
  />
);

/** Explains a field. It stands behind the field's label. */
export const FieldHelpTip = (props: { text: string }) => (
  <Tooltip>
    <TooltipTrigger
      type="button"
      aria-label="What this field does"
      class="size-4 shrink-0 cursor-help rounded-sm text-muted-foreground hover:text-foreground"
    >
      <Icon name="help" class="size-4 p-0" />
    </TooltipTrigger>
    <TooltipContent class="max-w-56 whitespace-normal">{props.text}</TooltipContent>
  </Tooltip>
);

/** One of several joined buttons, of which any may be pressed. */
export const SegmentButton = (props: {
  icon: IconName;
  label: string;
  pressed?: boolean;
  onClick: () => void;
}) => (
  <Tooltip>
    <TooltipTrigger
      type="button"
      aria-label={props.label}
      aria-pressed={props.pressed}
      class={cn(
        "grid h-7 min-w-0 flex-1 place-items-center bg-input text-muted-foreground transition-colors duration-leave",
        "hover:bg-input-hover hover:text-foreground hover:duration-0 focus-visible:-outline-offset-1",
        "aria-pressed:bg-inset aria-pressed:text-inset-foreground",
      )}
      onClick={() => props.onClick()}
    >
      <Icon name={props.icon} />
    </TooltipTrigger>
    <TooltipContent>{props.label}</TooltipContent>
  </Tooltip>
);

/** The size of a picture that fits a screen exactly. It can be copied into a design tool as an empty board. */
export function ArtboardCopyChip(props: { artboard: { width: number; height: number }; label?: string }) {
  const size = () => formatDimensions(Math.round(props.artboard.width), Math.round(props.artboard.height));
  const copy = async () => {
    const { width, height } = props.artboard;
    const box = `width="${width}" height="${height}"`;
    try {
      await navigator.clipboard.writeText(
        `<svg xmlns="http://www.w3.org/2000/svg" ${box} viewBox="0 0 ${width} ${height}"><rect ${box} fill="#ffffff"/></svg>`,
      );
      toast.success("Artboard copied");
    } catch {
      toast.error("Couldn’t copy the artboard");
    }
  };
  return (
    <span class="flex items-center gap-1 font-normal text-muted-foreground text-xs">
      {props.label}
      <span class="whitespace-nowrap">{size()}</span>
      <TooltipIconButton
        icon="copy"
        label={`Copy ${size()} artboard as SVG`}
        class="-my-1"
        onClick={() => void copy()}
      />
    </span>
  );
}
