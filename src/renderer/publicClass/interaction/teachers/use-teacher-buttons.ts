import { t, type TextKey } from '@foundation/language';
import { LARGEST_STAGE } from '@common/live-messages';
import { usePublicClass } from '../../page';
import type { OnlineUser } from '../../records';
import { isOwn, useMulTeachersModule, useRoomModule, useTimersModule } from '../../store';
import { useGuestButtons } from '../../views/on-air/use-guest-buttons';

interface TeacherButton {
  label: string;
  isMain?: boolean;
  /** Why it can't be pressed now. */
  whyNot?: string;
  run(): Promise<void>;
}

/** Buttons of this teacher for himself, or as the host for a guest. */
export function useTeacherButtons() {
  const { host, guest } = usePublicClass().services.stage;
  const room = useRoomModule();
  const teachers = useMulTeachersModule();
  const timers = useTimersModule();
  const { step, whyNot } = useGuestButtons();

  const answers = (refuse: () => Promise<void>, agree: () => Promise<void>): TeacherButton[] => [
    { label: t('l_rejectBtn'), run: refuse },
    { label: t('l_agreeBtn'), isMain: true, run: agree },
  ];

  function aboutMyself(isInvited: boolean): TeacherButton[] {
    if (isInvited)
      return answers(
        () => guest.decline(),
        () => guest.accept(),
      );
    // The end of a link has a sign of its own, as for guests.
    if (!step.value || teachers.onStage) return [];
    const { label, run, isApplication = false } = step.value;
    return [{ label, run, isMain: isApplication, whyNot: whyNot.value }];
  }

  function aboutGuest({ user_id: id, user_name: name, on_stage }: OnlineUser): TeacherButton[] {
    const person = { id, name };
    const { joining, appling, inviting } = timers.timers[id]?.left ?? {};
    const button = (label: TextKey, run: () => Promise<void>, whyNot = '') => [
      { label: t(label), run, whyNot },
    ];
    // The devices of a teacher on stage and the end of his link have signs of their own.
    if (on_stage === 1 || joining) return [];
    if (appling)
      return answers(
        () => host.refuse(person),
        () => host.agree(person),
      );
    if (inviting) return button('l_cancelInvitation', () => host.cancelInvite(person));
    const isFull = teachers.getOnStageCount >= LARGEST_STAGE;
    return button('l_inviteJoin', () => host.invite(person), isFull ? t('l_connLimit') : '');
  }

  return function buttonsOf(user: OnlineUser): TeacherButton[] {
    const isMe = isOwn(user.user_id);
    if (room.isHost) return isMe ? [] : aboutGuest(user);
    return isMe ? aboutMyself(Boolean(timers.timers[user.user_id]?.left.beInviting)) : [];
  };
}
