import type { EditorEngine } from "@engine/render/loop";
import { useColorMode } from "@ui/theme";
import { createEffect } from "solid-js";

/** The canvas colours of the themes, as `tokens.css` has them. */
const GROUNDS = { dark: 0x1c1c1c, light: 0xe2e2e2 };

/** A canvas whose colour came with a theme changes with the theme; one that somebody chose stays. */
export function followThemeGround(engine: EditorEngine): void {
  const { colorMode } = useColorMode();
  createEffect(() => {
    const ground = GROUNDS[colorMode()];
    const { world } = engine;
    if (engine.initialized && Object.values(GROUNDS).includes(world.background)) world.background = ground;
  });
}
