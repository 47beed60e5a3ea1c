import { AsyncLocalStorage } from "node:async_hooks";
import { refuse } from "./route";

const askers = new AsyncLocalStorage<string>();

/** Does work in the name of a person, or of a sender who isn't signed in: what it starts uses up their turns. */
export const inNameOf = <T>(asker: string, work: () => T): T => askers.run(asker, work);

const NOBODY = "";
/** In whose name something is done; an empty text for what the program does by itself. */
export const askerNow = (): string => askers.getStore() ?? NOBODY;

interface Places {
  atOnce: number;
  /** One asker never has more of them. */
  forOne?: number;
  /** More than so many of one asker are refused. */
  waiting?: number;
}

/** Lets some pieces of work go on at once. Those who wait take turns: one with hundreds of them holds up nobody else. */
export class Turns {
  private readonly running = new Map<string, number>();
  private readonly waiting = new Map<string, (() => void)[]>();
  private free: number;

  constructor(private readonly places: Places) {
    this.free = places.atOnce;
  }

  async take<T>(work: () => Promise<T>, asker = askerNow()): Promise<T> {
    if (this.mayStart(asker)) this.start(asker);
    else await this.wait(asker);
    try {
      return await work();
    } finally {
      const left = this.running.get(asker)! - 1;
      if (left > 0) this.running.set(asker, left);
      else this.running.delete(asker);
      this.free++;
      this.startNext();
    }
  }

  private mayStart(asker: string): boolean {
    const { atOnce, forOne = atOnce } = this.places;
    return this.free > 0 && (this.running.get(asker) ?? 0) < forOne;
  }

  private start(asker: string) {
    this.free--;
    this.running.set(asker, (this.running.get(asker) ?? 0) + 1);
  }

  private wait(asker: string): Promise<void> {
    const line = this.waiting.get(asker) ?? [];
    if (line.length >= (this.places.waiting ?? Number.POSITIVE_INFINITY)) {
      refuse(429, "too_many_at_once", { message: "That was too much at once. Try again in a moment." });
    }
    this.waiting.set(asker, line);
    return new Promise((go) => line.push(go));
  }

  private startNext() {
    for (const [asker, line] of this.waiting) {
      if (!this.mayStart(asker)) continue;
      const next = line.shift()!;
      // Whoever had a turn stands at the end again.
      this.waiting.delete(asker);
      if (line.length > 0) this.waiting.set(asker, line);
      this.start(asker);
      return next();
    }
  }
}
