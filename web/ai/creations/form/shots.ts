/** Models keep a person's whole prompt up to this length. */
export const MAX_PROMPT = 5000;
export const MAX_SHOTS = 6;

const MARK = /^Shot (\d+):[ \n]?/gm;

/** The shots of a film as one prompt. */
export const joinShots = (shots: readonly string[]): string =>
  shots.length > 1 ? shots.map((shot, index) => `Shot ${index + 1}: ${shot}`).join("\n") : (shots[0] ?? "");

/** The shots of a prompt; one, unless it counts them from the beginning. */
export function splitShots(prompt: string): string[] {
  const marks = [...prompt.matchAll(MARK)];
  const isCounted =
    marks.length > 1 && marks[0]!.index === 0 && marks.every((mark, at) => Number(mark[1]) === at + 1);
  if (!isCounted) return [prompt];
  return marks.slice(0, MAX_SHOTS).map((mark, at) => {
    const end = at + 1 < marks.length && at + 1 < MAX_SHOTS ? marks[at + 1]!.index - 1 : prompt.length;
    return prompt.slice(mark.index + mark[0].length, Math.max(mark.index + mark[0].length, end));
  });
}

/** The prompt without shots that nobody has described. */
export const withoutEmptyShots = (prompt: string): string =>
  joinShots(splitShots(prompt).filter((shot) => shot.trim()));
