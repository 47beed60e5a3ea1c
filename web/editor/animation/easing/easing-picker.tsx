/*
 * Offers named easings or springs behind a button that shows the name of the one in force. The
 * mode decides which of the two kinds is listed, and a tab switches between the built-in entries
 * and the saved ones. Picking a row only reports to the caller, who owns the easing and tells
 * through activeName which row is lit; saving takes the caller's current shape, stores it and
 * opens its name for editing. The chosen tab is one setting shared by all pickers, while the open
 * state and the entry being renamed belong to a single picker.
 */
import {
  addCustomBezierEasing,
  addCustomSpringEasing,
  deleteCustomEasing,
  EASING_PRESETS,
  type EasingPreset,
  getCustomEasings,
  mergeFirstGenerationEasings,
  renameCustomEasing,
  SPRING_PRESETS,
  type SpringShape,
} from "@document/keyframes";
import { createSettingSignal, pageSettings } from "@ground/settings";
import {
  FloatingPanel,
  FloatingPanelClose,
  FloatingPanelHeader,
  FloatingPanelSeparator,
  FloatingPanelTitle,
  SegmentedToggle,
} from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button } from "@ui/kit";
import { createEffect, createSignal, For, onCleanup, Show } from "solid-js";
import { EasingRow } from "./easing-row";
import type { CurveHandles } from "./easing-text";
import { SpringGlyph } from "./glyphs";

/** Rows begin a little right of the edge of their panel, and the list stands clear of that. */
const ROW_OFFSET = 20;

type Tab = "defaults" | "custom";
const TABS = [
  { value: "defaults", label: "Defaults" },
  { value: "custom", label: "Custom" },
] as const;

/**
 * Made by the first picker that needs it and then reused, so that pageSettings() isn't called
 * while modules are still loading.
 */
let tabSetting: ReturnType<typeof createSettingSignal<Tab>> | undefined;
/**
 * A stored value other than "custom" reads as "defaults", so an unknown one can't leave the list
 * without a tab.
 */
const useTab = () =>
  (tabSetting ??= createSettingSignal(
    pageSettings().define<Tab>("easingTab", "defaults", (stored) =>
      stored === "custom" ? "custom" : "defaults",
    ),
  ));

export interface EasingPickerProps {
  /**
   * Left out, it means curves.
   */
  mode?: "curve" | "spring";
  /** What "Save custom" saves. */
  current: () => CurveHandles;
  /**
   * While this gives undefined, saving in spring mode does nothing.
   */
  springCurrent?: () => SpringShape | undefined;
  /** The name of the easing in force. */
  activeName: () => string | undefined;
  onSelect: (curve: EasingPreset) => void;
  /**
   * Without it, clicking a spring row has no effect.
   */
  onSelectSpring?: (spring: SpringShape) => void;
  /** The row that the list opens beside; the button without it. */
  anchor?: () => HTMLElement | undefined;
}

/** Names the easing in force and opens a list of named ones, the person's own among them. */
export function EasingPicker(props: EasingPickerProps) {
  const [isOpen, setOpen] = createSignal(false);
  const title = () => (props.mode === "spring" ? "Spring" : "Easing");
  // An easing that matches no named entry shows as "Custom".
  const name = () => props.activeName() ?? "Custom";
  let trigger!: HTMLButtonElement;
  // Unset until the panel has rendered its content, hence the optional call below.
  let list: HTMLDivElement | undefined;

  // Runs again whenever the list opens or closes. Solid calls the cleanup before the next run and
  // on disposal, so the document listener exists only while the list is open. The merge is started
  // on every opening and not waited for.
  createEffect(() => {
    if (!isOpen()) return;
    void mergeFirstGenerationEasings();
    const closeOutside = ({ target }: PointerEvent) => {
      if (!(target instanceof Element)) return;
      // A press on the button is left to its own click handler. If it closed the list here, the
      // click that follows would toggle it open again.
      if (trigger.contains(target) || list?.contains(target)) return;
      // A row's options menu may be rendered outside the list, so presses in a dropdown menu are
      // spared; otherwise choosing Rename or Delete would close the list.
      if (!target.closest('[data-slot^="dropdown-menu"]')) setOpen(false);
    };
    // Listening in the capture phase sees the press even if an element further down stops it from
    // bubbling.
    document.addEventListener("pointerdown", closeOutside, true);
    onCleanup(() => document.removeEventListener("pointerdown", closeOutside, true));
  });

  return (
    <>
      <button
        ref={trigger}
        type="button"
        aria-label={`${title()}: ${name()}`}
        aria-haspopup="dialog"
        aria-expanded={isOpen()}
        class="flex h-7 min-w-0 flex-1 items-center rounded-md bg-input pl-2 text-left transition-colors duration-leave hover:bg-input-hover hover:duration-0 focus-visible:-outline-offset-1 aria-expanded:bg-input-hover"
        onClick={() => setOpen((open) => !open)}
      >
        <span class="min-w-0 flex-1 truncate">{name()}</span>
        <Icon name="chevron-down" class="text-muted-foreground" />
      </button>
      <FloatingPanel
        open={isOpen()}
        anchorRef={() => props.anchor?.() ?? trigger}
        offset={ROW_OFFSET}
        ref={(element) => {
          list = element;
        }}
      >
        <FloatingPanelHeader>
          <FloatingPanelTitle>{title()}</FloatingPanelTitle>
          <FloatingPanelClose onClose={() => setOpen(false)} />
        </FloatingPanelHeader>
        <FloatingPanelSeparator />
        <EasingList {...props} />
      </FloatingPanel>
    </>
  );
}

