/*
 * Draws one row of a template's panel for a control that its family describes, and writes back
 * what a person changes there. The control's kind decides the row; the row reads edited.params()
 * and sends changes to edited.applyTemplateParams, either directly or through setTemplateParam,
 * which lets the control's own write function set further params. A slider whose param can have
 * keyframes goes another way and writes through animatedValue on the template's layer. Drags of
 * sliders and colours are enclosed by beginTemplateEdit and endTemplateEdit.
 */
import { animatedValue } from "@canvas/edit/animated-value";
import { isFiniteNumber } from "@contracts/values";
import { pausePlaybackOf } from "@document/world/animation";
import type { TemplateParams } from "@document/world/templates";
import { isKeyframableParam } from "@templates/draw/tracks";
import { paramChannel } from "@templates/programs";
import {
  type ColorControl,
  type ManifestParam,
  type OptionsControl,
  type PairControl,
  type SliderControl,
  sliderValue,
  type TextControl,
  type ToggleControl,
} from "@templates/registry/controls";
import {
  ColorField,
  formatToStep,
  JoinedFields,
  KeyframeToggle,
  LabelledRow,
  NumberField,
  SegmentedToggle,
  SliderField,
  SwitchRow,
  TextField,
  TextFieldInput,
  TextFieldTextArea,
  useDocumentValue,
  useWorld,
} from "@ui/controls";
import type { IconName } from "@ui/icons";
import { Button, ChoiceSelect } from "@ui/kit";
import { createMemo, For, Match, Show, Switch } from "solid-js";
import { BentoLayoutsSection } from "./bento/layouts-section";
import { BentoTransitionOptions } from "./bento/transition-options";
import { renderCurveParamControl } from "./curve-control";
import type { EditedTemplate } from "./edited-template";
import { FillRow, PictureRow } from "./fills/fill-row";
import { TourPinsEditor } from "./tour/tour-pins-editor";

/** One control of a template, as its family describes it. */
export function renderTemplateParamControl(control: ManifestParam, edited: EditedTemplate) {
  // Without a `when` the control is shown throughout; with one, the current params decide.
  const shown = () => control.when?.(edited.params()) ?? true;
  return (
    <Show when={shown()}>
      <Switch>
        <Match when={control.kind === "slider" && control}>
          {(slider) => <SliderRow control={slider()} edited={edited} />}
        </Match>
        <Match when={control.kind === "options" && control}>
          {(choice) => <OptionsRow control={choice()} edited={edited} />}
        </Match>
        <Match when={control.kind === "toggle" && control}>
          {(toggle) => <ToggleRow control={toggle()} edited={edited} />}
        </Match>
        <Match when={control.kind === "color" && control}>
          {(color) => <ColorRow control={color()} edited={edited} />}
        </Match>
        <Match when={control.kind === "pair" && control}>
          {(pair) => <PairRow control={pair()} edited={edited} />}
        </Match>
        <Match when={control.kind === "fill" && control}>
          {(fill) => <FillRow control={fill()} edited={edited} />}
        </Match>
        <Match when={control.kind === "text" && control}>
          {(text) => <TextRow control={text()} edited={edited} />}
        </Match>
        <Match when={control.kind === "picture" && control}>
          {(picture) => <PictureRow control={picture()} edited={edited} />}
        </Match>
        <Match when={control.kind === "waypoints" && control}>
          {(path) => <TourPinsEditor control={path()} edited={edited} />}
        </Match>
        <Match when={control.kind === "bentolayouts" && control}>
          {(layouts) => <BentoLayoutsSection control={layouts()} edited={edited} />}
        </Match>
        <Match when={control.kind === "bentowave" && control}>
          {(wave) => <BentoTransitionOptions control={wave()} edited={edited} />}
        </Match>
        <Match when={control.kind === "curve" && control}>
          {(curve) => renderCurveParamControl(curve(), edited)}
        </Match>
      </Switch>
    </Show>
  );
}

/** Sets what a control stands for, with all that goes along. */
function setTemplateParam<Value>(
  edited: EditedTemplate,
  { key, write }: { key: string; write?: (value: Value, params: TemplateParams) => TemplateParams },
  value: Value,
): void {
  // What `write` returns is taken as the whole change, so it has to contain the control's own key
  // if that is to be set. Without a `write`, or when it returns nothing, the value goes under the
  // key alone: 12 for "gap" becomes { gap: 12 }.
  edited.applyTemplateParams(write?.(value, edited.keyedParams()) ?? { [key]: value });
}

