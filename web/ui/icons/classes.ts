import { type ClassNameValue, extendTailwindMerge } from "tailwind-merge";

/** Joins class names; of two that set the same property the later one stays. */
export const cn: (...classes: ClassNameValue[]) => string = extendTailwindMerge({
  extend: {
    theme: {
      shadow: ["panel", "lift"],
      animate: ["appear", "leave", "turn"],
    },
    classGroups: { duration: [{ duration: ["leave", "slide", "open"] }] },
  },
});
