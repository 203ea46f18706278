import { markRaw, shallowReactive, type VNode } from 'vue';

const TYPES = ['success', 'warning', 'info', 'error'] as const;
export type ToastType = (typeof TYPES)[number];

export interface ToastOptions {
  /** Anything but the four types counts as "info". */
  type?: ToastType | (string & {});
  message?: string | VNode;
  /** 0 to 100: a ring instead of the icon. The toast stays until it is full. */
  progress?: number | null;
  /** Milliseconds; 0 stays. */
  duration?: number;
  /** Text of an option button. The toast stays until an answer, unless it has a `duration`. */
  button?: string;
  stay?: boolean;
  /** The time begins when the user is at this window: what has happened to him mustn't pass behind another one. */
  untilSeen?: boolean;
  /** Element that the toast appears in, instead of the window. */
  parent?: HTMLElement | null;
  /** Extra style class. */
  toastBizType?: string;
  /** Shows the toast in this window even when the page passes toasts on to another. */
  dontUseToastIpcSender?: boolean;
  onOptionClick?: () => void;
  onClose?: (toast: Toast) => void;
}

const DEFAULT_DURATION_MS = 3000;

/** All toasts on the screen, oldest first. */
export const openToasts: Toast[] = shallowReactive([]);
let lastNumber = 0;

/** A notice on the screen. `message`, `progress` and `visible` may be changed while it shows. */
export class Toast {
  readonly id = `message_${++lastNumber}`;
  readonly type: ToastType;
  private readonly state: { message: string | VNode; progress: number | null };
  private timer: ReturnType<typeof setTimeout> | undefined;
  private absence: AbortController | undefined;
  /** A toast's time stands still under the pointer, and while another one has its place. */
  private isTimed = false;

  /** `makePlace` gives the parent element a stack of toasts, unless it has one. */
  constructor(
    readonly options: Readonly<ToastOptions>,
    private readonly makePlace: (parent: HTMLElement) => void,
  ) {
    this.type = TYPES.find((type) => type === options.type) ?? 'info';
    this.state = shallowReactive({ message: options.message ?? '', progress: options.progress ?? null });
    markRaw(this);
  }

  get message(): string | VNode {
    return this.state.message;
  }
  set message(message: string | VNode) {
    this.state.message = message;
  }

  get progress(): number | null {
    return this.state.progress;
  }
  set progress(progress: number | null) {
    this.state.progress = progress;
    if (this.isTimed) this.startTimer();
  }

  get visible(): boolean {
    return openToasts.includes(this);
  }
  set visible(visible: boolean) {
    if (visible === this.visible) return;
    if (visible) {
      openToasts.find((toast) => toast.saysSameAs(this))?.close();
      this.makePlace(this.options.parent ?? document.body);
      openToasts.push(this);
      this.startTimer();
      return;
    }
    this.stopTimer();
    openToasts.splice(openToasts.indexOf(this), 1);
    this.options.onClose?.(this);
  }

  close(): void {
    this.visible = false;
  }

  choose(): void {
    this.options.onOptionClick?.();
    this.close();
  }

  /** Hovering stops the timer; leaving restarts it. */
  stopTimer(): void {
    this.isTimed = false;
    this.absence?.abort();
    clearTimeout(this.timer);
  }

  /** Not before an answer, or before its progress is full. */
  get goesByItself(): boolean {
    const { duration = DEFAULT_DURATION_MS, button, stay } = this.options;
    const asks = button && this.options.duration === undefined;
    return duration > 0 && (this.progress === 100 || !(asks || stay || this.progress !== null));
  }

  /** The same answer to a repeated press takes the place of the first one, instead of standing beside it. */
  private saysSameAs({ type, message, options }: Toast): boolean {
    const isPlain = this.goesByItself && !this.options.button && typeof this.message === 'string';
    const isSamePlace = this.options.parent === options.parent;
    return isPlain && isSamePlace && this.type === type && this.message === message;
  }

  startTimer(): void {
    this.stopTimer();
    this.isTimed = true;
    if (!this.goesByItself) return;
    const { duration = DEFAULT_DURATION_MS, untilSeen } = this.options;
    const begin = () => {
      this.absence?.abort();
      this.timer = setTimeout(() => this.close(), duration);
    };
    if (!untilSeen || document.hasFocus()) {
      begin();
      return;
    }
    this.absence = new AbortController();
    for (const sign of ['focus', 'pointermove']) {
      window.addEventListener(sign, begin, { signal: this.absence.signal });
    }
  }
}
