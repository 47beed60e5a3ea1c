/*
 * Edits the pose of a transform animation as a list of property rows. The pose is one flat record
 * of numbers: rows read it through `all`, and a changed value goes back as a whole new record
 * through `edit`. Sliders and fields multiply a stored value by its field's factor for display and
 * divide by it on the way back. The pose is read without a null check, so TransformProperties may
 * be rendered only while `editing.channels()` holds one.
 */
import {
  addChannelGroup,
  editTextAnimation,
  hasChannelGroup,
  isChannelGroupMuted,
  removeChannelGroup,
  setChannelGroupMuted,
  showChannelGroup,
  TEXT_ORIGIN_OPTIONS,
  TRANSFORM_CHANNEL_DEFAULTS,
  TRANSFORM_CHANNEL_FIELDS,
  TRANSFORM_CHANNEL_GROUPS,
  type TransformChannels,
} from "@document/text-animator";
import { type EditorWorld, parentOf } from "@document/world/core";
import { scaleChannelsToRepeats } from "@picture/text";
import {
  JoinedFields,
  LabelledRow,
  NumberField,
  PanelSection,
  SegmentedToggle,
  useDocumentValue,
  useWorld,
} from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import {
  ChoiceSelect,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  TooltipIconButton,
} from "@ui/kit";
import { createComputed, createSignal, For, type JSX, Show } from "solid-js";
import { DoubleClickReset, PaleRow, StepSlider } from "./controls";
import type { AnimationEditing } from "./use-animation";

interface Channels {
  all: () => TransformChannels;
  /**
   * Takes stored values, not displayed ones. The first key decides which group is shown again, so
   * a call must name at least one channel and should stay within one group.
   */
  set: (changes: Record<string, number>) => void;
}

const fieldOf = (channel: string) => TRANSFORM_CHANNEL_FIELDS.find(({ key }) => key === channel)!;
const groupOf = (channel: string) =>
  TRANSFORM_CHANNEL_GROUPS.find(({ channels }) => channels.includes(channel))!.key;

/** Whether layers may be turned out of the picture plane. */
function isLayer3dEnabled(): boolean {
  // Merely touching the storage can throw where the browser blocks it. 3D then counts as on, just
  // as it does while nothing is stored; the string "0" alone turns it off.
  try {
    return localStorage.getItem("velk.layer3d") !== "0";
  } catch {
    return true;
  }
}

