import type { JSX } from "solid-js";
import { cn } from "./classes";
import { Icon } from "./icon";

/** The suite's apps by one pair of colours each: the tile's, and the ink's that reads on paper. */
export const APP_COLORS = {
  studio: { tile: "#008cff", ink: "#0062b3" },
  image: { tile: "#595cbf", ink: "#1f2e7a" },
  video: { tile: "#4cb079", ink: "#288561" },
  stock: { tile: "#595cbf", ink: "#1f2e7a" },
  orvel: { tile: "#4cb079", ink: "#288561" },
  library: { tile: "#fcce6c", ink: "#e0ab3b" },
  recorder: { tile: "#e85736", ink: "#ad3920" },
} as const;

export type AppKey = keyof typeof APP_COLORS;

export const isAppKey = (value: unknown): value is AppKey =>
  typeof value === "string" && Object.hasOwn(APP_COLORS, value);

export const appColorVariables = (app: AppKey): JSX.CSSProperties => ({
  "--velk-app-tile": APP_COLORS[app].tile,
  "--velk-app-ink": APP_COLORS[app].ink,
});

/** An app's glyph as an icon, in the text's colour or `tinted` with the app's own. */
export function AppInk(props: { app: AppKey; fill?: boolean; tinted?: boolean; class?: string }) {
  return (
    <Icon
      name={props.fill ? `app-${props.app}-filled` : `app-${props.app}`}
      class={cn(props.tinted && "velk-app-ink", props.class)}
      style={props.tinted ? appColorVariables(props.app) : undefined}
    />
  );
}

/** An app's coloured tile. `muted` marks a launcher that leads nowhere yet. */
export function AppMark(props: { app: AppKey; muted?: boolean; class?: string }) {
  return (
    <span
      class={cn("velk-app-mark grid size-14 shrink-0 place-items-center rounded-[14px]", props.class)}
      style={{ "--velk-app-mark": APP_COLORS[props.app].tile }}
      data-muted={props.muted ? "" : undefined}
    >
      <Icon name={`app-${props.app}-filled`} class="size-6 p-0" />
    </span>
  );
}
