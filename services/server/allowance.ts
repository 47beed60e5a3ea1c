/** So much at once, and more as time goes by. */
class Allowance {
  private left: number;
  private at = Date.now();

  constructor(
    private readonly atOnce: number,
    private readonly aSecond: number,
  ) {
    this.left = atOnce;
  }

  private get present(): number {
    return Math.min(this.atOnce, this.left + ((Date.now() - this.at) * this.aSecond) / 1000);
  }

  /** Whether nothing is remembered that a new one wouldn't allow. */
  get isWhole(): boolean {
    return this.present === this.atOnce;
  }

  /** Takes it in any case. Answers after how many milliseconds it will be there, 0 where it was. */
  take(amount: number): number {
    this.left = this.present - amount;
    this.at = Date.now();
    return Math.max(0, (-this.left * 1000) / this.aSecond);
  }
}

const MANY = 1000;

/** One for each person or sender. Those of whom nothing is remembered are forgotten. */
export class Allowances {
  private readonly all = new Map<string, Allowance>();

  constructor(private readonly limit: { atOnce: number; aSecond: number }) {}

  /** As an allowance's own. */
  take(asker: string, amount: number): number {
    let allowance = this.all.get(asker);
    if (!allowance) {
      if (this.all.size >= MANY) for (const [id, one] of this.all) if (one.isWhole) this.all.delete(id);
      allowance = new Allowance(this.limit.atOnce, this.limit.aSecond);
      this.all.set(asker, allowance);
    }
    return allowance.take(amount);
  }
}
