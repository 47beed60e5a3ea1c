/*
 * Offers the settings for how layouts turn into each other, either shared by all waves or for one
 * wave at a time. A wave is numbered by the layout it leaves, and the last one leads back to the
 * first. Unless a wave is picked with the arrows, the one at the playhead is shown. The controls
 * read `settings` and change it through `write`, both of which follow the same switch between
 * shared and per wave. Splits that the layouts can't take are disabled, with the reason in their
 * title.
 */
import { layerLocalFrame } from "@document/world/animation";
import { positiveModulo } from "@ground/basics";
import { clearWaveOverrides, setWaveOverride } from "@templates/families/bento01/edits";
import { readBento } from "@templates/families/bento01/settings";
import type { BentoTransition } from "@templates/families/bento01/state";
import {
  bentoAllWavesCanSplit,
  bentoPhaseAt,
  bentoTransitionFor,
  bentoWaveCanSplit,
  hasWaveOverride,
  type SplitAxis,
} from "@templates/families/bento01/timing";
import type { BentoWaveControl } from "@templates/registry/controls";
import {
  LabelledRow,
  LabelledSelectRow,
  SegmentedToggle,
  SwitchRow,
  useDocumentValue,
  useWorld,
} from "@ui/controls";
import { cn, TooltipIconButton } from "@ui/kit";
import { createMemo, createSignal, Show } from "solid-js";
import type { EditedTemplate } from "../edited-template";
import { editBento } from "./blocks";

/**
 * One arrow icon serves four directions: it points right by itself and is rotated for the others.
 */
const DIRECTIONS = [
  { value: "left", label: "Left", icon: "arrow-right", iconClass: "rotate-180" },
  { value: "right", label: "Right", icon: "arrow-right" },
  { value: "up", label: "Up", icon: "arrow-right", iconClass: "-rotate-90" },
  { value: "down", label: "Down", icon: "arrow-right", iconClass: "rotate-90" },
  { value: "mixed", label: "Mixed — each block through its nearest edge", icon: "arrow-scale" },
] as const;

/** Why layouts can't be cut into strips. */
const REASONS = {
  rows: "no line runs straight across both",
  columns: "no line runs straight down both",
  mixed: "they need a straight line both ways",
};
/**
 * `Split` is made from these keys and also indexes `REASONS`, so both objects need the same ones.
 */
const NAMES = { rows: "Rows", columns: "Columns", mixed: "Mixed" };
type Split = keyof typeof NAMES;

