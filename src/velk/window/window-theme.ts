import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { ThemeName, ThemeSource } from "@contracts/window-theme";
import type { Ground } from "../../ground";
import { type BackdropRecipe, MACOS_BACKDROP, MACOS_BACKDROP_LIGHT } from "./window-backdrop";

const isTheme = (value: unknown): value is ThemeName => value === "light" || value === "dark";

/** The theme that pages show, kept across launches for the window's first moment. */
export class WindowTheme {
  private theme: ThemeName | null = null;

  constructor(
    private readonly ground: Pick<Ground, "desk" | "facts">,
    private readonly applyBackdrop: () => void,
  ) {
    const saved = this.read().source;
    if (isTheme(saved)) ground.desk.scheme = saved;
  }

  windowBackdropRecipe(): BackdropRecipe {
    return this.remembered() === "light" ? MACOS_BACKDROP_LIGHT : MACOS_BACKDROP;
  }

  /** What a page shows. */
  report(data: unknown): void {
    const { desk } = this.ground;
    const { theme, preference } = (data ?? {}) as { theme?: unknown; preference?: unknown };
    if (!isTheme(theme)) return;
    const source: ThemeSource = preference === "system" ? "system" : theme;
    const before = this.remembered();
    if (theme === before && source === desk.scheme) return;
    this.theme = theme;
    desk.scheme = source;
    this.write({ theme, source });
    if (theme !== before) this.applyBackdrop();
  }

  /** What the pages showed last, or what the system prefers. */
  remembered(): ThemeName {
    if (!this.theme) {
      const saved = this.read().theme;
      this.theme = isTheme(saved) ? saved : this.ground.desk.prefersDark ? "dark" : "light";
    }
    return this.theme;
  }

  private get file() {
    return join(this.ground.facts.dataFolder, "velk-window-theme.json");
  }

  private read(): { theme?: unknown; source?: unknown } {
    try {
      return JSON.parse(readFileSync(this.file, "utf8")) ?? {};
    } catch {
      return {};
    }
  }

  private write(record: { theme: ThemeName; source: ThemeSource }) {
    try {
      mkdirSync(dirname(this.file), { recursive: true });
      writeFileSync(this.file, JSON.stringify(record));
    } catch {
      // The next launch only starts in the older colours.
    }
  }
}
