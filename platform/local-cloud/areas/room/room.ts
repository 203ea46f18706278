import { GRACE_MS } from '../../../signalling/wire';
import type { AreaFactory } from '../../contract';
import { BIG_CLASS_APP_ID } from '../../app-ids';
import { createRecordings } from '../../recording/recordings';
import { createAccess } from './access';
import { administrationHooks } from './administration';
import { boardPageRoutes } from './board-pages';
import { chatRoutes } from './chat';
import { createClassEnd } from './class-end';
import { classStateRoutes } from './class-state';
import { entryRoutes } from './entry';
import { memberExportRoutes } from './member-export';
import { podiumRoutes } from './podium';
import { questionRoutes } from './question';
import { rightRoutes } from './rights';
import { sharingRoutes } from './sharing';
import { signInRoutes } from './sign-in';
import { timerRoutes } from './timer';
import { toolRoutes } from './tools';

/** The big class. */
export const room: AreaFactory = (services) => {
  const { world, messenger } = services;
  const access = createAccess(services);
  const recordings = createRecordings(services);
  const classEnd = createClassEnd(services, access, recordings);

  messenger.onGone((appId, groupId, userId, hasLeft) => {
    if (appId !== BIG_CLASS_APP_ID) return;
    const lesson = Object.values(world.data.lessons).find(({ room_id }) => room_id === groupId);
    const member = lesson?.room?.members[userId];
    if (!lesson?.room || !member) return;
    // Since that connection broke, his page has been opened anew: it goes on without messages.
    const isBack = Date.now() - (access.appearedAt.get(member) ?? -Infinity) < GRACE_MS;
    if (!hasLeft && isBack) return;
    member.is_online = 0;
    // Everybody has left his share by this notice.
    if (lesson.room.sharer === userId) lesson.room.sharer = '';
    if (lesson.room.multiShare.controller_id === userId) lesson.room.multiShare = {};
    void world.changed();
    access.notice({ lesson }, { stateType: 'is_online', userId });
  });

  return {
    routes: {
      ...entryRoutes(services, access),
      ...classStateRoutes(services, access, classEnd),
      ...rightRoutes(services, access),
      ...podiumRoutes(access),
      ...memberExportRoutes(services, access),
      ...boardPageRoutes(access),
      ...toolRoutes(services, access),
      ...sharingRoutes(access),
      ...timerRoutes(services, access),
      ...questionRoutes(services, access),
      ...signInRoutes(services, access),
      ...chatRoutes(services, access),
    },
    raw: [recordings.answer],
    testHooks: administrationHooks(services, access, classEnd),
  };
};
