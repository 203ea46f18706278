/*
 * Connects the recording service with the class window. Commands arrive on the `shareRecord`
 * channel and are looked up in a table that passes them to one `ShareRecordService`; the service's
 * events go back to the class window as messages. On loading, the page also offers a new start if
 * the previous one was marked as crashed.
 */
import type { RecordingCommand, RecordingCommands } from '@common/recording-messages';
import { captureException } from '@foundation/reports';
import { LocalStore } from '@foundation/settings';
import { getConfiguration } from './recorder-api';
import { shareRecordBridge as bridge } from './share-record-bridge';
import { ShareRecordService } from './share-record-service';

// `error` can be empty, for example for scripts of another origin; the message is then all there
// is to report.
window.addEventListener('error', ({ error, message }) => captureException(error ?? message));
window.addEventListener('unhandledrejection', ({ reason }) => captureException(reason));

const service = new ShareRecordService();

// A failure is answered on one channel, a success on two. This also runs for a start that found a
// recording already running.
service.on('shareRecord', ({ type }) => {
  bridge.recordLog({ msg: type });
  if (type === 'startFail') return bridge.sendToBigClassWindow('shareRecord', 'startShareRecordFail');
  bridge.sendToBigClassWindow('canUseShareRecord', 'startShareRecordSuccess');
  bridge.sendToBigClassWindow('shareRecord', 'startShareRecordSuccess');
});

const MAC_AUDIO_REPLIES = {
  installSuccess: 'installMacAudioSuccess',
  openFail: 'openMacAudioFail',
  installWithoutPermission: 'installMacAudioWithoutPermission',
  installFail: 'installMacAudioFail',
} as const;
service.on('macAudio', ({ type }) => bridge.sendToBigClassWindow('macAudio', MAC_AUDIO_REPLIES[type]));

/**
 * Doesn't reject: without a configuration the recording still starts, with the defaults of
 * 1280×720, 15 fps and 600 kbit/s.
 */
async function readConfiguration(app_id: string) {
  try {
    return await getConfiguration(app_id);
  } catch (error) {
    bridge.recordLog({ msg: 'get_conf failed', error: String(error) }, 'error');
    return {};
  }
}

const COMMANDS: { [Kind in keyof RecordingCommands]?: (data: RecordingCommands[Kind]) => unknown } = {
  start({ liveType }) {
    const { id = '', app_id = '' } = bridge.getLessonData();
    // The configuration is passed as a function, so it is requested only when the queued start has
    // its turn and nothing is being recorded yet.
    return service.start({ lesson: { lesson_id: id, app_id }, liveType }, () => readConfiguration(app_id));
  },
  stop: () => service.stop(),
  destroy: () => service.destroy(),
  switchWindow: (source) => service.switchWindow(source),
  closeShareRecordMic: ({ flag }) => service.closeRecordMic(Boolean(flag)),
  // The class window publishes the selected microphone; it only has to be unmuted here.
  setCurrentMicDevice: () => service.closeRecordMic(false),
  // All voices come from the class's audio/video room, so no audio driver is needed on macOS.
  getMacAudioPlugin: () => bridge.sendToBigClassWindow('needToInstallShareRecordPlugin', 'macAudioExist'),
  installMacAudio: () => service.startSystemAudioLoopback(),
};

bridge.registerIpcEvent('shareRecord', ({ type, data }: RecordingCommand) => {
  bridge.recordLog({ type });
  // The cast is needed because TypeScript can't tie `data` to the entry that `type` selects. Kinds
  // without an entry are only logged.
  (COMMANDS[type] as ((data: object) => unknown) | undefined)?.(data);
});

/** A class that was being recorded starts the recorder again. */
const offerStart = () => bridge.sendToBigClassWindow('canUseShareRecord', 'canUseShareRecord');
service.on('brokenOff', offerStart);
// The previous recording page has crashed.
if (LocalStore.getSingleData('shareRecordCrashed')) {
  // Reset first, so that the next load of the page doesn't offer a start for the same crash.
  LocalStore.setData({ shareRecordCrashed: 0 });
  offerStart();
}
