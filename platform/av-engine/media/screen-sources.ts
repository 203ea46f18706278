import type { CaptureSource } from '@common/channels';
import type { AvHost, ScreenSource, SourcePicture } from '../contract';

const DESKTOP = 1;
const NO_PICTURE: SourcePicture = { buffer: new Uint8ClampedArray(), width: 0, height: 0, length: 0 };

/** A list without a desktop or without a window reads as "not allowed", and no share would start. */
const DRAWN: CaptureSource[] = [
  { id: 'drawn-desktop', display_id: '', name: 'Desktop', type: 1, thumbnail: '' },
  { id: 'drawn-window', display_id: '', name: 'Window', type: 0, thumbnail: '' },
];

/**
 * What can be shared: desktops first, each source under one id for the life of the page. The list cannot
 * wait for pictures to be read, so it shows those of the list before.
 */
export class ScreenSources {
  private readonly numbers = new Map<string, string>();
  private readonly pictures = new Map<string, { address: string; image?: ImageBitmap }>();
  private prepared: Partial<ScreenSource>[] | undefined;

  constructor(private readonly host: AvHost) {}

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
    return this.complete(this.host.captureSources?.() ?? [])
      .toSorted((one, other) => other.type - one.type)
      .map((source) => ({
        sourceId: this.numberOf(source.id),
        sourceName: source.name,
        type: source.type,
        isMinimizeWindow: false,
        thumbBGRA: drawPicture(source.type, this.pictureOf(source), thumb),
        iconBGRA: drawPicture(source.type, undefined, icon),
      }));
  }

  private pictureOf({ id, thumbnail: address }: CaptureSource): ImageBitmap | undefined {
    const before = this.pictures.get(id);
    if (address && before?.address !== address) {
      const next: { address: string; image?: ImageBitmap } = { address, image: before?.image };
      this.pictures.set(id, next);
      readPicture(address).then(
        (image) => (next.image = image),
        (error) => console.warn('A source has no readable picture', error),
      );
    }
    return before?.image;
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

/** The source's own picture within the asked size, or a drawn screen. */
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
