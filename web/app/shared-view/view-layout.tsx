import { CanvasStage } from "@editor/canvas/canvas-stage";
import { LayoutProvider, useLayout } from "@editor/layout";
import { TimelinePanel, TimelineRoot } from "@editor/timeline";
import { enterFocus, exitFocus, focusedScene } from "@engine/canvas/focus";
import { findTopHitRegion, parseHudRegionId } from "@engine/canvas/input";
import { togglePlayback } from "@engine/clips";
import { activateScene, EditorTool, type EditorWorld, sceneOf } from "@engine/world/core";
import { useEngine } from "@ui/controls";
import { onCleanup, onMount } from "solid-js";

/**
 * What a press does that doesn't move the view: it opens a scene on the timeline, plays it, or shows it alone. Nothing of
 * that is an edit.
 */
function pressCanvas(world: EditorWorld, { clientX, clientY }: MouseEvent): void {
  const box = world.canvas?.getBoundingClientRect();
  if (!box) return;
  const region = findTopHitRegion(world, {
    clientX: (clientX - box.left) * world.resolution,
    clientY: (clientY - box.top) * world.resolution,
  });
  if (!region) return;
  const { target } = region;
  if (target.kind === "entity") {
    activateScene(world, sceneOf(world, target.id) ?? world.selection.scene);
    return;
  }
  const played = parseHudRegionId(target.id, "play");
  const alone = parseHudRegionId(target.id, "focus");
  const scene = played ?? alone ?? parseHudRegionId(target.id, "label");
  if (scene === null) return;
  activateScene(world, scene);
  if (played !== null) togglePlayback(world, played);
  if (alone !== null && focusedScene(world) === alone) exitFocus(world);
  else if (alone !== null) enterFocus(world, alone);
}

/** The canvas and the timeline of a project for those who only look at it. */
export function ViewLayout() {
  const { world } = useEngine();
  // With the hand, presses move the view and never meet a layer.
  world.selection.tool = EditorTool.HAND;
  return (
    <LayoutProvider>
      <Panels />
    </LayoutProvider>
  );
}

const STILL_PX = 3;

function Panels() {
  const { world } = useEngine();
  const layout = useLayout();
  let stage!: HTMLDivElement;
  onMount(() => {
    const listening = new AbortController();
    const { signal } = listening;
    let from = { x: 0, y: 0 };
    stage.addEventListener(
      "pointerdown",
      ({ clientX, clientY }) => {
        from = { x: clientX, y: clientY };
      },
      { signal },
    );
    stage.addEventListener(
      "click",
      (event) => {
        if (event.target !== world.canvas) return;
        if (Math.hypot(event.clientX - from.x, event.clientY - from.y) > STILL_PX) return;
        pressCanvas(world, event);
      },
      { signal },
    );
    onCleanup(() => listening.abort());
  });
  return (
    <div
      class="grid min-h-0 flex-1 grid-cols-[264px_1px_minmax(0,1fr)] overflow-hidden bg-seam"
      style={{ "grid-template-rows": `minmax(0, 1fr) 1px ${layout.timelineHeight()}px` }}
    >
      <div ref={stage} class="col-span-3 min-h-0 min-w-0">
        <CanvasStage viewOnly />
      </div>
      <section aria-label="Layers" class="row-start-3 min-h-0 bg-timeline">
        <TimelinePanel viewOnly />
      </section>
      <section aria-label="Timeline" class="col-start-3 row-start-3 min-h-0 min-w-0 bg-timeline">
        <TimelineRoot viewOnly />
      </section>
    </div>
  );
}
