import type { LassoBox } from "./lasso";

/** The rectangle that is being drawn over tiles. */
export const LassoOutline = (props: { box: LassoBox }) => (
  <i
    class="pointer-events-none absolute border border-ring bg-ring/16"
    style={{
      left: `${props.box.x}px`,
      top: `${props.box.y}px`,
      width: `${props.box.w}px`,
      height: `${props.box.h}px`,
    }}
  />
);
