/*
 * Starts the classroom window. The stores and their effects come first, then the personal data,
 * then the services on top of the opened rooms, and only then is the app mounted. Each step relies
 * on the ones before it, so the order matters.
 */
import '@foundation/theme/theme.css';
import { createPinia, setActivePinia } from 'pinia';
import { createApp } from 'vue';
import { bigClassIpc } from '@classroom/bridge';
import { mirrorToSubWindows, runStoreEffects, usePersonalInfoModule } from '@classroom/store';
import type { RoleCode } from '@common/records';
import { openCloud } from '@foundation/cloud';
import { RoleConstants } from '@foundation/constants';
import { t } from '@foundation/language';
import { installAnalytics, startErrorMonitor } from '@foundation/reports';
import { createPage } from '@foundation/page';
import { followClock } from '@foundation/settings';
import { isConfirmed } from '@foundation/ui';
import type { AvPlatform } from '@platform/av-engine';
import ClassroomHome from './home/ClassroomHome.vue';
import { relayToasts } from './home/toast-relay';
import type { ClassroomPage } from './page';
import { ServicesRoot } from './services/services-root';

followClock();
const app = createApp(ClassroomHome);
startErrorMonitor(app);
installAnalytics();

const pinia = createPinia();
// Makes the stores usable outside components: `usePersonalInfoModule()` is called below before the
// app has installed pinia.
setActivePinia(pinia);
runStoreEffects(pinia);
mirrorToSubWindows(pinia);
relayToasts();

// The services read the role when they are made.
const { role = RoleConstants.STUDENT, avatar } = bigClassIpc.getInitData();
usePersonalInfoModule().initUserInfo({ role: role as RoleCode, avatar });

/**
 * The module waits here, so nothing is mounted until the rooms are open.
 */
const services = new ServicesRoot(await openRooms());
services.sensorsLogService.init(window.sensors);

app
  .use(pinia)
  .use(createPage<ClassroomPage>({ ipc: bigClassIpc, services }))
  .mount('#app');

/** A client that is set up for a missing cloud must say so, instead of showing an empty window. */
async function openRooms(): Promise<AvPlatform> {
  try {
    return await openCloud(bigClassIpc).createAvPlatform();
  } catch (error) {
    bigClassIpc.consoleLog(error);
    const title = error instanceof Error ? error.message : String(error);
    // Awaited, so that the window closes only after the message has been answered.
    await isConfirmed({ title, type: 'error', confirmText: t('c_ecitClassroom'), cancelText: '' });
    bigClassIpc.closeBigClass();
    // Thrown on, so that the await at the top level fails and neither the services nor the
    // mounting follow.
    throw error;
  }
}
