/*
 * Turns an effect parameter into the control that edits it, chosen by its kind. Each control reads
 * its value from the `editing` object it is given and writes back through the same object, so no
 * value is kept here. ParamRow sends single colours and colour lists to controls that show their
 * own names, and wraps the rest in a labelled row around ParamControl. Sliders and colour fields
 * call beginDrag before a gesture and endDrag after it, so that its many changes belong to one
 * slider transaction.
 */
import {
  defaultParamStep,
  type EffectParam,
  type EffectValue,
  isKeyframableShaderParam,
} from "@picture/effects";
import { ColorField, LabelledRow, SliderField } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button, ChoiceSelect, ToggleSwitch, TooltipIconButton } from "@ui/kit";
import { Index, Match, Show, Switch } from "solid-js";
import { formatEffectParam, humanizeOption } from "./format";
import { ParamKey } from "./param-key";
import type { EffectParamsEditing } from "./use-params";

/**
 * The longest a colour list may grow when its parameter sets no `max`; at ten colours the add
 * button goes away.
 */
const MOST_COLORS = 10;
/**
 * Gives an empty string for a value that is missing or not text, so the colour and choice controls
 * need no check of their own.
 */
const textOf = (value: EffectValue | undefined) => (typeof value === "string" ? value : "");

type ControlProps = { editing: EffectParamsEditing; param: EffectParam };

/** A parameter with its name before it. */
export function ParamRow(props: ControlProps) {
  // Taken out once, because a Solid component body runs once: the choice by `kind` below is made
  // when the row is built and not again when values change.
  const { editing, param } = props;
  if (param.kind === "color") return <ParamColor param={param} editing={editing} label={param.label} />;
  // A list makes one labelled row for each colour, so it can't go inside the single row below.
  if (param.kind === "colors") return <ParamColors param={param} editing={editing} />;
  return (
    // Beside a switch there is room for a longer name.
    <LabelledRow label={param.label} labelClass={param.kind === "bool" ? "w-auto" : undefined}>
      <ParamControl param={param} editing={editing} />
    </LabelledRow>
  );
}

/** A parameter alone, for a row that has a name of its own. */
export function ParamControl(props: ControlProps & { compact?: boolean }) {
  // A list of colours matches no branch and draws nothing here; ParamRow takes that kind before it
  // comes this far.
  const { editing, param } = props;
  return (
    <Switch>
      <Match when={param.kind === "number"}>
        <ParamSlider param={param} editing={editing} />
      </Match>
      <Match when={param.kind === "enum"}>
        <ParamChoice param={param} editing={editing} />
      </Match>
      <Match when={param.kind === "bool"}>
        <ToggleSwitch
          class="ml-auto"
          label={param.label}
          hideLabel
          variant={props.compact ? "compact" : "default"}
          checked={editing.values()[param.key] === true}
          onChange={(on) => editing.change({ [param.key]: on })}
        />
      </Match>
      <Match when={param.kind === "color"}>
        <ParamColor param={param} editing={editing} label={param.label} inline />
      </Match>
    </Switch>
  );
}

function ParamSlider(props: ControlProps) {
  // `number` prefers the value at the playhead over the stored one, so the slider moves along with
  // keyframes. A parameter without a `max` ends at 1.
  const { editing, param } = props;
  const { key } = param;
  return (
    <SliderField
      label={param.label}
      value={editing.number(key)}
      min={param.min}
      max={param.max ?? 1}
      step={defaultParamStep(param)}
      format={formatEffectParam(param)}
      onChange={(value) => editing.changeNumber(key, value)}
      onReset={() => editing.reset(key)}
      onDragStart={() => editing.beginDrag(key)}
      onDragEnd={editing.endDrag}
      keyframe={
        <Show when={isKeyframableShaderParam(param)}>
          <ParamKey param={param} editing={editing} />
        </Show>
      }
    />
  );
}

function ParamChoice(props: ControlProps) {
  const { editing, param } = props;
  const options = param.options ?? [];
  // Stored text that is not among the options shows as the first one: with options "a" and "b", a
  // stored "c" shows "a". Nothing is written until the user picks.
  const chosen = () => {
    const value = textOf(editing.values()[param.key]);
    return options.includes(value) ? value : options[0];
  };
  // The raw option is what gets stored; only the label is made readable, so "floydFine" is written
  // while "Floyd Fine" is shown.
  return (
    <ChoiceSelect
      label={param.label}
      value={chosen()}
      choices={options.map((value) => ({ value, label: humanizeOption(value) }))}
      onChange={(value) => editing.change({ [param.key]: value })}
    />
  );
}

/** A colour, and with `opacity` the number in percent that says how strong it is. */
export function ParamColor(props: ControlProps & { label: string; inline?: boolean; opacity?: EffectParam }) {
  const { editing, opacity, param } = props;
  // The parameter counts in percent and the field in shares of one: 45 goes in as 0.45, and 0.456
  // comes back as 46. Without `opacity` these props are undefined. Its key goes to beginDrag so
  // that playback pauses if the opacity has keyframes.
  return (
    <ColorField
      label={props.label}
      inline={props.inline}
      value={textOf(editing.values()[param.key])}
      onChange={(color) => editing.change({ [param.key]: color })}
      opacity={opacity && editing.number(opacity.key) / 100}
      onOpacityChange={opacity && ((share) => editing.changeNumber(opacity.key, Math.round(share * 100)))}
      opacityKeyframe={opacity && <ParamKey param={opacity} editing={editing} />}
      onDragStart={() => editing.beginDrag(opacity?.key)}
      onDragEnd={editing.endDrag}
    />
  );
}

function ParamColors(props: ControlProps) {
  const { editing, param } = props;
  const { key } = param;
  // Anything but an array counts as an empty list, which gives no colour rows.
  const colors = (): readonly string[] => {
    const value = editing.values()[key];
    return Array.isArray(value) ? value : [];
  };
  // The list is one value, so each edit writes all of it. Callers pass a fresh copy, which leaves
  // the array held by `values` unchanged.
  const write = (next: readonly string[]) => editing.change({ [key]: next });
  // Adding repeats the last colour, or starts with white when there is none. Removing is disabled
  // at one colour, so the buttons can't empty the list.
  return (
    <>
      {/* Colours stay in their places: a panel that is open goes on with what it edits. */}
      <Index each={colors()}>
        {(color, at) => (
          <LabelledRow label={`${param.label} ${at + 1}`}>
            <ColorField
              inline
              label={`${param.label} ${at + 1}`}
              value={color()}
              onChange={(next) => write(colors().with(at, next))}
              onDragStart={() => editing.beginDrag()}
              onDragEnd={editing.endDrag}
            />
            <TooltipIconButton
              icon="close-remove-small"
              label="Remove color"
              disabled={colors().length <= 1}
              onClick={() => write(colors().toSpliced(at, 1))}
            />
          </LabelledRow>
        )}
      </Index>
      <Show when={colors().length < (param.max ?? MOST_COLORS)}>
        <LabelledRow label="">
          <Button
            variant="ghost"
            class="-ml-1 gap-1 px-1 text-muted-foreground"
            onClick={() => write([...colors(), colors().at(-1) ?? "#ffffff"])}
          >
            <Icon name="plus-add-small" />
            Add color
          </Button>
        </LabelledRow>
      </Show>
    </>
  );
}
