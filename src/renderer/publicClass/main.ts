/*
 * Starts the window of the live: store and error monitor first, then the audio/video platform and
 * the services built on it, and the page last. Mounting waits for the platform, so components find
 * the services ready.
 */
import '@foundation/theme/theme.css';
import { createPinia, setActivePinia } from 'pinia';
import { createApp } from 'vue';
import { openCloud } from '@foundation/cloud';
import { installAnalytics, startErrorMonitor } from '@foundation/reports';
import { createPage } from '@foundation/page';
import { followClock } from '@foundation/settings';
import { dismissConfirm, isConfirmed } from '@foundation/ui';
import type { AvPlatform } from '@platform/av-engine';
import { publicClassIpc } from './bridge';
import LiveRoom from './home/LiveRoom.vue';
import type { PublicClassPage } from './page';
import { describeRoom } from './services/reports/describe-room';
import { LiveServices } from './services/services-root';
import { usePublicClassStore } from './store';

const pinia = createPinia();
// The stores are used below before the app has installed pinia, and outside components they find
// it only through this call.
setActivePinia(pinia);
followClock();
const app = createApp(LiveRoom);
startErrorMonitor(app, () => describeRoom(pinia.state.value));
installAnalytics();
usePublicClassStore().isDaviv = publicClassIpc.getShopType() === 1;

/**
 * If the platform fails, `openRooms` throws here and nothing after this line runs, so no page is
 * mounted.
 */
const services = new LiveServices(await openRooms(), { isConfirmed, dismissConfirm });
services.sensorsLogService.init(window.sensors);

app
  .use(pinia)
  .use(createPage<PublicClassPage>({ ipc: publicClassIpc, services }))
  .mount('#app');

/** A client that is set up for a missing cloud must say so, instead of showing an empty window. */
async function openRooms(): Promise<AvPlatform> {
  try {
    const platform = await openCloud(publicClassIpc).createAvPlatform();
    await platform.prepare();
    return platform;
  } catch (error) {
    publicClassIpc.consoleLog(error);
    const title = error instanceof Error ? error.message : String(error);
    // Waits until the message is answered; closing the window sooner would take the message with
    // it.
    await isConfirmed({ title, type: 'error', cancelText: '' });
    publicClassIpc.closePublicClass();
    throw error;
  }
}
