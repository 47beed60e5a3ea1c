import { type JSX, Show } from "solid-js";
import { extendTailwindMerge } from "tailwind-merge";
import { iconShapes } from "./shapes";

export type IconName = keyof typeof iconShapes;

/** A caller's size replaces the slot and its padding, so that `size-4` draws 16 px and not 8. */
const iconClass = extendTailwindMerge({
  extend: { conflictingClassGroups: { size: ["w", "h", "p"] } },
});

export const isIconName = (name: unknown): name is IconName =>
  typeof name === "string" && Object.hasOwn(iconShapes, name);

/** Draws 16 px in a slot of 24, which makes the lines one pixel wide. Unknown names draw nothing. */
export function Icon(props: {
  name: IconName;
  class?: string;
  style?: JSX.CSSProperties;
  /** What the icon says where no text beside it does. */
  title?: string;
}) {
  const drawing = () => {
    if (!isIconName(props.name)) return null;
    const [frame, shapes] = iconShapes[props.name].split("|");
    return shapes ? { frame, shapes } : { frame: "0 0 24 24", shapes: frame };
  };
  return (
    <Show when={drawing()}>
      {(drawn) => (
        <svg
          class={iconClass("size-6 shrink-0 p-1", props.class)}
          style={props.style}
          viewBox={drawn().frame}
          fill="none"
          stroke="currentColor"
          stroke-width="1.5"
          stroke-linecap="round"
          stroke-linejoin="round"
          aria-hidden={props.title ? undefined : "true"}
          aria-label={props.title}
          role={props.title ? "img" : undefined}
          innerHTML={drawn().shapes}
        />
      )}
    </Show>
  );
}
