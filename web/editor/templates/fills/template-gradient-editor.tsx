/*
 * Turns a template's gradient into the object of reads and edits that GradientForm works on. The
 * current gradient stands in a local signal; each edit computes a whole new gradient from it,
 * mostly with the helpers of gradient-edits, and hands it to `change`, which stores it and tells
 * the owner. A value that comes in later through the props replaces the local one.
 */
import { colorIntToHex } from "@document/world/colour";
import { type EditedGradient, GradientForm } from "@editor/paints/gradient/gradient-form";
import { clamp } from "@ground/basics";
import type { TemplateGradient } from "@templates/registry/fills";
import { createComputed, createSignal, on } from "solid-js";
import {
  changeStop,
  duplicateStop,
  flipStops,
  fromSaved,
  insertStop,
  moveStop,
  placedStops,
  removeStop,
  spreadStops,
  wrapDegrees,
} from "./gradient-edits";

const KINDS = [
  { value: "linear", label: "Linear" },
  { value: "radial", label: "Radial" },
] as const;

/** Edits a gradient that is a plain value. Every change is a whole new one. */
export function TemplateGradientEditor(props: {
  value: TemplateGradient;
  onChange: (value: TemplateGradient) => void;
}) {
  /** The document tells of a change with the next frame; edits may come faster. */
  const [value, setValue] = createSignal(props.value);
  // Deferred because the signal already starts with props.value; only later values need copying
  // in.
  createComputed(on(() => props.value, setValue, { defer: true }));
  // The signal is set before the owner is told, so a second edit in the same frame builds on the
  // first. Two quick calls of turnBy add up, as the second reads the rotation that the first left.
  const change = (next: TemplateGradient) => {
    setValue(next);
    props.onChange(next);
  };
  const turnTo = (degrees: number) => change({ ...value(), rotation: wrapDegrees(degrees) });
  const insert = (offset: number) => {
    change(insertStop(value(), offset));
    // Read after `change`, so this counts the new list: with three stops now there, the id
    // returned is 2.
    return value().stops.length - 1;
  };
  const gradient: EditedGradient<TemplateGradient["kind"]> = {
    kinds: KINDS,
    kind: () => value().kind,
    // Rotation and stops are carried over, so switching to the other kind and back loses neither.
    setKind: (kind) => change({ ...value(), kind }),
    rotation: () => value().rotation,
    turnTo,
    turnBy: (degrees) => turnTo(value().rotation + degrees),
    flip: () => change(flipStops(value())),
    stops: () => placedStops(value()),
    idsArePlaces: true,
    // Keeps a place on the gradient's line: 1.2 becomes 1 and -0.1 becomes 0.
    placeOf: (offset) => clamp(offset, 0, 1),
    insert,
    add: () => insert(0.5),
    move: (id, offset) => change(moveStop(value(), id, offset)),
    duplicate(id) {
      change(duplicateStop(value(), id));
      return value().stops.length - 1;
    },
    remove: (id) => change(removeStop(value(), id)),
    spread: () => change(spreadStops(value())),
    // An offset makes this a move. Otherwise the fields given go to changeStop, with the colour
    // number turned into hex text; without a colour the key is left out altogether, so no
    // undefined colour is passed on.
    change: (id, { color, offset, ...rest }) =>
      change(
        offset === undefined
          ? changeStop(value(), id, {
              ...rest,
              ...(color === undefined ? {} : { color: colorIntToHex(color) }),
            })
          : moveStop(value(), id, offset),
      ),
    savedType: () => value().kind,
    applySaved: (saved) => change(fromSaved(saved)),
  };
  return <GradientForm gradient={gradient} />;
}
