/*
 * Carries a helper's pointer and keys to the student whose screen is watched, and on the student's
 * side hands arriving commands to the robot. Events on the picture are turned into positions
 * within the video and go out through send, provided mayHelp holds. A press remembers its student
 * in pressedFor; moves and the release go to him until release clears it, even if another student
 * is shown by then. On the receiving side obey checks the share, the sender and the addressee
 * before it passes a command on.
 */
import { useEventListener } from '@vueuse/core';
import { computed, onScopeDispose, watch, type Ref } from 'vue';
import { isOwnRoleTeacher } from '@common/roles';
import { steadyNow } from '@common/steady-time';
import { usePersonalInfoModule, useScreenShareModule, useUsersModule } from '@classroom/store';
import { findMember, isStudentMember } from '@classroom/store/members';
import type { MemberRecord } from '@common/records';
import { RobotCommands, type RemoteInput, type RemotePosition } from '@common/remote-control';
import { useClassroom } from '../page';
import { useRemoteKeys } from './use-remote-keys';

/** Pointer moves travel about 20 times a second. */
const MOVE_INTERVAL_MS = 50;
const LEFT = 0;
const MIDDLE = 1;

interface Size {
  width: number;
  height: number;
}
interface Box extends Size {
  left: number;
  top: number;
}

/** The picture fills its view in one direction and stands in the middle of the other. */
export function pictureBox(view: Box, picture: Size): Box {
  // The smaller ratio lets the whole picture fit. A 1920 × 1080 picture in an 800 × 600 view gets
  // 800 / 1920, so it measures 800 × 450 and starts 75 below the view's top.
  const scale = Math.min(view.width / picture.width, view.height / picture.height);
  // A video without a size yet gives Infinity or NaN, a view without one gives 0: the view itself
  // then serves as the box.
  if (!Number.isFinite(scale) || scale <= 0) return view;
  const [width, height] = [picture.width * scale, picture.height * scale];
  return {
    left: view.left + (view.width - width) / 2,
    top: view.top + (view.height - height) / 2,
    width,
    height,
  };
}

/** Nothing beside the picture; what is dragged out of it stays at its edge. */
export function positionIn(
  { left, top, width, height }: Box,
  x: number,
  y: number,
  isDragged = false,
): RemotePosition | undefined {
  const within = (value: number, length: number) => Math.min(Math.max(value, 0), length);
  // With that 800 × 450 box at top 75, the point (400, 50) lies 25 above the picture. A click
  // there yields undefined, a drag yields (400, 0).
  const [clientX, clientY] = [within(x - left, width), within(y - top, height)];
  const isOutside = clientX !== x - left || clientY !== y - top;
  return isOutside && !isDragged ? undefined : { clientX, clientY, video: { width, height } };
}

