import type { IconName } from "../icons/icon";
import { type Choice, ChoiceSelect } from "../kit/select";
import { LabelledRow } from "./rows";

/** A choice from a list, in every panel. */
export function LabelledSelectRow<V extends string | number>(props: {
  label: string;
  /** Said in its place to whoever doesn't see what stands around the row. */
  name?: string;
  labelClass?: string;
  icon?: IconName;
  value: V | null | undefined;
  choices: readonly Choice<V>[];
  /** Where the value is none of them. */
  placeholder?: string;
  onChange: (value: V) => void;
}) {
  return (
    <LabelledRow label={props.label} labelClass={props.labelClass}>
      <ChoiceSelect
        label={props.name ?? props.label}
        icon={props.icon}
        value={props.value}
        choices={props.choices}
        placeholder={props.placeholder}
        onChange={props.onChange}
      />
    </LabelledRow>
  );
}
