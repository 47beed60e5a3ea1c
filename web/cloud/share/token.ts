/** What stands after "/view/" in the link to a shared project. */
export const isShareToken = (text: unknown): text is string =>
  typeof text === "string" && /^[\w-]{43}$/.test(text);