/** How the layouts of a bento turn into each other, all in one way or each in its own. */
export function BentoTransitionOptions(props: { control: BentoWaveControl; edited: EditedTemplate }) {
  const world = useWorld();
  const { edited } = props;
  const state = createMemo(() => readBento(edited.params()));
  // The number of layouts is also the number of waves, as each layout has one that leaves it.
  const count = () => state().layouts.length;
  const hasOwn = () => state().layouts.some((_layout, index) => hasWaveOverride(state(), index));
  // Needed because switching to per wave stores nothing: until a wave has an override, only this
  // signal knows of the choice.
  const [isEach, setEach] = createSignal(false);
  // Stored overrides turn this on by themselves, for instance when the panel is opened anew.
  const isPerWave = () => isEach() || hasOwn();
  // Null follows the playhead; a number stays put while it moves.
  const [pick, setPick] = createSignal<number | null>(null);
  // At rest this is the wave that leaves the resting layout, and during a transition the one that
  // is running.
  const seen = useDocumentValue(() => {
    const layer = edited.layer();
    const time = layer === null ? 0 : layerLocalFrame(world, layer) / world.frameRate;
    const phase = bentoPhaseAt(state(), time);
    return phase.kind === "pause" ? phase.layout : phase.from;
  });
  // Limited because layouts can be removed while a later wave is picked.
  const wave = () => Math.min(pick() ?? seen(), count() - 1);
  // The state holds the shared settings in fields of its own, so it can stand in for a
  // `BentoTransition`.
  const settings = (): BentoTransition => (isPerWave() ? bentoTransitionFor(state(), wave()) : state());

  // Shared settings must suit every wave, so a split may be possible for one wave and not for all.
  const canSplit = (axis: SplitAxis) =>
    isPerWave() ? bentoWaveCanSplit(state(), wave(), axis) : bentoAllWavesCanSplit(state(), axis);
  const isPossible = (split: Split) =>
    split === "mixed" ? canSplit("rows") && canSplit("columns") : canSplit(split);
  const canZigzag = () => canSplit("rows") || canSplit("columns");

  // The wave is fixed before the edit. A shared change first drops the overrides, which would
  // otherwise still win for their waves, and a change for one wave passes only the fields that
  // differ.
  const write = (change: Partial<BentoTransition>) => {
    const index = isPerWave() ? wave() : null;
    editBento(
      world,
      edited.host,
      (now) =>
        index === null ? { ...clearWaveOverrides(now), ...change } : setWaveOverride(now, index, change),
      "Edit bento transition",
    );
  };
  // If the split is "columns" but only rows can be cut, choosing zigzag writes "rows" along with
  // it, in one undo step. Falling back to "columns" works because zigzag can be chosen only when
  // at least one of the two is possible.
  const choose = (transition: BentoTransition["transition"]) => {
    const { zigzagSplit } = settings();
    // One that these layouts allow comes with it.
    const isKept = transition !== "zigzag" || isPossible(zigzagSplit);
    write(isKept ? { transition } : { transition, zigzagSplit: canSplit("rows") ? "rows" : "columns" });
  };
  // Turning it off must clear the overrides too, since any that remained would keep `isPerWave`
  // true. Turning it on edits nothing.
  const setPerWave = (isOn: boolean) => {
    setEach(isOn);
    setPick(null);
    if (!isOn) editBento(world, edited.host, clearWaveOverrides, "Edit bento transition");
  };

  // The arrows wrap around: with 3 waves, going back from 0 gives 2, labelled "Bento 3 → 1". The
  // direction and split toggles skip a value that is already set, which avoids a needless edit. A
  // split that was fine when chosen can become impossible as layouts change, and the note at the
  // end then says why.
  return (
    <>
      <SwitchRow label="Same for all" checked={!isPerWave()} onChange={(same) => setPerWave(!same)} />
      <Show when={isPerWave()}>
        <LabelledRow label="Wave">
          <TooltipIconButton
            icon="chevron-left"
            label="Previous wave"
            onClick={() => setPick(positiveModulo(wave() - 1, count()))}
          />
          <span
            class="flex min-w-0 flex-1 items-center justify-center gap-1.5 text-xs"
            title={
              hasWaveOverride(state(), wave())
                ? "This wave has its own settings"
                : "This wave uses the shared settings"
            }
          >
            <span
              class={cn(
                "size-1.5 rounded-full border border-ring",
                hasWaveOverride(state(), wave()) && "bg-ring",
              )}
            />
            Bento {wave() + 1} → {((wave() + 1) % count()) + 1}
          </span>
          <TooltipIconButton
            icon="chevron-right"
            label="Next wave"
            onClick={() => setPick(positiveModulo(wave() + 1, count()))}
          />
        </LabelledRow>
      </Show>
      <LabelledSelectRow
        label={props.control.label}
        value={settings().transition}
        choices={[
          { value: "fade", label: "Fade" },
          { value: "push", label: "Push" },
          { value: "morph", label: "Morph" },
          {
            value: "zigzag",
            label: "Zig zag",
            disabled: !canZigzag(),
            detail: canZigzag() ? undefined : "no straight cut",
          },
        ]}
        onChange={choose}
      />
      <Show when={settings().transition === "push"}>
        <LabelledRow label="Direction">
          <SegmentedToggle
            label="Direction"
            items={DIRECTIONS}
            value={() => settings().pushAxis}
            onChange={(pushAxis) => pushAxis !== settings().pushAxis && write({ pushAxis })}
          />
        </LabelledRow>
      </Show>
      <Show when={settings().transition === "zigzag"}>
        <LabelledRow label="Split">
          <SegmentedToggle
            label="Split"
            items={() =>
              (["rows", "columns", "mixed"] as const).map((value) => ({
                value,
                label: NAMES[value],
                title: isPossible(value) ? NAMES[value] : `${NAMES[value]} — ${REASONS[value]}`,
                disabled: !isPossible(value),
              }))
            }
            value={() => settings().zigzagSplit}
            onChange={(zigzagSplit) => zigzagSplit !== settings().zigzagSplit && write({ zigzagSplit })}
          />
        </LabelledRow>
        <Show when={!isPossible(settings().zigzagSplit)}>
          <p class="text-muted-foreground text-xs">
            {NAMES[settings().zigzagSplit]} can’t split these bentos — {REASONS[settings().zigzagSplit]}.
          </p>
        </Show>
      </Show>
    </>
  );
}
