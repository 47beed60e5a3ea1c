import { createSignal } from "solid-js";

/** What decides on the panel's content besides the selection. All of it is read reactively. */
export interface InspectorSources {
  /** The keyframes picked on the timeline. */
  pickedKeyframes(): readonly number[];
  /** The files selected in the media panel. */
  selectedAssets(): ReadonlySet<string>;
  /** The open project is being brought up to date. */
  isProjectUpdating(): boolean;
  /** Rises whenever a template starts or stops drawing into the document. */
  templateSurfaceVersion(): number;
}

const [sources, setSources] = createSignal<InspectorSources>({
  pickedKeyframes: () => [],
  selectedAssets: () => new Set(),
  isProjectUpdating: () => false,
  templateSurfaceVersion: () => 0,
});

export { sources as inspectorSources };

/** Other panels hand in their part when they load. */
export function provideInspectorSources(provided: Partial<InspectorSources>): void {
  setSources((current) => ({ ...current, ...provided }));
}

/** The file whose details the panel shows. One for the page. */
export const [inspectedAsset, setInspectedAsset] = createSignal<string | null>(null);
