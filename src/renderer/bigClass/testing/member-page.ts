/*
 * Builds a member's class window for tests, with real stores and services but a fake shell and
 * hardly any views. The order matters: the shell and the active store container come first, then
 * the member's role, the services and the watch on his devices, and the mounted app last. The root
 * component follows the room's life and shows Room once there is a layout; only Room's setup
 * creates the tools and the muting. The returned object gives tests access to all of this.
 */
import { createPinia, setActivePinia } from 'pinia';
import { createApp, h, ref } from 'vue';
import { bigClassIpc } from '@classroom/bridge';
import {
  runStoreEffects,
  useClassGlobalModule,
  usePersonalInfoModule,
  useRootStore,
  useToolsModule,
  useUsersModule,
} from '@classroom/store';
import type { RoleCode } from '@common/records';
import { createPage } from '@foundation/page';
import { installFakeShell, type FakeShellOptions } from '@foundation/testing/fake-shell';
import type { AvPlatform } from '@platform/av-engine';
import { useOpenClassroom } from '../home/use-open-classroom';
import { useNetworkState } from '../home/use-network-state';
import { useRoomEvents } from '../home/use-room-events';
import { useRoomLife } from '../home/use-room-life';
import { useMuteMessages } from '../interaction/chat/use-mute-messages';
import { useRewards } from '../interaction/rewards/use-rewards';
import { END_QUESTION } from '../interaction/sign-in/use-sign-in-orders';
import { usePodium } from '../orders/podium';
import type { ClassroomPage } from '../page';
import { ServicesRoot } from '../services/services-root';
import { useClassDelay } from '../views/top-bar/use-class-delay';
import { useMemberShare } from './member-share';
import { ownTile, watchOwnDevices } from './own-devices';
import { useMemberTools } from './member-tools';

interface AskedDialog {
  confirmType?: string;
  onConfirm?(answer: boolean): void;
  onHide?(): void;
}

/** The class window of one member without its views, begun as `main.ts` does it. */
export function enterClass(options: FakeShellOptions, av: AvPlatform) {
  // Nobody is there to click, so dialogs answer themselves: the one that ends a question is
  // confirmed, and others are treated as closed.
  const answerDialog = (_view: string, { confirmType, onConfirm, onHide }: AskedDialog) =>
    confirmType === END_QUESTION ? onConfirm?.(true) : onHide?.();
  Object.assign(window, { answerDialog });
  const shell = installFakeShell(options);
  const pinia = createPinia();
  // The store functions below are called outside a component, where they find their container only
  // through this.
  setActivePinia(pinia);
  runStoreEffects(pinia);
  usePersonalInfoModule().initUserInfo({ role: bigClassIpc.getInitData().role as RoleCode });
  const services = new ServicesRoot(av);
  const selfOpened: string[] = [];
  // Set before the app is mounted, so that devices opened during entry are recorded too.
  watchOwnDevices(services, (field) => selfOpened.push(field));

  let tools: ReturnType<typeof useMemberTools> | undefined;
  let muteAll: ReturnType<typeof useMuteMessages>['changeForAll'] | undefined;
  const Room = {
    props: ['entered'],
    // The promise is taken from the props once, so a later value would not reach this Room.
    setup({ entered }: { entered: Promise<void> }) {
      const share = useMemberShare(shell);
      const { entries } = useOpenClassroom(entered, share.relays);
      share.open();
      useRewards();
      useClassDelay(ref(false));
      muteAll = useMuteMessages().changeForAll;
      tools = useMemberTools(share);
      return () => [ownTile(), tools!.render(entries.value)];
    },
  };
  // Holds until the root's setup replaces it with a look at the live state.
  let hasFailed = () => false;
  const app = createApp({
    setup() {
      useNetworkState();
      useRoomEvents();
      const { layoutState, entered, isInitSuccessful } = useRoomLife();
      hasFailed = () => !isInitSuccessful.value;
      return () => (layoutState.value ? h(Room, { entered: entered.value }) : null);
    },
  });
  app.use(pinia).use(createPage<ClassroomPage>({ ipc: bigClassIpc, services }));
  // The element is never attached to the document, so the components run without being displayed.
  app.mount(document.createElement('div'));

  return {
    services,
    podium: usePodium(services),
    shell,
    hasFailed: () => hasFailed(),
    selfOpened,
    /* Nothing happens before the room is shown. */
    tools: () => tools,
    // Does nothing until Room has been set up, as muteAll is still undefined then.
    muteAll: (flag: boolean) => void muteAll?.({ flag }),
    stores: {
      root: useRootStore(),
      self: usePersonalInfoModule(),
      users: useUsersModule(),
      room: useClassGlobalModule(),
      tools: useToolsModule(),
    },
  };
}

/**
 * Derived from the returned object, so a change there reaches users such as seenPicture() through
 * the type check.
 */
export type MemberPage = ReturnType<typeof enterClass>;
