import type { GuideTopic } from "../guide-topics";
import { describeInterface } from "./interface";

/** A guide is a file named like its topic. Its calls are tried by the test beside it. */
const files = import.meta.glob<string>("./*.md", { query: "?raw", import: "default" });

export const readGuide = async (topic: GuideTopic): Promise<string> =>
  topic === "interface" ? describeInterface() : files[`./${topic}.md`]!();
