import { connect, type Socket } from 'node:net';
import type { Bounds } from '@common/geometry';
import { setupRequestFor } from './setup-request';
import { padded, request, words } from './packets';

const CONNECT_LIMIT_MS = 1000;

/** The few requests of the X11 protocol that place hints on windows of another program. */
export class XConnection {
  root = 0;
  /** First resource id of this client. */
  private firstId = 0;
  private windowMade: ((window: number) => void) | undefined;
  private received = Buffer.alloc(0);
  private sequence = 0;
  private readonly waiting = new Map<number, (reply: Buffer) => void>();
  private readonly atoms = new Map<string, Promise<number>>();

  private constructor(private readonly socket: Socket) {}

  /** Undefined without an X server on this machine. */
  static async open(name = process.env.DISPLAY ?? ''): Promise<XConnection | undefined> {
    const display = /^(?:unix)?:(\d+)(?:\.\d+)?$/.exec(name)?.[1];
    if (!display) return undefined;
    const setupRequest = await setupRequestFor(display);
    const socket = connect(`/tmp/.X11-unix/X${display}`);
    const connection = new XConnection(socket);
    return new Promise((done) => {
      const timer = setTimeout(() => socket.destroy(), CONNECT_LIMIT_MS);
      socket.on('connect', () => socket.write(setupRequest));
      socket.on('data', (piece) => {
        connection.received = Buffer.concat([connection.received, piece]);
        if (connection.root) connection.readReplies();
        else if (connection.readGreeting()) {
          clearTimeout(timer);
          done(connection);
        }
      });
      socket.on('error', () => {});
      socket.on('close', () => {
        clearTimeout(timer);
        for (const settle of connection.waiting.values()) settle(Buffer.alloc(32));
        done(undefined);
      });
    });
  }

  private readGreeting(): boolean {
    const bytes = this.received;
    if (bytes.length < 8) return false;
    const length = 8 + bytes.readUInt16LE(6) * 4;
    if (bytes.length < length) return false;
    if (bytes[0] !== 1) {
      this.socket.destroy();
      return false;
    }
    const vendorLength = bytes.readUInt16LE(24);
    const formats = bytes.readUInt8(29);
    this.root = bytes.readUInt32LE(40 + padded(vendorLength) + formats * 8);
    this.firstId = bytes.readUInt32LE(12);
    this.received = bytes.subarray(length);
    return true;
  }

  private readReplies(): void {
    while (this.received.length >= 32) {
      const isReply = this.received[0] === 1;
      const length = 32 + (isReply ? this.received.readUInt32LE(4) * 4 : 0);
      if (this.received.length < length) return;
      const message = this.received.subarray(0, length);
      this.received = this.received.subarray(length);
      // An error (0) answers its request too: with nothing.
      if (message[0]! > 1) {
        this.readEvent(message);
        continue;
      }
      const sequence = message.readUInt16LE(2);
      this.waiting.get(sequence)?.(isReply ? message : Buffer.alloc(32));
      this.waiting.delete(sequence);
    }
  }

  private readEvent(event: Buffer): void {
    const isWindowMade = event[0] === 16;
    const isMenuOrTip = event[22] === 1;
    if (isWindowMade && !isMenuOrTip) this.windowMade?.(event.readUInt32LE(8));
  }

  /** Subscribes to the creation of top-level windows of all programs; it precedes their mapping. */
  watchNewWindows(listener: ((window: number) => void) | undefined): void {
    this.windowMade = listener;
    const [eventMask, substructureNotify] = [0x800, 0x80000];
    this.send(request(2, 0, words(this.root, eventMask, listener ? substructureNotify : 0)));
  }

  private send(bytes: Buffer): void {
    this.sequence = (this.sequence + 1) & 0xffff;
    this.socket.write(bytes);
  }

  private ask(bytes: Buffer): Promise<Buffer> {
    this.send(bytes);
    if (this.socket.destroyed) return Promise.resolve(Buffer.alloc(32));
    const { sequence } = this;
    return new Promise((done) => this.waiting.set(sequence, done));
  }

