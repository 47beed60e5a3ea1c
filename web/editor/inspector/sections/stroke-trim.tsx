/*
 * Provides the stroke rows that set which part of an outline is drawn, from where and in which
 * direction. Trim values are read as shares and written as percentages through writePathTrim. The
 * start point can also be edited on the canvas, which works through a shared edit target that this
 * component sets and reads. The rows appear while canTrimStroke holds for the layer.
 */
import { isVectorPathLayer } from "@canvas/edit/kinds";
import { canTrimStroke, ensurePathTrim, type TrimField, writePathTrim } from "@canvas/edit/stroke";
import { getTrimEditTarget, reversePathDirection, setTrimEditTarget } from "@canvas/path";
import { useLiveField } from "@document/live";
import { setComponent } from "@document/world/core";
import { buildShapeOutline } from "@picture/shape";
import {
  JoinedFields,
  LabelledRow,
  LabelledSelectRow,
  useDocumentValue,
  useValueAtRest,
  useWorld,
} from "@ui/controls";
import { Button, TooltipIconButton } from "@ui/kit";
import { createMemo, Show } from "solid-js";
import { LayerField } from "../../layers";

/**
 * The values are written as they stand to the mode of PathTrim, and 0 is also the mode assumed
 * when reading a layer.
 */
const MULTIPLE = [
  { value: 0, label: "Individually" },
  { value: 1, label: "Simultaneously" },
];
/**
 * Keeps one decimal of a percentage: 0.12346 becomes 123.46, rounds to 123 and shows as 12.3.
 */
const asPercent = (share: number) => Math.round(share * 1000) / 10;

/** Which part of the outline is drawn, and where on it the line starts. */
export function StrokeTrimRows(props: { layer: number }) {
  const world = useWorld();
  const { PathTrim, VectorPath } = world.components;
  const { layer } = props;
  // Read from the document, so the rows come and go as the layer changes and not just when the
  // component is created.
  const applies = useDocumentValue(() => canTrimStroke(world, layer));
  const start = useValueAtRest(layer, "trim.start");
  const end = useValueAtRest(layer, "trim.end");
  const offset = useValueAtRest(layer, "trim.offset");
  const mode = useLiveField(PathTrim.mode, layer, 0);
  const path = useDocumentValue(() => VectorPath[layer]);
  // The choice between shapes makes sense with more than one outline. The outline is built last,
  // after the cheaper checks, and just for a vector path that has data. A missing outline counts
  // as zero. Reading path() makes the memo run again when the path changes.
  const hasSeveral = createMemo(
    () =>
      path() !== undefined &&
      isVectorPathLayer(world, layer) &&
      (buildShapeOutline(world, layer)?.length ?? 0) > 1,
  );
  // The target is a single layer shared across the editor, so starting here takes it over from
  // another layer, and pressing Done sets it to null.
  const isEditing = () => getTrimEditTarget() === layer;

  // The name serves twice, as the field to write and as the end of the channel: "end" is keyed as
  // "trim.end". The beforeKey callback makes sure of the trim for a layer that may not have one
  // yet.
  const field = (
    name: TrimField,
    label: string,
    icon: "letter-s" | "letter-e" | "letter-o",
    value: () => number,
  ) => (
    <LayerField
      aria-label={label}
      icon={icon}
      step={1}
      value={asPercent(value())}
      onNumber={(percent) => writePathTrim(world, layer, name, percent)}
      layer={layer}
      channel={`trim.${name}`}
      beforeKey={() => ensurePathTrim(world, layer)}
    />
  );

  return (
    <Show when={applies()}>
      <LabelledRow label="Trim">
        <JoinedFields>
          {field("start", "Trim start", "letter-s", start)}
          {field("end", "Trim end", "letter-e", end)}
        </JoinedFields>
      </LabelledRow>
      <LabelledRow label="Offset">{field("offset", "Trim offset", "letter-o", offset)}</LabelledRow>
      <LabelledRow label="Start">
        <Button
          variant={isEditing() ? "on" : "secondary"}
          class="min-w-0 flex-1"
          aria-pressed={isEditing()}
          onClick={() => setTrimEditTarget(isEditing() ? null : layer)}
        >
          {isEditing() ? "Done" : "Edit on canvas"}
        </Button>
        <TooltipIconButton
          icon="switch-flip"
          label="Reverse direction"
          onClick={() => reversePathDirection(world, layer)}
        />
      </LabelledRow>
      <Show when={hasSeveral()}>
        <LabelledSelectRow
          label="Multiple"
          name="Trim multiple shapes"
          choices={MULTIPLE}
          value={mode()}
          onChange={(value) =>
            world.history.transaction("Trim multiple", () => {
              // The trim has to be ensured before its mode is set, as the layer may have none so
              // far. Both happen inside one transaction, so they form a single step in the
              // history.
              ensurePathTrim(world, layer);
              setComponent(world, layer, PathTrim, { mode: value });
            })
          }
        />
      </Show>
    </Show>
  );
}
