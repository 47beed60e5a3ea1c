import { getActiveSegment } from "@document/live";
import { inspectedAsset, selectedAssets, setInspectedAsset } from "@document/sources";
import { whenIdle } from "@document/store";
import { parentOf, stackingOrderOf } from "@document/world/core";
import { templates } from "@document/world/templates";
import { DocumentContext, useDocumentValue, useEditorSelection, useEngine, useWorld } from "@ui/controls";
import { createEffect, createMemo, For, on, onCleanup, Show, untrack } from "solid-js";
import { inspectorMode } from "./modes";
import { ScrollArea } from "./scroll-area";
import { type Inspected, type InspectorSection, loadInspectorSections, sectionsIn } from "./shown-sections";
import { InspectorTopBar } from "./top-bar";

/** The properties of what is selected. */
export function InspectorPanel() {
  const engine = useEngine();
  createEffect(() => engine.initialized && whenIdle(() => void loadInspectorSections()));
  return (
    <DocumentContext.Provider value={() => engine.world}>
      <div data-right-sidebar="" class="flex h-full flex-col">
        <InspectorTopBar />
        <div data-region-start="" class="min-h-0 flex-1">
          <InspectorColumn />
        </div>
      </div>
    </DocumentContext.Provider>
  );
}

export function InspectorColumn() {
  const world = useWorld();
  const { selectedNodes, selectedKeyframes, selectedTool } = useEditorSelection();

  /** Another template can make a plain frame of one that a template filled, and stay selected. */
  const hostKind = useDocumentValue(() => {
    const [only, ...others] = selectedNodes();
    return only === undefined || others.length ? null : templates.hostKind(world, only);
  });
  /** What came with a selected frame and is still all that it holds, such as a dock before its wallpaper. */
  const wholeTemplate = useDocumentValue(() => {
    const [only, ...others] = selectedNodes();
    if (only === undefined || others.length) return null;
    return stackingOrderOf(world, only).find((eid) => templates.isOwnClip(world, eid)) ?? null;
  });
  /** The layer that a template draws into stands for the template. */
  const nodes = createMemo(() => {
    hostKind();
    const whole = wholeTemplate();
    const hostOf = (eid: number) => {
      const parent = parentOf(world, eid);
      if (whole !== null && parentOf(world, whole) === eid) return whole;
      return parent !== null && templates.getTemplateDrawingSurface(world, parent) === eid ? parent : eid;
    };
    return new Set([...selectedNodes()].map(hostOf));
  });
  const mode = createMemo(() =>
    inspectorMode(world, {
      nodes: nodes(),
      keyframes: selectedKeyframes(),
      tool: selectedTool(),
      hasPickedSegment: getActiveSegment() !== null,
      inspectedAsset: inspectedAsset(),
      selectedAssets: selectedAssets(world),
    }),
  );
  const bodyKey = createMemo(() => [...nodes(), ...selectedKeyframes()].join(",") + mode());
  createEffect(() => (nodes().size > 0 || mode() !== "stage") && void loadInspectorSections());
  createEffect(on(selectedNodes, () => setInspectedAsset(null), { defer: true }));
  createEffect(() => {
    if (inspectedAsset() === null) return;
    // A press on the layer that is selected already changes no selection, but asks for its properties.
    const leave = ({ target }: PointerEvent) =>
      (target as Element).closest?.("canvas, [data-layer-eid]") && setInspectedAsset(null);
    window.addEventListener("pointerdown", leave, { capture: true });
    onCleanup(() => window.removeEventListener("pointerdown", leave, { capture: true }));
  });

  return (
    <div class="relative flex h-full flex-col text-xs">
      <Show when={bodyKey()} keyed>
        {(_) => {
          // Read once: sections must not see the next selection in the moment before they go.
          const inspected = untrack(() => ({ mode: mode(), nodes: nodes() }));
          return <InspectorBody inspected={inspected} />;
        }}
      </Show>
    </div>
  );
}

function InspectorBody(props: { inspected: Inspected }) {
  return (
    <ScrollArea class="min-h-0 flex-1">
      <For each={sectionsIn(props.inspected.mode)}>
        {(section) => <SectionSlot section={section} inspected={props.inspected} />}
      </For>
    </ScrollArea>
  );
}

function SectionSlot(props: { section: InspectorSection; inspected: Inspected }) {
  const shows = useDocumentValue((world) => props.section.when?.(props.inspected, world) ?? true);
  return <Show when={shows()}>{props.section.show(props.inspected)}</Show>;
}
