import type { AreaFactory } from '../../contract';
import { BIG_CLASS_APP_ID } from '../../app-ids';
import { boardPageRoutes } from './board-pages';
import { chatRoutes } from './chat';
import { classStateRoutes } from './class-state';
import { entryRoutes } from './entry';
import { memberExportRoutes } from './member-export';
import { podiumRoutes } from './podium';
import { questionRoutes } from './question';
import { rightRoutes } from './rights';
import { createSeats } from './seats';
import { sharingRoutes } from './sharing';
import { signInRoutes } from './sign-in';
import { timerRoutes } from './timer';
import { toolRoutes } from './tools';

/** The big class. */
export const room: AreaFactory = (services) => {
  const { world, messenger } = services;
  const seats = createSeats(services);

  messenger.onGone((appId, groupId, userId) => {
    if (appId !== BIG_CLASS_APP_ID) return;
    const lesson = Object.values(world.data.lessons).find(({ room_id }) => room_id === groupId);
    const member = lesson?.room?.members[userId];
    if (!lesson?.room || !member) return;
    member.is_online = 0;
    if (lesson.room.sharer === userId) lesson.room.sharer = '';
    void world.changed();
    seats.notice({ lesson }, { stateType: 'is_online', userId });
  });

  return {
    routes: {
      ...entryRoutes(services, seats),
      ...classStateRoutes(services, seats),
      ...rightRoutes(seats),
      ...podiumRoutes(seats),
      ...memberExportRoutes(services, seats),
      ...boardPageRoutes(seats),
      ...toolRoutes(services, seats),
      ...sharingRoutes(seats),
      ...timerRoutes(services, seats),
      ...questionRoutes(services, seats),
      ...signInRoutes(services, seats),
      ...chatRoutes(seats),
    },
  };
};
