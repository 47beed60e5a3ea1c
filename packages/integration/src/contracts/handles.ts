/** Public names that nobody can take, since they are or may become addresses. */
export const RESERVED_HANDLES: ReadonlySet<string> = new Set(
  (
    "admin api auth boards explore help home login media moderation profile settings stock support upload " +
    "velk orvel studio"
  ).split(" "),
);
