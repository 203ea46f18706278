import type { AvEngine } from './contract';

const LONGEST = 500;
/** Left out: getters, and commands, which come with every mouse move and are recorded by the hub. */
const UNINTERESTING = /^(get|on$|off$|sendCustomCmdMsg$)/;
const SECRETS = ['userSig', 'privateMapKey'];

function describe(value: unknown): string {
  if (value instanceof Element) return `<${value.tagName.toLowerCase()}#${value.id}>`;
  if (typeof value === 'function') return 'function';
  const text = JSON.stringify(value, (key, field) => (SECRETS.includes(key) && field ? '***' : field));
  return String(text).slice(0, 300);
}

/** Records the calls of one engine, for problem reports and tests. */
export class Journal {
  private lines: string[] = [];
  private reader: ((lines: string[]) => void) | undefined;

  constructor(private readonly log: (line: string) => void) {}

  /** Passes on all lines so far, and each new one. */
  read(reader: (lines: string[]) => void): void {
    this.reader = reader;
    reader(this.lines.splice(0));
  }

  /** Ends the reader; later lines are kept for the next one. */
  keep(): void {
    this.reader = undefined;
  }

  note(name: string, values: unknown[]): void {
    const line = `${name}(${values.map(describe).join(', ')})`;
    this.log(line);
    if (this.reader) return this.reader([line]);
    this.lines.push(line);
    if (this.lines.length > LONGEST) this.lines.shift();
  }

  follow(engine: AvEngine): AvEngine {
    return new Proxy(engine, {
      get: (target, name) => {
        const member: unknown = Reflect.get(target, name);
        if (typeof member !== 'function' || typeof name === 'symbol') return member;
        return (...values: unknown[]) => {
          if (!UNINTERESTING.test(name)) this.note(name, values);
          return member.apply(target, values);
        };
      },
    });
  }
}
