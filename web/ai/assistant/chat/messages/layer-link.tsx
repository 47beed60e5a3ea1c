import { useLiveValue } from "@document/live";
import {
  attachComponent,
  detachComponent,
  type EditorWorld,
  hasComponent,
  isLive,
} from "@document/world/core";
import { useOptionalEngine } from "@ui/controls";
import { onCleanup, Show } from "solid-js";
import { chatPlaces } from "../places";

/** The name of a layer that can be shown; null for an id that stands for none. */
const nameOfLive = (world: EditorWorld, eid: number): string | null =>
  eid > 0 && isLive(world, eid) && hasComponent(world, eid, world.components.Name)
    ? world.components.Name[eid] || `Layer ${eid}`
    : null;

/** A layer of the open project, as the chat names it. Outside a project there is none. */
export function useLayerLinks() {
  const world = useOptionalEngine()?.world;
  return {
    /** Its name while it is there, else null. Reactive. */
    name(eid: () => number | null): () => string | null {
      if (!world) return () => null;
      const read = () => {
        const id = eid();
        return id === null ? null : nameOfLive(world, id);
      };
      return useLiveValue(read, read());
    },
    reveal(eid: number) {
      if (world && nameOfLive(world, eid) !== null) chatPlaces.revealLayer(world, eid);
    },
    /** Draws the line around a layer that a pointer on it would. */
    point(eid: number, on: boolean) {
      if (!world || nameOfLive(world, eid) === null) return;
      const { Hovering } = world.components;
      if (on) attachComponent(world, eid, Hovering, false);
      else if (hasComponent(world, eid, Hovering)) detachComponent(world, eid, Hovering, false);
    },
  };
}

/** Shows a layer on the canvas. Once the layer is gone, it is plain text. */
export function LayerLink(props: { eid: number; label?: string }) {
  const links = useLayerLinks();
  const name = links.name(() => props.eid);
  onCleanup(() => links.point(props.eid, false));
  return (
    <Show when={name() !== null} fallback={props.label ?? `id ${props.eid}`}>
      <button
        type="button"
        title="Show on the canvas"
        class="max-w-full truncate border-border-input border-b px-px align-bottom text-foreground hover:border-foreground hover:bg-accent"
        onPointerEnter={() => links.point(props.eid, true)}
        onPointerLeave={() => links.point(props.eid, false)}
        onClick={(event) => {
          event.stopPropagation();
          links.reveal(props.eid);
        }}
        onKeyDown={(event) => event.stopPropagation()}
      >
        {props.label ?? name()}
      </button>
    </Show>
  );
}
