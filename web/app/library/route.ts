import { formatLibraryRouteTarget, type LibraryRouteTarget, parseLibraryRouteTarget } from "@library/picker";
import { useSearchParams } from "@solidjs/router";

/** Whether the library is open over a project, and at what, stands in the address. */
export function useLibraryRouteTarget() {
  const [query, setQuery] = useSearchParams<{ library?: string | string[] }>();
  const write = (library: string | undefined) => setQuery({ library }, { replace: true });
  return {
    target: (): LibraryRouteTarget | null => parseLibraryRouteTarget(query.library),
    open: (target: LibraryRouteTarget = { kind: "all" }): void => write(formatLibraryRouteTarget(target)),
    close: (): void => write(undefined),
  };
}
