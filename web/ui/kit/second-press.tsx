import type { JSX } from "solid-js";

const TOO_SOON_MS = 500;

/** Knows a press that comes so soon after something has opened that it is the second one of a double press. */
export function createSecondPressTest() {
  let openedAt = 0;
  return {
    noteOpening(): void {
      openedAt = performance.now();
    },
    test: ({ timeStamp }: Event): boolean => timeStamp - openedAt < TOO_SOON_MS,
  };
}

/** A button that opens and closes something by `toggle`, and leaves it open when it is pressed twice. */
/* @__NO_SIDE_EFFECTS__ */
export function opener<C>(Base: C, toggle: "click" | "pointerdown"): C {
  const Trigger = Base as (props: object) => JSX.Element;
  return ((props: object) => {
    const secondPress = createSecondPressTest();
    const hear = (event: Event) => {
      if ((event.currentTarget as Element).ariaExpanded !== "true") return secondPress.noteOpening();
      if (!secondPress.test(event)) return;
      // Else the focus would leave what is open.
      event.preventDefault();
      event.stopPropagation();
    };
    return <Trigger {...props} {...{ [`on:${toggle}`]: hear }} />;
  }) as C;
}
