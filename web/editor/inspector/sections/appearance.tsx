/*
 * Edits the opacity, blend mode and visibility of the selected layers, and the corners or number
 * of points of the first. Displayed values come from the first layer or from a comparison across
 * the selection, which yields MIXED where layers differ. Opacity and blend mode are written to all
 * layers through writeAll, in one transaction, so one undo takes back the whole change. The
 * polygon row writes on its own, since it also has to redraw the path.
 */
import { MAX_POLYGON_POINTS, MIN_POLYGON_POINTS, toggleHidden } from "@canvas/edit/appearance";
import { isAudioLayer, isMaskLayer, isRectangleLayer } from "@canvas/edit/kinds";
import { regularPolygonPoints } from "@canvas/tools";
import { fadesByAnimation } from "@document/text-animator";
import { valueAtRest } from "@document/world/animation";
import { type BlendMode, hasComponent, setComponent } from "@document/world/core";
import {
  firstOf,
  LabelledRow,
  MIXED,
  PanelSection,
  SliderField,
  useDocumentValue,
  useShared,
  useValueAtRest,
  useWorld,
} from "@ui/controls";
import { TooltipIconButton } from "@ui/kit";
import { Show } from "solid-js";
import { BlendModeSelect, createBlendPreview, LayerField, LayerKey } from "../../layers";
import { CornerRows } from "./corners";

/** How visible the selected layers are, and the corners of the first one. */
export function AppearanceSection(props: { selection: ReadonlySet<number> }) {
  const world = useWorld();
  const { Appearance, Hidden } = world.components;
  // Stands for the whole selection wherever a control can show just one state, such as the eye
  // button and the position of the slider.
  const eid = firstOf(props.selection);
  const isHidden = useDocumentValue(() => hasComponent(world, eid, Hidden));
  const isMask = useDocumentValue(() => isMaskLayer(world, eid));
  const opacity = useValueAtRest(eid, "opacity");
  // Rounded to whole percents before the comparison, so layers at 0.501 and 0.499 both count as 50
  // and aren't called mixed over a difference that can't be seen in the field.
  const sharedOpacity = useShared(
    () => props.selection,
    (layer) => Math.round(valueAtRest(world, layer, "opacity") * 100),
  );
  // The select and the shared value use the same preview object, so blendMode is read through
  // preview.modeOf and not straight from the component.
  const preview = createBlendPreview(world);
  const blendMode = useShared(() => props.selection, preview.modeOf);

  // The loop sits inside the transaction. Turned round, it would leave one step in the history for
  // each layer.
  const writeAll = (label: string, change: { opacity?: number; blendMode?: BlendMode }) =>
    world.history.transaction(label, () => {
      for (const layer of props.selection) setComponent(world, layer, Appearance, change);
    });

  // With mixed opacities the slider stands at the first layer's value and only its text says
  // "Mixed"; moving it gives all layers the same opacity. The eye button reads Hidden anew at the
  // press and passes the first layer's state along with the whole selection.
  return (
    <PanelSection
      title="Appearance"
      actions={
        <TooltipIconButton
          icon={isHidden() ? "eye-off" : "eye-on"}
          label={isHidden() ? "Show" : "Hide"}
          onClick={() => toggleHidden(world, props.selection, hasComponent(world, eid, Hidden))}
        />
      }
    >
      <LabelledRow label="Opacity">
        <SliderField
          label="Opacity"
          value={Math.round(opacity() * 100)}
          format={(value) => (sharedOpacity() === MIXED ? "Mixed" : `${value}%`)}
          resetTo={100}
          onChange={(value) => writeAll("Opacity", { opacity: Math.round(value) / 100 })}
          keyframe={
            <LayerKey
              layer={[...props.selection]}
              channel="opacity"
              isMoved={() => fadesByAnimation(world, eid)}
            />
          }
        />
      </LabelledRow>
      {/* Of a mask only the shape and the strength are seen. */}
      <Show when={!isMask()}>
        <LabelledRow label="Blending">
          <BlendModeSelect
            label="Blend mode"
            layers={props.selection}
            value={blendMode()}
            preview={preview}
            onChange={(mode) => writeAll("Blend mode", { blendMode: mode })}
          />
        </LabelledRow>
      </Show>
      <PolygonRow eid={eid} />
      <Show when={isRectangleLayer(world, eid) && !isAudioLayer(world, eid)}>
        <CornerRows eid={eid} />
      </Show>
    </PanelSection>
  );
}

/**
 * Appears only for a path that records a number of polygon points. Other paths give null, and the
 * row is left out.
 */
function PolygonRow(props: { eid: number }) {
  const world = useWorld();
  const { VectorPath } = world.components;
  const points = useDocumentValue(() => VectorPath[props.eid]?.polygon ?? null);
  const write = (value: number) => {
    const path = VectorPath[props.eid];
    // Rounds first and then clamps, so a typed fraction or a number beyond the limits ends as a
    // whole count within them.
    const polygon = Math.min(MAX_POLYGON_POINTS, Math.max(MIN_POLYGON_POINTS, Math.round(value)));
    // Stops when the layer is no polygon or already has this count. That way, typing the same
    // number again leaves no empty step in the history.
    if (!path?.polygon || path.polygon === polygon) return;
    // The outline is drawn anew from the path's own width and height and stored together with the
    // count. Writing `polygon` alone would leave the field and the visible shape telling different
    // things.
    const paths = [{ d: regularPolygonPoints(polygon, path.w, path.h) }];
    world.history.transaction("Polygon count", () =>
      setComponent(world, props.eid, VectorPath, { ...path, polygon, paths }),
    );
  };
  return (
    <Show when={points()}>
      {(count) => (
        <LabelledRow label="Points">
          <LayerField
            aria-label="Polygon count"
            icon="vector-side-count"
            step={1}
            min={MIN_POLYGON_POINTS}
            max={MAX_POLYGON_POINTS}
            value={count()}
            onNumber={write}
          />
        </LabelledRow>
      )}
    </Show>
  );
}
