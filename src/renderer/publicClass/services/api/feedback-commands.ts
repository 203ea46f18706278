/*
 * Posts one report to the `entrance` server; the caller supplies the user's id, nothing is added
 * from the store.
 */
import { HttpClient } from '@foundation/http';

const FeedbackHttp = new HttpClient('entrance');

/** Teachers' reports of faults and wishes. */
export const feedbackCommands = {
  errorReport: (content: string, user_id: string, origin_type: number) =>
    FeedbackHttp.post<{ id?: string }>('log/qv.big_class.user.feedback_add', {
      content,
      user_id,
      origin_type,
    }),
};
