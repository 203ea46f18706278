import { maskSecrets } from '@common/masking';
import { BridgeBase } from '../bridge/bridge-base';
import type { AnalyticsClient } from './sensors-log';

declare global {
  interface Window {
    sensors?: AnalyticsClient;
  }
}

/** Puts the page-wide analytics client in place; call it before anything that tracks. */
export function installAnalytics(): void {
  const ipc = new BridgeBase();
  window.sensors = {
    track(event, properties) {
      fetch(ipc.getServiceAddress('analytics'), {
        method: 'POST',
        body: JSON.stringify({ event, properties: maskSecrets(properties) }),
        // The click that closes a window counts too.
        keepalive: true,
      })
        // Unread answers count against what a page may send like this: soon nothing more would leave.
        .then((response) => response.arrayBuffer())
        .catch((error: unknown) => console.warn('An analytics event was not sent', error));
    },
  };
}
