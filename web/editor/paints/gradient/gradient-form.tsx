/*
 * Lays out the controls of a gradient that it knows only through `EditedGradient`, whatever keeps
 * the data. Its own state is two ids: the selected stop, shared by the bar and the rows, and the
 * stop whose colour panel is open. Edits go out through `gradient`, and its accessors bring the
 * new values back. For the bar, those edits are joined with the `begin` and `end` of a slider
 * transaction, so that a drag is one undo step.
 */
import { ColorPanel } from "@editor/layers";
import { toHundredths } from "@ground/basics";
import { NumberField, type SavedGradient, useOpenEditor, useSliderTransaction } from "@ui/controls";
import { ChoiceSelect, TooltipIconButton } from "@ui/kit";
import { createMemo, createSignal, For, type JSX } from "solid-js";
import { type BarStop, GradientBar, type StopEditing } from "./gradient-bar";
import { SavedGradientsBlock } from "./saved-gradients";
import { GradientStopRow } from "./stop-row";

/** From the editor, past the padding of the panel that it stands in. */
const BESIDE_PANEL = 20;

/** A gradient as a person edits it, wherever it is kept. */
export interface EditedGradient<Kind extends string | number>
  extends Pick<StopEditing, "insert" | "move" | "duplicate" | "remove" | "spread" | "removeAll"> {
  kinds: readonly { value: Kind; label: string }[];
  kind(): Kind;
  setKind(kind: Kind): void;
  /** Degrees. */
  rotation(): number;
  turnTo(degrees: number): void;
  /**
   * Adds to the present angle, where `turnTo` replaces it.
   */
  turnBy(degrees: number): void;
  flip(): void;
  /** From the lowest offset to the highest. */
  stops(): readonly BarStop[];
  /** The stops' ids are their places in a list: once one is removed, they mean others. */
  idsArePlaces?: boolean;
  placeOf?(offset: number): number;
  /** Adds a stop where there is room, and answers its id. */
  add(): number;
  /**
   * The form sends one value at a time: an offset, a colour or an opacity.
   */
  change(stop: number, change: Partial<Omit<BarStop, "id">>): void;
  /** The key beside a value of a stop. */
  keyframe?(stop: number, value: "offset" | "color" | "opacity"): JSX.Element;
  /**
   * The name under which the present kind is kept when the gradient is saved.
   */
  savedType(): SavedGradient["type"];
  applySaved(saved: SavedGradient): void;
}

/** Edits the kind, the angle and the colour stops of a gradient. `children` stand above the saved gradients. */
export function GradientForm<Kind extends string | number>(props: {
  gradient: EditedGradient<Kind>;
  children?: JSX.Element;
}) {
  // Taken from `props` once, so the caller has to pass one object for the life of the form and let
  // its accessors change.
  const { gradient } = props;
  const { stops } = gradient;
  // Lists with the same ids in the same order count as equal, so a change of colour, or a move
  // that passes no other stop, leaves the rows as they are. Two stops that cross, from [4, 7] to
  // [7, 4], do come through, and the rows change places.
  const stopIds = createMemo(() => stops().map(({ id }) => id), [], {
    equals: (a, b) => a.length === b.length && a.every((id, at) => id === b[at]),
  });
  const stopOf = (id: number | null) => stops().find((stop) => stop.id === id);
  // Tells `useOpenEditor` whether an id still belongs to a stop of this gradient.
  const isListed = (id: number) => stopIds().includes(id);
  const [selected, setSelected] = useOpenEditor(isListed);
  const [coloredId, setColored] = useOpenEditor(isListed);
  // Undefined when no panel was asked for, and also when its stop has gone. The panel is open only
  // while this finds a stop, which is why its callbacks can count on `coloredId()`.
  const colored = () => stopOf(coloredId());
  const [editor, setEditor] = createSignal<HTMLElement>();
  const step = useSliderTransaction();

  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: pressing beside the stops lets go of them */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: pressing beside the stops lets go of them */}
      <div
        ref={setEditor}
        data-slot="gradient-editor"
        class="flex flex-col gap-2"
        onClick={(event) => {
          const target = event.target as Element;
          // Solid passes clicks in a portal on through the component tree, so one in a menu can
          // arrive here though its target lies outside this element. Such a click must not clear
          // the selection.
          const isInside = event.currentTarget.contains(target);
          if (isInside && !target.closest("[data-gradient-stop], [data-keeps-stop]")) setSelected(null);
        }}
      >
        <div class="flex items-center gap-1">
          <ChoiceSelect
            label="Gradient type"
            choices={gradient.kinds}
            value={gradient.kind()}
            onChange={gradient.setKind}
          />
          <NumberField
            aria-label="Angle"
            class="flex-none basis-16"
            value={toHundredths(gradient.rotation())}
            unit="°"
            step={1}
            typedStep={0.01}
            autoSelect
            limitEvents
            skipEmpty
            onNumber={gradient.turnTo}
          />
          <div class="flex">
            <TooltipIconButton icon="rotate-90" label="Rotate 90°" onClick={() => gradient.turnBy(90)} />
            <TooltipIconButton icon="flip-horizontal" label="Flip" onClick={() => gradient.flip()} />
          </div>
        </div>

        <GradientBar
          stops={stops()}
          selected={selected()}
          onSelect={setSelected}
          placeOf={gradient.placeOf}
          editing={{
            ...gradient,
            ...step,
            // Comes after the spreads, as it replaces the gradient's own `remove`.
            remove(stop) {
              if (gradient.idsArePlaces) {
                // Both ids are let go before the removal. Where ids are places, removing 1 from 0,
                // 1 and 2 turns the old 2 into 1, and the selection would slip on to a stop that
                // nobody chose.
                setSelected(null);
                setColored(null);
              }
              gradient.remove(stop);
            },
          }}
        />

        <div class="flex h-6 items-center justify-between text-muted-foreground">
          Stops
          <TooltipIconButton
            data-keeps-stop=""
            icon="plus-add"
            label="Add stop"
            class="-mr-1 h-6"
            onClick={() => setSelected(gradient.add())}
          />
        </div>
        <For each={stopIds()}>
          {(id) => {
            // Bridges a read between the loss of a stop and the loss of its row. The `!` holds
            // because a row is first made for an id that is in the list.
            let last: BarStop | undefined;
            const stop = () => (last = stopOf(id) ?? last)!;
            return (
              <GradientStopRow
                id={id}
                offset={stop().offset}
                color={stop().color}
                opacity={stop().opacity}
                selected={selected() === id}
                onSelect={() => setSelected(id)}
                onChange={(change) => gradient.change(id, change)}
                onOpenPicker={() => {
                  // The stop is selected as well, so that its row and handle show which one the
                  // panel colours.
                  setSelected(id);
                  setColored(id);
                }}
                keyframe={gradient.keyframe && ((value) => gradient.keyframe!(id, value))}
              />
            );
          }}
        </For>

        {props.children}
        <SavedGradientsBlock
          type={gradient.savedType()}
          rotation={gradient.rotation()}
          stops={stops()}
          onApply={gradient.applySaved}
        />
      </div>
      <ColorPanel
        title="Stop color"
        anchor={editor}
        offset={BESIDE_PANEL}
        open={colored() !== undefined}
        onClose={() => setColored(null)}
        color={colored()?.color ?? 0}
        opacity={colored()?.opacity ?? 1}
        onColorChange={(color) => gradient.change(coloredId()!, { color })}
        onOpacityChange={(opacity) => gradient.change(coloredId()!, { opacity })}
      />
    </>
  );
}
