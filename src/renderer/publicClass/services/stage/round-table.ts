import { watch } from 'vue';
import { InStep } from '@foundation/http';
import { SETTLED_MS } from '../../constants/times';
import type { OnlineUser } from '../../records';
import {
  isOwn,
  useMeetingListModule,
  useMulTeachersModule,
  usePublicClassStore,
  useRoomModule,
  useStatusBarModule,
  useTimersModule,
} from '../../store';
import type { ImService, StageReports } from '../contract';
import type { LiveStageDevices } from './devices';
import type { LiveStageGuest } from './guest';
import type { LiveStageHost } from './host';

interface Stage extends StageReports {
  devices: LiveStageDevices;
  host: LiveStageHost;
  guest: LiveStageGuest;
  join(): Promise<void>;
  tellOthers(): void;
}

const nobodyOf = (users: readonly OnlineUser[]) => (user: OnlineUser) =>
  !users.some(({ user_id }) => user_id === user.user_id);
const isMe = ({ user_id }: OnlineUser) => isOwn(user_id);
const isOnStage = ({ on_stage }: OnlineUser) => on_stage === 1;

/** Applies each new list of teachers: clocks, notices, and the presenter's own way onto the stage. */
export function followTeachers(stage: Stage, im: ImService): void {
  const room = useRoomModule();
  const teachers = useMulTeachersModule();

  watch(
    () => teachers.getOnlineUsers,
    (now, before) => {
      const timers = useTimersModule();
      const [onStage, wasOnStage] = [now.filter(isOnStage), before.filter(isOnStage)];
      const linked = onStage.filter(nobodyOf(wasOnStage));
      for (const { user_id } of wasOnStage.filter(nobodyOf(onStage))) timers.stopLinkTimer(user_id);
      for (const user of linked) beginLink(stage, user);
      for (const user of before.filter(nobodyOf(now))) if (!isMe(user)) stage.host.forget(user.user_id);

      // The first list is no news, but may hold a place from before this client began.
      const isFirst = before.length === 0;
      const me = onStage.find(isMe);
      if (me && isFirst) stage.devices.adopt(me);
      else stage.devices.compare(me);
      if (room.isRoundTable && !isFirst) tellNews(stage, now, before, linked);
    },
  );
  bringPresenter(stage);

  const stop = im.on('txIm-enter-room', () => {
    stop();
    setTimeout(() => room.isRoundTable && stage.tellOthers(), SETTLED_MS);
  });
}

/** The clock of a link runs while the server lists its teacher on stage: a join that fails has none. */
function beginLink(stage: Stage, user: OnlineUser): void {
  useTimersModule().startLinkTimer(user.user_id);
  if (isMe(user)) stage.guest.endQuestions();
  else stage.host.forget(user.user_id);
}

function tellNews(
  reports: StageReports,
  now: OnlineUser[],
  before: OnlineUser[],
  connected: OnlineUser[],
): void {
  const came = now.filter(nobodyOf(before));
  const left = before.filter(nobodyOf(now));
  if (came.length + left.length > 0) {
    useMulTeachersModule().moreIncome = !useMeetingListModule().showMeetingList;
  }
  if (!useRoomModule().isHost) return;
  const others = (users: OnlineUser[]) => users.filter((user) => !isMe(user));
  for (const { user_name } of others(came)) reports.emit('step', 'entered', user_name);
  for (const { user_name } of others(left)) reports.emit('step', 'left', user_name);
  for (const { user_name } of others(connected)) reports.emit('step', 'linked', user_name);
}

/**
 * The host is on stage as long as he is in the room, once his devices are chosen; elsewhere the teacher who is live, though
 * he may have left it just before the start.
 */
function bringPresenter(stage: Stage): void {
  const room = useRoomModule();
  const bar = useStatusBarModule();
  const teachers = useMulTeachersModule();
  const belongsThere = () =>
    room.isRoundTable
      ? room.isHost && bar.defaultDeviceTestEnd
      : usePublicClassStore().inClass && !teachers.othersOnStage;
  const isMissing = () =>
    belongsThere() && teachers.getOnlineUsers.some((user) => isMe(user) && !isOnStage(user));
  let isTold = false;
  const place = new InStep(async () => {
    if (!isMissing()) return;
    await stage.join().catch((error) => {
      if (!isTold) stage.emit('failed', 'join', error);
      isTold = true;
      throw error;
    });
  });
  watch(isMissing, (isNow) => {
    isTold = false;
    if (isNow) void place.update();
  });
}
