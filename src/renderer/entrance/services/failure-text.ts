import { FailureCodes, HttpFailure, messageOf } from '@foundation/http';
import { t } from '@foundation/language';

/** The server's own words when it refused; a broken connection has none that a user would understand. */
export function failureText(error: unknown): string {
  const hasAnswer = !(error instanceof HttpFailure && error.code === FailureCodes.NO_ANSWER);
  return hasAnswer ? messageOf(error) : t('networkAnomaly');
}
