/**
 * Keeps the last 80 errors and warnings for a problem report, each cut to 2000 characters. Once
 * installed, it wraps console.error and console.warn, which still print, and hears uncaught errors
 * and unhandled rejections.
 */
const MAX_LINES = 80;
const MAX_LINE = 2000;

const tail: string[] = [];
/** The last errors and warnings of the page, oldest first. */
export const consoleTail = (): readonly string[] => tail;

function textOf(value: unknown): string {
  if (typeof value === "string") return value;
  // JSON would make "{}" of an Error, as its message and stack aren't enumerable.
  if (value instanceof Error) return value.stack ?? `${value.name}: ${value.message}`;
  try {
    // undefined and functions give no JSON; cycles and BigInts throw.
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
}

function remember(line: string) {
  tail.push(line.slice(0, MAX_LINE));
  if (tail.length > MAX_LINES) tail.shift();
}

let isInstalled = false;

export function installConsoleCapture(): void {
  if (isInstalled) return;
  isInstalled = true;
  for (const level of ["error", "warn"] as const) {
    const log = console[level];
    console[level] = (...values: unknown[]) => {
      remember(`[${level}] ${values.map(textOf).join(" ")}`);
      log.apply(console, values);
    };
  }
  addEventListener("unhandledrejection", ({ reason }) => remember(`[unhandledrejection] ${textOf(reason)}`));
  addEventListener("error", ({ error, message, filename, lineno, colno }) => {
    const place = filename ? ` (${filename}:${lineno}:${colno})` : "";
    remember(`[error] ${textOf(error ?? message)}${place}`);
  });
}
