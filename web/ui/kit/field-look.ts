/** The ground every field stands on. Its focus line is its own edge. */
export const fieldGround =
  "rounded-md bg-input transition-colors duration-leave hover:bg-input-hover hover:duration-0";
export const fieldLine =
  "focus-visible:-outline-offset-1 aria-invalid:outline aria-invalid:-outline-offset-1 aria-invalid:outline-destructive-text";
