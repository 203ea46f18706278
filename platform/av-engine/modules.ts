/*
 * Builds the media modules of one engine and wires them together through callbacks. New pictures
 * go from the camera and the screen capture to the publisher and the local views, new sound goes
 * from the microphone to the publisher, and the tracks of other users go from the room to the
 * remote views and the loudspeakers. User id, mute state and the choice of computer sound sit in
 * one shared object. Several callbacks name constants that are assigned further down, so these
 * must not fire while the modules are still being constructed.
 */
import { RoleType } from './constants';
import type { AvHost } from './contract';
import type { DeviceCatalog } from './devices/catalog';
import type { EngineProblem } from './errors';
import { EngineEventHub } from './events';
import type { MediaRoom, MediaRoomOptions } from './media-room';
import { Camera } from './media/camera';
import { Figures } from './media/figures';
import { Publisher } from './media/publisher';
import { ScreenCapture } from './media/screen';
import { ScreenSources } from './media/screen-sources';
import { EffectsControl } from './media/effects-control';
import { PictureProcessor } from './picture/processor';
import { SoundTests } from './sound/device-tests';
import { Loudspeakers } from './sound/loudspeakers';
import { Microphone } from './sound/microphone';
import { VolumeReports } from './sound/volume-reports';
import { LocalViews } from './views/local-views';
import { RemoteViews } from './views/remote-views';
import { ScreenView } from './views/screen-view';
import { COMMAND_LIMITS, RateLimit } from './wire';

export interface EngineOptions {
  host: AvHost;
  devices: DeviceCatalog;
  createRoom(options: MediaRoomOptions): MediaRoom;
}

/** Creates the modules of one engine and connects their callbacks. */
export function createModules({ host, devices, createRoom }: EngineOptions) {
  const events = new EngineEventHub();
  // Callbacks read these fields when they run, so a changed field has no effect by itself: a new
  // `muted` reaches the publisher with the next soundChanged().
  const own = { userId: '', role: RoleType.TRTCRoleAnchor, muted: false, computerSound: false };
  const room = createRoom({
    events,
    onTrack: showTracks,
    onTestSources: (list) => sources.prepare(list),
  });

  const processor = new PictureProcessor();
  // The sign of the code picks the event: 3 becomes a warning, -3 an error, and 0 counts as an
  // error too.
  const onProblem = ({ code, message }: EngineProblem) =>
    events.emit(code > 0 ? 'onWarning' : 'onError', code, message);
  const camera: Camera = new Camera({
    devices,
    processor,
    label: () => own.userId,
    onPicture: picturesChanged,
    onOpened: () => events.emit('onDeviceOpened', 'camera'),
    onProblem,
    // `effects` is assigned only further down; the arrow looks it up when called, so the camera
    // can be built first.
    onEffectsLost: (reason) => effects.fail(reason),
  });
  const microphone: Microphone = new Microphone({
    devices,
    onSound: soundChanged,
    onOpened: () => events.emit('onDeviceOpened', 'microphone'),
    onProblem,
  });
  const screen: ScreenCapture = new ScreenCapture({
    events,
    onPicture() {
      picturesChanged();
      screenView.refresh(screen.picture?.track);
      // Undefined goes in while computer sound is not wanted, even if the capture has sound.
      microphone.mixIn(own.computerSound ? screen.sound : undefined);
    },
    onChange: () => publisher.publishPictures(),
  });
  const publisher = new Publisher(room, { camera, microphone, screen });

  const loudspeakers = new Loudspeakers(devices, events);
  const localViews = new LocalViews(camera, events);
  const screenView = new ScreenView(events);
  const views = new RemoteViews(events, room);
  const sources = new ScreenSources(host, () => events.emit('onScreenSourcesRefreshed'));
  const volumes = new VolumeReports(events, room, microphone);
  const soundTests = new SoundTests(events, microphone, loudspeakers);
  const figures = new Figures(events, room, host);

  const effects = new EffectsControl(camera, host);
  const stopListening = devices.listen((deviceId, kind, change) => {
    // A module hears only of a device that became active, and it does so before the event goes
    // out. The lookup leads the kind 'speaker' to the loudspeakers.
    if (change === 'active') ({ camera, microphone, speaker: loudspeakers })[kind].deviceChanged();
    events.emit('onDeviceChange', deviceId, kind, change);
  });

  function showTracks(userId: string): void {
    views.refresh(userId);
    loudspeakers.play(userId, room.track(userId, 'audio'));
  }

  function setOwnUser(userId: string): void {
    own.userId = userId;
    // The camera gets its label from own.userId, so the id must be stored before this call.
    camera.deviceChanged();
  }

  function setComputerSound(wanted: boolean): void {
    own.computerSound = wanted;
    microphone.mixIn(wanted ? screen.sound : undefined);
  }

  function picturesChanged(): void {
    publisher.publishPictures();
    localViews.refresh();
  }

  function soundChanged(): void {
    publisher.publishSound(own.muted);
  }

  function destroy(): void {
    // Device news is cut off first, as it would call into modules that are being shut down.
    stopListening();
    figures.stop();
    sources.destroy();
    room.close();
    volumes.setInterval(0);
    soundTests.stopMicrophone();
    soundTests.stopSpeaker();
    screen.stop();
    localViews.stop('preview');
    localViews.stop('test');
    views.destroy();
    microphone.destroy();
    events.clear();
  }

  return {
    camera,
    commandRate: new RateLimit(COMMAND_LIMITS.perSecond, 1000),
    destroy,
    devices,
    effects,
    events,
    figures,
    // The path comes back unchanged if the host has no fileUrl or gets null or undefined from it.
    fileUrl: (path: string) => host.fileUrl?.(path) ?? path,
    localViews,
    loudspeakers,
    microphone,
    own,
    publisher,
    room,
    screen,
    screenView,
    setComputerSound,
    setOwnUser,
    soundChanged,
    soundTests,
    sources,
    views,
    volumes,
  };
}
