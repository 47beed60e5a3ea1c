import type { Session } from "./devtools";

export interface Size {
  width: number;
  height: number;
}

export interface Colour {
  r: number;
  g: number;
  b: number;
}

/** How a page is drawn: its size, what lies behind it, and whether it draws itself at all. */
export class PageSurface {
  private size: Size | null = null;
  private painting = false;
  private pictures = 0;

  constructor(
    /** A command of the engine's debugging protocol to the page. */
    private readonly send: Session["send"],
    readonly background: Colour = { r: 255, g: 255, b: 255 },
  ) {}

  async setSize(size: Size): Promise<void> {
    if (this.size?.width === size.width && this.size.height === size.height) return;
    this.size = size;
    const metrics = { ...size, deviceScaleFactor: 1, mobile: false };
    await this.send("Emulation.setDeviceMetricsOverride", metrics).catch(() => {});
  }

  /** A painting page takes itself for visible, also where it is covered or nothing shows it. */
  async setPainting(on: boolean): Promise<void> {
    this.painting = on;
    await this.tellPainting();
  }

  /** The visible area as a PNG, at one pixel a point. */
  async picture(): Promise<{ png: Uint8Array; size: Size }> {
    this.pictures++;
    await this.tellPainting();
    // The engine takes its picture from the next frame, and a page at rest paints none.
    let { b } = this.background;
    const nudge = setInterval(() => {
      b ^= 1;
      void this.setBackground({ ...this.background, b });
    }, 30);
    try {
      const { data } = await this.send("Page.captureScreenshot", { format: "png" });
      const png = Buffer.from(data, "base64");
      return { png, size: { width: png.readUInt32BE(16), height: png.readUInt32BE(20) } };
    } finally {
      clearInterval(nudge);
      this.pictures--;
      void this.setBackground(this.background);
      await this.tellPainting();
    }
  }

  private async tellPainting() {
    const enabled = this.painting || this.pictures > 0;
    await this.send("Emulation.setFocusEmulationEnabled", { enabled }).catch(() => {});
  }

  private async setBackground(color: Colour) {
    await this.send("Emulation.setDefaultBackgroundColorOverride", { color }).catch(() => {});
  }
}
