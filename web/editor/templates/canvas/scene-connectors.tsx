import { placeOf } from "@editor/canvas/drops";
import { forwardWheelToCanvas } from "@engine/canvas/camera";
import { focusedScene } from "@engine/canvas/focus";
import { useLiveValue } from "@engine/live";
import { notices } from "@engine/page";
import { isTopLevelItem } from "@engine/world/commands";
import { ancestorsOf, EditorTool, type EditorWorld, selectedLayers } from "@engine/world/core";
import type { Bounds, Point } from "@engine/world/geometry";
import {
  canConnectScene,
  connectScenes,
  disconnectScenes,
  listSceneConnections,
  listTemplateMounts,
  moveSceneConnections,
  type SceneConnection,
} from "@templates/programs";
import { useEngine } from "@ui/controls";
import { createEffect, createSignal, For, onCleanup, Show } from "solid-js";
import { createStore, reconcile } from "solid-js/store";
import { type Connector, connectBoxes, connectPointer, inReadingOrder } from "./connector-shapes";
import { templateAround, templateAt } from "./template-at";

interface Link extends SceneConnection {
  id: string;
  line: Connector;
}
interface Port {
  id: string;
  source: number;
  isRight: boolean;
  at: Point;
}

const PORT_AWAY = 22;
const PORT_REACH = 14;

/** A layer's box in CSS pixels of the canvas. */
function boxOf({ components, resolution }: EditorWorld, eid: number): Bounds | null {
  const { minX, minY, maxX, maxY } = components.WorldBounds;
  const [left, top, right, bottom] = [minX, minY, maxX, maxY].map((side) => (side[eid] ?? 0) / resolution);
  return right > left && bottom > top ? { minX: left, minY: top, maxX: right, maxY: bottom } : null;
}

/** What is selected, with the frames that it stands in. */
function selectionOf(world: EditorWorld): Set<number> {
  const selected = selectedLayers(world);
  return new Set([...selected, ...selected.flatMap((eid) => ancestorsOf(world, eid).at(-1) ?? [])]);
}

const sourcesAmong = (world: EditorWorld, members: ReadonlySet<number>) =>
  [...members].filter((eid) => isTopLevelItem(world, eid));

function readLinks(world: EditorWorld): Link[] {
  const connections = listSceneConnections(world);
  // Asked in every frame, also while thousands of layers are selected.
  if (connections.length === 0) return [];
  const members = selectionOf(world);
  return connections.flatMap((connection) => {
    const { consumer, source, sourceKey } = connection;
    if (source === null || !(members.has(consumer) || members.has(source))) return [];
    const [from, to] = [boxOf(world, source), boxOf(world, consumer)];
    return from && to
      ? [{ ...connection, id: `${consumer} ${sourceKey}`, line: connectBoxes(from, to) }]
      : [];
  });
}

