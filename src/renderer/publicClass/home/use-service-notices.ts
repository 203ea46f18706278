/*
 * Turns events of the chat, moderation, uploads and effects into toasts. `tellOfChat` and
 * `tellOfUploads` subscribe when called and return the functions that end their subscriptions;
 * `useServiceNotices` collects these and calls them when its scope is disposed. It therefore has
 * to be called inside a component's setup or another effect scope.
 */
import { onScopeDispose } from 'vue';
import { failureText } from '@foundation/http';
import { named, t } from '@foundation/language';
import { toast, type Toast } from '@foundation/ui';
import { usePublicClass } from '../page';
import { useStageNotices } from '../views/stage/use-stage-notices';
import { homeText } from './texts';

/** Tells the teacher what services report that have no view of their own, or work on without it. */
export function useServiceNotices(): void {
  useStageNotices();
  const subscriptions = [...tellOfChat(), ...tellOfUploads()];
  const { effects } = usePublicClass().services;
  subscriptions.push(effects.on('lost', () => toast.warning(homeText('effectsLost'), { stay: true })));
  onScopeDispose(() => subscriptions.forEach((end) => end()));
}

function tellOfChat() {
  const { quorvoTim, moderation } = usePublicClass().services;
  // Muting may also have ended an application or a connection. `ended` picks the words to add, and
  // without it the toast tells of the muting alone.
  const ends = { application: t('l_appHasRejected'), connection: t('l_cancelledConnection') };
  return [
    quorvoTim.on('cardSent', (isSent) => {
      if (isSent) toast.success(t('l_sendSuccess'));
      else toast.error(t('l_sendFailed'));
    }),
    quorvoTim.on('textBlocked', (reason) => toast.error(reason)),
    moderation.on('muted', ({ name }, ended) =>
      toast.success(`${named(name)}${t('c_XxMuted')}${ended ? ends[ended] : ''}`),
    ),
    moderation.on('unmuted', ({ name }) => toast.success(`${named(name)}${t('c_XxAllowedChat')}`)),
    moderation.on('markedAsQuestion', () => toast.success(t('l_addQueSucc'))),
    moderation.on('failed', (order, error) => {
      // A failed mark gets a fixed text and a failed `unmute` the bare reason. Of the rest, `mute`
      // has its own heading, and any other order is worded as a failed recall.
      if (order === 'markAsQuestion') toast.warning(t('l_operationFail'));
      else if (order === 'unmute') toast.error(failureText(error));
      else toast.error(`${t(order === 'mute' ? 'l_muteFailed' : 'l_recallFailed')}: ${failureText(error)}`);
    }),
  ];
}

function tellOfUploads() {
  const { courseware, materials } = usePublicClass().services;
  let uploadFailure: Toast | undefined;
  return [
    courseware.on('failed', (reason) => toast.error(reason)),
    courseware.on('deleted', () => toast.success(t('l_successDeleteCourseware'))),
    materials.on('refused', (reasons) => toast.error(reasons)),
    materials.on('failed', (reason) => {
      // Failed uploads can follow one another: the latest reason replaces the one before, so they
      // don't pile up.
      uploadFailure?.close();
      uploadFailure = toast.error(reason);
    }),
    materials.on('picturesComplete', () => toast.success(t('l_imageUploaded'))),
  ];
}
