/*
 * Posts one log entry per call through `postForLesson` and hands its result back, so the caller
 * decides whether a failure matters.
 */
import { maskedText } from '@common/masking';
import { ownId, postForLesson } from './lesson-commands';

/** Sends device tests, actions and errors to the server's log. */
export class ActionLogService {
  checkResult(result: object = {}) {
    return postForLesson('log/qv.big_class.check_result.report', {
      user_id: ownId(),
      system_msg: JSON.stringify(result),
    });
  }

  /**
   * An empty `userId` falls back to the own id too; the record goes out as a list of one.
   */
  recordAction(operatorType = 1, record: object = {}, options: { userId?: string } = {}) {
    return postForLesson('log/qv.big_class.main_action.record', {
      user_id: options.userId || ownId(),
      operator_type: operatorType,
      operator_record: [record],
    });
  }

  recordError(error: unknown = {}) {
    return postForLesson('log/qv.big_class.error.report', {
      user_id: ownId(),
      error_msg: maskedText(error),
    });
  }
}
