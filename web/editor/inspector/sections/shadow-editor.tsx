/*
 * Shows a side panel with the type, colour, position, blur and spread of one shadow. Values are
 * read live from the world and written straight back to the shadow's components, so the panel
 * keeps no copy of its own. Its local state is just whether the colour picker is open and which
 * row that picker is anchored to. On a text layer the type and spread rows are left out.
 */
import { isTextLayer } from "@canvas/edit/kinds";
import { useLiveField } from "@document/live";
import { attachComponent, detachComponent, hasComponent, setComponent } from "@document/world/core";
import {
  JoinedFields,
  LabelledRow,
  LabelledSelectRow,
  PaintField,
  StepperButtons,
  useDocumentValue,
  useSliderTransaction,
  useWorld,
} from "@ui/controls";
import { createSignal, Show } from "solid-js";
import { ColorPanel, LayerField, LayerKey, SidePanel } from "../../layers";

const TYPES = [
  { value: "drop", label: "Drop shadow" },
  { value: "inner", label: "Inner shadow" },
] as const;

/** Edits one shadow beside the section that lists it. */
export function ShadowEditor(props: {
  /**
   * The shadow is an entity of its own, apart from the layer it lies on. The layer is needed here
   * just to tell whether it is text.
   */
  shadow: number;
  layer: number;
  anchor: () => HTMLElement | undefined;
  onClose: () => void;
}) {
  const world = useWorld();
  const { Appearance, Blur, Color, Computed, InnerShadow, Offset, ShadowSpread } = world.components;
  // Read once, so the panel stays with the shadow it was created for. A caller that switches
  // shadows has to create a new editor.
  const { shadow } = props;
  // Colour, opacity, offset and blur are read from Computed but written to other components, such
  // as Color and Appearance.
  const color = useLiveField(Computed.color, shadow, 0);
  const opacity = useLiveField(Computed.opacity, shadow, 0.25);
  const offset = {
    x: useLiveField(Computed.offsetX, shadow, 0),
    y: useLiveField(Computed.offsetY, shadow, 4),
  };
  const blur = useLiveField(Computed.blur, shadow, 0);
  // Spread is read from the same component it is written to, and its field below is given no
  // keyframe channel.
  const spread = useLiveField(ShadowSpread, shadow, 0);
  // The type is not stored as a value: a shadow is an inner one exactly while it has the
  // InnerShadow component.
  const type = useDocumentValue(() => (hasComponent(world, shadow, InnerShadow) ? "inner" : "drop"));
  const isText = isTextLayer(world, props.layer);
  // Its begin and end go to the colour field as the start and end of a transaction, so the many
  // writes of one drag can belong to one step.
  const opacityDrag = useSliderTransaction("Edit shadow opacity");
  const [isPicking, setPicking] = createSignal(false);
  // A signal and not a plain variable, so the colour panel is told when the row's element becomes
  // available.
  const [colorRow, setColorRow] = createSignal<HTMLElement>();

  const writeColor = (value: number) => setComponent(world, shadow, Color, value);
  // Names the opacity alone, as the shadow's colour lives in a separate component.
  const writeOpacity = (value: number) => setComponent(world, shadow, Appearance, { opacity: value });
  // Blur can't go below zero: stepping down from 0 asks for -1 and writes 0.
  const writeBlur = (value: number) => setComponent(world, shadow, Blur, Math.max(0, value));
  // Spread has no lower limit here, so stepping down from 0 writes -1.
  const writeSpread = (value: number) =>
    world.history.transaction("Shadow spread", () => setComponent(world, shadow, ShadowSpread, value));
  // Attaching the marker makes the shadow an inner one and detaching it makes it a drop shadow.
  // Its colour, offset, blur and spread are not written by the switch.
  const writeType = (next: "drop" | "inner") =>
    world.history.transaction("Shadow type", () =>
      (next === "inner" ? attachComponent : detachComponent)(world, shadow, InnerShadow),
    );

  return (
    <SidePanel
      title={type() === "inner" ? "Inner shadow" : "Drop shadow"}
      anchor={props.anchor}
      offset={8}
      open
      onClose={props.onClose}
    >
      <Show when={!isText}>
        <LabelledSelectRow
          label="Type"
          name="Shadow type"
          choices={TYPES}
          value={type()}
          onChange={writeType}
        />
      </Show>
      <LabelledRow label="Color" ref={setColorRow}>
        <PaintField
          color={color()}
          opacity={opacity()}
          onChangeColor={writeColor}
          onChangeOpacity={writeOpacity}
          onStartTransaction={opacityDrag.begin}
          onEndTransaction={opacityDrag.end}
          onClick={() => setPicking((open) => !open)}
          keyframe={<LayerKey layer={shadow} channel="opacity" />}
        />
        <ColorPanel
          anchor={colorRow}
          offset={26}
          open={isPicking()}
          onClose={() => setPicking(false)}
          color={color()}
          opacity={opacity()}
          onColorChange={writeColor}
          onOpacityChange={writeOpacity}
          keyframeTarget={shadow}
        />
      </LabelledRow>
      <LabelledRow label="Position">
        <JoinedFields>
          <LayerField
            aria-label="Shadow X"
            icon="prop-x-position"
            value={offset.x()}
            onNumber={(x) => setComponent(world, shadow, Offset, { x })}
            layer={shadow}
            channel="offset.x"
          />
          <LayerField
            aria-label="Shadow Y"
            icon="prop-y-position"
            value={offset.y()}
            onNumber={(y) => setComponent(world, shadow, Offset, { y })}
            layer={shadow}
            channel="offset.y"
          />
        </JoinedFields>
      </LabelledRow>
      <LabelledRow label="Blur">
        <LayerField aria-label="Blur" value={blur()} onNumber={writeBlur} layer={shadow} channel="blur" />
        <StepperButtons
          decrementLabel="Decrease blur"
          incrementLabel="Increase blur"
          onDecrement={() => writeBlur(blur() - 1)}
          onIncrement={() => writeBlur(blur() + 1)}
        />
      </LabelledRow>
      <Show when={!isText}>
        <LabelledRow label="Spread">
          <LayerField aria-label="Shadow spread" value={spread()} onNumber={writeSpread} />
          <StepperButtons
            decrementLabel="Decrease spread"
            incrementLabel="Increase spread"
            onDecrement={() => writeSpread(spread() - 1)}
            onIncrement={() => writeSpread(spread() + 1)}
          />
        </LabelledRow>
      </Show>
    </SidePanel>
  );
}
