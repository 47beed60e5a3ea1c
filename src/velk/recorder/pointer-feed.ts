import { RECORDER_CURSOR_BATCH, RECORDER_CURSOR_INTERVAL_MS } from "@contracts/recorder";
import type { Ground, PageView, PointerSample } from "../../ground";

/** Where the pointer is, as a page hears it from the start to the end of its film. */
export class PointerFeed {
  private samples: PointerSample[] = [];
  private unfollow: (() => void) | null = null;
  private isOver = false;

  constructor(
    private readonly page: PageView,
    private readonly tell: (samples: PointerSample[]) => void,
  ) {}

  /** Answers whether anybody knows the pointer. */
  async start(screens: Ground["screens"], placeOf: (at: PointerSample) => object): Promise<boolean> {
    const unfollow = await screens
      .followPointer(RECORDER_CURSOR_INTERVAL_MS, (sample) => {
        this.samples.push({ ...sample, ...placeOf(sample) });
        if (this.samples.length >= RECORDER_CURSOR_BATCH) this.send();
      })
      .catch(() => null);
    // It may have ended while it began.
    if (this.isOver) unfollow?.();
    else this.unfollow = unfollow;
    return unfollow !== null;
  }

  stop(): void {
    this.isOver = true;
    this.unfollow?.();
    this.send();
  }

  private send() {
    if (this.samples.length && !this.page.gone) this.tell(this.samples);
    this.samples = [];
  }
}
