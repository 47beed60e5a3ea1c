import type { DesktopTabsState } from "@contracts/tabs";
import { desktopBridge } from "@ground/desktop";
import { type Accessor, createEffect, createSignal, onCleanup } from "solid-js";

/** This page is a tab of the desktop application's window. */
export const hasDesktopTabs = (): boolean => desktopBridge()?.tabs === true;
export const isDesktopApp = (): boolean => desktopBridge() !== undefined;

/** What the tab manager said last; null before its first word and outside the desktop's tabs. */
export const [desktopTabsState, setDesktopTabsState] = createSignal<DesktopTabsState | null>(null);

const [tabProjectTitle, setTabProjectTitle] = createSignal<string | null>(null);

/** The name of the project that this tab shows. */
export { tabProjectTitle };

/** While a recording goes on in this tab, other pages open beside it. */
export const [tabRecordingActive, setTabRecordingActive] = createSignal(false);

/** Keeps the tab called like its project, for the life of the calling component. */
export function bindTabProjectTitle(title: Accessor<string | null | undefined>): void {
  if (!hasDesktopTabs()) return;
  createEffect(() => setTabProjectTitle(title() ?? null));
  onCleanup(() => setTabProjectTitle(null));
}
