import { Pane, type PaneLook } from "./pane";
import { signalSource } from "./signal";
import type { Desktop } from "./x11/desktop";

/** The application's windows. */
export class Panes {
  private readonly opened: Pane[] = [];
  private readonly focused = signalSource();
  private readonly shown = signalSource();
  readonly onFocused = this.focused.on;
  readonly onShown = this.shown.on;
  private wasHidden = false;

  constructor(
    private readonly windowed: boolean,
    /** The person's desktop, where it can be reached. */
    private readonly desktop: () => Promise<Pick<Desktop, "showMain"> | null>,
    private readonly noneLeft: () => void,
  ) {}

  get all(): readonly Pane[] {
    return this.opened;
  }

  open(look: PaneLook): Pane {
    const pane = new Pane(look, this.windowed, (on) => this.showWindow(on));
    this.opened.push(pane);
    pane.onFocused(() => this.focused.tell());
    pane.onShown(() => this.shown.tell());
    pane.onClosed(() => {
      this.opened.splice(this.opened.indexOf(pane), 1);
      if (!this.opened.length) this.noneLeft();
    });
    return pane;
  }

  /** The person closes the browser's window, which holds them all. */
  close(): void {
    for (const pane of [...this.opened]) {
      // The engine has brought the first page that it asked to the front.
      pane.top?.bringToFront();
      pane.close();
    }
  }

  destroy(): void {
    for (const pane of [...this.opened]) pane.destroy();
  }

  /** Shows or hides the browser's window while its pages work on; false where nobody can. */
  private async showWindow(on: boolean): Promise<boolean> {
    // What was never hidden needs nobody to show it.
    if (on && !this.wasHidden) return false;
    this.wasHidden = true;
    const desktop = await this.desktop();
    desktop?.showMain(on);
    return desktop !== null;
  }
}