/** The pose that a transform starts from: its properties are added, hidden and removed one by one. */
export function TransformProperties(props: { editing: AnimationEditing; isText: boolean }) {
  const world = useWorld();
  const { animation, settings, edit } = props.editing;
  const all = () => props.editing.channels()!;
  const channels: Channels = {
    all,
    // Writing to a hidden group also brings it back. The changes are spread last so that they win
    // over whatever showChannelGroup puts into the record. A channel that is in no group throws in
    // groupOf, before anything is written.
    set(changes) {
      const group = groupOf(Object.keys(changes)[0]);
      edit({ channels: { ...showChannelGroup(all(), group), ...changes } });
    },
  };
  const rows = () => TRANSFORM_CHANNEL_GROUPS.filter(({ option }) => !option);
  const present = () => rows().filter(({ key }) => hasChannelGroup(all(), key));
  // Text-only groups are offered to text alone. `present` makes no such test, so a group that the
  // pose already holds keeps its row on other layers too.
  const addable = () =>
    rows().filter(({ key, textOnly }) => !hasChannelGroup(all(), key) && (props.isText || !textOnly));
  const isMuted = (key: string) => isChannelGroupMuted(all(), key);
  /** The group that shows what the units turn about. */
  const turning = () =>
    props.isText ? ["rotation", "scale"].find((key) => hasChannelGroup(all(), key)) : undefined;

  const [is3d, set3d] = createSignal(false);
  // Runs before the first render, so a pose that is already turned opens in 3D. It switches on but
  // not off: dragging both angles back to 0 leaves the 3D fields in place.
  createComputed(() => (all().rotationX || all().rotationY) && set3d(true));
  // Going back to 2D zeroes both angles, or the next change of the pose would switch 3D on again;
  // `rotation` and the perspective stay. Going to 3D sets a perspective of 50 just where there is
  // none, so one chosen earlier is kept.
  function choose3d(next: boolean): void {
    set3d(next);
    if (!next) channels.set({ rotationX: 0, rotationY: 0 });
    else if (isLayer3dEnabled() && !all().perspective) channels.set({ perspective: 50 });
  }

  // Keyed by group. The list calls the entry without a check, so a group that gets a row needs one
  // here. They are functions so that a control is built along with its row.
  const controls: Record<string, () => JSX.Element> = {
    position: () => <PositionControls channels={channels} layer={parentOf(world, animation) ?? -1} />,
    scale: () => <ChannelSlider channels={channels} channel="scale" />,
    // In 3D an empty box takes the place of the field, because RotationIn3d shows the same
    // `rotation` channel in the row below.
    rotation: () => (
      <>
        <Show when={!is3d()} fallback={<div class="h-7 flex-1 rounded-md bg-input opacity-50" />}>
          <ChannelField channels={channels} channel="rotation" />
        </Show>
        <SegmentedToggle
          label="Rotation mode"
          class="flex-none basis-16"
          items={[
            { value: false, label: "2D" },
            { value: true, label: "3D" },
          ]}
          value={is3d}
          onChange={choose3d}
        />
      </>
    ),
    opacity: () => <ChannelSlider channels={channels} channel="opacity" />,
    blur: () => <ChannelSlider channels={channels} channel="blur" />,
    skew: () => (
      <JoinedFields>
        <ChannelField channels={channels} channel="skewX" icon="prop-x-position" />
        <ChannelField channels={channels} channel="skewY" icon="prop-y-position" />
      </JoinedFields>
    ),
    tracking: () => <ChannelSlider channels={channels} channel="tracking" />,
  };

  // The Pivot row hangs below one group at most: rotation if the pose has it, otherwise scale. A
  // text with both therefore does not show it twice, and other layers do not get it.
  return (
    <PanelSection
      title="Animation"
      actions={
        <Show when={addable().length}>
          <DropdownMenu placement="bottom-end">
            <DropdownMenuTrigger as={TooltipIconButton} icon="plus-add" label="Add property" />
            <DropdownMenuContent>
              <For each={addable()}>
                {({ key, label }) => (
                  <DropdownMenuItem onSelect={() => edit({ channels: addChannelGroup(all(), key) })}>
                    {label}
                  </DropdownMenuItem>
                )}
              </For>
            </DropdownMenuContent>
          </DropdownMenu>
        </Show>
      }
    >
      <For
        each={present()}
        fallback={<p class="text-muted-foreground">Nothing is animated yet. Add a property with the plus.</p>}
      >
        {({ key, label }) => (
          <>
            <LabelledRow label={label}>
              <div class="flex min-w-0 flex-1 gap-1" classList={{ "opacity-50": isMuted(key) }}>
                {controls[key]()}
              </div>
              <TooltipIconButton
                icon={isMuted(key) ? "eye-off" : "eye-on"}
                label={`${isMuted(key) ? "Show" : "Hide"} ${label.toLowerCase()}`}
                onClick={() => {
                  // Must not go through `channels.set`, which would show the group again in the
                  // same step. `edit` does not fit either, as it passes on the patch alone and
                  // this call has two more arguments.
                  const muted = setChannelGroupMuted(all(), key, !isMuted(key));
                  editTextAnimation(world, animation, { channels: muted }, true, false);
                }}
              />
              <TooltipIconButton
                icon="close-remove-small"
                label={`Remove ${label.toLowerCase()}`}
                onClick={() => edit({ channels: removeChannelGroup(all(), key) })}
              />
            </LabelledRow>
            <Show when={key === "rotation" && is3d()}>
              <RotationIn3d channels={channels} pale={isMuted(key)} />
            </Show>
            <Show when={turning() === key}>
              <PaleRow label="Pivot" pale={isMuted(key)}>
                <ChoiceSelect
                  label="Pivot"
                  value={settings().origin}
                  choices={TEXT_ORIGIN_OPTIONS}
                  onChange={(origin) => edit({ origin })}
                />
              </PaleRow>
            </Show>
          </>
        )}
      </For>
    </PanelSection>
  );
}

/**
 * Holds all three angles side by side, with `rotation` as the one about z. The storage switch is
 * no signal, so a change of it shows once this component is built anew.
 */
