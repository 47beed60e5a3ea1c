/** A typed address as it is kept, with its scheme; null when it can't be that of a public web page. */
export function normalizeWebsiteUrl(text: string): string | null {
  const typed = text.trim();
  if (!typed) return null;
  const whole = /^[a-z][a-z\d+.-]*:\/\//i.test(typed) ? typed : `https://${typed}`;
  if (!URL.canParse(whole)) return null;
  const url = new URL(whole);
  // "me@example.com" is a mail address, not a page with somebody's name and password.
  const isPublic = /^https?:$/.test(url.protocol) && url.hostname.includes(".") && !url.username;
  if (!isPublic || url.password) return null;
  return url.pathname === "/" && !url.search && !url.hash ? url.href.replace(/\/$/, "") : url.href;
}
