import type { PlacedRow } from "@canvas/edit/rows";
import { selectionTargetOf } from "@canvas/edit/selection";
import { useLiveValue } from "@document/live";
import {
  attachComponent,
  detachComponent,
  detachEverywhere,
  type EditorWorld,
  entityExists,
  hasComponent,
} from "@document/world/core";
import { useEngine, usePointerFollower } from "@ui/controls";
import { type Accessor, createContext, createSignal, type ParentProps, useContext } from "solid-js";
import type { LayerDropTarget } from "./drop-layers";

/** What the rows of one layer list share: at most one of them is resized, renamed or dropped on. */
function createLayerListState() {
  const [resized, setResized] = createSignal<number | null>(null);
  const [dropTarget, setDropTarget] = createSignal<LayerDropTarget | null>(null);
  const [renaming, setRenaming] = createSignal<number | null>(null);
  /** A dragged row may leave the view, and with it the page, before it is dropped. */
  const pointer = usePointerFollower();
  return { resized, setResized, dropTarget, setDropTarget, renaming, setRenaming, pointer };
}

const LayerListContext = createContext<ReturnType<typeof createLayerListState>>();

export const LayerListProvider = (props: ParentProps) => (
  <LayerListContext.Provider value={createLayerListState()}>{props.children}</LayerListContext.Provider>
);

export function useLayerList() {
  const state = useContext(LayerListContext);
  if (!state) throw new Error("useLayerList must be used within LayerListProvider");
  return state;
}

export const useWorld = (): EditorWorld => useEngine().world;

/** Width of one level of the layer list. */
export const INDENT = 16;

/**
 * A wheel moves names that are too long for the list; each only as far as it takes to read its end. `fade` tells that
 * a name goes on.
 */
export const NAME_SHIFT = {
  block: "@container overflow-hidden",
  fade: "[mask-image:linear-gradient(to_right,#000_calc(100%-1rem),transparent)]",
  name: "translateX(max(var(--layer-x), min(0px, 100cqi - 100% - 1rem)))",
};

export type RowTone = "selected" | "hovered" | "inside" | "plain";

export const TONE_CLASSES: Record<RowTone, string> = {
  selected: "bg-accent",
  hovered: "bg-accent/70",
  inside: "bg-accent/40",
  plain: "",
};

const isRowSelected = (world: EditorWorld, { row }: PlacedRow): boolean => {
  const { Selected } = world.components;
  const entities = row.velkZoomClips ?? [
    row.kind === "geometry" ? selectionTargetOf(world, row.eid) : row.eid,
  ];
  return entities.some((eid) => hasComponent(world, eid, Selected));
};

/** How strongly a row stands out: for itself, or because it belongs to something selected. */
export function useRowTone(placed: Accessor<PlacedRow>): Accessor<RowTone> {
  const { resized } = useLayerList();
  return useLiveValue<RowTone>((world) => {
    const row = placed();
    if (isRowSelected(world, row)) return "selected";
    if (hasComponent(world, row.row.eid, world.components.Hovering) && resized() === null) return "hovered";
    for (let at = row.parent; at; at = at.parent) if (isRowSelected(world, at)) return "inside";
    return "plain";
  }, "plain");
}

/** Marks what the pointer is on, here and on the canvas. */
export function useRowHover(eid: number) {
  const world = useWorld();
  const { Hovering } = world.components;
  return {
    onPointerEnter: () => {
      detachEverywhere(world, Hovering, false);
      // An undone layer keeps its row until the next frame.
      if (entityExists(world, eid)) attachComponent(world, eid, Hovering, false);
    },
    onPointerLeave: () => detachComponent(world, eid, Hovering, false),
  };
}
