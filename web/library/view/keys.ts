/** Where the arrow keys lead among tiles. */
export const ARROWS: Record<string, { sign: 1 | -1; vertical: boolean }> = {
  ArrowLeft: { sign: -1, vertical: false },
  ArrowRight: { sign: 1, vertical: false },
  ArrowUp: { sign: -1, vertical: true },
  ArrowDown: { sign: 1, vertical: true },
};
