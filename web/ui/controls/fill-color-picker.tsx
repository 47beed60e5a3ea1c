import { useLiveField } from "@document/live";
import { setComponent } from "@document/world/core";
import { ColorPicker } from "./color-picker";
import { useDocument } from "./document";
import { useSliderTransaction } from "./undo-step";

const UNSET_COLOR = 0xe0e0e0;

/** The picker of one fill of the document. Where the fill is animated, setting a value keys the playhead. */
export function FillColorPicker(props: {
  fillEid: number;
  /** Fills of other layers that follow this one. */
  alsoFills?: readonly number[];
  documentColors?: readonly number[] | null;
  /** The colour of a part that is selected in what the fill paints. With it `onPartColor` gets the colours. */
  partColor?: number | null;
  onPartColor?: (color: number) => void;
}) {
  const world = useDocument()();
  if (!world) return null;
  const { Appearance, Color, Computed } = world.components;
  const fill = () => props.fillEid;
  const color = useLiveField(Computed.color, fill, UNSET_COLOR);
  const opacity = useLiveField(Computed.opacity, fill, 1);
  const drag = useSliderTransaction();
  const hasPart = () => props.partColor !== undefined && props.partColor !== null;
  const writeAll = (label: string, write: (fill: number) => void) => {
    if (!props.alsoFills?.length) write(props.fillEid);
    else
      world.history.transaction(label, () => {
        for (const fill of [props.fillEid, ...props.alsoFills!]) write(fill);
      });
  };
  return (
    <ColorPicker
      color={props.partColor ?? color()}
      opacity={opacity()}
      documentColors={props.documentColors}
      keyframeTarget={[props.fillEid, ...(props.alsoFills ?? [])]}
      onBeginChange={drag.begin}
      onEndChange={drag.end}
      onColorChange={(next) => {
        if (hasPart()) props.onPartColor?.(next);
        else writeAll("Color", (fill) => setComponent(world, fill, Color, next));
      }}
      onOpacityChange={(next) =>
        writeAll("Opacity", (fill) => setComponent(world, fill, Appearance, { opacity: next }))
      }
    />
  );
}
