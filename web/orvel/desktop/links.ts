/** The address when a link leads to another site that people may be sent to. */
function outsideAddress(link: HTMLAnchorElement): string | null {
  const href = link.getAttribute("href")!;
  if (!URL.canParse(href, location.origin)) return null;
  const { protocol, origin, username, password, href: address } = new URL(href, location.origin);
  const isOutside = protocol === "https:" && origin !== location.origin && !username && !password;
  return isOutside ? address : null;
}

/**
 * Sends this page to the other sites that its links lead to. The desktop application opens those outside, and the page
 * stays.
 */
export function routeExternalLinks(leaveFor: (address: string) => void): () => void {
  const listening = new AbortController();
  const follow = (event: MouseEvent) => {
    if (event.defaultPrevented || event.button > 1 || !(event.target instanceof Element)) return;
    const link = event.target.closest<HTMLAnchorElement>("a[href]");
    const address = link && !link.hasAttribute("download") && outsideAddress(link);
    if (!address) return;
    event.preventDefault();
    leaveFor(address);
  };
  for (const type of ["click", "auxclick"] as const) {
    document.addEventListener(type, follow, { capture: true, signal: listening.signal });
  }
  return () => listening.abort();
}
