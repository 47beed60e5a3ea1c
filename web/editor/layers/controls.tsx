import { propertyOf } from "@document/world/animation";
import { type EditorWorld, isLive } from "@document/world/core";
import { toHundredths } from "@ground/basics";
import {
  ColorPicker,
  FloatingPanel,
  FloatingPanelClose,
  FloatingPanelContent,
  FloatingPanelHeader,
  FloatingPanelSeparator,
  FloatingPanelTitle,
  KeyframeToggle,
  LabelledRow,
  NumberField,
  type NumberFieldProps,
  useSliderTransaction,
} from "@ui/controls";
import { MIXED, type Shared, useWorld } from "@ui/controls/reading";
import { Icon, type IconName } from "@ui/icons";
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuTrigger,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  TooltipIconButton,
} from "@ui/kit";
import { createMemo, createSignal, For, type JSX, Show, splitProps } from "solid-js";

/** A pair of fields has room for four digits or so. Whoever steps into one sees the rest. */
function toFewDigits(value: number): number {
  const size = Math.abs(value);
  const grain = size >= 1000 ? 1 : size >= 100 ? 10 : 100;
  return Math.round(value * grain) / grain;
}

type LayerFieldProps = Omit<NumberFieldProps, "icon" | "keyframe" | "value"> & {
  value: Shared<number> | undefined;
  icon?: IconName | NumberFieldProps["icon"];
  /** The entity and the channel that the diamond beside the value keys; without a channel there is none. */
  layer?: number;
  channel?: string;
  /** Makes ready what is keyed. It belongs to the same undo step. */
  beforeKey?: () => void;
};

/** A number of a layer as every section shows it: scrubbed by its icon, written when it is left. */
export function LayerField(props: LayerFieldProps) {
  const [own, rest] = splitProps(props, ["value", "icon", "layer", "channel", "beforeKey", "onNumber"]);
  const world = useWorld();
  const write = (value: number) => {
    // It may have been deleted elsewhere while the person was typing.
    if (own.layer === undefined || isLive(world, own.layer)) own.onNumber?.(value);
  };
  const [isFocused, setFocused] = createSignal(false);
  // Kept, because the field also asks for it while it handles keys.
  const shown = createMemo(() => {
    if (typeof own.value !== "number") return null;
    return isFocused() ? toHundredths(own.value) : toFewDigits(own.value);
  });
  const display = () => propertyOf(own.channel ?? "");
  return (
    <NumberField
      unit={display()?.unit}
      min={display()?.min}
      max={display()?.max}
      autoSelect
      sliderEnabled
      limitEvents
      skipEmpty
      {...rest}
      onNumber={own.onNumber && write}
      value={shown()}
      onFocus={() => setFocused(true)}
      onBlur={() => setFocused(false)}
      placeholder={own.value === MIXED ? "Mixed" : props.placeholder}
      icon={typeof own.icon === "string" ? <Icon name={own.icon as IconName} /> : own.icon}
      keyframe={
        <Show when={own.layer !== undefined && own.channel} keyed>
          {(channel) => <LayerKey layer={own.layer!} channel={channel} beforeKey={own.beforeKey} />}
        </Show>
      }
    />
  );
}

/** The diamond that keys one channel of a layer. */
export function LayerKey(props: {
  /** One layer, or several that are edited together. */
  layer: number | readonly number[];
  channel: string;
  beforeKey?: () => void;
  isMoved?: (world: EditorWorld) => boolean;
}) {
  const { history } = useWorld();
  const prepare = () => {
    if (!props.beforeKey) return;
    const before = history.newestSerial;
    props.beforeKey();
    queueMicrotask(() => history.velkFoldSince(before));
  };
  return (
    <KeyframeToggle
      target={props.layer}
      property={props.channel}
      beforeToggle={prepare}
      isMoved={props.isMoved}
    />
  );
}

/** A row with a menu at the right mouse button. */
export function MenuRow(props: {
  label?: JSX.Element;
  menu: JSX.Element;
  children: JSX.Element;
  contentClass?: string;
  class?: string;
}) {
  return (
    <ContextMenu>
      <ContextMenuTrigger
        as={LabelledRow}
        label={props.label}
        contentClass={props.contentClass}
        class={props.class}
      >
        {props.children}
      </ContextMenuTrigger>
      <ContextMenuContent>{props.menu}</ContextMenuContent>
    </ContextMenu>
  );
}

