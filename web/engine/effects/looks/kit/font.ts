/** What the looks write numbers and labels in. */
const MONO_FONT_STACK = 'ui-monospace, "JetBrains Mono", Menlo, monospace';

export const monoFont = (weight: number, size: number): string =>
  `${weight} ${Math.round(size * 100) / 100}px ${MONO_FONT_STACK}`;
