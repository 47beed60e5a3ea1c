import { Pane, type PaneLook } from "./pane";
import { signalSource } from "./signal";

/** The application's windows. */
export class Panes {
  private readonly opened: Pane[] = [];
  private readonly focused = signalSource();
  private readonly shown = signalSource();
  readonly onFocused = this.focused.on;
  readonly onShown = this.shown.on;

  constructor(
    private readonly windowed: boolean,
    private readonly showWindow: (on: boolean) => Promise<boolean>,
    private readonly noneLeft: () => void,
  ) {}

  get all(): readonly Pane[] {
    return this.opened;
  }

  open(look: PaneLook): Pane {
    const pane = new Pane(look, this.windowed, this.showWindow);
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
}
