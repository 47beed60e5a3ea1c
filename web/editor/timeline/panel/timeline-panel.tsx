/*
 * Shows playback controls, the current time and the layer names, and offers the view and layer
 * commands of the timeline. The controls read the world through live values and write through
 * document commands, so a change made elsewhere shows up here too. The time format and the mixer's
 * visibility are page settings held in module-level signals, and this is where the menu and the
 * readout meet. Layer heights belong to the layers themselves, so the menu writes them inside a
 * history transaction.
 */
import { settleEdits } from "@canvas/gestures";
import {
  addAdjustmentLayer,
  canAddAdjustmentLayer,
  splitAtPlayhead,
  splitTarget,
  TIMELINE_METRICS,
  timelinePlayhead,
  togglePlayback,
} from "@document/clips";
import { keysLabel, keysNow } from "@document/commands";
import { useLiveValue } from "@document/live";
import { type EditorWorld, setComponent } from "@document/world/core";
import { useLayout } from "@editor/layout";
import { createSettingSignal, pageSettings } from "@ground/settings";
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuShortcut,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
  TooltipIconButton,
} from "@ui/kit";
import { createEffect, For, Show } from "solid-js";
import { useTimeline } from "../controller-of";
import { LayerList } from "./layer-list";
import { useWorld } from "./list-state";
import { formatTimelineTime, TIME_FORMAT_OPTIONS, type TimeFormat } from "./time-format";

interface PanelProps {
  /**
   * Drops the loop, split and menu buttons and makes the layer names inert. Play and the time
   * stay.
   */
  viewOnly?: boolean;
  /** Playing and the time stand somewhere else. */
  withoutTransport?: boolean;
}

/** The left column of the timeline: transport, settings, and the names of the layers. */
export function TimelinePanel(props: PanelProps) {
  const layout = useLayout();
  const timeline = useTimeline();
  // Carries the minimised state from the layout over to the timeline controller, at first and
  // again after each change, because the effect tracks the layout's signal.
  createEffect(() => timeline.setMinimized(layout.timelineMinimized()));
  // The wheel listener is attached by hand with passive: false, which is what allows a handler to
  // cancel the browser's own scrolling. Without transport an empty header still fills the 36 px
  // grid row; otherwise the layer list would move up into it.
  return (
    <div
      ref={(element) => element.addEventListener("wheel", timeline.scroll, { passive: false })}
      data-timeline-layers-container
      class="grid size-full min-h-0 grid-rows-[36px_minmax(0,1fr)]"
    >
      <Show when={!props.withoutTransport} fallback={<header />}>
        <Header viewOnly={props.viewOnly} />
      </Show>
      <Show when={!layout.timelineMinimized()}>
        {/* Its fields must not get the focus either. The wheel, which the panel follows, still scrolls the names. */}
        <div class="contents" inert={props.viewOnly}>
          <LayerList />
        </div>
      </Show>
    </div>
  );
}

/**
 * Gives false without calling read when no scene is selected, so the callers can index component
 * arrays with the scene unchecked. The test is against null and not for truthiness, so an id of 0
 * would count as a scene.
 */
const sceneValue = (world: EditorWorld, read: (scene: number) => boolean): boolean =>
  world.selection.scene !== null && read(world.selection.scene);

