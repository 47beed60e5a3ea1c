import { createSignal } from "solid-js";

/** What decides on the panel's content besides the selection. All of it is read reactively. */
export interface InspectorSources {
  /** The open project is being brought up to date. */
  isProjectUpdating(): boolean;
  /** The template whose slot is being edited. */
  activeSlotKey(): string | null;
}

const [sources, setSources] = createSignal<InspectorSources>({
  isProjectUpdating: () => false,
  activeSlotKey: () => null,
});

export { sources as inspectorSources };

/** Other panels hand in their part when they load. */
export function provideInspectorSources(provided: Partial<InspectorSources>): void {
  setSources((current) => ({ ...current, ...provided }));
}
