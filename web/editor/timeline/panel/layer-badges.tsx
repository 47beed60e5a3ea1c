/*
 * Puts small signs behind a layer's name when a mask is at work on it or it has the PictureOff
 * component; each follows the world live and takes no room when it does not apply.
 */
import { useHasComponent, useLiveValue } from "@document/live";
import { type EditorWorld, hasComponent } from "@document/world/core";
import { Icon, type IconName } from "@ui/icons";
import { Show } from "solid-js";
import { useWorld } from "./list-state";

const isMasked = (world: EditorWorld, layer: number): boolean => {
  const { Cache, Hidden } = world.components;
  // A layer without cached masks counts as unmasked, and hidden masks do not count: one hidden and
  // one shown give true.
  return (Cache.masks[layer] ?? []).some((mask) => !hasComponent(world, mask, Hidden));
};

/** Signs after a layer's name for what keeps it from showing all it has: nothing else in its row tells. */
export function LayerBadges(props: { eid: number }) {
  const masked = useLiveValue((world) => isMasked(world, props.eid), false);
  const pictureOff = useHasComponent(useWorld().components.PictureOff, () => props.eid);
  return (
    <>
      <Show when={masked()}>
        <Badge icon="mask-small" label="Masked" />
      </Show>
      <Show when={pictureOff()}>
        <Badge icon="webcam-off" label="Video removed" />
      </Show>
    </>
  );
}

const Badge = (props: { icon: IconName; label: string }) => (
  <span role="img" aria-label={props.label} title={props.label} class="ml-0.5 text-muted-foreground">
    <Icon name={props.icon} class="size-4 p-0.5" />
  </span>
);