  atom(name: string): Promise<number> {
    let atom = this.atoms.get(name);
    if (!atom) {
      const head = Buffer.alloc(4);
      head.writeUInt16LE(name.length);
      atom = this.ask(request(16, 0, Buffer.concat([head, Buffer.from(name)]))).then((reply) =>
        reply.readUInt32LE(8),
      );
      this.atoms.set(name, atom);
    }
    return atom;
  }

  /** The value's bytes; empty when the window has no such property. */
  async getProperty(window: number, name: string): Promise<Buffer> {
    const property = await this.atom(name);
    const reply = await this.ask(request(20, 0, words(window, property, 0, 0, 0xffff)));
    const format = reply.readUInt8(1);
    return reply.subarray(32, 32 + (reply.readUInt32LE(16) * format) / 8);
  }

  async setProperty(window: number, name: string, type: number, ...values: number[]): Promise<void> {
    const property = await this.atom(name);
    const bitsOfEach = 32;
    this.send(request(18, 0, words(window, property, type, bitsOfEach, values.length, ...values)));
  }

  async deleteProperty(window: number, name: string): Promise<void> {
    const property = await this.atom(name);
    this.send(request(19, 0, words(window, property)));
  }

  /** An unmapped window; its children are not visible either. */
  makeHiddenWindow(): number {
    const [size, inputAndOutput] = [0x00010001, 0x00010000];
    this.send(request(1, 0, words(this.firstId, this.root, 0, size, inputAndOutput, 0, 0)));
    return this.firstId;
  }

  /** 0 once the window is gone. */
  async parentOf(window: number): Promise<number> {
    const reply = await this.ask(request(15, 0, words(window)));
    return reply.readUInt32LE(12);
  }

  /** Reparents a window at its current position; both parents must have the same origin. */
  async moveInto(parent: number, window: number): Promise<void> {
    const place = (await this.ask(request(14, 0, words(window)))).readUInt32LE(12);
    this.send(request(7, 0, words(window, parent, place)));
  }

  /** Rows of pixels as the display holds them; empty where it has none. */
  async getPixels({ x, y, width, height }: Bounds): Promise<Buffer> {
    const [wholePixels, allPlanes] = [2, 0xffffffff];
    const place = Buffer.alloc(8);
    [x, y, width, height].forEach((value, index) => place.writeUInt16LE(value, index * 2));
    const body = Buffer.concat([words(this.root), place, words(allPlanes)]);
    return (await this.ask(request(73, wholePixels, body))).subarray(32);
  }

  setBackground(window: number, pixel: number): void {
    const backgroundPixel = 2;
    this.send(request(2, 0, words(window, backgroundPixel, pixel)));
  }

  /** Until the window is painted, the screen shows what was there before. */
  keepBackground(window: number): void {
    const [backgroundPixmap, none] = [1, 0];
    this.send(request(2, 0, words(window, backgroundPixmap, none)));
  }

  map(window: number): void {
    this.send(request(8, 0, words(window)));
  }

  raise(window: number): void {
    const [stackMode, above] = [0x40, 0];
    this.send(request(12, 0, words(window, stackMode, above)));
  }

  /**
   * Unmaps a window and sends the synthetic event too: without it the window manager keeps an iconified
   * window and restores it with its parent.
   */
  unmap(window: number): void {
    this.send(request(10, 0, words(window)));
    const unmapNotify = 18;
    this.tellRoot(words(unmapNotify, this.root, window, 0, 0, 0, 0, 0));
  }

  /** Asks the window manager for something that concerns a window. */
  async tellManager(window: number, message: string, ...data: number[]): Promise<void> {
    const type = await this.atom(message);
    const event = Buffer.alloc(32);
    event.writeUInt8(33, 0);
    event.writeUInt8(32, 1);
    words(window, type, ...data).copy(event, 4);
    this.tellRoot(event);
  }

  private tellRoot(event: Buffer): void {
    const substructureRedirectAndNotify = 0x180000;
    this.send(request(25, 0, Buffer.concat([words(this.root, substructureRedirectAndNotify), event])));
  }

  close(): void {
    this.socket.destroy();
  }
}