/** A place beside each selected frame from which it can be drawn to a template, where there is one that takes it. */
function readPorts(world: EditorWorld): Port[] {
  const mounts = listTemplateMounts(world);
  if (mounts.length === 0) return [];
  return sourcesAmong(world, selectionOf(world)).flatMap((source) => {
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

function readAll(world: EditorWorld) {
  const isShown = world.selection.tool === EditorTool.MOVE && focusedScene(world) === null;
  return isShown ? { links: readLinks(world), ports: readPorts(world) } : { links: [], ports: [] };
}

const NOTHING = JSON.stringify({ links: [], ports: [] });

interface Drag {
  sources: number[];
  isRight: boolean;
  /** The connections that are moved; null while new ones are made. */
  moved: SceneConnection[] | null;
  pointer: Point;
  target: number | null;
}

/** Shows which frames the selected templates show, and lets a person draw, move and remove these connections. */
export function SceneConnectors() {
  const { world } = useEngine();
  const [shown, setShown] = createStore<ReturnType<typeof readAll>>({ links: [], ports: [] });
  // A text tells whether anything moved; the records are renewed only then, and the elements stay.
  const state = useLiveValue(() => JSON.stringify(readAll(world)), NOTHING);
  createEffect(() => setShown(reconcile(JSON.parse(state()), { key: "id" })));
  const isPressed = useLiveValue(() => world.pointer.state === "pressed", false);
  const [drag, setDrag] = createSignal<Drag | null>(null);
  const [hovered, setHovered] = createSignal<string | null>(null);
  let surface!: SVGSVGElement;

  const cancel = (event: KeyboardEvent) => {
    if (event.key !== "Escape" || !drag()) return;
    event.stopPropagation();
    setDrag(null);
  };
  window.addEventListener("keydown", cancel, true);
  onCleanup(() => window.removeEventListener("keydown", cancel, true));

  /** Follows the pointer from a press on; `begin` tells what is dragged once it has moved. */
  function follow(event: PointerEvent, begin: () => Pick<Drag, "sources" | "isRight" | "moved">) {
    if (event.button !== 0) return;
    event.preventDefault();
    event.stopPropagation();
    const { clientX, clientY } = event;
    const ending = new AbortController();
    const listen = (type: string, heard: (event: PointerEvent) => void) =>
      window.addEventListener(type, heard as EventListener, { signal: ending.signal });
    let started: ReturnType<typeof begin> | null = null;
    listen("pointermove", (moved) => {
      if (!started && Math.hypot(moved.clientX - clientX, moved.clientY - clientY) < 4) return;
      // Escape has ended it.
      if (started && !drag()) return;
      started ??= begin();
      const place = placeOf(world, moved);
      const target = place && (templateAt(world, place) ?? templateAround(world, place));
      const isOther = target !== null && !started.sources.every((source) => source === target);
      if (place) setDrag({ ...started, pointer: place.onCanvas, target: isOther ? target : null });
    });
    listen("pointerup", () => {
      ending.abort();
      const done = drag();
      setDrag(null);
      if (done) drop(done);
    });
    listen("pointercancel", () => {
      ending.abort();
      setDrag(null);
    });
  }

  function drop({ moved, sources, target }: Drag) {
    if (moved && target === null) disconnectScenes(world, moved);
    if (target === null || moved?.every(({ consumer }) => consumer === target)) return;
    const isDone = moved
      ? moveSceneConnections(world, moved, target)
      : connectScenes(world, target, sources) > 0;
    const isCircle = sources.some((source) => !canConnectScene(world, target, source));
    if (!isDone && isCircle) notices.info("A template can’t show a frame that shows the template");
  }

  /** All that the template takes from the selection, when one of these is dragged. */
  function beginMove(link: Link) {
    const members = selectionOf(world);
    const together = shown.links.filter(
      ({ consumer, source }) => consumer === link.consumer && members.has(source!),
    );
    const moved = members.has(link.source!) ? together : [link];
    const isRight = link.line.end.x >= link.line.start.x;
    return { moved: moved.map((one) => ({ ...one })), sources: moved.map(({ source }) => source!), isRight };
  }

  /** With a selected frame all others that are selected come along, as one reads them. */
  function beginNew({ source, isRight }: Port) {
    const boxes = sourcesAmong(world, selectionOf(world)).flatMap((eid) => {
      const box = boxOf(world, eid);
      return box ? [{ eid, box }] : [];
    });
    const sources = inReadingOrder(boxes).map(({ eid }) => eid);
    return { moved: null, sources: sources.includes(source) ? sources : [source], isRight };
  }

  const isMoved = (link: Link) =>
    drag()?.moved?.some((one) => `${one.consumer} ${one.sourceKey}` === link.id);
  const preview = ({ sources, isRight, pointer, target }: Drag) => {
    const to = target === null ? null : boxOf(world, target);
    return sources.flatMap((source) => {
      const from = source === target ? null : boxOf(world, source);
      return from ? [to ? connectBoxes(from, to) : connectPointer(from, isRight, pointer)] : [];
    });
  };

  return (
    <svg
      ref={surface}
      aria-hidden="true"
      class="pointer-events-none absolute inset-0 z-5 size-full text-ring"
      on:wheel={{ handleEvent: (event) => forwardWheelToCanvas(event, surface), passive: false }}
    >
      <g class={isPressed() ? "[&_*]:pointer-events-none!" : ""}>
        <For each={shown.links}>
          {(link) => (
            <Show when={!isMoved(link)}>
              <g
                class="cursor-grab transition-opacity"
                opacity={hovered() === link.id ? 1 : 0.7}
                onPointerEnter={() => setHovered(link.id)}
                onPointerLeave={() => setHovered(null)}
                onPointerDown={(event) => follow(event, () => beginMove(link))}
              >
                <Show when={hovered() === link.id}>
                  <path
                    d={link.line.path}
                    fill="none"
                    stroke="currentColor"
                    stroke-width={8}
                    stroke-linecap="round"
                    opacity={0.22}
                  />
                </Show>
                <path
                  d={link.line.path}
                  class="[pointer-events:stroke]"
                  fill="none"
                  stroke="transparent"
                  stroke-width={16}
                />
                <Line line={link.line} width={hovered() === link.id ? 2.5 : 2} />
                <Show when={hovered() === link.id}>
                  <RemoveButton
                    at={link.line.middle}
                    onPress={() => disconnectScenes(world, [{ ...link }])}
                  />
                </Show>
              </g>
            </Show>
          )}
        </For>
        <For each={drag() ? [] : shown.ports}>
          {(port) => (
            <g
              class="pointer-events-auto cursor-crosshair opacity-0 transition-opacity hover:opacity-100"
              transform={`translate(${port.at.x} ${port.at.y})`}
              onPointerDown={(event) => follow(event, () => beginNew(port))}
            >
              <title>Drag onto a template to show this there</title>
              <circle r={PORT_REACH} fill="transparent" />
              <circle r={7} fill="currentColor" />
              <path d="M -3 0 H 3 M 0 -3 V 3" stroke="white" stroke-width={1.6} stroke-linecap="round" />
            </g>
          )}
        </For>
      </g>
      <Show when={drag()}>
        {(dragged) => (
          <g class={dragged().target === null ? "text-muted-foreground" : ""}>
            <For each={preview(dragged())}>
              {(line) => <Line line={line} width={2} isDashed={dragged().target === null} />}
            </For>
            <Show when={dragged().target !== null && boxOf(world, dragged().target!)}>
              {(box) => (
                <rect
                  x={box().minX - 3}
                  y={box().minY - 3}
                  width={box().maxX - box().minX + 6}
                  height={box().maxY - box().minY + 6}
                  fill="none"
                  stroke="currentColor"
                  stroke-width={2}
                />
              )}
            </Show>
          </g>
        )}
      </Show>
    </svg>
  );
}

function Line(props: { line: Connector; width: number; isDashed?: boolean }) {
  return (
    <g fill="none" stroke="currentColor" stroke-width={props.width} stroke-linecap="round">
      <path d={props.line.path} stroke-dasharray={props.isDashed ? "6 5" : undefined} />
      <circle cx={props.line.start.x} cy={props.line.start.y} r={3.5} fill="currentColor" stroke="none" />
      <path
        d="M -8 -5 L 0 0 L -8 5"
        stroke-linejoin="round"
        transform={`translate(${props.line.end.x} ${props.line.end.y}) rotate(${props.line.angle})`}
      />
    </g>
  );
}

function RemoveButton(props: { at: Point; onPress: () => void }) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the template's list of pictures does the same on the keyboard
    <g
      class="pointer-events-auto cursor-pointer"
      transform={`translate(${props.at.x} ${props.at.y})`}
      onPointerDown={(event) => event.stopPropagation()}
      onClick={() => props.onPress()}
    >
      <circle r={11} fill="white" stroke="#008CFF" stroke-width={1.5} />
      <path
        d="M -3.5 -3.5 L 3.5 3.5 M 3.5 -3.5 L -3.5 3.5"
        stroke="#008CFF"
        stroke-width={1.8}
        stroke-linecap="round"
      />
    </g>
  );
}
