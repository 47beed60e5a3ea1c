import { setComponent } from "@engine/world/core";
import { onCleanup } from "solid-js";
import { ColorPicker } from "./color-picker";
import { useDocument } from "./document";
import { useLiveValue } from "./live";

const UNSET_COLOR = 0xe0e0e0;

/** The picker of one fill of the document. Where the fill is animated, its setters key the playhead. */
export function FillColorPicker(props: { fillEid: number; documentColors?: readonly number[] | null }) {
  const document = useDocument();
  const color = useLiveValue(
    (world) => world.components.Computed.color[props.fillEid] ?? UNSET_COLOR,
    UNSET_COLOR,
  );
  const opacity = useLiveValue((world) => world.components.Computed.opacity[props.fillEid] ?? 1, 1);
  let open = false;
  const end = () => {
    if (open) document()?.history.commitTransaction();
    open = false;
  };
  onCleanup(end);
  return (
    <ColorPicker
      color={color()}
      opacity={opacity()}
      documentColors={props.documentColors}
      keyframeTarget={props.fillEid}
      onBeginChange={(label) => {
        end();
        document()?.history.startTransaction(label);
        open = true;
      }}
      onEndChange={end}
      onColorChange={(next) => {
        const world = document();
        if (world) setComponent(world, props.fillEid, world.components.Color, next);
      }}
      onOpacityChange={(next) => {
        const world = document();
        if (world) setComponent(world, props.fillEid, world.components.Appearance, { opacity: next });
      }}
    />
  );
}
