import type { SystemFigures } from '@common/channels';

interface SystemInformation {
  cpuName: string;
  /** "2.40GHz" */
  cpuSpeed: string;
  /** Bytes. */
  totalMem: number;
  freeMem: number;
  release: string;
  /** Percent of the memory in use. */
  memRate: number;
}

/** Percent of the memory in use. */
const memRateOf = ({ freeMem, totalMem }: SystemFigures) =>
  Number((100 * (1 - freeMem / totalMem)).toFixed(2));

let remembered: SystemFigures | undefined;

/** Cached: these figures are constant while the client runs. */
function constantFigures(): SystemFigures {
  return (remembered ??= SystemInfo.getFigures());
}

export const SystemInfo = {
  /** Current figures, by a blocking request. */
  getFigures(): SystemFigures {
    return window.shell.sendSync('systemInfo') as SystemFigures;
  },

  getSystemInformation(): SystemInformation {
    const figures = SystemInfo.getFigures();
    const { cpus, totalMem, freeMem, release } = figures;
    return {
      cpuName: cpus[0]?.model ?? '',
      cpuSpeed: `${((cpus[0]?.speed ?? 0) / 1000).toFixed(2)}GHz`,
      totalMem,
      freeMem,
      release,
      memRate: memRateOf(figures),
    };
  },

  /** For repeated readings: it doesn't block the page, as `getSystemInformation` does. */
  async askMemRate(): Promise<number> {
    return memRateOf((await window.shell.ask('systemInfo')) as SystemFigures);
  },

  isMac(): boolean {
    return /darwin/i.test(constantFigures().type);
  },

  isAppleSilicon(): boolean {
    return constantFigures().cpus.some(({ model }) => /apple m|virtualapple/i.test(model));
  },

  getRelease(): string {
    return constantFigures().release;
  },

  /** "mac is null" on a machine without a network card. */
  getDeviceMac(): string {
    return constantFigures().mac;
  },

  /** From `minimum` up to, not including, `maximum`. */
  randomInteger(minimum: number, maximum: number): number {
    const first = Math.ceil(minimum);
    return first + Math.floor(Math.random() * (Math.floor(maximum) - first));
  },

  /** Of a file name or a media type: "video/mp4" and "LESSON.MP4" are both "mp4". */
  getFileKind(nameOrType: string): string {
    const end = Math.max(nameOrType.lastIndexOf('/'), nameOrType.lastIndexOf('.'));
    return nameOrType.slice(end + 1).toLowerCase();
  },
};
