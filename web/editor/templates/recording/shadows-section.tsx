/*
 * Lists the shadows of a recorded screen and edits them in a side panel. The list is derived from
 * the template's parameters and the frame's size; no copy of it is kept here. Edits build a new
 * array and hand it whole to `applyTemplateParams`, after which the derived list brings the change
 * back to the rows and the editor. Array order is paint order with the frontmost last, so the rows
 * run the other way round, and the open editor is remembered as an array index, not as a row.
 */
import { colorIntToHex, parseColorValue } from "@document/world/colour";
import { type ScreenShadow, screenrecShadows } from "@templates/families/recording/shadows";
import {
  JoinedFields,
  LabelledRow,
  LabelledSelectRow,
  NumberField,
  PaintField,
  PanelSection,
  PickerRow,
  StepperButtons,
  useDocumentValue,
  useWorld,
} from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuTrigger,
  TooltipIconButton,
} from "@ui/kit";
import { createMemo, createSignal, Index, Show } from "solid-js";
import { ColorPanel, SidePanel } from "../../layers";
import type { EditedTemplate } from "../edited-template";

/**
 * Can be added any number of times: `change` and `setHidden` build new objects instead of altering
 * an entry, so shadows that began as this constant don't change together.
 */
const NEW_SHADOW: ScreenShadow = {
  kind: "drop",
  color: "#000000",
  opacity: 0.25,
  x: 0,
  y: 8,
  blur: 24,
  spread: 0,
};

/** The shadows of the recorded screen, the frontmost first. */
export function RecordingShadowsSection(props: { edited: EditedTemplate }) {
  const world = useWorld();
  const { edited } = props;
  // A side that is missing or 0 counts as 1, so the shadows are never worked out for an empty
  // frame.
  const size = useDocumentValue(() => {
    const { width, height } = world.components.Size;
    return { width: width[edited.host] || 1, height: height[edited.host] || 1 };
  });
  const shadows = createMemo(() => screenrecShadows(edited.params(), size()));
  // Position in `shadows()` of the one being edited, null when the editor is closed. 0 is a valid
  // position, so test against null and not for truth. Whatever reorders or shortens the list has
  // to adjust this too.
  const [open, setOpen] = createSignal<number | null>(null);
  // Set by the ref when the section renders, which is why the editor gets a function that reads it
  // later.
  let header: HTMLElement | undefined;
  // Replaces the whole list. Since `next` is built from `shadows()`, the first edit also stores
  // the entries that were until then only derived.
  const write = (next: readonly ScreenShadow[]) => edited.applyTemplateParams({ shadows: next });
  // `with` throws for an index outside the list. The editor calls this with `open()`, and it is
  // shown only while there is a shadow at that index.
  const change = (at: number, patch: Partial<ScreenShadow>) =>
    write(shadows().with(at, { ...shadows()[at], ...patch }));
  // `by` is 1 towards the front and -1 towards the back, in array order. In [a, b, c], moving b by
  // 1 first leaves [a, c], then puts b in at index 2: [a, c, b].
  const move = (at: number, by: number) => {
    const moved = shadows()[at];
    // At either end there is no neighbour: index -1 and an index equal to the length both give
    // undefined, and nothing is written.
    if (!shadows()[at + by]) return;
    write(
      shadows()
        .toSpliced(at, 1)
        .toSpliced(at + by, 0, moved),
    );
    // The editor stays with its shadow.
    if (open() === at) setOpen(at + by);
    else if (open() === at + by) setOpen(at);
  };
  // Closes the editor whichever shadow goes, because later ones shift down by one: with index 1
  // open, removing index 0 would leave the editor on the next shadow. It closes before the write
  // so that it doesn't show that neighbour in between.
  const remove = (at: number) => {
    setOpen(null);
    write(shadows().toSpliced(at, 1));
  };
  return (
    <>
      <PanelSection
        ref={(element) => (header = element)}
        title="Shadow"
        actions={
          <TooltipIconButton
            icon="plus-add"
            label="Add shadow"
            onClick={() => write([...shadows(), NEW_SHADOW])}
          />
        }
      >
        <Index each={shadows().toReversed()}>
          {(shadow, row) => {
            // Turns a row into an array index: of three shadows, row 0 is index 2 and row 2 is
            // index 0. It is a function because `Index` keeps a row in place while the length may
            // change.
            const at = () => shadows().length - 1 - row;
            const setHidden = (hidden: boolean) => {
              // A visible shadow has no `hidden` field at all, rather than one set to false.
              const { hidden: _hidden, ...rest } = shadow();
              write(shadows().with(at(), hidden ? { ...rest, hidden } : rest));
            };
            return (
              <ContextMenu>
                <ContextMenuTrigger
                  as={PickerRow}
                  label={shadow().kind === "inner" ? "Inner" : "Shadow"}
                  icon={<i class="size-full" style={{ background: shadow().color }} />}
                  value={shadow().color.slice(1).toUpperCase()}
                  disabled={shadow().hidden}
                  onClick={() => setOpen(at())}
                >
                  <TooltipIconButton
                    icon="close-remove-small"
                    label="Remove shadow"
                    onClick={() => remove(at())}
                  />
                </ContextMenuTrigger>
                <ContextMenuContent>
                  <ContextMenuItem onSelect={() => move(at(), 1)}>Move up</ContextMenuItem>
                  <ContextMenuItem onSelect={() => move(at(), -1)}>Move down</ContextMenuItem>
                  <ContextMenuSeparator />
                  <ContextMenuItem onSelect={() => setHidden(!shadow().hidden)}>
                    {shadow().hidden ? "Unhide" : "Hide"}
                  </ContextMenuItem>
                  <ContextMenuSeparator />
                  <ContextMenuItem onSelect={() => remove(at())}>Delete</ContextMenuItem>
                </ContextMenuContent>
              </ContextMenu>
            );
          }}
        </Index>
      </PanelSection>
      <Show when={open() !== null && shadows()[open()!]}>
        <RecordingShadowEditor
          anchor={() => header}
          shadow={shadows()[open()!]}
          edited={edited}
          onChange={(patch) => change(open()!, patch)}
          onClose={() => setOpen(null)}
        />
      </Show>
    </>
  );
}

