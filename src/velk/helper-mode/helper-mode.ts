import { homedir } from "node:os";
import { basename, dirname, join, resolve } from "node:path";
import { pathToFileURL } from "node:url";

/** Starts this program as the one that assistants from outside talk to. */
export const MCP_FLAG = "--velk-mcp";

const LINK_FILE_NAME = /^ai-link([.-][a-z\d.-]*)?\.json$/i;
const LOCAL_ADDRESS = /^http:\/\/(127\.0\.0\.1|localhost)(:\d{1,5})?\/?$/;

export const mcpScriptPath = (appFolder: string): string => join(appFolder, "desktop", "mcp", "velk-mcp.js");

/** What a launch with these arguments, the executable first, is for: null stands for the application itself. */
export function helperJob(args: readonly string[], script: string): "mcp" | null {
  const isForHelper = (arg: string) =>
    arg === MCP_FLAG || (!arg.startsWith("-") && arg.endsWith(".js") && resolve(arg) === resolve(script));
  return args.slice(1).some(isForHelper) ? "mcp" : null;
}

/** Without what would make the helper another program, or have it show the person's work to another one. */
export function helperEnv(env: NodeJS.ProcessEnv, home: string = homedir()): NodeJS.ProcessEnv {
  const { NODE_OPTIONS: _, ...clean } = env;
  const file = clean.VELK_LINK_FILE && resolve(clean.VELK_LINK_FILE);
  const isOurs = file && dirname(file) === join(home, ".velk") && LINK_FILE_NAME.test(basename(file));
  if (!isOurs) delete clean.VELK_LINK_FILE;
  if (!LOCAL_ADDRESS.test(clean.VELK_LINK_URL ?? "")) {
    delete clean.VELK_LINK_URL;
    delete clean.VELK_LINK_TOKEN;
  }
  return clean;
}

/** Makes this process the helper: it opens no window and takes nobody's place. */
export async function runMcpHelper(script: string): Promise<void> {
  const env = helperEnv(process.env);
  for (const name of Object.keys(process.env)) if (!(name in env)) delete process.env[name];
  try {
    await import(/* @vite-ignore */ pathToFileURL(script).href);
  } catch (error) {
    process.stderr.write(`Velk MCP command could not start: ${(error as Error).message}\n`);
    process.exit(1);
  }
}
