/*
 * Fetches from public web addresses only. `fetchOutside` follows redirects itself, so that each
 * hop goes through the checks of `ask`: a host written as a number is tested before the request, a
 * name while it is looked up. Failures become refusals with status 422; on success the body is
 * still unread, and the caller has to read or destroy it.
 */
import { type LookupAddress, type LookupOptions, lookup } from "node:dns";
import { get, type IncomingMessage } from "node:http";
import { get as getSecure } from "node:https";
import { isIP } from "node:net";
import { refuse } from "../../server";
import { isPublicAddress } from "./addresses";

const MOST_HOPS = 5;
const HEADERS = {
  "User-Agent": "Mozilla/5.0 (compatible; Velk)",
  Accept: "image/*,video/*,text/html;q=0.8",
  "Accept-Encoding": "identity",
};

class InnerAddressError extends Error {}

type Found = (error: Error | null, address: string | LookupAddress[], family?: number) => void;

/** The connection goes to the very addresses that are checked here: asked once more, the name could lead elsewhere. */
function lookUpPublic(name: string, options: LookupOptions, found: Found): void {
  // Asks for all addresses even if the caller wants one, since a single inner one among them fails
  // the whole name.
  lookup(name, { ...options, all: true }, (error, addresses) => {
    if (error) return found(error, []);
    const first = addresses[0];
    // One that also leads inside is up to something.
    if (!first || !addresses.every(({ address }) => isPublicAddress(address))) {
      return found(new InnerAddressError(name), []);
    }
    // Node expects a list or a single address, depending on what it asked for.
    if (options.all) found(null, addresses);
    else found(null, first.address, first.family);
  });
}

const ask = (url: URL, signal: AbortSignal) =>
  new Promise<IncomingMessage>((resolve, reject) => {
    // A URL keeps the brackets of IPv6 hosts, and `isIP` knows `::1` but not `[::1]`.
    const host = url.hostname.replace(/^\[|\]$/g, "");
    // Numbers are not looked up.
    if (isIP(host) && !isPublicAddress(host)) return reject(new InnerAddressError(host));
    const send = url.protocol === "https:" ? getSecure : get;
    // Without an agent each request opens its own connection, so a name is looked up and checked
    // anew.
    const options = { lookup: lookUpPublic as never, headers: HEADERS, agent: false as const, signal };
    send(url, options, resolve).on("error", reject);
  });

/** Fetches what stands at an address of the open web; the last one is told, too. */
export async function fetchOutside(
  address: string,
  signal: AbortSignal,
): Promise<{ url: URL; answer: IncomingMessage }> {
  const cannot = () => refuse(422, "unreachable_link", { message: "This link can't be reached." });
  let url = new URL(address);
  // Five redirects make six requests at most; a sixth redirect ends in the refusal below.
  for (let hop = 0; hop <= MOST_HOPS; hop++) {
    if (!/^https?:$/.test(url.protocol)) return cannot();
    const answer = await ask(url, signal).catch((error) => {
      // Stands first because an abort also arrives as an error, and would otherwise pass for an
      // unreachable link.
      if (signal.aborted) return refuse(422, "slow_link", { message: "This link took too long to answer." });
      if (error instanceof InnerAddressError)
        return refuse(422, "inner_link", { message: "Only links of the open web can be saved." });
      return cannot();
    });
    const { statusCode = 0, headers } = answer;
    if (statusCode >= 200 && statusCode < 300) return { url, answer };
    // The body of a redirect or an error isn't read, so its connection is closed here.
    answer.destroy();
    if (statusCode < 300 || statusCode > 399 || !headers.location) {
      const message = `The page behind this link answered with ${statusCode}.`;
      return refuse(422, "refused_link", { message });
    }
    if (!URL.canParse(headers.location, url)) return cannot();
    // A relative location counts from the current address, and the new protocol is checked at the
    // next turn.
    url = new URL(headers.location, url);
  }
  return refuse(422, "endless_link", { message: "This link leads on without end." });
}
