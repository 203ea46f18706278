/*
 * Runs one teacher's live window with its real stores and services but with nothing drawn. A fake
 * shell stands in for the desktop side, and a Vue app, mounted on a detached element, runs the
 * composables in its setups. The outer setup begins the entry; the inner `Room` is mounted once
 * the live's data are ready and brings the teacher's tools. The result hands out services, stores,
 * home and sharing for others to press and read.
 */
import { createPinia, setActivePinia } from 'pinia';
import { createApp, h } from 'vue';
import { createPage } from '@foundation/page';
import { dismissConfirm, isConfirmed, setToastRelay, type ToastOptions } from '@foundation/ui';
import { installFakeShell, type FakeShellOptions } from '@foundation/testing/fake-shell';
import type { AvPlatform } from '@platform/av-engine';
import { publicClassIpc } from '../bridge';
import { useClosing } from '../home/use-closing';
import { useRoomEntry } from '../home/use-room-entry';
import { useServiceNotices } from '../home/use-service-notices';
import type { PublicClassPage } from '../page';
import { LiveServices } from '../services/services-root';
import { useScreenShare } from '../sharing/use-screen-share';
import {
  useForbidListModule,
  useInteractionModule,
  useMeetingListModule,
  useMulTeachersModule,
  usePublicClassStore,
  useRoomModule,
  useStatusBarModule,
  useTimersModule,
} from '../store';
import { useTeacherTools } from './teacher-tools';

type Dialog = Record<string, unknown>;

/** What the teacher does about a dialog, by the name of its view. */
export type AnswerDialog = (view: string, dialog: Dialog) => void;

interface Given {
  shell: FakeShellOptions;
  av: AvPlatform;
  answer: AnswerDialog;
  onToast: (toast: ToastOptions) => void;
  onClosed: () => void;
}

/** The live's window of one teacher without its views, begun as `main.ts` does it. */
export function enterLive({ shell: options, av, answer, onToast, onClosed }: Given) {
  Object.assign(window, { answerDialog: answer });
  const shell = installFakeShell(options);
  const { send } = shell;
  // The shell still gets the message first; `onClosed` is called afterwards, and only for the
  // closing of the window.
  shell.send = (channel, ...values) => {
    send(channel, ...values);
    if (channel === 'closePublicClass') onClosed();
  };
  setToastRelay((toast) => {
    onToast(toast);
    return false;
  });
  const pinia = createPinia();
  // Has to come before the services and stores below: a store used outside a component is looked
  // up in the active Pinia.
  setActivePinia(pinia);
  const services = new LiveServices(av, { isConfirmed, dismissConfirm });
  const room = useRoomModule();
  useStatusBarModule().defaultDeviceTestEnd = true;

  // `mount` runs the outer setup at once, so `home` and `sharing` are set when the function
  // returns. `tools` may come much later and is therefore handed out through a function.
  let tools: ReturnType<typeof useTeacherTools> | undefined;
  let home: ReturnType<typeof useClosing> & ReturnType<typeof useRoomEntry>;
  let sharing: ReturnType<typeof useScreenShare>;
  const app = createApp({
    setup() {
      useServiceNotices();
      sharing = useScreenShare();
      const closing = useClosing();
      home = { ...closing, ...useRoomEntry() };
      // An entry that ends without the teacher inside closes the window.
      void home.enter().then((isInside) => isInside || publicClassIpc.closePublicClass());
      const Room = {
        setup() {
          tools = useTeacherTools(closing.stop);
          return () => null;
        },
      };
      return () => (room.isLiveDataReady ? h(Room) : null);
    },
  });
  // Installed before `mount`, because the setups already ask for the stores and the page.
  app.use(pinia).use(createPage<PublicClassPage>({ ipc: publicClassIpc, services }));
  app.mount(document.createElement('div'));

  return {
    shell,
    services,
    home: home!,
    sharing: sharing!,
    /** None before the room is shown. */
    tools: () => tools,
    stores: {
      live: usePublicClassStore(),
      room,
      bar: useStatusBarModule(),
      teachers: useMulTeachersModule(),
      students: useMeetingListModule(),
      muted: useForbidListModule(),
      interaction: useInteractionModule(),
      timers: useTimersModule(),
    },
  };
}

export type TeacherPage = ReturnType<typeof enterLive>;
