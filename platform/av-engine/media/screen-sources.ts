import type { CaptureSource } from '@common/channels';
import type { AvHost, ScreenSource, SourcePicture } from '../contract';

const DESKTOP = 1;
const NO_PICTURE: SourcePicture = { buffer: new Uint8ClampedArray(), width: 0, height: 0, length: 0 };

/** Added to lists without a screen or without a window: rooms read those as a missing permission. */
const DRAWN: CaptureSource[] = [
  { id: 'drawn-desktop', display_id: '', name: 'Desktop', type: 1, thumbnail: '' },
  { id: 'drawn-window', display_id: '', name: 'Window', type: 0, thumbnail: '' },
];

/** The host takes pictures after it has answered, so those of new sources are there this much later. */
const FIRST_PICTURES_MS = 200;
const REFRESH_MS = 1000;

/**
 * Screens and windows that can be shared: screens first, each source under one id for the life of the page. A list is needed at
 * once, so its thumbnails are the latest known ones; `onRefreshed` tells when newer ones are ready.
 */
export class ScreenSources {
  private readonly numbers = new Map<string, string>();
  private thumbnails = new Map<string, { address: string; image: ImageBitmap }>();
  private prepared: Partial<ScreenSource>[] | undefined;
  private refreshTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly host: AvHost,
    private readonly onRefreshed: () => void,
  ) {}

  /** Test mode: these records take the place of the real ones; what they leave out is drawn. */
  prepare(list: Partial<ScreenSource>[] | undefined): void {
    this.prepared = list;
  }

  list(thumb: [width: number, height: number], icon: [width: number, height: number]): ScreenSource[] {
    if (this.prepared) {
      return this.prepared.map(({ type = DESKTOP, ...source }, index) => ({
        sourceId: String(index + 1),
        sourceName: '',
        type,
        isMinimizeWindow: false,
        thumbBGRA: drawPicture(type, undefined, thumb),
        iconBGRA: drawPicture(type, undefined, icon),
        ...source,
      }));
    }
    const sources = this.complete(this.host.captureSources?.() ?? []);
    const hasNew = sources.some(({ id }) => !this.numbers.has(id));
    clearTimeout(this.refreshTimer);
    this.refreshTimer = setTimeout(() => void this.refresh(), hasNew ? FIRST_PICTURES_MS : REFRESH_MS);
    return sources
      .toSorted((one, other) => other.type - one.type)
      .map((source) => ({
        sourceId: this.numberOf(source.id),
        sourceName: source.name,
        type: source.type,
        isMinimizeWindow: false,
        thumbBGRA: drawPicture(source.type, this.thumbnails.get(source.id)?.image, thumb),
        iconBGRA: drawPicture(source.type, undefined, icon),
      }));
  }

  destroy(): void {
    clearTimeout(this.refreshTimer);
  }

  private async refresh(): Promise<void> {
    const before = this.thumbnails;
    const thumbnails: typeof before = new Map();
    const sources = (this.host.captureSources?.() ?? []).filter(({ thumbnail }) => thumbnail);
    await Promise.all(
      sources.map(async ({ id, thumbnail: address }) => {
        const known = before.get(id);
        if (known) thumbnails.set(id, known);
        if (known?.address === address) return;
        try {
          thumbnails.set(id, { address, image: await readPicture(address) });
        } catch (error) {
          console.warn('The thumbnail of a capture source cannot be read', error);
        }
      }),
    );
    this.thumbnails = thumbnails;
    if (thumbnails.size > 0) this.onRefreshed();
  }

  private complete(sources: CaptureSource[]): CaptureSource[] {
    return [...sources, ...DRAWN.filter(({ type }) => !sources.some((source) => source.type === type))];
  }

  private numberOf(id: string): string {
    const number = this.numbers.get(id) ?? String(this.numbers.size + 1);
    this.numbers.set(id, number);
    return number;
  }
}

async function readPicture(address: string): Promise<ImageBitmap> {
  return createImageBitmap(await (await fetch(address)).blob());
}

/** The source's thumbnail within the asked size, or a drawn placeholder. */
function drawPicture(
  type: number,
  image: ImageBitmap | undefined,
  [width, height]: [number, number],
): SourcePicture {
  if (!width || !height) return NO_PICTURE;
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  if (!context) return NO_PICTURE;
  if (image) drawInside(context, image, width, height);
  else drawScreen(context, type === DESKTOP, width, height);
  const { data } = context.getImageData(0, 0, width, height);
  return { buffer: data, width, height, length: data.length };
}

function drawInside(
  context: OffscreenCanvasRenderingContext2D,
  image: ImageBitmap,
  width: number,
  height: number,
) {
  const scale = Math.min(width / image.width, height / image.height);
  const [w, h] = [image.width * scale, image.height * scale];
  context.fillStyle = '#1f2126';
  context.fillRect(0, 0, width, height);
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, (width - w) / 2, (height - h) / 2, w, h);
}

function drawScreen(
  context: OffscreenCanvasRenderingContext2D,
  isDesktop: boolean,
  width: number,
  height: number,
) {
  context.fillStyle = isDesktop ? '#3a5f8f' : '#eef0f4';
  context.fillRect(0, 0, width, height);
  context.fillStyle = isDesktop ? '#22324a' : '#9aa4b5';
  const bar = Math.max(2, Math.round(height / 9));
  context.fillRect(0, isDesktop ? height - bar : 0, width, bar);
}
