import { type JSX, splitProps } from "solid-js";
import { cn } from "../icons/classes";

type Props = Record<string, unknown> & { class?: string };

/**
 * A component of the kit below with our classes and slot name. It takes what that component takes; a caller's
 * classes win over ours. `own` names properties that only choose classes and go no further.
 *
 * The mark below lets the bundler leave out the parts that a page doesn't show.
 */
/* @__NO_SIDE_EFFECTS__ */
export function part<C>(
  Base: C,
  slot: string | undefined,
  classes: string | ((props: Props) => string),
  own: string[] = [],
): C {
  const Component = Base as (props: Props) => JSX.Element;
  return ((props: Props) => {
    const [, rest] = splitProps(props, ["class", ...own]);
    return (
      <Component
        data-slot={slot}
        {...rest}
        class={cn(typeof classes === "string" ? classes : classes(props), props.class)}
      />
    );
  }) as C;
}
