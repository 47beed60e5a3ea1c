import { colorIntToHex, parseColorValue } from "@document/world/colour";
import { createMemo, createSignal, type JSX } from "solid-js";
import { Icon } from "../icons/icon";
import { Button } from "../kit/button";
import { ColorPicker } from "./color-picker";
import {
  FloatingPanel,
  FloatingPanelContent,
  FloatingPanelHeader,
  FloatingPanelSeparator,
  FloatingPanelTitle,
} from "./floating-panel";
import { PaintField } from "./paint-field";
import { LabelledRow } from "./rows";

export type ColorFieldProps = {
  /** Any colour text; what it reports is always "#RRGGBB". */
  value: string;
  fallback?: string;
  opacity?: number;
  label?: string;
  /** Stands in place of the colour's text, where no colour is set. */
  name?: string;
  /** Without a row of its own. */
  inline?: boolean;
  onChange: (color: string) => void;
  onOpacityChange?: (opacity: number) => void;
  /** These two always come in pairs. */
  onDragStart?: () => void;
  onDragEnd?: (color: string) => void;
  opacityKeyframe?: JSX.Element;
};

/** A paint field that opens a colour picker beside the panel. */
export function ColorField(props: ColorFieldProps) {
  const [open, setOpen] = createSignal(false);
  const [anchor, setAnchor] = createSignal<HTMLElement>();
  // Kept, because handlers ask for it too.
  const color = createMemo(
    () => parseColorValue(props.value) ?? parseColorValue(props.fallback ?? "#000000") ?? 0,
  );
  const change = (next: number) => props.onChange(colorIntToHex(next));
  let dragging = false;
  const begin = () => {
    if (!dragging) props.onDragStart?.();
    dragging = true;
  };
  const end = () => {
    if (dragging) props.onDragEnd?.(colorIntToHex(color()));
    dragging = false;
  };

  const field = () => (
    <>
      <PaintField
        color={color()}
        opacity={props.opacity}
        name={props.name}
        label={props.inline ? props.label : undefined}
        keyframe={props.opacityKeyframe}
        onChangeColor={change}
        onChangeOpacity={props.onOpacityChange}
        onStartTransaction={begin}
        onEndTransaction={end}
        onClick={() => setOpen((is) => !is)}
      />
      <FloatingPanel open={open} anchorRef={anchor}>
        <FloatingPanelHeader>
          <FloatingPanelTitle>{props.label ?? "Color"}</FloatingPanelTitle>
          <FloatingPanelClose onClose={() => setOpen(false)} />
        </FloatingPanelHeader>
        <FloatingPanelSeparator />
        <FloatingPanelContent>
          <ColorPicker
            color={color()}
            opacity={props.opacity ?? 1}
            withoutOpacity={props.opacity === undefined || props.opacity === null}
            onColorChange={change}
            onOpacityChange={(opacity) => props.onOpacityChange?.(opacity)}
            onBeginChange={begin}
            onEndChange={end}
          />
        </FloatingPanelContent>
      </FloatingPanel>
    </>
  );
  return props.inline ? (
    <div ref={setAnchor} class="flex min-w-0 flex-1">
      {field()}
    </div>
  ) : (
    <LabelledRow ref={setAnchor} label={props.label}>
      {field()}
    </LabelledRow>
  );
}

/** The button by which a floating panel closes, also when another one opens. */
export const FloatingPanelClose = (props: { onClose: () => void; label?: string }) => (
  <Button
    variant="ghost"
    size="icon"
    aria-label={props.label ?? "Close"}
    class="text-muted-foreground hover:text-foreground"
    onClick={() => props.onClose()}
  >
    <Icon name="close-remove" />
  </Button>
);
