/** A whiteboard that doesn't come back by itself within this time has failed. */
export const BOARD_RETRY_MS = 5000;
/** Applicants and linked students are asked for anew. */
export const CONNECTIONS_POLL_MS = 10_000;
export const SIGNED_COUNT_POLL_MS = 900;
/** How long the answer of a teacher stands in the list, and every timer that names no time of its own. */
export const ANSWER_SHOWN_S = 4;
