/*
 * Wires the big class together: helpers are built once per call, then handed to the route tables,
 * which are merged into one object. What the tables have in common is passed in here. The order of
 * construction matters, since presence and class end take the access helper, and class end takes
 * the recordings too.
 */
import type { AreaFactory } from '../../contract';
import { createRecordings } from '../../recording/recordings';
import { createAccess } from './access';
import { administrationHooks } from './administration';
import { boardPageRoutes } from './board-pages';
import { chatRoutes } from './chat';
import { keepHeardChat } from './chat-history';
import { createClassEnd } from './class-end';
import { classStateRoutes } from './class-state';
import { entryRoutes } from './entry';
import { memberExportRoutes } from './member-export';
import { nameRoutes } from './names';
import { podiumRoutes } from './podium';
import { createPresence } from './presence';
import { questionRoutes } from './question';
import { rightRoutes } from './rights';
import { sharingRoutes } from './sharing';
import { signInRoutes } from './sign-in';
import { timerRoutes } from './timer';
import { toolRoutes } from './tools';

/** The big class. */
export const room: AreaFactory = (services) => {
  const access = createAccess(services);
  const presence = createPresence(services, access);
  const recordings = createRecordings(services);
  // The class-state routes and the test hooks get this same instance.
  const classEnd = createClassEnd(services, access, recordings);
  keepHeardChat(services);

  // Spreading keeps the last value of a repeated key, so a route name used in two tables would
  // silently lose its earlier handler.
  return {
    routes: {
      ...entryRoutes(services, access, presence),
      ...classStateRoutes(services, access, classEnd),
      ...rightRoutes(services, access),
      ...podiumRoutes(access),
      ...nameRoutes(services, access),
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