function Header(props: { viewOnly?: boolean }) {
  const world = useWorld();
  const layout = useLayout();
  const { Playback } = world.components;
  // The component stores its flags as numbers, so they are compared with 1 to give the live value
  // a plain boolean.
  const isPlaying = useLiveValue(
    (current) => sceneValue(current, (scene) => Playback.playing[scene] === 1),
    false,
  );
  const isLooping = useLiveValue(
    (current) => sceneValue(current, (scene) => Playback.loop[scene] === 1),
    false,
  );
  // Takes the scene at the moment of the click and writes the opposite of the flag that the button
  // shows. With no scene selected nothing is written.
  const toggleLoop = () => {
    const { scene } = world.selection;
    if (scene !== null) setComponent(world, scene, Playback, { loop: isLooping() ? 0 : 1 }, false);
  };
  // Double clicks bubble up to the header from whatever lies in it, so without the closest test
  // two quick presses on Play would also fold the timeline. Split and the menu need room and a
  // timeline to act on, so they go when it is minimised, while loop stays.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: minimising has a key
    <header
      class="flex min-w-0 items-center gap-1 pr-3 pl-1"
      onDblClick={(event) => {
        // Clicks on the time are about the time.
        if (!(event.target as Element).closest("button, output")) layout.toggleTimeline();
      }}
    >
      <TooltipIconButton
        data-velk-view-allow
        icon={isPlaying() ? "pause" : "play"}
        label={isPlaying() ? "Pause" : "Play"}
        shortcut={keysLabel(" ")}
        class="text-foreground"
        onClick={() => togglePlayback(world)}
      />
      <Show when={!props.viewOnly}>
        <TooltipIconButton
          icon={isLooping() ? "controls-loop" : "controls-no-loop"}
          label={isLooping() ? "Disable loop" : "Enable loop"}
          onClick={toggleLoop}
        />
      </Show>
      <Show when={!props.viewOnly && !layout.timelineMinimized()}>
        <SplitButton />
        <MoreOptions />
      </Show>
      <TimeReadout />
    </header>
  );
}

function SplitButton() {
  const world = useWorld();
  // One value decides the label, the dimming and whether a click does anything, so these three
  // cannot disagree.
  const state = useLiveValue<ReturnType<typeof splitTarget>>(splitTarget, "layers");
  const keys = useLiveValue((live) => keysNow(live, "split"), keysNow(world, "split"));
  const labels = {
    layers: "Split at playhead",
    film: "Split screen video",
    none: "Templates cannot be split",
  };
  // Uses aria-disabled where disabled would stop the button from taking focus and clicks; this way
  // the tooltip can still say why a split is impossible. The button therefore still gets clicks,
  // and onClick has to test the state again.
  return (
    <TooltipIconButton
      icon="split"
      label={labels[state()]}
      shortcut={keys()}
      aria-disabled={state() === "none"}
      class={state() === "none" ? "opacity-50" : undefined}
      onClick={() => state() !== "none" && splitAtPlayhead(world)}
    />
  );
}

/**
 * Lives outside the components so that the menu, which sets it, and the readout, which formats
 * with it, share one value. A choice in the menu rewrites the readout at once.
 */
const [timeFormat, setTimeFormat] = createSettingSignal(
  pageSettings().define<TimeFormat>("timeline.timeFormat", "standard"),
);
const [showsMixer, setShowsMixer] = createSettingSignal(
  pageSettings().define("layout.showSoundboard", false),
);

/**
 * Only the getter is exported. Other modules change the value through toggleAudioMixer.
 */
export { showsMixer as showsAudioMixer };

/** Shows or hides the audio mixer beside the timeline. */
export const toggleAudioMixer = (): void => void setShowsMixer((shows) => !shows);

/** Times read from the first digit that says something. */
function TimeReadout() {
  const world = useWorld();
  const frame = useLiveValue(timelinePlayhead, 0);
  const text = () => formatTimelineTime(frame(), world.frameRate, timeFormat());
  // Counts the characters of the leading "00:" groups, which are drawn muted. 00:00:04:12 gives 6,
  // leaving 04:12 in full colour. The last group has no colon after it, so 00:00 still shows one
  // 00, and a text such as 30f gives 0.
  const zeros = () => /^(00:)*/.exec(text())?.[0].length ?? 0;
  return (
    <output aria-label="Current time" class="ml-auto whitespace-nowrap font-mono">
      <span class="text-muted-foreground">{text().slice(0, zeros())}</span>
      {text().slice(zeros())}
    </output>
  );
}

const LAYER_HEIGHT_PRESETS = [
  { label: "Tight", height: 28 },
  { label: "Snug", height: 32 },
  { label: "Normal", height: 40 },
  { label: "Relaxed", height: 64 },
  { label: "Loose", height: 116 },
];

/**
 * Walks the row tree depth first and collects the ids of geometry rows. Rows of another kind are
 * not collected, but their children are still visited, so layers nested below them are found.
 */