/** Remote control: a teacher operates the computer of the student whose whole screen he watches. */
export function useRemoteHelp(view: Ref<HTMLElement | null>) {
  const { services } = useClassroom();
  const { quorvoTrtc, remoteControl } = services;
  const share = useScreenShareModule();
  const self = usePersonalInfoModule();
  const memberOf = (userId: string) => findMember(useUsersModule().users, userId);

  const isWholeScreen = () =>
    share.getIsMultiShare && share.getCurrentSharingUserDetail.selectTabType === 'screen';

  // Being online is part of the condition, so help ends, and a held button is released, when the
  // student drops out.
  const mayHelp = computed(() => {
    const { userId, isAllowRemoteControl } = share.getCurrentSharingUserDetail;
    const isOther = userId !== self.getSelfUserId;
    return Boolean(
      self.selfIsStaff && isOther && isWholeScreen() && isAllowRemoteControl && memberOf(userId)?.is_online,
    );
  });

  /* Sending. */

  let pressedFor = '';
  let lastMove = 0;
  /** Moved since the last command. */
  let waitingMove: PointerEvent | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function send(command: number, remoteData?: RemoteInput, puppetId = share.getCurrentSharingUserId): void {
    // A command without data, such as the release, carries only the puppetId, as JSON leaves out
    // undefined.
    quorvoTrtc.sendCustomCmdMsg(command, JSON.stringify({ puppetId, remoteData }));
  }

  function positionOf(event: MouseEvent, isDragged?: boolean) {
    const box = view.value!.getBoundingClientRect();
    const { videoWidth = 0, videoHeight = 0 } = view.value!.querySelector('video') ?? {};
    const picture = pictureBox(box, { width: videoWidth, height: videoHeight });
    return positionIn(picture, event.clientX, event.clientY, isDragged);
  }

  function click(command: number, event: MouseEvent): void {
    const position = positionOf(event);
    if (position) send(command, position);
  }

  function press(event: PointerEvent): void {
    if (!mayHelp.value) return;
    // Scrolling by the middle button would take its release away.
    event.preventDefault();
    // Keys go there too from now on.
    view.value?.focus();
    const position = positionOf(event);
    // Another button, or a press beside the picture, still moves the focus but starts no drag.
    if (event.button !== LEFT || !position) return;
    pressedFor = share.getCurrentSharingUserId;
    lastMove = steadyNow();
    send(RobotCommands.PRESS, position);
  }

  function move(event: PointerEvent): void {
    if (!pressedFor) return;
    waitingMove = event;
    // After a move sent 20 ms ago the pause is 30 ms. Later events replace waitingMove but keep
    // the running timer, so the newest position goes out when it fires.
    const pause = lastMove + MOVE_INTERVAL_MS - steadyNow();
    if (pause <= 0) sendMove();
    else timer ??= setTimeout(sendMove, pause);
  }

  function sendMove(): void {
    clearTimeout(timer);
    timer = undefined;
    // The view may be gone by the time the timer fires or the scope ends; the move is then
    // dropped.
    if (waitingMove && view.value) send(RobotCommands.DRAG, positionOf(waitingMove, true), pressedFor);
    waitingMove = undefined;
    lastMove = steadyNow();
  }

  /** Also outside of the picture: otherwise the button would stay pressed at the student's computer. */
  function release(): void {
    if (!pressedFor) return;
    // The last move has to arrive before the release, or a dragged object would be dropped at an
    // older position.
    if (waitingMove) sendMove();
    send(RobotCommands.RELEASE, undefined, pressedFor);
    pressedFor = '';
  }

  function letGo(event: PointerEvent): void {
    // The left button counts wherever it is let go, the middle one only over the view. The right
    // one comes through contextmenu.
    if (event.button === LEFT) release();
    else if (event.button === MIDDLE && mayHelp.value && view.value?.contains(event.target as Node)) {
      click(RobotCommands.MIDDLE_CLICK, event);
    }
  }

  function openMenu(event: MouseEvent): void {
    if (!mayHelp.value) return;
    event.preventDefault();
    click(RobotCommands.RIGHT_CLICK, event);
  }

  useEventListener(view, 'pointerdown', press);
  useEventListener(view, 'contextmenu', openMenu);
  // Listens at the window, since a drag may leave the picture and end outside of it.
  useEventListener(window, 'pointermove', move);
  useEventListener(window, 'pointerup', letGo);
  // After either of these the pointerup may not come.
  useEventListener(window, ['pointercancel', 'blur'], release);
  useRemoteKeys(
    view,
    () => mayHelp.value,
    (key) => send(RobotCommands.KEY, key),
  );
  watch(mayHelp, (isAllowed) => {
    if (!isAllowed) release();
    if (isOwnRoleTeacher(self.role) || self.userInfo.on_platform) return;
    // In a live with an audience only people on the podium may send commands.
    if (isAllowed) quorvoTrtc.switchAnchorRole();
    else quorvoTrtc.switchAudienceRole();
  });

  // The watch above reacts only to a change of mayHelp. Whoever leaves the podium while helping
  // has to take the role here.
  watch(
    () => self.userInfo.on_platform,
    (isOnPodium) => !isOnPodium && mayHelp.value && quorvoTrtc.switchAnchorRole(),
  );

  /* Receiving. */

  const isStaff = (member?: Readonly<MemberRecord>) => Boolean(member && !isStudentMember(member));

  function obey({ cmdId, msg, userId }: { cmdId: number; msg: string; userId: string }): void {
    // Commands count only while this client shares its whole screen in a share of several, and
    // only from a known member who isn't a student.
    if (!share.getIsSelfScreenSharing || !isWholeScreen() || !isStaff(memberOf(userId))) return;
    let command: { puppetId?: string; remoteData?: RemoteInput } | null;
    try {
      command = JSON.parse(msg);
    } catch {
      return;
    }
    // The text "null" parses without an error, hence the optional access. Commands for another
    // student are dropped.
    if (command?.puppetId === self.getSelfUserId) remoteControl.sendToRobot(cmdId, command.remoteData);
  }

  const stop = quorvoTrtc.on('on-recv-custom-cmd-msg', obey);
  onScopeDispose(() => {
    // Must run on disposal too, as no pointerup is heard afterwards.
    release();
    stop();
  });

  return { mayHelp };
}
