import type { AgentSetupState } from "@contracts/agent";

/** An address at the end of what has been printed so far may have been cut. */
const REST_OF_ADDRESS_MS = 250;

/** What the person needs to sign in. */
type SignInNeeds = Pick<AgentSetupState, "url" | "needsCode">;

/** The page on which the person signs in, as the agent prints it; `isWhole` when no more of it is to come. */
function signInUrl(output: string, isWhole: boolean): string | undefined {
  // Terminals' colours begin with a control character.
  for (const { 0: address, index } of output.matchAll(/https:\/\/[^\s"'<>\p{Cc}]+/gu)) {
    const isCut = !isWhole && index + address.length === output.length;
    if (!isCut && /oauth|authorize|login|auth/i.test(address)) return address;
  }
  return undefined;
}

const asksForCode = (output: string) => /paste (the )?code/i.test(output);

/** Looks for them in what an agent prints: `hear` is called after each piece, `tell` with each thing found. */
export function watchSignIn(printed: () => string, tell: (needs: SignInNeeds) => void) {
  let url: string | undefined;
  let isAsked = false;
  let late: NodeJS.Timeout | undefined;
  const look = (isWhole: boolean) => {
    const found = url ?? signInUrl(printed(), isWhole);
    const asks = isAsked || asksForCode(printed());
    if (found === url && asks === isAsked) return;
    url = found;
    isAsked = asks;
    tell({ ...(url && { url }), ...(isAsked && { needsCode: true }) });
  };
  return {
    hear() {
      clearTimeout(late);
      late = setTimeout(look, REST_OF_ADDRESS_MS, true);
      look(false);
    },
    end: () => clearTimeout(late),
  };
}
