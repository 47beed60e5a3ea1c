import { focusedScene } from "@canvas/focus";
import { isTopLevelItem } from "@document/commands";
import { ancestorsOf, EditorTool, type EditorWorld, selectedLayers } from "@document/world/core";
import type { Bounds, Point } from "@document/world/geometry";
import {
  canConnectScene,
  listSceneConnections,
  listTemplateMounts,
  type SceneConnection,
} from "@templates/programs";
import { type Connector, connectBoxes } from "./connector-shapes";

/** What connects the selected frames and templates, as it shows on the canvas. */

export interface Link extends SceneConnection {
  id: string;
  line: Connector;
}
/** A place beside a frame from which it can be drawn to a template. */
export interface Port {
  id: string;
  source: number;
  isRight: boolean;
  at: Point;
}

const PORT_AWAY = 22;

export const linkId = ({ consumer, sourceKey }: SceneConnection): string => `${consumer} ${sourceKey}`;

/** A layer's box in CSS pixels of the canvas. */
export function boxOf({ components, resolution }: EditorWorld, eid: number): Bounds | null {
  const { minX, minY, maxX, maxY } = components.WorldBounds;
  const [left, top, right, bottom] = [minX, minY, maxX, maxY].map((side) => (side[eid] ?? 0) / resolution);
  return right > left && bottom > top ? { minX: left, minY: top, maxX: right, maxY: bottom } : null;
}

/** What is selected, with the frames that it stands in. */
export function selectionWithFrames(world: EditorWorld): Set<number> {
  const selected = selectedLayers(world);
  return new Set([...selected, ...selected.flatMap((eid) => ancestorsOf(world, eid).at(-1) ?? [])]);
}

/** Those that templates can show. */
export const selectedSources = (world: EditorWorld): number[] =>
  [...selectionWithFrames(world)].filter((eid) => isTopLevelItem(world, eid));

function readLinks(world: EditorWorld): Link[] {
  const connections = listSceneConnections(world);
  // Asked in every frame, also while thousands of layers are selected.
  if (connections.length === 0) return [];
  const members = selectionWithFrames(world);
  return connections.flatMap((connection) => {
    const { consumer, source } = connection;
    if (source === null || !(members.has(consumer) || members.has(source))) return [];
    const [from, to] = [boxOf(world, source), boxOf(world, consumer)];
    return from && to ? [{ ...connection, id: linkId(connection), line: connectBoxes(from, to) }] : [];
  });
}

/** Only where there is a template that takes the frame. */
function readPorts(world: EditorWorld): Port[] {
  const mounts = listTemplateMounts(world);
  if (mounts.length === 0) return [];
  return selectedSources(world).flatMap((source) => {
    const box = boxOf(world, source);
    if (!box || !mounts.some((consumer) => canConnectScene(world, consumer, source))) return [];
    return [false, true].map((isRight) => ({
      id: `${source} ${isRight}`,
      source,
      isRight,
      at: { x: isRight ? box.maxX + PORT_AWAY : box.minX - PORT_AWAY, y: (box.minY + box.maxY) / 2 },
    }));
  });
}

export interface SceneLinks {
  links: Link[];
  ports: Port[];
}

export function readSceneLinks(world: EditorWorld): SceneLinks {
  const isShown = world.selection.tool === EditorTool.MOVE && focusedScene(world) === null;
  return isShown ? { links: readLinks(world), ports: readPorts(world) } : { links: [], ports: [] };
}
