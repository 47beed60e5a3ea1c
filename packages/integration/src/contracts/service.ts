/** What a page's own origin answers through the service program; every other path is a page or one of its files. */
export const SERVICE_PATH =
  /^\/(v1|backend|api|analytics|template-service|template-media|stock-service|releases|orvel\/api)\/|^\/__sign$/;

export const isServicePath = (path: string): boolean => SERVICE_PATH.test(path);
