/** A whiteboard that doesn't come back by itself within this time has failed. */
export const BOARD_RETRY_MS = 5000;
/** Applicants and linked students are asked for anew. */
export const CONNECTIONS_POLL_MS = 10_000;
export const MUTED_POLL_MS = 5000;
/** A search begins when the keys have been quiet for this long. */
export const SEARCH_PAUSE_MS = 500;
/** How long a new applicant stands above the chat, and stays once the pointer has left. */
export const APPLICANT_SHOWN_MS = 8000;
export const APPLICANT_LEAVES_MS = 1500;
export const SIGNED_COUNT_POLL_MS = 900;
export const SIGN_IN_END_SHOWN_MS = 10_000;
/** How long the answer of a teacher stands in the list, and every timer that names no time of its own. */
export const ANSWER_SHOWN_S = 4;
