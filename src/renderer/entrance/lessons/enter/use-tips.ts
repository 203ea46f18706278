import { toast, type Toast } from '@foundation/ui';

/** Notices of one view; a new one takes the place of the last. */
export function useTips() {
  let last: Toast | undefined;
  return function showTips(text: string, kind: 'info' | 'success' | 'error' = 'info'): void {
    last?.close();
    last = toast[kind](text);
  };
}
