import { toast, type Toast } from '@foundation/ui';

let last: Toast | undefined;

/** Closes the last notice, for the user is trying again. */
export const closeTips = (): void => last?.close();

/** Why a room does not open; a new notice takes the place of the last. */
export function showTips(text: string, kind: 'info' | 'success' | 'error' = 'info'): void {
  closeTips();
  last = toast[kind](text);
}
