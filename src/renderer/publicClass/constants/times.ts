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
export const DISPLAYED_GOODS_POLL_MS = 5000;
export const SIGN_IN_END_SHOWN_MS = 10_000;
/** How long the answer of a teacher stands in the list, and every timer that names no time of its own. */
export const ANSWER_SHOWN_S = 4;
/** The host may look for the guest who has gone. */
export const GUEST_GONE_S = 30;
/** An accepted guest whose picture hasn't come by then has failed. */
export const JOINED_WITHIN_S = 15;
/** After its entry a client waits this long, then has everybody load the list of members once more. */
export const SETTLED_MS = 3000;
/** Viewers come and go by the dozen: the list of teachers is loaded once for all of them. */
export const CROWD_PAUSE_MS = 5000;
