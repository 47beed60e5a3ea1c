import type { BrandSummary } from "./brand";
import { type Call, type CheckIssue, type Finding, type Step, toolCall } from "./finding";
import { judgeFrame, sheetOf } from "./judge";
import type { Trial } from "./trial";

/** Attempts that a check may take: a frame in which all is wrong is mended in rounds. */
const MOST_ATTEMPTS = 160;
/** One that is hard to mend leaves some for the others. */
const MOST_FOR_ONE = 45;
const MOST_AGAIN = 12;
/** After this no more is tried: devices in 3D may take a second to draw. Tests also pass on slow machines. */
export const patience = { longestMs: 3000 };
/** What one mend brings up may need a second one. */
const DEEPEST = 2;
/** Ways that are tried then. */
const MOST_AFTERWARDS = 5;
const LOOK = "look at it with render_frames";
const AGAIN = "make the other calls first, then check_design again";

const countOf = ({ count = 1 }: Finding): number => count;

/** Whether something was wrong before, and is no worse now. */
const isNoWorse = (now: Finding, before: readonly Finding[]): boolean =>
  before.some((other) => other.key === now.key && countOf(now) <= countOf(other));

/** The same findings, with one of them a little better or gone. */
const withLess = (findings: readonly Finding[], better: Finding): Finding[] =>
  findings.flatMap((one) => {
    if (one.key !== better.key) return one;
    return countOf(better) > 1 ? { ...one, count: countOf(better) - 1 } : [];
  });

/** The same changes of a layer in as few calls as will do. */
function together(calls: readonly Call[]): Call[] {
  const few: Call[] = [];
  for (const [name, args] of calls) {
    const last = few.at(-1);
    const isSame = name === "update_layer" && last?.[0] === name && last[1].layer_id === args.layer_id;
    if (isSame) few[few.length - 1] = [name, { ...last[1], ...args }];
    else few.push([name, args]);
  }
  return few;
}

/**
 * What is wrong with a frame, with the calls that mend it. Each was made in the trial, after those before it: none brings up
 * anything new, so whoever makes them all in their order is done.
 */
export async function adviseOnFrame(trial: Trial, brand: BrandSummary | null): Promise<CheckIssue[]> {
  let left = await judgeFrame(trial, brand);
  let attempts = 0;
  const latest = performance.now() + patience.longestMs;

  /** Makes the steps of a mend; null when one of them can't be made. */
  async function make(steps: readonly Step[]): Promise<Call[] | null> {
    const calls: Call[] = [];
    try {
      for (const step of steps) {
        const sheet = typeof step === "function" ? await sheetOf(trial, brand) : null;
        const call = typeof step === "function" ? sheet && step(sheet) : step;
        if (!call) continue;
        await trial.make(call);
        calls.push(call);
      }
    } catch {
      // What a tool refuses mends nothing.
      return null;
    }
    return calls.length ? calls : null;
  }

  let most = 0;
  const isOver = () => attempts >= most || performance.now() > latest;

  /** Mends a finding, and what comes up with it. Null where nothing helps: then all is as it was. */
  async function mend(finding: Finding, allowed: readonly Finding[], depth: number): Promise<Call[] | null> {
    const before = left;
    const others = withLess(allowed, finding);
    const mends = finding.mends.filter(({ length }) => length).slice(0, depth ? MOST_AFTERWARDS : undefined);
    /** Ways that mend it and bring up something else. What does it alone is better advice. */
    const second: (readonly Step[])[] = [];
    for (const [list, canFollow] of [[mends, false] as const, [second, true] as const])
      for (const steps of list) {
        if (isOver()) return null;
        attempts++;
        trial.begin();
        const calls = await make(steps);
        if (calls) {
          left = await judgeFrame(trial, brand);
          const isMended = !left.some((one) => one.key === finding.key && countOf(one) >= countOf(finding));
          const isAlone = isMended && left.every((one) => isNoWorse(one, others));
          const rest = isAlone ? [] : canFollow ? await settle(others, depth) : null;
          if (rest) {
            trial.end(true);
            return [...calls, ...rest];
          }
          if (isMended && !canFollow && !finding.isAlone && depth < DEEPEST) second.push(steps);
        }
        trial.end(false);
        left = before;
      }
    return null;
  }

  /** Mends whatever is wrong besides what is allowed to be. */
  async function settle(allowed: readonly Finding[], depth: number): Promise<Call[] | null> {
    const calls: Call[] = [];
    for (;;) {
      const [first, ...others] = left.filter((one) => !isNoWorse(one, allowed));
      if (!first) return calls;
      if (depth >= DEEPEST || others.length > 1) return null;
      const next = await mend(first, [...allowed, first, ...others], depth + 1);
      if (!next) return null;
      calls.push(...next);
    }
  }

  const found = left;
  const issues: CheckIssue[] = [];
  const tell = ({ issue, layer_id, advice }: Finding, calls: readonly Call[]) => {
    const named = together(calls).map((call) => toolCall(...trial.forProject(call)));
    const also = named.length ? advice && `, or ${advice}` : (advice ?? LOOK);
    issues.push({
      issue,
      ...(layer_id !== undefined && { layer_id: trial.idInProject(layer_id) }),
      fix: `${named.join(", then ")}${also ?? ""}`,
    });
  };
  const told = new Set<string>();
  // What can't be mended at first may be once others are.
  for (let [round, isNew] = [0, true]; isNew && round < 2; round++) {
    isNew = false;
    for (const { key } of found)
      for (;;) {
        const finding = left.find((one) => one.key === key);
        most = Math.min(MOST_ATTEMPTS, attempts + (round ? MOST_AGAIN : MOST_FOR_ONE));
        const calls = finding && (await mend(finding, left, 0));
        if (!calls) break;
        isNew = true;
        told.add(key);
        const gone = found.filter(
          (one) => !told.has(one.key) && !left.some((other) => other.key === one.key),
        );
        for (const one of gone) told.add(one.key);
        tell({ ...finding, issue: [finding, ...gone].map((one) => one.issue).join("; ") }, calls);
      }
  }
  const isTired = attempts >= MOST_ATTEMPTS || performance.now() > latest;
  const later = isTired && issues.length > 0;
  for (const finding of left) tell(later ? { ...finding, advice: AGAIN } : finding, []);
  return issues;
}
