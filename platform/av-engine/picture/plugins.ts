import type { EnginePlugin, PluginCallback } from '../contract';

export type PluginParameters = ReadonlyMap<string, unknown>;

const NOT_STARTED = -4;

/** Keeps the parameters of picture plugins; the engine's own effects apply those that they support. */
export class PluginHost {
  private readonly plugins = new Map<string, EffectsPlugin>();
  private callback: PluginCallback = () => {};

  constructor(private readonly changed: () => void) {}

  /** The loaded and enabled plugin's parameters. */
  parameters(): PluginParameters {
    return [...this.plugins.values()].find(({ enabled }) => enabled)?.parameters ?? new Map();
  }

  list(): EnginePlugin[] {
    return [...this.plugins.values()];
  }

  setCallback(callback: PluginCallback): void {
    this.callback = callback;
  }

  /** Calls back in a later turn, after the caller has read the plugin from the list. */
  add(id: string): void {
    this.plugins.set(id, new EffectsPlugin(id, this.changed));
    setTimeout(() => this.plugins.has(id) && this.callback(id, 0, 'loaded'));
  }

  /** Removes the plugins in use, which have failed. */
  fail(reason: string): void {
    const lost = [...this.plugins.values()].filter(({ enabled }) => enabled);
    for (const { id } of lost) this.plugins.delete(id);
    if (lost.length > 0) this.changed();
    for (const { id } of lost) this.callback(id, NOT_STARTED, reason);
  }

  remove(id: string): void {
    if (this.plugins.delete(id)) this.changed();
  }

  clear(): void {
    this.plugins.clear();
    this.changed();
  }
}

class EffectsPlugin implements EnginePlugin {
  readonly parameters = new Map<string, unknown>();
  enabled = false;

  constructor(
    readonly id: string,
    private readonly changed: () => void,
  ) {}

  enable(): void {
    this.enabled = true;
    this.changed();
  }

  setParameter(text: string): void {
    for (const [key, value] of Object.entries(JSON.parse(text))) {
      // The later one of the two kinds of background counts.
      if (key === 'segmentation.virtualbackground' && value)
        this.parameters.delete('segmentation.bg_img_path');
      this.parameters.set(key, value);
    }
    this.changed();
  }
}
