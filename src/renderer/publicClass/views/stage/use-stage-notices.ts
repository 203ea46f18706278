/*
 * Turns the events of the stage service into toasts and dialogs for the teacher. Tables and small
 * functions map each event to a notice, a pair of toast type and text, and one helper shows it.
 * Some toasts are kept after showing, so that a later event can close them: the one for an
 * accepted student when the link is made, the one for a switched device when the device turns out
 * not to work. The listeners are registered together and handed to the scope that calls this.
 */
import { watch } from 'vue';
import { RoleTypes } from '@common/live-messages';
import { useDevice } from '@foundation/devices/use-device';
import { failureText, HttpFailure } from '@foundation/http';
import { t, type TextKey } from '@foundation/language';
import { isConfirmed, toast, type Toast } from '@foundation/ui';
import type { ToastType } from '@foundation/ui/toast/notice';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { usePublicClass } from '../../page';
import type { OnlineUser } from '../../records';
import type { Device, StageEvents } from '../../services/contract';
import { teacherNamed, usePublicClassStore, useRoomModule, useStatusBarModule } from '../../store';
import { viewText } from './texts';

/**
 * The type doubles as the name of the toast method that shows the text.
 */
type Notice = [type: ToastType, text: string];

const SHORT_NAME = 4;
/** The server's code for an order about a student who watches no more. */
const HAS_LEFT = 3;

/**
 * Four characters are kept: "Anna" stays as it is, "Maria" becomes "Mari...".
 */
const shortened = (name: string) => (name.length > SHORT_NAME ? `${name.slice(0, SHORT_NAME)}...` : name);

/**
 * Being a record over the event's own names, it doesn't compile while a step lacks its notice. The
 * entries are functions because the texts need the name that comes with the event, and so they are
 * looked up when it happens and not when the module loads.
 */
const STEPS: Record<StageEvents['step'][0], (name: string) => Notice> = {
  entered: (name) => ['warning', teacherNamed(name) + t('l_enterLive')],
  left: (name) => ['warning', teacherNamed(name) + t('l_leaveLive')],
  linked: (x) => ['success', t('l_lecturerConnected', { x })],
  linkEnded: (x) => ['success', t('l_connectEnded', { x })],
  inviteWithdrawn: () => ['success', t('l_canceled')],
  guestQuit: (name) => ['warning', teacherNamed(name) + t('l_smallEnd')],
  noAnswer: (name) => ['warning', teacherNamed(name) + t('l_lecturerNotAnswer')],
  inviteCancelled: (name) => [
    'success',
    t('l_cancelInviteLecturer_1') + teacherNamed(name) + t('l_cancelInviteLecturer_2'),
  ],
  invitationDeclined: (name) => ['warning', teacherNamed(name) + t('l_rejectToConnect')],
  applicantRefused: (x) => ['warning', t('l_lecturerRejected', { x })],
  notConnected: (name) => ['warning', viewText('notConnected', { name })],
  invitedByVideo: () => ['success', t('l_hasSentVideoInvition')],
  invitedByVoice: () => ['success', t('l_hasSentVoiceInvition')],
  studentAccepted: (name) => ['success', t('l_acceptedApplyAndWait', { x: shortened(name) })],
};

/**
 * What happens to this teacher's own link needs no name, so keys are enough here; they are
 * translated when the event arrives.
 */
const OWN_STEPS: Record<StageEvents['ownStep'][0], [type: ToastType, key: TextKey]> = {
  applied: ['info', 'l_waitApprove'],
  noAnswer: ['warning', 'l_presenterNotProcessInvitation'],
  applicationRefused: ['warning', 'l_presenterDeclined'],
  invitationDeclined: ['warning', 'l_reject'],
  invitationExpired: ['warning', 'l_inviteTimeout'],
  linked: ['success', 'l_connected'],
  linkEnded: ['success', 'l_endLink'],
  endedByHost: ['warning', 'l_presenterEnd'],
  hostLeft: ['warning', 'l_presenterLeaveRemind'],
  endedWithHost: ['warning', 'l_presenterLeaveAndEnd'],
};

/**
 * The two reasons left out are explained in a dialog instead. Leaving them out of the type makes
 * the listener below handle them before it looks in here.
 */
const REFUSALS: Record<Exclude<StageEvents['refused'][0], 'fullStage' | 'notOnStage'>, () => Notice> = {
  badNetwork: () => ['info', t('l_networkNotOk')],
  placesTaken: () => ['warning', viewText('placesTaken')],
  notSent: () => ['error', viewText('notSent')],
  noCamera: () => ['warning', t('l_noCamera')],
  devicesNotTold: () => ['warning', viewText('devicesNotTold')],
  microphoneNotSwitched: () => ['warning', viewText('microphoneNotSwitched')],
  oldClientOn: () => ['warning', t('l_lowVersionTips') + t('l_lowVersionOpen')],
  oldClientOff: () => ['warning', t('l_lowVersionTips') + t('l_lowVersionClose')],
};

/**
 * A switch the teacher made himself is confirmed as a success. One made by the host is a warning,
 * except that a camera turned on by the host also reads as a success.
 */
