import { notices } from "@ground/page";
import { currentUser } from "@service/session";
import { openSignIn } from "@ui/controls";

/** Says why nothing was made; where that needs an account, with the way to one. */
export function tellFailure(title: string, error: unknown): void {
  const why = notices.explain(error);
  if (currentUser()) notices.error(title, why);
  else notices.warning(title, why, { label: "Sign in", perform: openSignIn });
}
