const USUAL_ADVICE = "Try again. If it keeps happening, use Help › Report a problem.";
const NETWORK_FAILURE = /^(failed to fetch|load failed|networkerror\b)/i;
/** Marks of a text that was written for developers. */
const TECHNICAL = [
  /[_{}<>[\]=`\n\r]/,
  /[a-z][A-Z]/,
  /\b(undefined|null|nan|typeerror|syntaxerror|referenceerror|rangeerror|domexception|notallowederror|aborterror|networkerror|json|handle|hash|stack|status code|econn\w*|err_\w*|0x[\da-f]+|is not a function|properties of)\b/i,
];

/** People's own file names may look like code. */
const FILE_NAME = /[^\s/\\]+\.[A-Za-z0-9]{2,5}\b/g;

function isClean(message: string): boolean {
  const words = message.replace(FILE_NAME, "File");
  return words.length <= 160 && /^[A-Z0-9"'“‘]/.test(words) && !TECHNICAL.some((mark) => mark.test(words));
}

const OUT_OF_SPACE = /QuotaExceeded|exceed its storage quota|ENOSPC|EDQUOT|No space left on device/i;
const NO_SPACE = "This device is out of space. Free some space and try again.";

/** What browsers say of a file on the disk that isn't as it was when it was chosen. */
const GONE_FILE = /^(NotFoundError .*file or directory|NotReadableError .*requested file)/;
const NO_FILE = "The file was moved, renamed, changed or deleted.";

/** What a toast says of an error: its own words where a person can follow them, else the advice. */
export function userFacingErrorMessage(error: unknown, fallback = USUAL_ADVICE): string {
  const said = error instanceof Error ? error.message : (error as { message?: unknown } | null)?.message;
  const message = String((typeof error === "string" ? error : said) ?? "").trim();
  const named = `${(error as Error | null)?.name} ${message}`;
  if (OUT_OF_SPACE.test(named)) return NO_SPACE;
  if (GONE_FILE.test(named)) return NO_FILE;
  const isOffline = NETWORK_FAILURE.test(message) || navigator.onLine === false;
  if (message && !isOffline && isClean(message)) return message;
  if (message) console.warn("[toast] hid error detail:", error);
  return isOffline ? "Check your connection and try again." : fallback;
}
