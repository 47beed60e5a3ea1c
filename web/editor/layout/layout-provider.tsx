/*
 * Holds the layout state that the editor shares through context: whether the panels show, whether
 * the timeline is folded, and its height. The values live in page settings, while the height of
 * the window is followed in a plain signal, and the height that consumers read is worked out from
 * both. The buttons and the shortcuts go through the same toggles. The provider also runs the F6
 * region keys while it is mounted.
 */
import { keysLabel } from "@document/commands";
import { isTypingTarget } from "@ground/page";
import { createSettingSignal, pageSettings } from "@ground/settings";
import { isFocusHeld } from "@ui/kit";
import {
  type Accessor,
  createContext,
  createSignal,
  onCleanup,
  onMount,
  type ParentProps,
  useContext,
} from "solid-js";
import { followRegionKeys } from "./regions";

export const TIMELINE_HEADER_HEIGHT = 36;
/**
 * This floor wins over the window's share: in a window 200 px high the share is 80, yet the
 * timeline stays at 120.
 */
export const MIN_TIMELINE_HEIGHT = 120;
const DEFAULT_TIMELINE_HEIGHT = 300;
/** The film gets at least the other part of the window. */
const TIMELINE_SHARE = 0.4;

export interface EditorLayoutState {
  uiVisible: Accessor<boolean>;
  timelineMinimized: Accessor<boolean>;
  timelineHeight: Accessor<number>;
  setTimelineHeight(height: number): void;
  toggleUI(): void;
  toggleTimeline(): void;
}

/**
 * There is no default value, so a read outside the provider gives undefined, which `useLayout`
 * turns into an error.
 */
const LayoutContext = createContext<EditorLayoutState>();

export function useLayout(): EditorLayoutState {
  const layout = useContext(LayoutContext);
  if (!layout) throw new Error("useLayout must be used within LayoutProvider");
  return layout;
}

/** Where the full stop itself needs Shift, as in France, the place of the key stands for it, too. */
const isFullStop = ({ key, code }: KeyboardEvent) =>
  key === "." || (code === "Period" && !/\p{Script=Latin}/u.test(key));

/** The keys that change the layout; menus show the same labels. */
export const LAYOUT_SHORTCUTS = {
  ui: {
    label: keysLabel("Mod+."),
    matches: (event: KeyboardEvent) =>
      (event.metaKey || event.ctrlKey) && !event.shiftKey && isFullStop(event),
  },
  timeline: {
    label: keysLabel("Shift+Mod+."),
    // With Shift held, many keyboards report ">" rather than ".", so this match then rests on the
    // place of the key. Only Shift separates it from the other shortcut, so one event cannot match
    // both.
    matches: (event: KeyboardEvent) =>
      (event.metaKey || event.ctrlKey) && event.shiftKey && isFullStop(event),
  },
};

/** Which panels stand around the canvas, and how tall the timeline is; kept over reloads. */
export function LayoutProvider(props: ParentProps) {
  const settings = pageSettings();
  const [uiVisible, setUiVisible] = createSettingSignal(settings.define("layout.uiVisible", true));
  const [timelineMinimized, setMinimized] = createSettingSignal(
    settings.define("layout.timelineMinimized", false),
  );
  // This keeps the height that was asked for, not the one shown, so a timeline squeezed by a small
  // window grows back with it.
  const [timelineHeight, setTimelineHeight] = createSettingSignal(
    settings.define("layout.timelineHeight", DEFAULT_TIMELINE_HEIGHT),
  );
  const [chosenIn, setChosenIn] = createSettingSignal(settings.define("layout.timelineHeightChosenIn", 0));
  const [windowHeight, setWindowHeight] = createSignal(innerHeight);
  // A chosen height may take the share of the window that it had when it was chosen, if that is
  // above 0.4. Chosen as 600 in a window of 1000, it shows as 480 in one of 800. While `chosenIn`
  // is 0 nothing has been chosen, and the default 300 shows as 240 in a window of 600.
  const shownTimelineHeight = () => {
    const share = Math.max(TIMELINE_SHARE, chosenIn() && timelineHeight() / chosenIn());
    return Math.max(MIN_TIMELINE_HEIGHT, Math.min(timelineHeight(), Math.round(windowHeight() * share)));
  };
  const layout: EditorLayoutState = {
    uiVisible,
    timelineMinimized,
    timelineHeight: shownTimelineHeight,
    setTimelineHeight(height) {
      setChosenIn(innerHeight);
      setTimelineHeight(height);
    },
    toggleUI: () => void setUiVisible((visible) => !visible),
    toggleTimeline: () => void setMinimized((minimized) => !minimized),
  };
  onMount(() => onCleanup(followRegionKeys()));
  onMount(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      // A held key repeats and would flip the panel back and forth.
      if (event.repeat || isTypingTarget(event) || isFocusHeld()) return;
      const isTimeline = LAYOUT_SHORTCUTS.timeline.matches(event);
      if (!isTimeline && !LAYOUT_SHORTCUTS.ui.matches(event)) return;
      // Comes after the matching, so that other keys keep what the browser does with them.
      event.preventDefault();
      if (isTimeline) layout.toggleTimeline();
      else layout.toggleUI();
    };
    const onResize = () => setWindowHeight(innerHeight);
    addEventListener("keydown", onKeyDown);
    addEventListener("resize", onResize);
    onCleanup(() => {
      removeEventListener("keydown", onKeyDown);
      removeEventListener("resize", onResize);
    });
  });
  return <LayoutContext.Provider value={layout}>{props.children}</LayoutContext.Provider>;
}
