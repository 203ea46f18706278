/*
 * Assembles an engine from its parts and routes news between them. Local pictures and sound reach
 * the publisher, which works on the outgoing media; a change there updates the members and is then
 * announced by the room. Media of others is shown or played according to what the members publish
 * and what the local user wishes. Entering and leaving the room start and stop the figures and the
 * watch on pressure. The callbacks refer to parts created later, so the parts must not call them
 * during construction.
 */
import type { AvHost } from './contract';
import type { DeviceCatalog } from './devices/catalog';
import type { EngineProblem } from './errors';
import { EngineEventHub } from './events';
import type { Journal } from './journal';
import { Camera } from './media/camera';
import { Figures } from './media/figures';
import { Outgoing } from './media/outgoing';
import { followPressure } from './media/pressure';
import { Publisher } from './media/publisher';
import { ScreenCapture } from './media/screen';
import { ScreenSources } from './media/screen-sources';
import { EffectsControl } from './picture/effects-control';
import { PictureStudio } from './picture/studio';
import { Members } from './room/members';
import { Room, type AnyPush } from './room/room';
import { Wishes } from './room/wishes';
import { SoundTests } from './sound/device-tests';
import { Loudspeakers } from './sound/loudspeakers';
import { Microphone } from './sound/microphone';
import { VolumeReports } from './sound/volume-reports';
import { LocalViews } from './views/local-views';
import { RemoteViews } from './views/remote-views';
import { ScreenView } from './views/screen-view';

export interface EngineOptions {
  address: string;
  host: AvHost;
  devices: DeviceCatalog;
  journal: Journal;
}

/** What an engine is made of, and how news travel between the parts. */
export function createParts({ address, host, devices, journal }: EngineOptions) {
  const events = new EngineEventHub();
  const own = { userId: '', muted: false, computerSound: false };

  // The members are brought up to date before the room announces the change, so the announcement
  // can already rely on them.
  const outgoing = new Outgoing((kind) => {
    members.update(kind);
    room.announce();
  });
  const wishes = new Wishes((userId) => {
    members.tellWants(userId);
    // Without a user id the wish concerns everybody, so the media of each known member is shown
    // anew.
    if (userId === undefined) members.all().forEach((peer) => showMedia(peer.userId));
    else showMedia(userId);
  });
  const members: Members = new Members({
    events,
    outgoing,
    wishes,
    request: (op, data) => room.request(op, data),
    onMedia: showMedia,
  });
  // Nobody waits for this preparation, which keeps the creation of the parts synchronous.
  void members.prepare();
  // Does nothing until a room is entered, so that it can be called at any time without a check.
  let forgetPressure = () => {};
  const room = new Room({
    address,
    events,
    outgoing,
    members,
    onEntered({ journal: isRead }) {
      figures.start();
      // Ends an earlier watch before the next one starts; entering twice without leaving would
      // otherwise keep two of them running. After onLeft the variable still holds the old
      // function, so that one must bear a second call.
      forgetPressure();
      forgetPressure = followPressure((count) => outgoing.setPicturesPerSecond(count));
      // The journal is read only if the room said on entering that it takes it; the entries then
      // travel as a 'journal' request.
      if (isRead) journal.read((calls) => room.request('journal', { calls }));
    },
    onLeft() {
      journal.keep();
      figures.stop();
      forgetPressure();
    },
    onTestPush,
  });

  const studio = new PictureStudio();
  // Codes above zero are warnings; zero and negative codes go out as errors.
  const onProblem = ({ code, message }: EngineProblem) =>
    events.emit(code > 0 ? 'onWarning' : 'onError', code, message);
  const camera: Camera = new Camera({
    devices,
    studio,
    label: () => own.userId,
    onPicture: picturesChanged,
    onProblem,
  });
  const microphone: Microphone = new Microphone({ devices, onSound: soundChanged, onProblem });
  const screen: ScreenCapture = new ScreenCapture({
    events,
    onPicture() {
      picturesChanged();
      screenView.refresh(screen.picture?.track);
      // The capture's sound is looked up again with every picture change, because it may have
      // started or ended along with the picture. If computer sound is not wanted, undefined is
      // passed.
      microphone.mixIn(own.computerSound ? screen.sound : undefined);
    },
    onPause: (paused) => publisher.pauseScreen(paused),
  });
  const publisher = new Publisher(outgoing, { camera, microphone, screen });

  const loudspeakers = new Loudspeakers(devices, events);
  const localViews = new LocalViews(camera, events);
  const screenView = new ScreenView(events);
  const views = new RemoteViews(events, members, wishes);
  const sources = new ScreenSources(host);
  const volumes = new VolumeReports(events, members, microphone);
  const soundTests = new SoundTests(events, microphone, loudspeakers);
  const figures = new Figures(events, room, members, host);

  const effects = new EffectsControl(camera, host);
  const stopListening = devices.listen((deviceId, kind, change) => {
    // Other changes than 'active' are only reported. For an active device the matching part
    // switches first, then the event is emitted.
    if (change === 'active') ({ camera, microphone, speaker: loudspeakers })[kind].deviceChanged();
    events.emit('onDeviceChange', deviceId, kind, change);
  });

  function showMedia(userId: string): void {
    views.refresh(userId);
    // Sound is played only if the member publishes it and the local user wants it. If either is
    // missing, the loudspeakers get undefined in place of a track, as they do when there is no
    // receiver.
    const isAudible = members.publishes(userId, 'audio') && wishes.of(userId, 'audio').on;
    loudspeakers.play(userId, isAudible ? members.receiver(userId, 'audio')?.track : undefined);
  }

  function setOwnUser(userId: string): void {
    own.userId = userId;
    // Comes after the id is stored, because the camera's label callback reads it from `own`.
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

  function onTestPush([event, data]: AnyPush): void {
    // The casts only satisfy the compiler: event name and arguments are taken from the push as
    // they are and not checked at run time.
    if (event === 'raise') events.emit(data.event as 'onError', ...(data.args as [number, string]));
    else if (event === 'sources') sources.prepare((data.list as []) ?? undefined);
  }

  function destroy(): void {
    // Comes first, so that a device change can't reach parts that are already shut down.
    stopListening();
    room.close();
    volumes.setInterval(0);
    soundTests.stopMicrophone();
    soundTests.stopSpeaker();
    screen.stop();
    localViews.stop('preview');
    localViews.stop('test');
    views.destroy();
    microphone.destroy();
    // Comes last, so that the hub keeps its listeners while the other parts shut down.
    events.clear();
  }

  return {
    camera,
    destroy,
    devices,
    effects,
    events,
    fileUrl: (path: string) => host.fileUrl?.(path) ?? path,
    localViews,
    loudspeakers,
    microphone,
    outgoing,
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
    wishes,
  };
}
