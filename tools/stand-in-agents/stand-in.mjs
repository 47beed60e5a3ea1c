// Stands in for the coding agents where none is installed: it takes their arguments and speaks their protocols, starts
// the tool server that it is given and really calls its tools. Only the thinking is missing. What it does stands in the
// message, one command a line (see steps.mjs). Velk finds it like any other agent:
// VELK_AGENT_PATH_PREFIX=tools/stand-in-agents npm start
import { claude } from "./claude.mjs";
import { codex } from "./codex.mjs";

const [agent, ...args] = process.argv.slice(2);
const isKnown = await (agent === "codex" ? codex : claude)(args);
if (!isKnown) {
  process.stderr.write(`The stand-in knows no call ${args.join(" ")}\n`);
  process.exitCode = 2;
}