function SliderRow(props: { control: SliderControl; edited: EditedTemplate }) {
  const world = useWorld();
  // These are taken out of the props once, so the row counts on keeping the same control while it
  // is mounted. Whatever changes is read through the accessors of `edited`.
  const { control, edited } = props;
  const { key, label, chips } = control;
  // A control with `ui` is shown in other units than it is stored in, and then the bounds, step
  // and format are those of the shown units. Without it both are the same.
  const { min, max, step, format } = control.ui ?? control;
  // Goes from the stored unit to the shown one and then through the step's format, so that value
  // and reset value are rounded alike and can be compared.
  const toShown = (value: number) => Number(formatToStep(control.ui?.toUi(value) ?? value, step));
  /** Where the keyframes of the value stand; null for one that can't have any. */
  const keyed = createMemo(() => {
    // The three are read before the first check, which makes the memo depend on each of them even
    // while the contents or the family are still absent. The layer is compared with null, since an
    // id of 0 would be falsy.
    const [contents, layer, family] = [edited.contents(), edited.layer(), edited.family()];
    const isKeyable = contents && family && layer !== null && isKeyframableParam(contents, control);
    return isKeyable ? { layer, channel: paramChannel(family.id, key) } : null;
  });
  // Null while the param can't have keyframes or its key state is "free"; the slider then shows
  // what the params hold.
  const animated = () => {
    const place = keyed();
    const value = place && animatedValue(world, place.layer, place.channel);
    return value && value.keyState() !== "free" ? value : null;
  };
  // An animated value of 0 is kept, because `??` passes on to the params only for null or
  // undefined.
  const shown = useDocumentValue(() => animated()?.read() ?? null);
  const setTemplateParamAtPlayhead = (value: number) => {
    // It is keyed() that decides here, not animated(): a param that could have keyframes but has
    // none is written through its channel as well. Values arrive in the stored unit, so the
    // field's go through fromUi first while a chip's are taken as they are.
    const place = keyed();
    // Also what it takes along may have keyframes.
    if (place) animatedValue(world, place.layer, place.channel)?.write(value);
    else setTemplateParam(edited, control, value);
  };
  return (
    <LabelledRow
      label={label}
      {...(chips && { class: "items-start", labelClass: "leading-7", contentClass: "flex-wrap" })}
    >
      <SliderField
        label={label}
        value={toShown(shown() ?? sliderValue(control, edited.params()))}
        min={min}
        max={max}
        step={step}
        format={format}
        resetTo={toShown(sliderValue(control, edited.base()))}
        onChange={(next) => setTemplateParamAtPlayhead(control.ui?.fromUi(next) ?? next)}
        onDragStart={() => {
          // An animated value follows the playhead, so playing on would move it under the pointer
          // during the drag.
          if (animated()) pausePlaybackOf(world, edited.host);
          edited.beginTemplateEdit();
        }}
        onDragEnd={edited.endTemplateEdit}
        keyframe={
          <Show when={keyed()}>
            {(place) => <KeyframeToggle target={place().layer} property={place().channel} />}
          </Show>
        }
      />
      <Show when={chips}>
        {(values) => (
          <div class="flex basis-full flex-wrap gap-1">
            <For each={values()}>
              {(chip) => (
                <Button
                  variant="secondary"
                  size="small"
                  onClick={() => setTemplateParamAtPlayhead(chip.value)}
                >
                  {chip.label}
                </Button>
              )}
            </For>
          </div>
        )}
      </Show>
    </LabelledRow>
  );
}

/** Longer words than these don't fit side by side. */
const SEGMENT_LETTERS = 18;

/**
 * Shows a choice as a switch, a list or a row of segments, whichever suits the choices that the
 * present params allow.
 */
function OptionsRow(props: { control: OptionsControl; edited: EditedTemplate }) {
  const { key, label, display, read } = props.control;
  const choices = () => props.control.options(props.edited.params());
  // Choices are compared as strings: a stored 2 selects the choice "2", and a missing value
  // becomes an empty string.
  const value = () => read?.(props.edited.params()) ?? String(props.edited.params()[key] ?? "");
  const choose = (next: string) => {
    // Pressing the choice that is already set makes no edit.
    if (next !== value()) setTemplateParam(props.edited, props.control, next);
  };
  // An explicit `display` settles it. Otherwise one icon or image is enough for segments, and
  // without any the letters of all labels are added up: "Left", "Center" and "Right" make 15 and
  // stay side by side, while "Top left" and "Bottom right" make 20, which is over 18, and become a
  // list.
  const isList = () => {
    if (display) return display === "select";
    const letters = choices().reduce((sum, choice) => sum + choice.label.length, 0);
    return !choices().some(({ icon, image }) => icon || image) && letters > SEGMENT_LETTERS;
  };
  // This is asked before isList, so two choices with the values on and off become a switch even if
  // `display` says "select".
  const isOnOff = () =>
    choices().length === 2 && choices().every((choice) => /^(on|off)$/.test(choice.value));
  // In the segments an image takes precedence over an icon when a choice has both.
  const list = () => (
    <LabelledRow label={label}>
      <Show
        when={isList()}
        fallback={
          <SegmentedToggle
            label={label}
            items={() =>
              choices().map((choice) => ({
                ...choice,
                icon: choice.image ? (
                  <img src={choice.image} alt="" draggable={false} class="size-5" />
                ) : (
                  (choice.icon as IconName)
                ),
              }))
            }
            value={value}
            onChange={choose}
          />
        }
      >
        <ChoiceSelect
          label={label}
          choices={choices().map(({ value: id, label: name, swatch }) => ({
            value: id,
            label: name,
            swatch,
          }))}
          value={value()}
          onChange={choose}
        />
      </Show>
    </LabelledRow>
  );
  return (
    <Show when={isOnOff()} fallback={list()}>
      <SwitchRow label={label} checked={value() === "on"} onChange={(on) => choose(on ? "on" : "off")} />
    </Show>
  );
}

