import type { ShellWindow } from '@platform/shell/contract';
import type { Client } from '../client';
import type { ChannelPart } from '../channel-part';

/** Settings and `config.json`. Pages keep what they are given, and are told once when it is out of date. */
export function settingsChannels({ shell, store, config }: Client): ChannelPart {
  const holders = new Set<ShellWindow>();
  /** Knows its own change already. */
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

  /** `change` is false when the store has not become what the page takes it for. */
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