function switchedNotice(device: Device, isOn: boolean, by: 'self' | 'host'): Notice {
  const isCamera = device === 'camera';
  if (by === 'self') {
    return ['success', t(isCamera ? 'l_CameraAlready' : 'l_MicAlready') + t(isOn ? 'l_MicOn' : 'l_MicOff')];
  }
  if (isCamera && isOn) return ['success', t('c_camera') + t('l_cameraOpen')];
  // For the host's switches the verb comes before the device; above, for the teacher's own, it
  // comes after.
  const what = t(isOn ? 'l_MicOn' : 'l_close') + t(isCamera ? 'l_yourCamera' : 'l_yourMicro');
  return ['warning', `${t('l_roundHost')} ${what}`];
}

/**
 * Words an order that this teacher gave about somebody else's device. Turning on a camera, or a
 * student's microphone, is worded as an invitation and shown as information; the other orders read
 * as done.
 */
function orderedNotice(device: Device, isOn: boolean, { user_name: x, role_type }: OnlineUser): Notice {
  const isStudent = role_type === RoleTypes.student;
  if (device === 'camera') {
    if (isOn) return ['info', `${t('l_inviteOpen')}“${x}”${t('l_turnOnCamera')}`];
    // Teachers are named with their role before the name, students without it.
    const role = isStudent ? '' : t('l_teacherConnecting1');
    return ['success', `${t('l_studentClose')} ${role}“${x}”${t('l_cameraDe')}`];
  }
  if (isStudent) {
    return isOn ? ['info', t('l_hasInviteTurnOnMicro', { x })] : ['success', t('l_microDisabled', { x })];
  }
  return ['success', `${t(isOn ? 'l_openTeacherMic' : 'l_closeTeacherMic')}“${x}”${t('l_micDe')}`];
}

/**
 * Orders about a student have one special case, the server's code for somebody who has left; other
 * failures there are worded by the error itself. The remaining orders are errors and pass a usual
 * text along, except sorting, which has none.
 */
function failureNotice(order: StageEvents['failed'][0], error: unknown): Notice {
  if (order === 'student') {
    const hasLeft = error instanceof HttpFailure && error.code === HAS_LEFT;
    return ['warning', hasLeft ? t('l_studentHasLeft') : failureText(error)];
  }
  const usual = { join: t('l_failConnect'), endLink: t('l_failedEndChat'), sort: undefined };
  return ['error', failureText(error, usual[order])];
}

/**
 * The dialog only informs, so its answer is dropped and callers go on without waiting.
 */
const explain = (title: string) => void isConfirmed({ title, confirmText: t('c_iKnow'), cancelText: '' });

/**
 * The kind of live is read at the call, so the text fits the room as it is then. It is exported
 * because views may need the same explanation without an event.
 */
export const tellNotOnStage = () =>
  explain(t(useRoomModule().isRoundTable ? 'l_noCurrently' : 'l_noBroadcast'));

/** Tells the teacher what happens on stage. */
export function useStageNotices(): void {
  const { stage, quorvoTim, quorvoTrtc } = usePublicClass().services;
  /** By the names of students who have been accepted and aren't linked yet. */
  const awaited = new Map<string, Toast>();
  // Returns the toast, which is what lets the listeners below keep it and close it later.
  const tell = ([type, text]: Notice) => toast[type](text);
  const switched: Partial<Record<Device, Toast>> = {};
  // Whether a device that is on really works shows only later.
  for (const device of ['camera', 'microphone'] as const) {
    const { problem } = useDevice(quorvoTrtc.devices, device);
    // A success already on screen would contradict the problem, so the device's last notice is
    // closed as soon as one is found. If nothing was switched yet, there is nothing to close.
    watch(problem, (hasFailed) => hasFailed && switched[device]?.close());
  }
  endWithScope(
    stage.on('step', (step, name) => {
      // The full name is the key, not the shortened one in the text, because the message about the
      // connection is looked up by the full name.
      const notice = tell(STEPS[step](name));
      if (step === 'studentAccepted') awaited.set(name, notice);
    }),
    quorvoTim.on('updateOnlineList', ({ ext_desc, from_user_name: name }) => {
      // Messages without a name, or about somebody who wasn't accepted here, close nothing.
      if (ext_desc === 'connect_success' && name) awaited.get(name)?.close();
    }),
    stage.on('ownStep', (step) => {
      const [type, key] = OWN_STEPS[step];
      tell([type, t(key)]);
    }),
    stage.on('switched', (device, ...change) => (switched[device] = tell(switchedNotice(device, ...change)))),
    stage.on('ordered', (...order) => tell(orderedNotice(...order))),
    stage.on('refused', (reason) => {
      // These two must come first: they have no entry in the table.
      if (reason === 'notOnStage') tellNotOnStage();
      else if (reason === 'fullStage') explain(t('l_connLimit'));
      else tell(REFUSALS[reason]());
    }),
    stage.on('failed', (...failure) => tell(failureNotice(...failure))),
  );
  welcome();
}

/** Explains the kind of live after the test of the devices. */
function welcome(): void {
  const bar = useStatusBarModule();
  const room = useRoomModule();
  // It isn't immediate, so it speaks when the condition becomes true, whichever half comes last:
  // the end of the device test or the room turning out to be a round table.
  watch(
    () => bar.defaultDeviceTestEnd && room.isRoundTable,
    (isNow) => {
      if (!isNow) return;
      // The host gets a reminder of his part; everybody else reads which kind of live it is and
      // that they can connect.
      if (room.isHost) return void toast.success(t('l_roundTablePresenterRemind'));
      const kind = t(usePublicClassStore().isDaviv ? 'l_micMode' : 'l_roundTable');
      toast.warning(t('l_currentLiveIs') + kind + t('l_canConnect'));
    },
  );
}
