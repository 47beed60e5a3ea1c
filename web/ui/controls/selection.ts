import {
  type EditorTool,
  type EditorWorld,
  hasComponent,
  isLayer,
  noneOf,
  queryEntities,
} from "@document/world/core";
import type { Accessor } from "solid-js";
import { useDocumentValue } from "./reading";

export interface EditorSelection {
  /** The selected layers, in the order in which they were picked. */
  selectedNodes: Accessor<ReadonlySet<number>>;
  selectedKeyframes: Accessor<ReadonlySet<number>>;
  selectedTool: Accessor<EditorTool>;
}

/** The same set as long as its members stay; members that stay keep their place. */
function createOrderedSet(accepts: (world: EditorWorld, eid: number) => boolean) {
  let source: readonly number[] = [];
  let current: ReadonlySet<number> = new Set();
  return (world: EditorWorld): ReadonlySet<number> => {
    const { Selected, Deleted } = world.components;
    const found = queryEntities(world, [Selected, noneOf(Deleted)]);
    if (found === source) return current;
    source = found;
    const now = new Set(found.filter((eid) => accepts(world, eid)));
    if (now.size === current.size && [...now].every((eid) => current.has(eid))) return current;
    const kept = [...current].filter((eid) => now.has(eid));
    current = new Set([...kept, ...now]);
    return current;
  };
}

/** What is selected, told once a frame. */
export function useEditorSelection(): EditorSelection {
  return {
    selectedNodes: useDocumentValue(createOrderedSet(isLayer)),
    selectedKeyframes: useDocumentValue(
      createOrderedSet((world, eid) => hasComponent(world, eid, world.components.Keyframe)),
    ),
    selectedTool: useDocumentValue((world) => world.selection.tool),
  };
}
