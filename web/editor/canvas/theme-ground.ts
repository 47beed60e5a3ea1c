import type { EditorEngine } from "@engine/render/loop";
import { saveWorldState } from "@engine/world/core";
import { useColorMode } from "@ui/theme";
import { createEffect, on } from "solid-js";

/** The canvas colours of the themes, as `tokens.css` has them. */
const GROUNDS = { dark: 0x1c1c1c, light: 0xe2e2e2 };

/** When the theme changes, a canvas in the colour of the old one takes that of the new one. */
export function followThemeGround(engine: EditorEngine): void {
  const { world } = engine;
  createEffect(
    on(useColorMode().colorMode, (theme, before) => {
      if (!before || !engine.initialized || world.background !== GROUNDS[before]) return;
      world.background = GROUNDS[theme];
      saveWorldState(world);
    }),
  );
}
