import { authArea } from "./auth";
import { secretsArea } from "./db/secrets";
import { outboxArea } from "./outbox";
import type { Area } from "./server";

/** All that the service offers. A new subject is a folder and a line here. */
export const areas: readonly Area[] = [secretsArea, outboxArea, authArea];