/**
 * A `read` that answers false is believed, as `??` only replaces null and undefined. Without an
 * answer the stored value counts by its truthiness, so a missing param is off.
 */
function ToggleRow(props: { control: ToggleControl; edited: EditedTemplate }) {
  const { key, label, read } = props.control;
  return (
    <SwitchRow
      label={label}
      checked={read?.(props.edited.params()) ?? !!props.edited.params()[key]}
      onChange={(checked) => setTemplateParam(props.edited, props.control, checked)}
    />
  );
}

function ColorRow(props: { control: ColorControl; edited: EditedTemplate }) {
  const { key, label, fallback, opacityKey } = props.control;
  // An empty string counts as no colour, like a missing value or one of another type; then comes
  // the control's fallback, and black after that.
  const color = () => {
    const stored = props.edited.params()[key];
    return typeof stored === "string" && stored ? stored : (fallback ?? "#000000");
  };
  // Opacity is stored in percent but the field works from 0 to 1: 45 becomes 0.45, and 130 is held
  // at 1. Anything that isn't a finite number shows as fully opaque.
  const opacity = () => {
    const stored = props.edited.params()[opacityKey ?? ""];
    return isFiniteNumber(stored) ? Math.min(1, Math.max(0, stored / 100)) : 1;
  };
  return (
    <ColorField
      label={label}
      value={color()}
      onChange={(next) => setTemplateParam(props.edited, props.control, next)}
      onDragStart={props.edited.beginTemplateEdit}
      onDragEnd={props.edited.endTemplateEdit}
      {...(opacityKey && {
        opacity: opacity(),
        // Back to whole percent, so 0.456 is stored as 46. It goes past the control's `write`,
        // which is given colours.
        onOpacityChange: (next: number) =>
          props.edited.applyTemplateParams({ [opacityKey]: Math.round(next * 100) }),
      })}
    />
  );
}

function TextRow(props: { control: TextControl; edited: EditedTemplate }) {
  const { key, label, placeholder, isLong } = props.control;
  // A value that isn't a string shows as an empty field rather than as its text form.
  const value = () => {
    const stored = props.edited.params()[key];
    return typeof stored === "string" ? stored : "";
  };
  // Shared by the one-line and the long field; the long one overrides the class after the spread.
  const field = {
    "aria-label": label,
    class: "text-xs",
    placeholder,
    onKeyDown(event: KeyboardEvent & { currentTarget: HTMLElement }) {
      // While an input method is composing, Enter and Escape belong to it, and leaving the field
      // would cut the word short.
      if (event.isComposing) return;
      // Enter has to make a new line in a long text, so only Escape leaves that one by key. Escape
      // puts no earlier text back.
      if (event.key === "Escape" || (event.key === "Enter" && !isLong)) event.currentTarget.blur();
    },
  };
  return (
    <LabelledRow label={label} {...(isLong && { class: "items-start", labelClass: "leading-7" })}>
      <TextField
        class="min-w-0 flex-1"
        value={value()}
        onChange={(text) => void props.edited.applyTemplateParams({ [key]: text })}
      >
        <Show when={isLong} fallback={<TextFieldInput {...field} />}>
          <TextFieldTextArea {...field} class="field-sizing-content max-h-40 text-xs" />
        </Show>
      </TextField>
    </LabelledRow>
  );
}

/**
 * Two numbers share their bounds and step but not their param: a change of one writes its own key
 * alone and leaves the other as it was.
 */
function PairRow(props: { control: PairControl; edited: EditedTemplate }) {
  const { label, keyX, keyY, prefixX, prefixY, fallbackX, fallbackY, min, max, step } = props.control;
  // The fallback stands in only for a missing value; a stored 0 stays 0.
  const field = (key: string, prefix: string, fallback: number) => (
    <NumberField
      aria-label={`${label} ${prefix}`}
      icon={prefix}
      min={min}
      max={max}
      step={step}
      sliderEnabled
      autoSelect
      skipEmpty
      value={Number(props.edited.params()[key] ?? fallback)}
      onNumber={(next) => props.edited.applyTemplateParams({ [key]: next })}
    />
  );
  return (
    <>
      <LabelledRow label={label}>
        <JoinedFields>
          {field(keyX, prefixX, fallbackX)}
          {field(keyY, prefixY, fallbackY)}
        </JoinedFields>
      </LabelledRow>
      <Show when={props.control.readout}>
        {(readout) => <p class="text-right text-muted-foreground">= {readout()(props.edited.params())}</p>}
      </Show>
    </>
  );
}
