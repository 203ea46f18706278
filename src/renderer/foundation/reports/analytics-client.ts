import { maskSecrets } from '@common/masking';
import { BridgeBase } from '../bridge/bridge-base';
import type { AnalyticsClient } from './sensors-log';

declare global {
  interface Window {
    sensors?: AnalyticsClient;
  }
}

/** Installs the page's global analytics client; call it before anything that tracks events. */
export function installAnalytics(): void {
  const ipc = new BridgeBase();
  window.sensors = {
    track(event, properties) {
      fetch(ipc.getServiceAddress('analytics'), {
        method: 'POST',
        body: JSON.stringify({ event, properties: maskSecrets(properties) }),
        // The request outlives the page: the click that closes a window is an event too.
        keepalive: true,
      })
        // Unread responses use up the page's keepalive quota, and further requests would fail.
        .then((response) => response.arrayBuffer())
        .catch((error: unknown) => console.warn('An analytics event was not sent', error));
    },
  };
}