function RotationIn3d(props: { channels: Channels; pale: boolean }) {
  return (
    <>
      <PaleRow label="" pale={props.pale}>
        <JoinedFields>
          <ChannelField channels={props.channels} channel="rotationX" icon="prop-x-position" />
          <ChannelField channels={props.channels} channel="rotationY" icon="prop-y-position" />
          <ChannelField channels={props.channels} channel="rotation" icon="letter-z" />
        </JoinedFields>
      </PaleRow>
      <Show when={isLayer3dEnabled()}>
        <PaleRow label="Perspective" pale={props.pale}>
          <ChannelSlider channels={props.channels} channel="perspective" />
        </PaleRow>
        <PaleRow label="Depth" pale={props.pale}>
          <ChannelField channels={props.channels} channel="z" />
        </PaleRow>
      </Show>
    </>
  );
}

const UNITS = [
  { value: 0, label: "px" },
  { value: 1, label: "Repeats" },
] as const;

/** Pixels between the copies that a repeat effect makes of a layer; 1 along an axis without copies. */
const repeatSteps = (world: EditorWorld, layer: number) =>
  scaleChannelsToRepeats(world, layer, { repeats: 1, x: 1, y: 1 });

function PositionControls(props: { channels: Channels; layer: number }) {
  const world = useWorld();
  const isRepeated = useDocumentValue(() => {
    const { x, y } = repeatSteps(world, props.layer);
    return x !== 1 || y !== 1;
  });
  const unit = () => (props.channels.all().repeats === 1 ? 1 : 0);
  // Converts x and y and writes them together with the unit, so that no pose in between reads old
  // numbers in the new unit.
  function choose(next: 0 | 1): void {
    const { x, y } = props.channels.all();
    const steps = repeatSteps(world, props.layer);
    // With copies 120 px apart, 300 px become 2.5 repeats and turn into 300 px again. Repeats keep
    // two decimals, so a round trip can shift a value: at a step of 1000, 333 px become 0.33 and
    // come back as 330.
    const convert = (value: number, step: number) => {
      if (step === 1) return value;
      return next ? Math.round((value / step) * 100) / 100 : Math.round(value * step);
    };
    props.channels.set({ x: convert(x, steps.x), y: convert(y, steps.y), repeats: next });
  }
  // The unit can still be chosen when the copies are gone but the pose counts in repeats;
  // otherwise there would be no way back to pixels here.
  return (
    <div class="flex min-w-0 flex-1 flex-col gap-1">
      <JoinedFields class="flex-none">
        <ChannelField channels={props.channels} channel="x" icon="prop-x-position" />
        <ChannelField channels={props.channels} channel="y" icon="prop-y-position" />
      </JoinedFields>
      <Show when={isRepeated() || unit() === 1}>
        <ChoiceSelect label="Position unit" value={unit()} choices={UNITS} onChange={choose} />
      </Show>
    </div>
  );
}

interface ChannelProps {
  channels: Channels;
  channel: string;
  /** A letter that tells neighbouring fields apart. */
  icon?: IconName;
}

function ChannelSlider(props: ChannelProps) {
  // Looked up once, so a slider serves one channel for its whole life. With a factor of 100, a
  // stored 0.5 shows as 50 and a drag to 51 stores 0.51; the reset value is scaled likewise.
  const { label, min, max, unit, factor } = fieldOf(props.channel);
  return (
    <StepSlider
      stepName={`Edit ${label.toLowerCase()}`}
      label={label}
      value={props.channels.all()[props.channel] * factor}
      min={min}
      max={max}
      step={1}
      resetTo={TRANSFORM_CHANNEL_DEFAULTS[props.channel] * factor}
      format={(value) => `${Math.round(value)}${unit}`}
      onChange={(value) => props.channels.set({ [props.channel]: value / factor })}
    />
  );
}

function ChannelField(props: ChannelProps) {
  const { label, min, max, unit, factor } = fieldOf(props.channel);
  // Expects stored units: the reset passes the default as it is, while a typed number is divided
  // by the factor first.
  const write = (value: number) => props.channels.set({ [props.channel]: value });
  return (
    <DoubleClickReset onReset={() => write(TRANSFORM_CHANNEL_DEFAULTS[props.channel])}>
      <NumberField
        aria-label={label}
        value={Math.round(props.channels.all()[props.channel] * factor)}
        // The position may count in repeats.
        unit={props.channel === "x" || props.channel === "y" ? undefined : unit}
        icon={props.icon && <Icon name={props.icon} />}
        step={1}
        min={min}
        max={max}
        autoSelect
        limitEvents
        skipEmpty
        onNumber={(value) => write(value / factor)}
      />
    </DoubleClickReset>
  );
}