/**
 * `as const` keeps the values as the literals "drop" and "inner", so that a choice fits the `kind`
 * of a shadow.
 */
const TYPES = [
  { value: "drop", label: "Drop shadow" },
  { value: "inner", label: "Inner shadow" },
] as const;

/**
 * Holds no draft of the shadow: fields show `props.shadow` and send small patches, which the
 * section merges into the entry that is open. Its own state is only whether the colour picker is
 * open and where that is anchored.
 */
function RecordingShadowEditor(props: {
  anchor: () => HTMLElement | undefined;
  shadow: ScreenShadow;
  edited: EditedTemplate;
  onChange: (patch: Partial<ScreenShadow>) => void;
  onClose: () => void;
}) {
  const [isPicking, setPicking] = createSignal(false);
  const [colorRow, setColorRow] = createSignal<HTMLElement>();
  // A colour that can't be parsed is shown as 0, black; the stored text stays until a new colour
  // is picked.
  const color = () => parseColorValue(props.shadow.color) ?? 0;
  const writeColor = (value: number) => props.onChange({ color: colorIntToHex(value).toLowerCase() });
  // Keeps opacity within 0 to 1: 1.2 becomes 1 and -0.1 becomes 0.
  const writeOpacity = (value: number) => props.onChange({ opacity: Math.min(1, Math.max(0, value)) });
  // Only blur has a lower limit; offsets and spread may be negative. Input that isn't a finite
  // number is stored as 0. The icon also decides whether the field works as a slider, so here that
  // is X and Y alone.
  const field = (
    label: string,
    key: "x" | "y" | "blur" | "spread",
    icon?: "prop-x-position" | "prop-y-position",
  ) => (
    <NumberField
      aria-label={label}
      icon={icon && <Icon name={icon} />}
      sliderEnabled={icon !== undefined}
      autoSelect
      limitEvents
      min={key === "blur" ? 0 : undefined}
      value={props.shadow[key]}
      onNumber={(value) => props.onChange({ [key]: Number.isFinite(value) ? value : 0 })}
    />
  );
  // Steps by 1 from the current value. Blur stops at 0, while spread goes on from 0 to -1.
  const steps = (label: string, key: "blur" | "spread") => (
    <StepperButtons
      decrementLabel={`Decrease ${label}`}
      incrementLabel={`Increase ${label}`}
      onDecrement={() =>
        props.onChange({
          [key]: key === "blur" ? Math.max(0, props.shadow.blur - 1) : props.shadow.spread - 1,
        })
      }
      onIncrement={() => props.onChange({ [key]: props.shadow[key] + 1 })}
    />
  );
  return (
    <SidePanel
      title={props.shadow.kind === "inner" ? "Inner shadow" : "Drop shadow"}
      anchor={props.anchor}
      offset={8}
      open
      onClose={props.onClose}
    >
      <LabelledSelectRow
        label="Type"
        name="Shadow type"
        choices={TYPES}
        value={props.shadow.kind}
        onChange={(kind) => props.onChange({ kind })}
      />
      <LabelledRow label="Color" ref={setColorRow}>
        <PaintField
          color={color()}
          opacity={props.shadow.opacity}
          onChangeColor={writeColor}
          onChangeOpacity={writeOpacity}
          onStartTransaction={props.edited.beginTemplateEdit}
          onEndTransaction={props.edited.endTemplateEdit}
          onClick={() => setPicking((is) => !is)}
        />
        <ColorPanel
          anchor={colorRow}
          offset={26}
          open={isPicking()}
          onClose={() => setPicking(false)}
          color={color()}
          opacity={props.shadow.opacity}
          onColorChange={writeColor}
          onOpacityChange={writeOpacity}
        />
      </LabelledRow>
      <LabelledRow label="Position">
        <JoinedFields>
          {field("Shadow X", "x", "prop-x-position")}
          {field("Shadow Y", "y", "prop-y-position")}
        </JoinedFields>
      </LabelledRow>
      <LabelledRow label="Blur">
        {field("Shadow blur", "blur")}
        {steps("blur", "blur")}
      </LabelledRow>
      <LabelledRow label="Spread">
        {field("Shadow spread", "spread")}
        {steps("spread", "spread")}
      </LabelledRow>
    </SidePanel>
  );
}
