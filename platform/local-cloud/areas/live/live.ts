/*
 * Puts the public class together from its parts and hands the platform their routes, hub, raw
 * pages and test hook. The parts share one set of studios and connections, so a change made
 * through one route is seen by the others. They are built in the order in which they need each
 * other: connections on top of studios, push on top of both. Lost lines of teachers are followed
 * here too, because ending a teacher's part touches presence, stage, layout and push at once.
 */
import { PUBLIC_CLASS_APP_ID } from '../../app-ids';
import type { AreaFactory } from '../../contract';
import type { Live } from '../../world/model';
import type { Studio } from '../../world/studio-model';
import { backgroundRoutes } from './background';
import { chatRoutes } from './chat';
import { clientSettingsRoutes } from './client-settings';
import { connectionRoutes } from './connection-routes';
import { createConnections } from './connections';
import { entryRoutes } from './entry';
import { passDeviceOrders } from './device-orders';
import { goodsRoutes } from './goods';
import { keepHeardChat } from './heard-chat';
import { dropStream } from './layouts';
import { libraryRoutes } from './library';
import { announcedLiveRoutes } from './announced-lives';
import { createPush } from './push';
import { awaitReturns } from './returns';
import { signInRoutes } from './sign-in';
import { slideRoutes } from './slides';
import { stageRoutes } from './stage';
import { createStageList } from './stage-list';
import { createStudios } from './studios';
import { createForms } from './tools/forms';
import { createToolPages } from './tools/tool-pages';
import { sentDocuments } from './viewers/documents';
import { createViewerHub } from './viewers/hub';
import { viewerPages } from './viewers/pages';
import { viewerPictures } from './viewers/pictures';
import { createViewers, viewerActs } from './viewers';

/** The public class. */
export const live: AreaFactory = (services) => {
  const { world, messenger, media } = services;
  const studios = createStudios(services);
  const connections = createConnections(services, studios);
  const push = createPush(services, studios, connections);
  const stageList = createStageList(services, studios, connections);
  const forms = createForms(world, studios);
  const toolPages = createToolPages(services, studios, forms);
  const viewers = createViewers(services, studios, connections);
  keepHeardChat(services, studios, viewers);
  passDeviceOrders(services, connections);

  /** Ends this teacher's presence, place on stage, shared screen and push. */
  function endPart(live: Live, studio: Studio, userId: string): void {
    // Presence and place go first and the message last, so that clients who ask for the list on
    // hearing it find him gone.
    delete studio.presences[userId];
    delete studio.stage[userId];
    dropStream(studio, userId);
    // Sends the pause if he was presenting or about to, and so has to come before the list
    // message; clients get the two in this order.
    push.presenterGone(live, studio, userId);
    studios.sync(live, 'updateOnlineList');
  }

  const returns = awaitReturns(services, { endPart, viewers, connections });

  /** Viewers still get the pictures of a teacher who has lost only the messages. */
  function followGone(appId: string, roomId: string, userId: string): void {
    // Compares with the teachers' room only, so a student who drops out of the viewers' group
    // matches no live here.
    const live = Object.values(world.data.lives).find(({ room_id }) => room_id === roomId);
    if (appId !== PUBLIC_CLASS_APP_ID || !live?.studio) return;
    // Messenger and media both report here. The first line to break finds the other still up and
    // stops at this point; the second one ends the part.
    if (returns.isConnected(live, userId)) return;
    endPart(live, live.studio, userId);
    // The callback is not awaited by its caller, so the promise is dropped on purpose.
    void world.changed();
  }
  messenger.onGone(followGone);
  media.onLeft(followGone);

  // The tables are spread into one object: if two of them had the same path, the later would
  // silently replace the earlier.
  return {
    routes: {
      ...entryRoutes(services, studios, endPart, push, returns),
      ...push.routes,
      ...backgroundRoutes(studios),
      ...toolPages.routes,
      ...stageRoutes(studios, connections, stageList),
      ...connectionRoutes(studios, connections),
      ...slideRoutes(services, studios),
      ...chatRoutes(world, studios, connections.mute),
      ...signInRoutes(world, studios),
      ...goodsRoutes(services, studios),
      ...announcedLiveRoutes(services, studios),
      ...libraryRoutes(services, studios),
      ...clientSettingsRoutes(world),
    },
    hubs: [createViewerHub(services, { viewers, connections, stageList, forms })],
    raw: [viewerPages(services), viewerPictures(services), sentDocuments(services), toolPages.page],
    testHooks: { live: viewerActs(viewers, studios, connections) },
  };
};
