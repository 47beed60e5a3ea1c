/** The editor with a project in it. */
export const studioRoute = (projectId: string): string => `/studio?project=${projectId}`;
