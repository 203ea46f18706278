/** Event names and their values, as callers subscribe to them. */
export interface BoardEvents {
  /**
   * Each value is a tuple of the listener's arguments, so `[]` means that it is called with none.
   */
  TEB_INIT: [];
  TEB_HISTROYDATA_SYNCCOMPLETED: [];
  TEB_REFRESH: [];
  TEB_ERROR: [code: number, message: string];
  TEB_WARNING: [code: number, message: string];
  TEB_SYNCDATA: [record: unknown];
  TEB_GOTOBOARD: [boardId: string, fid: string];
  TEB_GOTOSTEP: [current: number, total: number];
  TEB_SWITCHFILE: [fid: string];
  TEB_ADDFILE: [fid: string];
  TEB_DELETEFILE: [fid: string];
  TEB_ADDTRANSCODEFILE: [fid: string];
  TEB_ADDIMAGESFILE: [fid: string];
  TEB_ADDH5PPTFILE: [fid: string];
  TEB_ADDBOARD: [boardIds: string[], fid: string];
  TEB_DELETEBOARD: [boardIds: string[], fid: string];
  TEB_ADDELEMENT: [element: ElementRecord];
  TEB_FILEUPLOADPROGRESS: [{ percent: number }];
  /** A data address; empty when the board could not be painted. */
  TEB_SNAPSHOT: [{ image: string }];
  TEB_VIDEO_STATUS_CHANGED: [{ status: number; fileId: string }];
  TEB_AUDIO_STATUS_CHANGED: [{ id: string; status: number; progress: number; duration: number }];
  TEB_H5PPT_STATUS_CHANGED: [status: number, file: { fid: string }];
  TEB_IMAGE_STATUS_CHANGED: [status: number, file: { fid: string }];
  TEB_TRANSCODEPROGRESS: [TranscodeProgress];
}

export interface ElementRecord {
  elementId: string;
  url: string;
  type: string;
  boardId: string;
}

export interface TranscodeProgress {
  code: number;
  message: string;
  status: 'UPLOADING' | 'CREATED' | 'QUEUED' | 'PROCESSING' | 'FINISHED' | 'ERROR';
  progress: number;
  userData: unknown;
  resultUrl: string;
  title: string;
  pages: number;
  resolution: string;
}

export type BoardEventName = keyof BoardEvents;
/**
 * Listeners of differently typed events share one map, so `on` and `off` check the types and cast
 * to this.
 */
type Listener = (...values: any[]) => void;

/**
 * Asynchronous events, in order: callers lock buttons and store ids right after the call that causes an
 * event, and must have done so before. Two events must be synchronous and use `emitNow`.
 */
export class BoardEventQueue {
  private readonly listeners = new Map<BoardEventName, Set<Listener>>();
  private waiting: { name: BoardEventName; values: unknown[] }[] = [];
  /**
   * Set while a flush is due, undefined otherwise.
   */
  private timer?: ReturnType<typeof setTimeout>;
  private closed = false;

  on<Name extends BoardEventName>(name: Name, listener: (...values: BoardEvents[Name]) => void): void {
    // A set, so a listener added twice for one event runs once, and a single `off` removes it.
    const known = this.listeners.get(name) ?? new Set();
    this.listeners.set(name, known.add(listener as Listener));
  }

  off<Name extends BoardEventName>(name: Name, listener: (...values: BoardEvents[Name]) => void): void {
    this.listeners.get(name)?.delete(listener as Listener);
  }

  emit<Name extends BoardEventName>(name: Name, ...values: BoardEvents[Name]): void {
    this.waiting.push({ name, values });
    // The first event starts the timer and later ones join its batch, which keeps them in order.
    this.timer ??= setTimeout(() => this.flush());
  }

  emitNow<Name extends BoardEventName>(name: Name, ...values: BoardEvents[Name]): void {
    // Overtakes events that still wait: after `emit` of one and `emitNow` of another, listeners
    // hear the second first.
    this.deliver(name, values);
  }

  close(): void {
    // Clearing the queue isn't enough: the flag also stops `emitNow`, and the rest of a batch when
    // a listener closes the queue during a flush.
    this.closed = true;
    clearTimeout(this.timer);
    this.waiting = [];
  }

  private flush(): void {
    // Timer and queue are reset before delivery, so an event that a listener emits starts a new
    // timer and comes in a later batch, not in the one being walked through.
    this.timer = undefined;
    const events = this.waiting;
    this.waiting = [];
    for (const { name, values } of events) this.deliver(name, values);
  }

  private deliver(name: BoardEventName, values: unknown[]): void {
    if (this.closed) return;
    // Runs over a copy: listeners that are added or removed meanwhile change only later
    // deliveries, so one removed during this delivery is still called.
    for (const listener of [...(this.listeners.get(name) ?? [])]) {
      try {
        listener(...values);
      } catch (error) {
        // The other listeners still run.
        reportError(error);
      }
    }
  }
}
