/*
 * Joins a live class as a viewer and keeps what the server pushes: state events are merged over
 * the state from the greeting, board events are collected in order of arrival.
 */
import { SignallingClient } from '../../../platform/signalling/client';
import {
  BOARD_EVENT,
  STATE_EVENT,
  VIEWER_PATH,
  type ViewerEntry,
  type ViewerState,
} from '../../../platform/viewer/wire';

/** The line of a viewer's page, in Node; `ask` sends whatever a program likes. */
export async function watchLive(origin: string, aliveId: string, token = '') {
  let state = {} as ViewerState;
  const drawn: string[] = [];
  const client = new SignallingClient({
    address: origin.replace('http', 'ws') + VIEWER_PATH,
    greeting: () => ({ op: 'enter', data: { alive_id: aliveId, token, language: 'en' } }),
    onPush(event, data) {
      if (event === STATE_EVENT) state = { ...state, ...data };
      if (event === BOARD_EVENT) drawn.push(data);
    },
    onGreeted: (entry: ViewerEntry) => void (state = entry.state),
  });
  const entry: ViewerEntry = await client.open();
  // `now` is a function because each push replaces `state`; `drawn` stays one array and keeps
  // growing.
  return { ...entry, client, drawn, ask: client.request.bind(client), now: () => state };
}

export type Watcher = Awaited<ReturnType<typeof watchLive>>;
