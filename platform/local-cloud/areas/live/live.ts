import { PUBLIC_CLASS_APP_ID } from '../../app-ids';
import type { AreaFactory } from '../../contract';
import { chatRoutes } from './chat';
import { clientSettingsRoutes } from './client-settings';
import { connectionRoutes } from './connection-routes';
import { createConnections } from './connections';
import { entryRoutes, teacherGone } from './entry';
import { goodsRoutes } from './goods';
import { libraryRoutes } from './library';
import { previewRoutes } from './previews';
import { pushRoutes } from './push';
import { signInRoutes } from './sign-in';
import { slideRoutes } from './slides';
import { stageRoutes } from './stage';
import { createStudios } from './studios';
import { createViewerActs } from './viewers';
import { viewerPages } from './viewer-pages';

/** The public class. */
export const live: AreaFactory = (services) => {
  const { world, messenger } = services;
  const studios = createStudios(services);
  const connections = createConnections(services, studios);

  // Nobody is connected to a server that has just started, and nothing is on air.
  for (const { studio } of Object.values(world.data.lives)) {
    if (!studio) continue;
    Object.assign(studio, { presences: {}, stage: {}, connections: {}, rushed_by: '', main_user_id: '' });
    studio.push = { state: 0, user_id: '', since: 0 };
    for (const viewer of Object.values(studio.viewers)) viewer.online = false;
  }

  messenger.onGone((appId, groupId, userId) => {
    if (appId !== PUBLIC_CLASS_APP_ID) return;
    const live = Object.values(world.data.lives).find(({ room_id }) => room_id === groupId);
    if (!live?.studio?.presences[userId]) return;
    teacherGone({ live, studio: live.studio }, userId, studios, world.now());
    world.changed();
  });

  return {
    routes: {
      ...entryRoutes(services, studios),
      ...pushRoutes(services, studios),
      ...stageRoutes(services, studios, connections),
      ...connectionRoutes(studios, connections),
      ...slideRoutes(services, studios),
      ...chatRoutes(world, studios, connections.end),
      ...signInRoutes(world, studios),
      ...goodsRoutes(services, studios),
      ...previewRoutes(services, studios),
      ...libraryRoutes(services, studios),
      ...clientSettingsRoutes(world),
    },
    raw: [viewerPages(services)],
    testHooks: { live: createViewerActs(services, studios, connections) },
  };
};
