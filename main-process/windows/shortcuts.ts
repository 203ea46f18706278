import type { Client } from '../client';

interface DebugAction {
  name: string;
  keys: string;
  run(): void;
}

/** Developers' shortcuts for the window that `target` names. */
export function debugActions({ windows, follow }: Client, target = () => windows.focused()): DebugAction[] {
  const reload = () => follow(target()?.reload());
  return [
    {
      name: 'Reload',
      keys: 'CommandOrControl+R',
      run() {
        const room = windows.get('bigClass');
        // A class has to leave its services in order first.
        if (room && room === target()) room.send('reloadRoom');
        else reload();
      },
    },
    { name: 'Force reload', keys: 'CommandOrControl+Shift+R', run: reload },
    {
      name: 'DevTools',
      keys: 'CommandOrControl+Shift+I',
      run: () => follow(target()?.openDeveloperTools()),
    },
  ];
}

/** Keys that work in every window; a closed room takes its own with it. */
export function keepShortcuts(client: Client): void {
  const { shell, windows, config } = client;
  const isDebugging = Boolean(config.read(['debug']).debug);

  function register(): void {
    shell.unregisterShortcuts();
    if (isDebugging) debugActions(client).forEach(({ keys, run }) => shell.registerShortcut(keys, run));
    if (!windows.get('bigClass')) return;
    shell.registerShortcut('CommandOrControl+Shift+A', () => windows.send('bigClass', 'openScreenCapture'));
  }
  register();
  windows.on('opened', register);
  windows.on('closed', register);
}
