import type { EffectParam, EffectParams, EffectPreset, EffectValue } from "./definition";

type Extras = Partial<Omit<EffectParam, "key" | "label" | "kind" | "uniform" | "min" | "max">>;

/** Short forms for the parameters of an effect. Without a uniform only code reads the value. */
export const number = (
  key: string,
  label: string,
  [min, max]: readonly [number, number],
  uniform: string | null = null,
  extras: Extras = {},
): EffectParam => ({ key, label, kind: "number", uniform, min, max, ...extras });

export const color = (
  key: string,
  label: string,
  uniform: string | null = null,
  extras: Extras = {},
): EffectParam => ({ key, label, kind: "color", uniform, ...extras });

export const toggle = (
  key: string,
  label: string,
  uniform: string | null = null,
  extras: Extras = {},
): EffectParam => ({ key, label, kind: "bool", uniform, ...extras });

export const choice = (
  key: string,
  label: string,
  options: readonly string[],
  extras: Extras & { uniform?: string } = {},
): EffectParam => ({ key, label, kind: "enum", uniform: null, options, ...extras });

/** For a parameter that is shown only while another one has one of these values. */
export const whileIs = (key: string, ...values: EffectValue[]): Pick<EffectParam, "when"> => ({
  when: (params) => values.includes(params[key]),
});

/** Parameters that are shown only while `holds` does. */
export const shownWhile = (
  holds: (params: EffectParams) => boolean,
  params: readonly EffectParam[],
): EffectParam[] =>
  params.map((param) => ({
    ...param,
    when: (values) => holds(values) && (param.when?.(values) ?? true),
  }));

/** Presets whose values stand in the order of the parameters. */
export function presetTable(
  params: readonly EffectParam[],
  rows: Readonly<Record<string, EffectParams[string][]>>,
): EffectPreset[] {
  return Object.entries(rows).map(([name, values]) => ({
    name,
    params: Object.fromEntries(params.map(({ key }, index) => [key, values[index]])),
  }));
}

/** Presets that differ from a base record in some values. */
export const presetsOver = <T extends EffectParams>(
  base: T,
  changes: Readonly<Record<string, Partial<T>>>,
): EffectPreset[] =>
  Object.entries(changes).map(([name, changed]) => ({
    name,
    params: { ...base, ...changed } as EffectParams,
  }));
