/*
 * Puts together what the room's buttons do, so that tests and random acts can press them without a
 * view. It has to run in a component's setup, once the page with its services is provided. Most
 * tools are the composables the views use; the rest are short paths through the services, with a
 * single outbox for first and repeated sends.
 */
import { ChatKind } from '@common/live-messages';
import type { ChatRow } from '../interaction/chat/chat-row';
import { useChatStore } from '../interaction/chat/chat-store';
import { useChatFeed } from '../interaction/chat/use-chat-feed';
import { Outbox } from '../interaction/composer/outbox';
import { useChatSwitches } from '../interaction/composer/use-chat-switches';
import { useSignIn } from '../interaction/sign-in/use-sign-in';
import { useConnectionNotices } from '../interaction/students/use-connection-notices';
import { useConnectSwitch } from '../interaction/students/use-connect-switch';
import { useLayout } from '../dialogs/layout/use-layout';
import { usePublicClass } from '../page';
import { sendCard } from '../services/chat/cards';
import { usePublicClassStore } from '../store';
import { useGuestButtons } from '../views/on-air/use-guest-buttons';
import { useLiveButton } from '../views/on-air/use-live-button';
import { useCourseware } from '../views/pages/use-courseware';
import { useWhiteboards } from '../views/pages/use-whiteboards';
import { useModes } from '../views/side-bar/use-modes';

/** What a teacher has in the room to press, each with its rules and without its view. */
export function useTeacherTools(stop: () => void) {
  const { services } = usePublicClass();
  const chat = useChatStore();
  useChatFeed(() => {});
  useConnectionNotices();
  const outbox = new Outbox(services, () => {});

  // The board needs an element to open on. No view provides one here, so it is made by hand and
  // put into the document first.
  const place = document.createElement('div');
  place.id = 'content';
  document.body.append(place);
  services.board.open(place);

  const layout = useLayout(() => {});

  return {
    whiteboards: useWhiteboards(),
    courseware: useCourseware(),
    // Loads the list anew and uses the first document that is not in use yet; when there is none,
    // nothing happens.
    async openDocument(): Promise<void> {
      await services.courseware.load();
      const row = services.courseware.state.rows.find((one) => !services.courseware.isInUse(one));
      if (row) await services.courseware.use(row);
    },
    // The selected document is read at the press, so after it has been closed this does nothing.
    async showDocument(page: number): Promise<void> {
      const { coursewareSelected } = usePublicClassStore();
      if (coursewareSelected) await services.presentation.showCourseware(coursewareSelected, page);
    },
    // `save` takes no argument, so the choice has to be in `layout.template` before it is called.
    async layOut(template: number): Promise<void> {
      layout.template.value = template;
      await layout.save();
    },
    live: useLiveButton(stop),
    guest: useGuestButtons(),
    modes: useModes(),
    signIn: useSignIn(),
    switches: useChatSwitches(),
    connecting: useConnectSwitch(),
    chat,
    say: (text: string, repliesTo?: ChatRow) => outbox.send([{ kind: 'text', text }], false, repliesTo),
    offer: (name: string) => sendCard(services.quorvoTim, ChatKind.goods, { name }),
    /** False: there is nothing to send. */
    sendFailedAgain(): boolean {
      // The failed rows are collected before the first is sent, so a state that changes on sending
      // cannot alter the list. The result tells that there were some, not that they arrived.
      const failed = chat.rows.filter(({ state }) => state === 'failed');
      failed.forEach((row) => outbox.sendAgain(row));
      return failed.length > 0;
    },
  };
}
