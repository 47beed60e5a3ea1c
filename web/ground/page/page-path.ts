/** The page's path as reports and counts may tell it: that of a shared project holds the secret of its link. */
export const tellablePath = (path = location.pathname): string => path.replace(/[\w-]{43}/g, "…");
