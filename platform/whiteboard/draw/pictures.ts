/** Cache of the board's pictures. Those that fail to load are not drawn. */
export class PictureStore {
  private readonly pictures = new Map<string, HTMLImageElement | 'loading' | 'failed'>();

  constructor(private readonly onLoaded: () => void) {}

  readonly get = (url: string): HTMLImageElement | undefined => {
    const known = this.pictures.get(url);
    if (known === undefined) this.load(url);
    return known instanceof HTMLImageElement ? known : undefined;
  };

  /** Failed pictures are loaded again when they are next drawn. */
  retry(): void {
    for (const [url, state] of this.pictures) if (state === 'failed') this.pictures.delete(url);
  }

  private load(url: string): void {
    const picture = new Image();
    picture.crossOrigin = 'anonymous';
    this.pictures.set(url, 'loading');
    picture.onload = () => {
      this.pictures.set(url, picture);
      this.onLoaded();
    };
    picture.onerror = () => this.pictures.set(url, 'failed');
    picture.src = url;
  }
}
