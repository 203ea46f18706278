import type { IconName } from '../../icons';
import type { GlobalLayer } from '../layers';

export interface CustomDialogProps {
  /** Extra class of the whole dialog, by which a page can style or find it. */
  confirmType?: string;
  title?: string;
  /** Icon before the title. */
  type?: IconName | (string & {});
  /** Close mark in the title row; a question has none. */
  showCloseBtn?: boolean;
  width?: number;
  /** Text of a question. */
  message?: string;
  /** Address of the picture that a question is about. */
  picture?: string;
  /** A question: message, buttons and an answer. */
  isConfirm?: boolean;
  /** Title and message at the left, buttons at the right, instead of all centred. */
  buttonRightDown?: boolean;
  /** An empty text leaves the button out. */
  confirmText?: string;
  /** Says more about the confirm button, while the pointer is on it. */
  confirmTip?: string;
  cancelText?: string;
  moreText?: string;
  /** Off: what the dialog holds stays for its next opening. */
  isDestroy?: boolean;
  /** A press beside the box closes it. */
  isShadowClose?: boolean;
  isShadowTransport?: boolean;
  /** Seconds until the dialog confirms by itself; below 1 never. */
  countdown?: number;
  zIndex?: GlobalLayer;
  isLoading?: boolean;
}

/** Confirmed, cancelled, or the third button. */
export type DialogAnswer = boolean | 'moreButtonClick';