/** The "+" of a section whose rows are added one by one; gone when there is nothing left to add. */
export function AddRowMenu<Key extends string>(props: {
  label: string;
  rows: readonly { key: Key; label: string }[];
  onAdd: (key: Key) => void;
}) {
  return (
    <Show when={props.rows.length}>
      <DropdownMenu placement="bottom-end">
        <DropdownMenuTrigger as={TooltipIconButton} icon="plus-add" label={props.label} />
        <DropdownMenuContent>
          <For each={props.rows}>
            {(row) => <DropdownMenuItem onSelect={() => props.onAdd(row.key)}>{row.label}</DropdownMenuItem>}
          </For>
        </DropdownMenuContent>
      </DropdownMenu>
    </Show>
  );
}

/** Fields of one matter, one above the other. */
export const StackedFields = (props: { children: JSX.Element }) => (
  <div class="flex min-w-0 flex-1 flex-col gap-px *:rounded-none *:first:rounded-t-md *:last:rounded-b-md">
    {props.children}
  </div>
);

/**
 * Makes one undo step of that name of whatever happens between a press on an element and its release. The handler
 * goes to the element's `on:pointerdown`, ahead of the fields inside it.
 */
export function usePressStep(label: string) {
  const step = useSliderTransaction(label);
  return {
    capture: true,
    handleEvent(event: PointerEvent) {
      if (event.button !== 0) return;
      step.begin();
      const listeners = new AbortController();
      const end = () => {
        listeners.abort();
        step.end();
      };
      for (const type of ["pointerup", "pointercancel"]) {
        window.addEventListener(type, end, { signal: listeners.signal });
      }
    },
  };
}

/** A panel opened by a row stands clear of the inspector, which begins a little left of its rows. */
const ROW_OFFSET = 20;

/** A titled panel beside the inspector. */
export function SidePanel(props: {
  title: string;
  anchor: () => HTMLElement | undefined;
  open: boolean;
  onClose: () => void;
  offset?: number;
  children: JSX.Element;
}) {
  return (
    <FloatingPanel open={props.open} anchorRef={props.anchor} width={248} offset={props.offset ?? ROW_OFFSET}>
      <FloatingPanelHeader>
        <FloatingPanelTitle>{props.title}</FloatingPanelTitle>
        <FloatingPanelClose onClose={props.onClose} />
      </FloatingPanelHeader>
      <FloatingPanelSeparator />
      <FloatingPanelContent>{props.children}</FloatingPanelContent>
    </FloatingPanel>
  );
}

/** A colour picker beside the row or section that shows the colour. Each drag in it is one undo step. */
export function ColorPanel(props: {
  title?: string;
  anchor: () => HTMLElement | undefined;
  offset?: number;
  open: boolean;
  onClose: () => void;
  color: number;
  /** Absent for colours that are always solid. */
  opacity?: number;
  onColorChange: (color: number) => void;
  onOpacityChange?: (opacity: number) => void;
  keyframeTarget?: number;
}) {
  const drag = useSliderTransaction();
  return (
    <FloatingPanel open={props.open} anchorRef={props.anchor} offset={props.offset}>
      <FloatingPanelHeader>
        <FloatingPanelTitle>{props.title ?? "Color"}</FloatingPanelTitle>
        <FloatingPanelClose onClose={props.onClose} />
      </FloatingPanelHeader>
      <FloatingPanelSeparator />
      <FloatingPanelContent>
        <ColorPicker
          color={props.color}
          opacity={props.opacity ?? 1}
          withoutOpacity={props.opacity === undefined}
          onColorChange={props.onColorChange}
          onOpacityChange={(opacity) => props.onOpacityChange?.(opacity)}
          keyframeTarget={props.keyframeTarget}
          onBeginChange={drag.begin}
          onEndChange={drag.end}
        />
      </FloatingPanelContent>
    </FloatingPanel>
  );
}
