import type { AvHost } from '../contract';
import type { Camera } from './camera';
import { backgroundPath, NO_BEAUTY, pictureEffects, type BasicBeauty } from '../picture/beauty';
import { PluginHost } from '../picture/plugins';

/** Combines all settings of mirror, beauty and background into the camera's effects. */
export class EffectsControl {
  readonly plugins = new PluginHost(() => this.apply());
  private basic: BasicBeauty = NO_BEAUTY;
  private mirrored = false;
  private loadedPath = '';

  constructor(
    private readonly camera: Camera,
    private readonly host: AvHost,
  ) {}

  setMirrored(mirrored: boolean): void {
    this.mirrored = mirrored;
    this.apply();
  }

  setBeauty(basic: BasicBeauty): void {
    this.basic = basic;
    this.apply();
  }

  /** Effects that need no plugin are tried without it. */
  fail(reason: string): void {
    console.warn('The picture goes on without its effects', reason);
    this.plugins.fail(reason);
  }

  private apply(): void {
    const parameters = this.plugins.parameters();
    this.camera.setEffects(pictureEffects(this.basic, parameters, this.mirrored));
    void this.loadBackground(backgroundPath(parameters));
  }

  /** Until the picture is loaded, and when it cannot be read, the background is blurred. */
  private async loadBackground(path: string): Promise<void> {
    if (path === this.loadedPath) return;
    this.loadedPath = path;
    this.camera.setBackground(null);
    if (!path) return;
    try {
      const answer = await fetch(this.host.fileUrl?.(path) ?? path);
      if (!answer.ok) throw new Error(`${answer.status}`);
      const picture = await createImageBitmap(await answer.blob());
      if (path === this.loadedPath) this.camera.setBackground(picture);
    } catch (error) {
      console.warn('The background picture cannot be shown', error);
    }
  }
}
