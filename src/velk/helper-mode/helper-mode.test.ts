/*
 * Two tables drive the checks: which argument lists start the helper, and which environment
 * variables it keeps.
 */
import { expect, it } from "vitest";
import { helperEnv, helperJob } from "./helper-mode";

it.each([
  [["velk", "main.js", "--velk-mcp"], "mcp"],
  [["velk", "--velk-mcp", "--disable-gpu"], "mcp"],
  [["velk", "mcp/../mcp/velk-mcp.js"], "mcp"],
  [["--velk-mcp"], null],
  [["velk", "/elsewhere/mcp/velk-mcp.js"], null],
  [["velk", "velk://open"], null],
])("%j is a launch for %j", (args, job) => {
  // The script path is absolute while arguments may be relative, so `mcp/../mcp/velk-mcp.js`
  // matches once both are resolved. A flag in first place counts as the executable and gives null.
  expect(helperJob(args, `${process.cwd()}/mcp/velk-mcp.js`)).toBe(job);
});

it.each([
  ["VELK_LINK_FILE", "/home/ada/.velk/ai-link-staging.json", true],
  ["VELK_LINK_FILE", "/home/ada/.velk/sub/ai-link.json", false],
  ["VELK_LINK_FILE", "/home/ada/.velk/ai-links.json", false],
  ["VELK_LINK_FILE", "/home/ada/.velk/../ai-link.json", false],
  ["VELK_LINK_URL", "http://127.0.0.1:47318/", true],
  ["VELK_LINK_URL", "http://localhost.evil.example", false],
  ["VELK_LINK_URL", "https://127.0.0.1:47318", false],
  ["VELK_LINK_URL", "http://127.0.0.1:47318/path", false],
  ["NODE_OPTIONS", "--require=x", false],
  ["VELK_EXPECT_PROJECT", "a", true],
])("%s=%s reaches the helper: %s", (name, value, stays) => {
  const env = helperEnv({ [name]: value, VELK_LINK_TOKEN: "secret" }, "/home/ada");
  expect(env[name]).toBe(stays ? value : undefined);
  // The token depends on the link address, so it is dropped even in rows that keep another
  // variable.
  expect(env.VELK_LINK_TOKEN).toBe(name === "VELK_LINK_URL" && stays ? "secret" : undefined);
});
