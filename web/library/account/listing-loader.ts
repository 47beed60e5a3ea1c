import { StudioApiError } from "@service/studio";

export interface ListingLoaderOptions<Listing> {
  /** Who is signed in, or null. */
  identity(): string | null;
  /** May hand over what it has so far before it answers the whole. */
  fetch(identity: string, deliver: (part: Listing) => void): Promise<Listing>;
  onLoading(isLoading: boolean): void;
  /** "signed-out", the kind of what went wrong, or its text. */
  onError(error: string | null): void;
  onListing(listing: Listing, identity: string): void;
}

const describe = (error: unknown): string => {
  if (error instanceof StudioApiError && error.kind !== "failed") {
    return error.kind === "unauthenticated" ? "signed-out" : error.kind;
  }
  if (error instanceof DOMException && error.name === "TimeoutError") return "offline";
  return error instanceof Error ? error.message : String(error);
};

/** Loads a listing each time it is called. Only the last call counts, and only for whoever was signed in then. */
export function createListingLoader<Listing>(options: ListingLoaderOptions<Listing>): () => Promise<void> {
  let latest = 0;
  return async () => {
    const mine = ++latest;
    const isCurrent = () => mine === latest;
    options.onLoading(true);
    options.onError(null);
    try {
      const identity = options.identity();
      if (!identity) return options.onError("signed-out");
      const deliver = (listing: Listing) => {
        if (isCurrent() && options.identity() === identity) options.onListing(listing, identity);
      };
      deliver(await options.fetch(identity, deliver));
    } catch (error) {
      if (isCurrent()) options.onError(describe(error));
    } finally {
      if (isCurrent()) options.onLoading(false);
    }
  };
}
