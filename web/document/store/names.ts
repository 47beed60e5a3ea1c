import { isProjectId } from "./project-ids";

const ADJECTIVES = ["Golden", "Silent", "Fast", "Bright", "Dark", "Wild", "Calm"];
const NOUNS = ["River", "Mountain", "Dream", "Storm", "Sunset", "Forest", "Ocean"];

/** Such as "Calm Ocean 7 Mar"; one that no project in `taken` has. */
export function generateProjectName(taken: ReadonlySet<string> = new Set(), today = new Date()): string {
  const day = `${today.getDate()} ${today.toLocaleString("en", { month: "short" })}`;
  const names = ADJECTIVES.flatMap((adjective) => NOUNS.map((noun) => `${adjective} ${noun} ${day}`));
  for (let round = 1; ; round++) {
    const free = names
      .map((name) => (round === 1 ? name : `${name} ${round}`))
      .filter((name) => !taken.has(name));
    if (free.length) return free[Math.floor(Math.random() * free.length)] as string;
  }
}

const defaultNames = new Map<string, string>();

/** The name of a project that has none yet: drawn once, so that every view of it shows the same. */
export function getDefaultProjectName(id: string, taken: ReadonlySet<string> = new Set()): string {
  if (!isProjectId(id)) return "Untitled project";
  let name = defaultNames.get(id);
  if (!name || taken.has(name)) {
    name = generateProjectName(new Set([...taken, ...defaultNames.values()]));
    defaultNames.set(id, name);
  }
  return name;
}
