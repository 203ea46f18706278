import type { ShellWindow } from '@platform/shell/contract';
import type { Client } from '../client';
import type { ChannelPart } from '../channel-part';

/** Settings and `config.json`. Pages cache both; main invalidates their caches with `storeChanged`. */
export function settingsChannels({ shell, store, config }: Client): ChannelPart {
  const holders = new Set<ShellWindow>();
  /** The window whose write is running; its cache is up to date. */
  let writer: ShellWindow | undefined;

  function outdate(): void {
    for (const window of holders) {
      if (window === writer) continue;
      holders.delete(window);
      window.send('storeChanged');
    }
  }
  store.on('changed', outdate);
  shell.on('ended', config.watch(outdate));

  /** `change` returns false when values were rejected: then the writer's cache is stale too. */
  function write(sender: ShellWindow, change: () => boolean | void): void {
    writer = sender;
    const isTaken = change() !== false;
    writer = undefined;
    if (!isTaken && holders.delete(sender)) sender.send('storeChanged');
  }

  return {
    messages: {
      storeSet: (sender, record) => write(sender, () => store.setData(record)),
      storeClear: (sender, keys) => write(sender, () => store.clearData(...keys)),
    },
    requests: {
      storeGet(sender) {
        holders.add(sender);
        return store.getAll();
      },
      getLocalConfig(sender, keys) {
        holders.add(sender);
        return config.read(keys);
      },
    },
  };
}
