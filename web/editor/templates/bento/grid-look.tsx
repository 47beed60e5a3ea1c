/*
 * Turns cells of a grid into positions and sizes, as CSS for elements that fill any container and
 * as plain numbers for a square SVG icon. In both, the gaps are taken off first, the rest is
 * divided evenly among the tracks, and a block that spans several tracks also covers the gaps
 * between them.
 */
import type { BentoLayoutPreset } from "@templates/families/bento01/grids";
import type { BentoPlace, Tracks } from "@templates/families/bento01/state";
import { For, type JSX } from "solid-js";

/** Room around the cells of a small grid, and between them. */
export interface GridSpace {
  /**
   * In pixels, like the gap.
   */
  inset: number;
  gap: number;
}

/** Puts an element onto cells of the grid that fills its container. */
export function placeStyle(place: BentoPlace, { cols, rows }: Tracks, space: GridSpace): JSX.CSSProperties {
  const { inset, gap } = space;
  // Works for either axis. Start 1 and size 2 of 3 tracks, with inset 6 and gap 4, in 320 px: a
  // cell is 100, the start 10 + 100 = 110 and the size 200 + 4 = 204.
  const along = (start: number, size: number, tracks: number) => {
    const cell = `((100% - ${2 * inset + (tracks - 1) * gap}px) / ${tracks})`;
    return {
      start: `calc(${inset + start * gap}px + ${start} * ${cell})`,
      size: `calc(${size} * ${cell} + ${(size - 1) * gap}px)`,
    };
  };
  const [across, down] = [along(place.c, place.w, cols), along(place.r, place.h, rows)];
  return { left: across.start, width: across.size, top: down.start, height: down.size };
}

/**
 * In units of the `viewBox`, so the gaps scale with the icon.
 */
const ICON = { side: 48, gap: 3 };

/** A grid as small as an icon. */
export const BentoPresetIcon = (props: {
  grid: Pick<BentoLayoutPreset, "cols" | "rows" | "cells">;
  class?: string;
}) => {
  // Here a gap also lies at both outer edges: 3 tracks have 4 gaps, so (48 - 12) / 3 = 12.
  const sideOf = (tracks: number) => (ICON.side - ICON.gap * (tracks + 1)) / tracks;
  const width = () => sideOf(props.grid.cols);
  const height = () => sideOf(props.grid.rows);
  return (
    <svg viewBox={`0 0 ${ICON.side} ${ICON.side}`} class={props.class} aria-hidden="true">
      <For each={props.grid.cells}>
        {({ c, r, w, h }) => (
          <rect
            x={ICON.gap + c * (width() + ICON.gap)}
            y={ICON.gap + r * (height() + ICON.gap)}
            width={w * width() + (w - 1) * ICON.gap}
            height={h * height() + (h - 1) * ICON.gap}
            rx={2}
            fill="currentColor"
          />
        )}
      </For>
    </svg>
  );
};

/**
 * Without an inset the outer cells touch the container's edges.
 */
const THUMB = { inset: 0, gap: 3 };

/**
 * Takes the proportions of its container, which must have a size of its own.
 */
export const BentoPresetThumb = (props: { grid: Pick<BentoLayoutPreset, "cols" | "rows" | "cells"> }) => (
  <span class="relative block size-full" aria-hidden="true">
    <For each={props.grid.cells}>
      {(cell) => <span class="absolute rounded-xs bg-current" style={placeStyle(cell, props.grid, THUMB)} />}
    </For>
  </span>
);
