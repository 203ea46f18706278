/*
 * Connects a viewer to a live and draws nothing. `Room` is mounted when both entry and state are
 * there; it opens the talk and tells the server when the viewer is on stage.
 */
import { createApp, h, watch } from 'vue';
import { ConnectStates } from '@common/live-messages';
import { useLiveConnection, type LiveConnection } from '@platform/viewer/live-connection';
import { useTalk, type Talk } from '@platform/viewer/talk/use-talk';
import type { ViewerEntry } from '@platform/viewer/wire';

/** The page of a live's viewer without its views; pictures flow as soon as somebody may send them. */
export function watchLive(aliveId: string, token: string) {
  // Stored before mounting, since the connection is made in the setup.
  localStorage.setItem('viewer', token);
  let live!: LiveConnection;
  let talk: Talk | undefined;
  const Room = {
    props: ['entry'],
    setup({ entry }: { entry: ViewerEntry }) {
      talk = useTalk(live, entry);
      // No connection counts as state 0. `immediate` covers a viewer whose link was agreed before
      // the room was mounted.
      watch(
        () => live.state.value!.on_air && (live.state.value!.connection?.state ?? 0) >= ConnectStates.agreed,
        (isOnStage) => void (isOnStage && live.ask('connected').catch(() => {})),
        { immediate: true },
      );
      return () => null;
    },
  };
  const app = createApp({
    setup() {
      live = useLiveConnection(aliveId);
      return () => {
        const entry = live.entry.value;
        // `Room` reads its entry just once, so a new sign has to mount it anew.
        return entry && live.state.value ? h(Room, { key: entry.account.sign, entry }) : null;
      };
    },
  });
  app.mount(document.createElement('div'));
  return { live, talk: () => talk };
}

export type ViewerPage = ReturnType<typeof watchLive>;
