/** So much at once, and more as time goes by. */
export class Allowance {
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
