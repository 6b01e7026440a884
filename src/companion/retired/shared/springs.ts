/** Settles without swinging; one that is no longer finite jumps to its target. */
export class Spring {
  v = 0;

  constructor(
    public x: number,
    public target = x,
  ) {}

  /** `h` in seconds. */
  step(h: number, stiffness: number): void {
    this.v += (-2 * stiffness * this.v - stiffness ** 2 * (this.x - this.target)) * h;
    this.x += this.v * h;
    if (!Number.isFinite(this.x) || !Number.isFinite(this.v)) this.rest(this.target);
  }

  rest(at: number): void {
    this.x = at;
    this.target = at;
    this.v = 0;
  }
}
