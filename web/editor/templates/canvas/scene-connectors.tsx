/*
 * Draws an SVG layer over the canvas with a line for each connection that touches the selection
 * and handles beside the selected frames that a template can take. readSceneLinks works both out
 * from the world, a text of its result feeds the store, and the store feeds the elements. Presses
 * on lines and handles go to useConnectorDrag, whose preview stands in for the handles while a
 * drag is on. Removing a line changes the world through disconnectScenes and not the store, so the
 * picture follows from the next reading.
 */
import { forwardWheelToCanvas } from "@document/camera";
import { useLiveValue } from "@document/live";
import type { Point } from "@document/world/geometry";
import { disconnectScenes } from "@templates/programs";
import { useEngine } from "@ui/controls";
import { createEffect, createSignal, For, Show } from "solid-js";
import { createStore, reconcile } from "solid-js/store";
import { useConnectorDrag } from "./connector-drag";
import type { Connector } from "./connector-shapes";
import { boxOf, readSceneLinks, type SceneLinks } from "./scene-links";

/**
 * Radius of the transparent circle that takes the pointer around the visible one of radius 7. A
 * port lies 22 pixels from the edge of its frame, so the circle ends 22 - 14 = 8 pixels outside it
 * and takes no presses meant for the frame.
 */
const PORT_REACH = 14;
/**
 * This has to be valid JSON of this shape, because the effect below parses whatever state() holds.
 * When there is nothing to show, readSceneLinks gives the same text, as its keys come in the same
 * order.
 */
const NOTHING = JSON.stringify({ links: [], ports: [] });

/** Shows which frames the selected templates show, and lets a person draw, move and remove these connections. */
export function SceneConnectors() {
  const { world } = useEngine();
  const [shown, setShown] = createStore<SceneLinks>({ links: [], ports: [] });
  // A text tells whether anything moved; the records are renewed only then, and the elements stay.
  const state = useLiveValue(() => JSON.stringify(readSceneLinks(world)), NOTHING);
  // Records are matched by id, so a link whose frame has moved keeps its store object and only its
  // changed coordinates are written. Without the key, a moved frame could cost the elements under
  // the pointer their identity, and with it the hover.
  createEffect(() => setShown(reconcile(JSON.parse(state()), { key: "id" })));
  // While the canvas pointer is pressed, the class below takes pointer events from everything in
  // the group, so a drag on the canvas isn't caught by lines or handles that it passes over.
  const isPressed = useLiveValue(() => world.pointer.state === "pressed", false);
  // The links are handed over as a function, so the drag reads those of the moment and not those
  // of the first render. A link for which isMoved holds is left out of the list below.
  const { drag, pressLink, pressPort, isMoved, preview } = useConnectorDrag(world, () => shown.links);
  // Holds the id and not the record, so it stays valid when the store is renewed. At most one link
  // at a time shows the halo, the thicker line and the remove button.
  const [hovered, setHovered] = createSignal<string | null>(null);
  let surface!: SVGSVGElement;

  // The surface itself takes no pointer events, which leaves the canvas below usable. The 16 pixel
  // transparent strokes, the ports and the remove button turn them on again for themselves. A
  // wheel turn over one of these bubbles up to the surface and is forwarded, and the listener
  // isn't passive so that the browser's own scrolling can be prevented.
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
                onPointerDown={(event) => pressLink(link, event)}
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
              onPointerDown={(event) => pressPort(port, event)}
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

/**
 * The arrowhead is drawn with its tip at 0,0 and pointing right, so the translation puts the tip
 * on the end of the line and the rotation turns it around that tip. The angle is in degrees: 0
 * points right and 90 points down.
 */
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

/**
 * The button lies inside the group of its link, where a press starts a drag through pressLink.
 * Stopping the press here keeps it a plain click.
 */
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
