/*
 * Arranges the editor as one CSS grid: canvas, side panels, layers and timeline, with one-pixel
 * tracks between them as seams. Two facts pick the arrangement: whether the panels are switched on
 * in the layout store, and whether the page only looks at the project. From them come the column
 * and row templates, and the areas that are mounted place themselves by fixed grid lines, so
 * templates and placements must change together. The resize handle writes the timeline's height
 * into the same layout store that the row template reads, which closes the loop from drag to
 * redraw.
 */
import { PresenceFaces } from "@cloud/live";
import { canSendLiveEdits, isReadOnlyHere } from "@cloud/live/state";
import { CanvasStage } from "@editor/canvas/canvas-stage";
import { AudioMixerPanel, InspectorPanel } from "@editor/inspector";
import {
  editorRegion,
  LAYOUT_SHORTCUTS,
  MIN_TIMELINE_HEIGHT,
  TIMELINE_HEADER_HEIGHT,
  useLayout,
} from "@editor/layout";
import { SidePanel } from "@editor/side-panel";
import { showsAudioMixer, TimelinePanel, TimelineRoot } from "@editor/timeline";
import { useEngine, usePointerFollower } from "@ui/controls";
import { TooltipIconButton } from "@ui/kit";
import { type Accessor, createEffect, createMemo, createSignal, onCleanup, Show } from "solid-js";
import { SHARED_VIEW_ALLOW_ATTR } from "../shared-view/input-lock";
import { lookAround } from "../shared-view/look-around";
import { StudioMenuBar } from "./menu/studio-menu-bar";
import { ProjectHeaderBar } from "./project-header-bar";
import { useProjectName } from "./project-name";
import { SyncStatusIndicator } from "./sync-badge";

/**
 * Pixels of window height that the timeline may not take. In a window 900 high it can grow to 900
 * - 200 - 1 = 699.
 */
const HEADROOM = 200;
/**
 * Pixels that one press of an arrow key adds to the timeline's height or takes from it.
 */
const KEY_STEP = 20;
/**
 * Width in pixels of the left column and, when the tools are there, of the right one.
 */
const SIDE_WIDTH = 264;

/** While a page meets the others of its team, the project may be closed to it for a moment. */
const CHANGE_OF_HANDS_MS = 2000;

/** Whether the page is one for looking around. */
function createLookingSignal(): Accessor<boolean> {
  // Begins as false, so a page isn't treated as looking before the effect has run.
  const [isLooking, setLooking] = createSignal(false);
  createEffect(() => {
    // An editable page leaves the looking state at once, and a read-only page that can't send live
    // edits enters it at once. Only a page that is read-only while live edits can be sent has to
    // wait, and it keeps its former state meanwhile.
    if (!isReadOnlyHere() || !canSendLiveEdits()) return void setLooking(isReadOnlyHere());
    const timer = setTimeout(() => setLooking(true), CHANGE_OF_HANDS_MS);
    // Solid runs this before the effect runs again. A project that is closed at 0 ms and open
    // again at 1500 ms thus drops its timer, and the tools never vanish.
    onCleanup(() => clearTimeout(timer));
  });
  return isLooking;
}

/** A swipe sideways over a panel would lead the browser a page back, out of the open project. */
function holdSwipes(): void {
  const { style } = document.documentElement;
  style.overscrollBehaviorX = "none";
  // The root element outlives the editor, so without this the other pages would lose the swipe as
  // well.
  onCleanup(() => {
    style.overscrollBehaviorX = "";
  });
}

