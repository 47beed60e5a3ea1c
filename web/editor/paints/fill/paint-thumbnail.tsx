/*
 * Draws one fill as a swatch, reading its fields live so that the picture follows edits. The kind
 * picks the branch: media shows its asset, a gradient its stops, a solid its colour and opacity,
 * and a program an icon. Media counts only once its asset is found; until then the muted square
 * and its edge are what is left to see.
 */
import { useLiveField } from "@document/live";
import { assetsRevision } from "@document/sources";
import { PaintKind, paintTraits } from "@document/world/core";
import { MediaTile } from "@library/tiles";
import { ColorSwatch, checkerboardStyle, swatchEdge, useWorld } from "@ui/controls";
import { Icon } from "@ui/icons";
import { cn } from "@ui/kit";
import { Match, Switch } from "solid-js";
import { paintGradientCss } from "../gradient/css";
import { useStops } from "../gradient/live-stops";

const TILE = { width: 50, height: 50 };

/** The small picture of a paint: its colour, gradient or media. */
export function PaintThumbnail(props: { fill: number }) {
  const world = useWorld();
  const { AssetId, Computed, Paint } = world.components;
  const fill = () => props.fill;
  const kind = useLiveField(Paint, fill, PaintKind.SOLID);
  const color = useLiveField(Computed.color, fill, 0xe0e0e0);
  const opacity = useLiveField(Computed.opacity, fill, 1);
  const assetId = useLiveField(AssetId, fill, "");
  const asset = () => {
    // The result is dropped: the call ties this lookup to the assets, so that it runs again when
    // they change under the same id.
    assetsRevision(world);
    return world.assets.get(assetId());
  };
  const traits = () => paintTraits(kind());
  return (
    <span class={cn("relative block size-4 overflow-hidden rounded-xs bg-muted", swatchEdge)}>
      <Switch>
        <Match when={traits().isMedia && asset()}>
          {(found) => <MediaTile asset={found()} size={TILE} />}
        </Match>
        <Match when={traits().isGradient}>
          <GradientPicture fill={props.fill} kind={kind()} />
        </Match>
        <Match when={kind() === PaintKind.SOLID}>
          <ColorSwatch color={color()} opacity={opacity()} />
        </Match>
        <Match when={traits().isProgram}>
          <Icon name="html-small" class="size-4 p-0.5 text-muted-foreground" />
        </Match>
      </Switch>
      <span class="absolute inset-0 rounded-[inherit] inset-ring inset-ring-white/16" />
    </span>
  );
}

function GradientPicture(props: { fill: number; kind: PaintKind }) {
  const stops = useStops(() => props.fill);
  // The offsets play no part here: stops at 0.1 and 0.2 are drawn at 0% and 100%.
  return <span class="block size-full" style={checkerboardStyle(6, paintGradientCss(stops(), props.kind))} />;
}
