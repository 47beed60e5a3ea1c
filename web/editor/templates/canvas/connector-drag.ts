/*
 * Turns a press on a port or on an existing line into a drag that makes, moves or removes
 * connections between frames and templates. The press only remembers how to begin; once the
 * pointer has moved far enough, the sources are fixed and the drag signal follows each move. The
 * release reads that signal a last time and changes the world, which stays untouched until then.
 * The preview draws from the same signal.
 */
import type { EditorWorld } from "@document/world/core";
import type { Point } from "@document/world/geometry";
import { placeOf } from "@editor/canvas/drops";
import { notices } from "@ground/page";
import {
  canConnectScene,
  connectScenes,
  disconnectScenes,
  moveSceneConnections,
  type SceneConnection,
} from "@templates/programs";
import { usePointerFollower } from "@ui/controls";
import { createSignal, onCleanup } from "solid-js";
import { type Connector, connectBoxes, connectPointer, inReadingOrder } from "./connector-shapes";
import { boxOf, type Link, linkId, type Port, selectedSources, selectionWithFrames } from "./scene-links";
import { templateAround, templateAt } from "./template-at";

/**
 * A press that moves by 3 and 2 pixels (3.6) is not a drag yet; 3 and 3 (4.2) is.
 */
const DRAG_PX = 4;

/** What is drawn to a template. */
interface Dragged {
  sources: number[];
  /**
   * The side on which the lines leave while they follow the pointer without a target.
   */
  isRight: boolean;
  /** The connections that are moved; null while new ones are made. */
  moved: SceneConnection[] | null;
}
interface Drag extends Dragged {
  pointer: Point;
  target: number | null;
}

/** Draws frames to the template that shall show them, and takes connections off a template or to another one. */
export function useConnectorDrag(world: EditorWorld, links: () => readonly Link[]) {
  const [drag, setDrag] = createSignal<Drag | null>(null);
  const pointer = usePointerFollower();
  const cancel = (event: KeyboardEvent) => {
    // Without a drag, Escape passes on to whoever else listens for it.
    if (event.key !== "Escape" || !drag()) return;
    event.stopPropagation();
    pointer.stop();
  };
  // Listens in the capture phase, to get the key before the elements of the page do. Removing it
  // needs the same flag.
  window.addEventListener("keydown", cancel, true);
  onCleanup(() => window.removeEventListener("keydown", cancel, true));

  /** Follows the pointer from a press on; `begin` tells what is dragged once it has moved. */
  function follow(press: PointerEvent, begin: () => Dragged) {
    if (press.button !== 0) return;
    press.preventDefault();
    press.stopPropagation();
    const { clientX, clientY } = press;
    let started: Dragged | null = null;
    pointer.follow(press, {
      capture: null,
      onMove(moved) {
        if (!started && Math.hypot(moved.clientX - clientX, moved.clientY - clientY) < DRAG_PX) return;
        // Called once, so later changes of the selection do not alter what is dragged. From here
        // on the distance no longer matters, even if the pointer comes back.
        started ??= begin();
        const place = placeOf(world, moved);
        const target = place && (templateAt(world, place) ?? templateAround(world, place));
        // A template is no target if it is the only source. With sources 5 and 7 over template 5
        // it remains one, as 7 can still be connected.
        const isOther = target !== null && !started.sources.every((source) => source === target);
        if (place) setDrag({ ...started, pointer: place.onCanvas, target: isOther ? target : null });
      },
      onEnd(release) {
        // Read before it is cleared, since the drop needs the last target. An end without a
        // pointerup changes no connection.
        const done = drag();
        setDrag(null);
        if (done && release?.type === "pointerup") drop(done);
      },
    });
  }

  function drop({ moved, sources, target }: Drag) {
    // Lines let go over nothing are taken off their template; new ones simply vanish.
    if (moved && target === null) disconnectScenes(world, moved);
    // Lines that come back to the template they already lead to are left alone.
    if (target === null || moved?.every(({ consumer }) => consumer === target)) return;
    const isDone = moved
      ? moveSceneConnections(world, moved, target)
      : connectScenes(world, target, sources) > 0;
    // The notice appears only if nothing was connected and at least one source is refused for this
    // target.
    const isCircle = sources.some((source) => !canConnectScene(world, target, source));
    if (!isDone && isCircle) notices.info("A template can’t show a frame that shows the template");
  }

  /** All that the template takes from the selection, when one of these is dragged. */
  function beginMove(link: Link): Dragged {
    const members = selectionWithFrames(world);
    const together = links().filter(
      ({ consumer, source }) => consumer === link.consumer && members.has(source!),
    );
    // A line whose source is not in the selection moves alone, even if other frames are selected.
    const moved = members.has(link.source!) ? together : [link];
    const isRight = link.line.end.x >= link.line.start.x;
    // The links are copied, so the drag keeps its own objects while the list of links may be
    // rebuilt.
    return { moved: moved.map((one) => ({ ...one })), sources: moved.map(({ source }) => source!), isRight };
  }

  /** With a selected frame all others that are selected come along, as one reads them. */
  function beginNew({ source, isRight }: Port): Dragged {
    const boxes = selectedSources(world).flatMap((eid) => {
      const box = boxOf(world, eid);
      return box ? [{ eid, box }] : [];
    });
    const sources = inReadingOrder(boxes).map(({ eid }) => eid);
    // A port of a frame outside the selection draws from that frame alone.
    return { moved: null, sources: sources.includes(source) ? sources : [source], isRight };
  }

  return {
    drag,
    pressLink: (link: Link, event: PointerEvent) => follow(event, () => beginMove(link)),
    pressPort: (port: Port, event: PointerEvent) => follow(event, () => beginNew(port)),
    // Compared by id, because the moved connections are copies.
    isMoved: (link: Link) => drag()?.moved?.some((one) => linkId(one) === link.id),
    /** The lines as they would be. */
    preview({ sources, isRight, pointer, target }: Drag): Connector[] {
      const to = target === null ? null : boxOf(world, target);
      return sources.flatMap((source) => {
        // A target that is also a source gets no line to itself.
        const from = source === target ? null : boxOf(world, source);
        return from ? [to ? connectBoxes(from, to) : connectPointer(from, isRight, pointer)] : [];
      });
    },
  };
}
