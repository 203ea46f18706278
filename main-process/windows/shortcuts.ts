import type { Client } from '../client';

interface DebugAction {
  name: string;
  keys: string;
  run(): void;
}

export function debugActions({ windows, follow }: Client): DebugAction[] {
  const reload = () => follow(windows.focused()?.reload());
  return [
    {
      name: 'Reload',
      keys: 'CommandOrControl+R',
      run() {
        // A room has to leave its services in order first.
        if (windows.get('bigClass')?.isFocused()) windows.send('bigClass', 'reloadRoom');
        else reload();
      },
    },
    { name: 'Force reload', keys: 'CommandOrControl+Shift+R', run: reload },
    {
      name: 'Developer tools',
      keys: 'CommandOrControl+Shift+I',
      run: () => follow(windows.focused()?.openDeveloperTools()),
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
