import { toast, userFacingErrorMessage } from "@ui/kit";

/** Says what didn't work, and why. */
export const report = (title: string) => (error: unknown) =>
  void toast.error(title, { description: userFacingErrorMessage(error) });