const layerRows = (world: EditorWorld): number[] => {
  const found: number[] = [];
  const visit = (rows: ReturnType<EditorWorld["timelineIndex"]>["layers"]) => {
    for (const row of rows) {
      if (row.kind === "geometry") found.push(row.eid);
      visit(row.children);
    }
  };
  visit(world.timelineIndex().layers);
  return found;
};

function setLayerHeights(world: EditorWorld, height: number): void {
  const { ClipHeight } = world.components;
  // Wraps all the writes in one transaction, so that a preset applied to many layers is one entry
  // in the history. Layers that already have the height are left unwritten.
  world.history.transaction("Set layer height", () => {
    for (const eid of layerRows(world)) {
      if (ClipHeight[eid] !== height) setComponent(world, eid, ClipHeight, height);
    }
  });
}

/** The mean of all layers; the last known one where there are none. */
function meanLayerHeight(world: EditorWorld, last: number): number {
  const layers = layerRows(world);
  const { ClipHeight } = world.components;
  // A layer without a stored height counts with the default row height. Layers of 28 and 40 give a
  // mean of 34, which equals no preset, so the menu then checks none of them.
  const sum = layers.reduce((total, eid) => total + (ClipHeight[eid] ?? TIMELINE_METRICS.layerRowHeight), 0);
  return layers.length ? sum / layers.length : last;
}

function MoreOptions() {
  const world = useWorld();
  const timeline = useTimeline();
  // Declared outside LayerHeightItems so that the last mean outlives the submenu and is the
  // starting value when it opens again.
  let layerHeight: number = TIMELINE_METRICS.layerRowHeight;
  /** Looks at the layers only while the menu is open. */
  const LayerHeightItems = () => {
    // The reader also stores what it finds. If the last layer goes while the menu is open, the
    // next read gets the former mean back instead of dividing by zero.
    const height = useLiveValue((current) => {
      layerHeight = meanLayerHeight(current, layerHeight);
      return layerHeight;
    }, layerHeight);
    return (
      <For each={LAYER_HEIGHT_PRESETS}>
        {(preset) => (
          <DropdownMenuCheckboxItem
            checked={height() === preset.height}
            onChange={() => setLayerHeights(world, preset.height)}
          >
            {preset.label}
            <DropdownMenuShortcut>{preset.height}</DropdownMenuShortcut>
          </DropdownMenuCheckboxItem>
        )}
      </For>
    );
  };
  // The radio group hands back its value without the narrow type, hence the cast to TimeFormat. It
  // holds because the items are built from TIME_FORMAT_OPTIONS alone. The mixer item reads its
  // signal for its label, so the wording follows the setting.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger as={TooltipIconButton} icon="more-three-dots" label="More options" />
      <DropdownMenuContent class="min-w-45">
        <DropdownMenuItem onSelect={timeline.fit}>Zoom timeline to fit</DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuSub>
          <DropdownMenuSubTrigger>Layer height</DropdownMenuSubTrigger>
          <DropdownMenuSubContent class="min-w-35">
            <LayerHeightItems />
          </DropdownMenuSubContent>
        </DropdownMenuSub>
        <DropdownMenuSeparator />
        <DropdownMenuSub>
          <DropdownMenuSubTrigger>Time format</DropdownMenuSubTrigger>
          <DropdownMenuSubContent class="min-w-50">
            <DropdownMenuRadioGroup
              value={timeFormat()}
              onChange={(format) => setTimeFormat(format as TimeFormat)}
            >
              <For each={TIME_FORMAT_OPTIONS}>
                {(option) => (
                  <DropdownMenuRadioItem value={option.value as never}>
                    {option.label}
                    <DropdownMenuShortcut>{option.example}</DropdownMenuShortcut>
                  </DropdownMenuRadioItem>
                )}
              </For>
            </DropdownMenuRadioGroup>
          </DropdownMenuSubContent>
        </DropdownMenuSub>
        <DropdownMenuSeparator />
        <DropdownMenuItem onSelect={toggleAudioMixer}>
          {showsMixer() ? "Hide audio mixer" : "Show audio mixer"}
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem
          disabled={!canAddAdjustmentLayer(world)}
          onSelect={() => {
            // A new text without words must not become what the layer adjusts.
            settleEdits(world);
            addAdjustmentLayer(world);
          }}
        >
          Add adjustment layer
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