/** The canvas with its panels: media on the left, properties on the right, the timeline below. */
export function EditorLayout() {
  const engine = useEngine();
  const layout = useLayout();
  // Has to be called while the component is being set up, as its cleanup is tied to the owner of
  // that moment.
  holdSwipes();
  /** Whoever only looks has the canvas, the timeline and those who are there. */
  const isLooking = createLookingSignal();
  // The tools need both: panels switched on and a page that may edit. The timeline below needs
  // only one of the two, so whoever looks keeps it even with the panels switched off.
  const hasTools = createMemo(() => layout.uiVisible() && !isLooking());
  const hasTimeline = () => layout.uiVisible() || isLooking();
  let stage!: HTMLDivElement;
  // Effects run after the first render, when the ref has filled `stage`. This goes by the plain
  // read-only state, so it doesn't wait out the two seconds that `isLooking` may take.
  createEffect(() => isReadOnlyHere() && engine.initialized && lookAround(engine.world, stage));
  // With tools the template is "264px 1px minmax(0, 1fr) 1px 264px", for looking it ends after the
  // third track, and with neither there is a single column. The zero minimum lets the middle
  // shrink below the width of its content.
  const columns = () => {
    if (!hasTimeline()) return "minmax(0, 1fr)";
    return `${SIDE_WIDTH}px 1px minmax(0, 1fr)${hasTools() ? ` 1px ${SIDE_WIDTH}px` : ""}`;
  };
  // Minimizing leaves the stored height alone, so the timeline comes back as high as it was.
  const timelineRow = () => (layout.timelineMinimized() ? TIMELINE_HEADER_HEIGHT : layout.timelineHeight());
  const rows = () => (hasTimeline() ? `minmax(0, 1fr) 1px ${timelineRow()}px` : "minmax(0, 1fr)");
  // The canvas is the same element in every arrangement and only changes its place: column 3
  // between the panels, all three columns when looking, the single cell when everything is hidden.
  // Moving it into a `Show` would build it anew at each switch.
  return (
    <div
      class="grid size-full overflow-hidden bg-seam"
      // Empty panels would flash up before the opening screen covers them.
      classList={{ invisible: !engine.initialized }}
      style={{ "grid-template-columns": columns(), "grid-template-rows": rows() }}
    >
      <div
        ref={stage}
        {...editorRegion("canvas")}
        class="min-h-0 min-w-0"
        style={hasTimeline() ? `grid-row: 1; grid-column: ${hasTools() ? "3" : "1 / 4"}` : undefined}
      >
        <CanvasStage viewOnly={isLooking()} />
      </div>
      <Show when={hasTools()} fallback={isLooking() ? <LookingHeader /> : <FloatingEditorHeader />}>
        <EditorSidebar />
        <aside
          {...editorRegion("properties")}
          aria-label="Properties"
          class="min-h-0 bg-background"
          style="grid-row: 1 / 4; grid-column: 5"
        >
          <InspectorPanel />
        </aside>
      </Show>
      <Show when={hasTimeline()}>
        <TimelineResizeHandle />
        <section
          {...editorRegion("layers")}
          aria-label="Layers"
          class="min-h-0 bg-timeline"
          style="grid-row: 3; grid-column: 1"
        >
          <TimelinePanel viewOnly={isLooking()} />
        </section>
        <section
          {...editorRegion("timeline")}
          aria-label="Timeline"
          class="flex min-h-0 min-w-0 bg-timeline"
          style="grid-row: 3; grid-column: 3"
        >
          <div class="min-w-0 flex-1">
            <TimelineRoot viewOnly={isLooking()} />
          </div>
          <Show when={hasTools() && showsAudioMixer() && !layout.timelineMinimized()}>
            <div class="w-66 shrink-0 border-seam border-l">
              <AudioMixerPanel />
            </div>
          </Show>
        </section>
      </Show>
    </div>
  );
}

function EditorSidebar() {
  // Ends at row 1 because the layers lie below it in the same column, while the properties run
  // down all three rows.
  return (
    <aside
      {...editorRegion("project")}
      aria-label="Project"
      class="flex min-h-0 flex-col bg-background"
      style="grid-row: 1; grid-column: 1"
    >
      <ProjectHeaderBar />
      <SidePanel />
    </aside>
  );
}

