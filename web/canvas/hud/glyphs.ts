/** Small shapes of the display, each in a box of its own size at the current origin. */

export function fillPlayGlyph(context: CanvasRenderingContext2D, size: number): void {
  context.beginPath();
  context.moveTo(size * 0.2, size * 0.08);
  context.lineTo(size * 0.92, size * 0.5);
  context.lineTo(size * 0.2, size * 0.92);
  context.closePath();
  context.fill();
}

/**
 * Each bar is 0.24 of the size wide between outer margins of 0.16, which leaves a gap of 0.2.
 */
export function fillPauseGlyph(context: CanvasRenderingContext2D, size: number): void {
  context.beginPath();
  context.roundRect(size * 0.16, size * 0.1, size * 0.24, size * 0.8, size * 0.06);
  context.roundRect(size * 0.6, size * 0.1, size * 0.24, size * 0.8, size * 0.06);
  context.fill();
}

/**
 * Fills and strokes with the styles already set on the context, and leaves its line width and cap
 * changed.
 */
export function drawSpeakerGlyph(context: CanvasRenderingContext2D, size: number, muted: boolean): void {
  // The numbers below are on a grid of 16, so size 32 doubles them.
  const at = (value: number) => (value * size) / 16;
  context.beginPath();
  context.moveTo(at(1.5), at(5.5));
  context.lineTo(at(4.5), at(5.5));
  context.lineTo(at(8), at(2.5));
  context.lineTo(at(8), at(13.5));
  context.lineTo(at(4.5), at(10.5));
  context.lineTo(at(1.5), at(10.5));
  context.closePath();
  context.fill();
  context.lineWidth = at(1.3);
  context.lineCap = "round";
  // A new path, or the stroke would also outline the speaker.
  context.beginPath();
  if (muted) {
    context.moveTo(at(10.5), at(6));
    context.lineTo(at(14.5), at(10));
    context.moveTo(at(14.5), at(6));
    context.lineTo(at(10.5), at(10));
  } else {
    context.arc(at(8.5), at(8), at(2.8), -Math.PI / 3.4, Math.PI / 3.4);
    // Moves to where the outer arc begins, as arc() would otherwise join it to the end of the
    // inner one with a line.
    context.moveTo(at(8.5 + 5.4 * Math.cos(Math.PI / 3.4)), at(8 - 5.4 * Math.sin(Math.PI / 3.4)));
    context.arc(at(8.5), at(8), at(5.4), -Math.PI / 3.4, Math.PI / 3.4);
  }
  context.stroke();
}
