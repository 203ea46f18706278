/*
 * Makes the callable `toast` and its shortcuts out of one function: it merges the options, creates
 * a toast and sets `visible`, which opens it in this window unless the relay has taken it. Closing
 * goes through the shared list of open toasts.
 */
import { openToasts, Toast, type ToastOptions, type ToastType } from './notice';
import { showToasts } from './stack';

/** Receives each toast first; returns true when it shows it elsewhere. */
export type ToastRelay = (options: ToastOptions) => boolean;

let relay: ToastRelay | undefined;

type Shortcut = (message: string | ToastOptions, options?: ToastOptions) => Toast;

function show(given: string | ToastOptions, more?: ToastOptions): Toast {
  const options = { ...(typeof given === 'string' ? { message: given } : given), ...more };
  const created = new Toast(options, showToasts);
  // A relayed toast is returned closed: setting false on it changes nothing, so `onClose` doesn't
  // run.
  created.visible = options.dontUseToastIpcSender || !relay?.(options);
  return created;
}

const shortcut =
  (type: ToastType): Shortcut =>
  (given, options) =>
    show(given, { ...options, type });

/** Short notices: `toast.success(t('…'))`, or `toast({ … })` for the rest. */
export const toast = Object.assign((options: string | ToastOptions) => show(options), {
  success: shortcut('success'),
  warning: shortcut('warning'),
  info: shortcut('info'),
  error: shortcut('error'),
  close: (id: string) => openToasts.find((toast) => toast.id === id)?.close(),
  /** Newest first. */
  closeAll: () => [...openToasts].reverse().forEach((toast) => toast.close()),
});

export function setToastRelay(next: ToastRelay | undefined): void {
  relay = next;
}
