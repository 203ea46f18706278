/** Logs are kept so long; a problem report without them is given up then. */
export const LOGS_KEPT_DAYS = 30;
