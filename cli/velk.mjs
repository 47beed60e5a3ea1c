#!/usr/bin/env node
// Drives a Velk that runs for development: `start` opens one, everything else is asked of its open page.
import { existsSync } from "node:fs";
import { fileURLToPath } from "node:url";

const client = new URL("../dist/desktop/cli.js", import.meta.url);
if (process.argv[2] === "start") await import("../scripts/start-for-cli.mjs");
else if (existsSync(fileURLToPath(client))) await import(client.href);
else {
  console.error("No Velk runs for development. Start one with: node cli/velk.mjs start");
  process.exitCode = 1;
}
