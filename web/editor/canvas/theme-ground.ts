import type { EditorEngine } from "@canvas/run";
import { THEME_GROUNDS } from "@document/store";
import { notePictureChange, saveWorldState } from "@document/world/core";
import { useColorMode } from "@ui/theme";
import { createEffect } from "solid-js";

/**
 * A canvas in the colour of the other theme is one that nobody coloured: it takes that of this theme, when the
 * theme changes and when a project is opened that was made in the other.
 */
export function followThemeGround(engine: EditorEngine): void {
  const { world } = engine;
  const { colorMode } = useColorMode();
  createEffect(() => {
    const theme = colorMode();
    // Cards without a picture are in the greys of the theme.
    notePictureChange();
    if (!engine.initialized || world.background !== THEME_GROUNDS[theme === "dark" ? "light" : "dark"])
      return;
    world.background = THEME_GROUNDS[theme];
    saveWorldState(world);
  });
}