function EasingList(props: EasingPickerProps) {
  const [tab, setTab] = useTab();
  // The id of the entry whose name is being edited, so at most one row at a time shows an input.
  const [renamed, setRenamed] = createSignal<string | null>(null);
  const isSpring = () => props.mode === "spring";
  // Saved curves and springs share one list, and an entry counts as a spring when it carries a
  // spring shape.
  const own = () => getCustomEasings().filter(({ spring }) => !!spring === isSpring());

  function save(): void {
    const spring = props.springCurrent?.();
    if (isSpring() && !spring) return;
    // Read in spring mode too, so current must return handles there as well, although only the
    // curve branch uses them.
    const { h1x, h1y, h2x, h2y } = props.current();
    const entry =
      isSpring() && spring
        ? addCustomSpringEasing(spring.bounce, spring.duration)
        : addCustomBezierEasing(h1x, h1y, h2x, h2y);
    setTab("custom");
    // The row with this id shows its name input, so a new entry can be named at once.
    setRenamed(entry.id);
  }

  // Rows are matched with the easing in force by name, so entries that share a name light up
  // together. A saved spring is handed over as a copy, which keeps the receiver from changing the
  // stored shape.
  return (
    <>
      <SegmentedToggle
        label="Easings"
        class="flex-none px-3 pt-3 pb-2"
        items={TABS}
        value={tab}
        onChange={(next) => setTab(next)}
      />
      <div class="flex min-h-0 max-h-100 flex-col gap-px overflow-y-auto px-1 pb-2">
        <Show when={tab() === "defaults"}>
          <Show
            when={isSpring()}
            fallback={
              <For each={EASING_PRESETS}>
                {(curve) => (
                  <EasingRow
                    name={curve.name}
                    handles={curve}
                    active={curve.name === props.activeName()}
                    onPick={() => props.onSelect(curve)}
                  />
                )}
              </For>
            }
          >
            <For each={SPRING_PRESETS}>
              {({ label, bounce, duration }) => (
                <EasingRow
                  name={label}
                  glyph={<SpringGlyph spring={{ bounce, duration }} />}
                  active={label === props.activeName()}
                  onPick={() => props.onSelectSpring?.({ bounce, duration })}
                />
              )}
            </For>
          </Show>
        </Show>
        <Show when={tab() === "custom"}>
          <For
            each={own()}
            fallback={
              <p class="px-2 py-1 text-muted-foreground">
                {isSpring() ? "No custom springs yet." : "No custom easings yet."}
                <br />
                {isSpring() ? "Tune one, then save it." : "Shape one, then save it."}
              </p>
            }
          >
            {(entry) => (
              <EasingRow
                name={entry.name}
                handles={entry}
                glyph={entry.spring && <SpringGlyph spring={entry.spring} />}
                active={entry.name === props.activeName()}
                renaming={renamed() === entry.id}
                onPick={() =>
                  entry.spring ? props.onSelectSpring?.({ ...entry.spring }) : props.onSelect(entry)
                }
                onStartRename={() => setRenamed(entry.id)}
                onRename={(text) => {
                  // Escape ends up here as well, with the unchanged name, so renameCustomEasing
                  // runs in that case too.
                  setRenamed(null);
                  renameCustomEasing(entry.id, text);
                }}
                onDelete={() => deleteCustomEasing(entry.id)}
              />
            )}
          </For>
        </Show>
      </div>
      <Show when={tab() === "custom"}>
        <div class="px-3 pb-3">
          <Button variant="secondary" class="w-full" onClick={save}>
            Save custom
          </Button>
        </div>
      </Show>
    </>
  );
}