/** Lies over the line above the timeline. */
function TimelineResizeHandle() {
  const layout = useLayout();
  const [isDragging, setIsDragging] = createSignal(false);
  const pointer = usePointerFollower();
  const setHeight = (height: number) => {
    // In a very low window the headroom would push the limit under the minimum, so the minimum
    // wins. The extra 1 is the seam's own row.
    const highest = Math.max(MIN_TIMELINE_HEIGHT, innerHeight - HEADROOM - 1);
    layout.setTimelineHeight(Math.max(MIN_TIMELINE_HEIGHT, Math.min(highest, height)));
  };

  function start(event: PointerEvent) {
    event.preventDefault();
    event.stopPropagation();
    // Each move is measured from these two starting values, not from the last height. From 300 at
    // y 600, a pointer at y 550 gives 300 + 600 - 550 = 350. After a drag beyond a limit, the edge
    // therefore meets the pointer again on the way back.
    const fromY = event.clientY;
    const fromHeight = layout.timelineHeight();
    setIsDragging(true);
    pointer.follow(event, {
      onMove: ({ clientY }) => setHeight(fromHeight + fromY - clientY),
      onEnd: () => setIsDragging(false),
    });
  }

  // The handle is 3 pixels high and starts one pixel above its row, so it is easier to grasp than
  // the one-pixel seam. A minimized timeline has a fixed height, so the handle goes.
  return (
    <div class="relative" style="grid-row: 2; grid-column: 1 / 4">
      <Show when={!layout.timelineMinimized()}>
        {/* biome-ignore lint/a11y/useSemanticElements: a rule can't hold the line that lights up in it. */}
        <div
          role="separator"
          aria-label="Height of the timeline"
          aria-orientation="horizontal"
          aria-valuenow={Math.round(layout.timelineHeight())}
          aria-valuemin={MIN_TIMELINE_HEIGHT}
          tabIndex={0}
          class="group absolute inset-x-0 -top-px z-10 flex h-[3px] cursor-ns-resize items-center outline-none"
          onPointerDown={start}
          onKeyDown={(event) => {
            // Up makes the timeline higher, as its top edge is the one that moves. Other keys give
            // undefined and return before anything is prevented, so Tab still leaves the handle.
            const step = { ArrowUp: KEY_STEP, ArrowDown: -KEY_STEP }[event.key];
            if (!step) return;
            event.preventDefault();
            event.stopPropagation();
            setHeight(layout.timelineHeight() + step);
          }}
        >
          <span
            class="h-px w-full group-hover:bg-ring group-focus-visible:bg-ring"
            classList={{ "bg-ring": isDragging() }}
          />
        </div>
      </Show>
    </div>
  );
}

/** For those who only look: whose film it is, and who else is there to follow. */
function LookingHeader() {
  const name = useProjectName(useEngine().world.projectId);
  return (
    <header
      {...{ [SHARED_VIEW_ALLOW_ATTR]: "" }}
      class="absolute top-4 left-4 z-20 flex h-10 max-w-80 items-center gap-1 rounded-xl border bg-background px-3 shadow-panel"
    >
      <h1 class="truncate font-medium">{name()}</h1>
      <PresenceFaces />
    </header>
  );
}

/** What stays when the panels are hidden. */
function FloatingEditorHeader() {
  // Stands in only when the panels are switched off on a page that may edit. Its button and the
  // menu are the visible ways to bring them back.
  const layout = useLayout();
  return (
    <div class="absolute top-4 left-4 z-20 flex h-10 items-center gap-1 rounded-xl border bg-background px-2 shadow-panel">
      <StudioMenuBar />
      <SyncStatusIndicator />
      <TooltipIconButton
        icon="sidebar"
        label="Show panels"
        shortcut={LAYOUT_SHORTCUTS.ui.label}
        onClick={layout.toggleUI}
      />
    </div>
  );
}
