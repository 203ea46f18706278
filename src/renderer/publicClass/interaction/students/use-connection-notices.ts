/*
 * Turns messages about connections into toasts for the teacher. Each handler works from its own
 * message and keeps no state; some first check whether this teacher is concerned. The
 * subscriptions last as long as the scope that calls the composable.
 */
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { named, t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { usePublicClass } from '../../page';
import { useMulTeachersModule, useRoomModule } from '../../store';
import { studentText } from './texts';

const TIME_WAS_OVER = 1;
/**
 * An empty name is replaced as well as an absent one.
 */
const nameOf = (name?: string) => name || studentText('nameless');

/** Tells the teacher whom it concerns what became of a connection. */
export function useConnectionNotices(): void {
  const { quorvoTim } = usePublicClass().services;
  // Evaluated for each message, since roles change during a live. At a round table it is the main
  // teacher, otherwise whoever is on stage.
  const isConcerned = () => {
    const { isRoundTable, isMainTeacher } = useRoomModule();
    return isRoundTable ? isMainTeacher : useMulTeachersModule().onStage;
  };
  endWithScope(
    quorvoTim.on('agree_invite', ({ prev_connect_mode, connect_mode, from_user_name: name }) => {
      if (prev_connect_mode !== connect_mode) toast.info(t('l_changeToVoice', { x: nameOf(name) }));
    }),
    quorvoTim.on('updateOnlineList', ({ ext_desc, from_user_name }) => {
      const x = nameOf(from_user_name);
      if (ext_desc === 'connect_success' && isConcerned()) toast.success(t('l_hasBeenConnected', { x }));
      // Told without asking whether the teacher is concerned, unlike a success.
      if (ext_desc === 'interrupt_connect') toast.warning(`${named(x)}${t('l_smallEnd')}`);
    }),
    quorvoTim.on('reject_connect', ({ connect_type, from_user_name }) => {
      if (!isConcerned()) return;
      const x = nameOf(from_user_name);
      // A connection that ran out of time can arrive as a rejection too, and is then worded like
      // timeout_connect.
      const isLate = connect_type === TIME_WAS_OVER;
      toast.warning(isLate ? t('l_connecttingTimeout', { x }) : `${named(x)}${t('l_hasRefused')}`);
    }),
    quorvoTim.on('timeout_connect', ({ to_user_name: name }) => {
      if (isConcerned()) toast.warning(t('l_connecttingTimeout', { x: nameOf(name) }));
    }),
  );
}
