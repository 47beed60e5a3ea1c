import { isProjectId } from "./project-ids";

const ADJECTIVES = ["Golden", "Silent", "Fast", "Bright", "Dark", "Wild", "Calm"];
const NOUNS = ["River", "Mountain", "Dream", "Storm", "Sunset", "Forest", "Ocean"];
const pick = (words: string[]) => words[Math.floor(Math.random() * words.length)] as string;

/** Such as "Calm Ocean 7 Mar". */
export function generateProjectName(today = new Date()): string {
  const month = today.toLocaleString("en", { month: "short" });
  return `${pick(ADJECTIVES)} ${pick(NOUNS)} ${today.getDate()} ${month}`;
}

const defaultNames = new Map<string, string>();

/** The name of a project that has none yet: drawn once, so that every view of it shows the same. */
export function getDefaultProjectName(id: string): string {
  if (!isProjectId(id)) return "Untitled project";
  let name = defaultNames.get(id);
  if (!name) defaultNames.set(id, (name = generateProjectName()));
  return name;
}
